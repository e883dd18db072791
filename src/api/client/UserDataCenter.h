#pragma once

#include <QString>
#include <QVariantMap>
#include <optional>

#include "api/client/Mapper.h"

inline constexpr auto userUpdatedNotify = "UserDataCenterUpdateSuccessNotify"; // it was stored
inline constexpr auto subjectsChangedNotify = "UserDataCenterChangeSubjectNotify";
inline constexpr auto uploadAvatarNotify = "UserDataCenterUploadAvatarNotify";
/// The student signs in, or does something else instead.
inline constexpr auto signingInNotify = "UserDataCenterSigningInNotify";
/// The student has bought something, or the service has heard what she has watched.
inline constexpr auto coursesChangedNotify = "CoursesChangedNotify";

/// The signed-in user, as the service last told. Kept in a file of the owner's own, also after
/// signing out.
class UserDataCenter {
public:
    static UserDataCenter& defaultCenter();

    void readUserDataFromFile(); // as at launch
    /// Merges the given fields into the record, stores it, and tells whoever shows it
    /// (`userUpdatedNotify`). Another user's answer starts from a fresh record.
    void updateUserDataToFileWith(const QVariantMap& fields);

    /// Whether there is a user id and the service's sign-in cookie.
    bool isLogined() const;
    QString signedInUid() const; // empty for a guest
    static QString session();    // value of that cookie; null when there is none
    /// The number of the present sign-in, another one whenever one is asked for, begins or ends.
    /// The service may renew the cookie at any time, and give a student who comes back the same
    /// one.
    static int signIn();
    /// She signs in, has signed in, or does something else instead: what was asked for before lets
    /// nobody in.
    static int beginSigningIn();
    static void endSession();

    QString uid = "";
    QString uname = "";
    QString isavatar = "";
    QString onpic = ""; // address of the picture
    QString sex;
    QString year = ""; // of the exam
    QString proid;     // region: province and city
    QString cityid;
    QString schid = ""; // target school
    QString schname = "";
    QString preschid; // undergraduate school
    QString preschname = "";
    QString speid = ""; // target major
    QString spename = "";
    QString subcity = "";      // the region as text
    std::optional<int> isdone; // the exam target is complete
    QString schids;            // all target schools, separated by commas
    QString schnames = "";
    QString phone = "";
    QString subids; // exam subjects, separated by commas
    QString subnames;

    static void fields(auto& m, auto&& field) {
        field(NAMED(uid, uname, isavatar, onpic, sex, year, proid, cityid, schid, schname, preschid,
                    preschname, speid, spename, subcity, isdone, schids, schnames, phone, subids,
                    subnames));
    }
};
