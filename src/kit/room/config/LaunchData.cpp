/*
 * Turns a launch text into a LaunchData value in one pass. Parse has SectionedText split the text
 * into entries and then fills each field by looking up its key, so the order of the lines matters
 * only where a key is repeated. The list of IDC entries and the preview address are put together
 * by the two helpers.
 */
#include "kit/room/config/LaunchData.h"

#include <algorithm>

#include "kit/room/config/SectionedText.h"
#include "kit/room/module/Texts.h"

namespace {

constexpr uint32_t phoneClient = 8;
constexpr uint32_t tabletClient = 7;
constexpr int mostIdcs = 1024;

std::vector<IdcEntry> dataCentresOf(const SectionedText& text) {
    std::vector<IdcEntry> idcs;
    // The count is taken from the text, so it is capped: 5000 gives 1024 entries. One that turns
    // negative in the cast to int gives none, as the loop then doesn't run.
    const int count = std::min(static_cast<int>(text.GetNumber("IDC", "count")), mostIdcs);
    for (int i = 1; i <= count; ++i) {
        // Keys are numbered from 1: the first entry is id1, name1, type1 and url1. A number
        // without keys still gives an entry, with empty texts and type 0.
        const std::string n = std::to_string(i);
        idcs.push_back({.id = text.Get("IDC", "id" + n),
                        .name = text.Get("IDC", "name" + n),
                        .type = static_cast<uint32_t>(text.GetNumber("IDC", "type" + n)),
                        .url = text.Get("IDC", "url" + n)});
    }
    return idcs;
}

std::string previewUrlOf(const std::string& eventUrl, const std::string& confId) {
    // What follows the found part is cut off: "H/site/client/a" and class 42 give
    // "H/site/entry/join-42".
    const size_t client = eventUrl.find("/site/client");
    return client == eventUrl.npos ? "" : eventUrl.substr(0, client) + "/site/entry/join-" + confId;
}

} // namespace

LaunchData LaunchData::Parse(std::string_view launchText, bool onPhone) {
    const SectionedText entries(launchText);
    const auto text = [&](const char* key) { return entries.Get("", key); };
    // Cuts to 32 bits. The user and site ids have 64, so they are read with GetNumber directly.
    const auto number = [&](const char* key) {
        return static_cast<uint32_t>(entries.GetNumber("", key));
    };
    const UserId myId{entries.GetNumber("", "GlobalUserID")};

    return {.meeting = {.confId = text("ConfID"),
                        .confName = ReplaceSurrogates(text("ConfName")),
                        .confPassword = text("ConfPassword"),
                        .serviceType = number("ServiceType"),
                        .siteId = entries.GetNumber("", "OwnerSiteID"),
                        .userId = myId,
                        .mainIdc = text("IDCId_Top"),
                        .albAddress = text("ALBAddress"),
                        .albAddress2 = text("ALBAddress2"),
                        .idcs = dataCentresOf(entries)},
            .me = {.userId = myId,
                   .role = number("UserRole"),
                   .privilege = number("UserPri"),
                   .clientType = onPhone ? phoneClient : tabletClient,
                   .name = ReplaceSurrogates(text("UserName")),
                   .info = text("UserInfo")},
            .classType = static_cast<int>(number("ClassType")),
            .needPing = number("NeedPing") != 0,
            .invisible = number("InvisibleUser") != 0,
            .hostPassword = text("HostPassword"),
            .uploadCtrlServerUrl = text("UploadCtrlServerUrl"),
            .eventUrl = text("eventUrl"),
            .webPlayerPreviewUrl = previewUrlOf(text("eventUrl"), text("ConfID")),
            .webApiUrl = text("webApiUrl"),
            .lodPluginUrl = text("LodPluginUrl"),
            .diagnoseUploadUrl = text("DiagnoseUploadUrl")};
}
