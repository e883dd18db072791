#pragma once

#include <string>
#include <string_view>

#include "kit/conference/meeting/MeetingTypes.h"

/// What a launch text says: which class, on which servers, and who I am.
struct LaunchData {
    MeetingLaunchInfo meeting;
    MeetingUserInfo me;
    int classType = 0;
    bool needPing = false;
    bool invisible = false;
    std::string hostPassword;
    std::string uploadCtrlServerUrl;
    std::string eventUrl;
    std::string webPlayerPreviewUrl;
    std::string webApiUrl;
    std::string lodPluginUrl;
    std::string diagnoseUploadUrl;

    /// What is missing is empty, or 0.
    static LaunchData Parse(std::string_view launchText, bool onPhone);
};
