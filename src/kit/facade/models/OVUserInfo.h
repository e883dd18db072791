#pragma once

#include <QString>

enum class OVUserRole {
    Organizer = 1,
    Presenter = 2,
    Panelist = 4,
    Attendee = 8,
    WebAttendee = 16
};

struct OVUserInfo {
    /// A media file that is played into the class is seen and heard as this user.
    static constexpr qint64 insertedMediaID = 0x7F00000000000000;

    qint64 userID = 0;
    QString userName{}; // never absent
    OVUserRole role = OVUserRole::Attendee;
    quint32 status = 0; // the bits behind the flags
    qint64 userType = 0;
    bool hasMicrophone = false;
    bool hasCamera = false;
    bool isMicrophoneOpen = false;
    bool isCameraOpen = false;
    bool isMicrophoneMute = false;
    bool isChatForbidden = false;
    bool isVideoActivated = false;
    bool isHandup = false;
    bool isOrganizer = false;
};
