#pragma once

#include <QString>
#include <optional>

enum class OVServiceType { Webcast, Training };

/// Which class to enter, and as whom.
struct OVConnectInfo {
    QString domain{};     // the site's host; required
    QString webcastID{};  // the class itself, or
    QString roomNumber{}; // the number by which people know it
    OVServiceType serviceType = OVServiceType::Webcast;
    QString nickName{}; // without one the class sees "(null)"
    QString watchPassword{};
    QString loginName{};
    QString loginPassword{};
    /// In place of the id that the site gives. Validated, only one above 1000000000 counts.
    std::optional<qint64> customUserID{};
    bool needsValidateCustomUserID = true;
    /// With a room number and no nickname: only ask what the room wants of a visitor.
    bool liveFlag = false;
    bool onlyAttendee = false;
    bool oldVersion = false; // a site whose login takes no token
    QString thirdToken{};
};

enum class OVBroadcastConnectResult {
    Success = 0,
    NetworkError = 1,
    RoomNotFound = 2,
    LoginFailed = 3,
    WatchPasswordError = 4,
    RoleOrDomainError = 5,
    WebcastNotFound = 6,
    LaunchFailed = 7,
    UnknownError = 8,
    // What a room wants of a visitor, see liveFlag.
    NeedsWatchPassword = 9,
    NeedsNickName = 10,
    NeedsLogin = 12,
    LiveEnabled = 13,
    SiteUnreachable = 14,
    ThirdTokenError = 15
};

/// A data centre.
struct OVIDCInfo {
    QString ID;
    QString Name;
    bool isCurrentIDC = false;

    bool operator==(const OVIDCInfo&) const = default;
};
