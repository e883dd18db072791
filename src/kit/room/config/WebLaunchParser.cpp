/*
 * Takes a launch from its code to launch data in steps that each start the next. The code is
 * decoded into fields, a request made of them is posted, and the answer brings the launch text and
 * the address of an upgrade description. The text waits in launchText_ until the description has
 * arrived and the application's version has been compared with its range. ParseWithINI is the last
 * step, and also the way in for a launch text that is already at hand.
 */
#include "kit/room/config/WebLaunchParser.h"

#include <array>

#include "kit/base/core/TextUtil.h"
#include "kit/base/core/Xml.h"
#include "kit/room/config/LaunchData.h"
#include "kit/room/config/SectionedText.h"
#include "kit/room/routine/RoutineCore.h"

namespace {

/// The site writes small letters only; anything else counts as 0.
std::string decodeLaunchCode(std::string_view code) {
    const auto digit = [](char letter) {
        const size_t value = std::string_view("0123456789abcdef").find(letter);
        return value == std::string_view::npos ? 0 : value;
    };
    std::string text;
    // Two letters make one byte: "6170" becomes "ap". A single letter left at the end is dropped.
    for (; code.size() >= 2; code.remove_prefix(2))
        text += static_cast<char>(digit(code[0]) << 4 | digit(code[1]));
    return text;
}

std::optional<std::string> fieldOf(const std::string& text, std::string_view key) {
    const size_t start = text.find(key);
    // For a missing key start is npos, and the search from there finds nothing either. The last
    // field needs its line end too, or it counts as missing.
    const size_t end = text.find('\n', start);
    if (end == text.npos) return std::nullopt;
    return text.substr(start + key.size(), end - start - key.size());
}

/// A number counts only with a dot behind it, or as the fourth: 3.1 is 3.0.0.0.
std::array<long, 4> versionOf(std::string text) {
    std::array<long, 4> version{};
    for (long& number : version) {
        const size_t dot = text.find('.');
        if (dot == text.npos && &number != &version.back()) break;
        number = leadingNumber(text);
        // Without a dot, which only the fourth number gets this far with, dot + 1 wraps to 0 and
        // nothing is erased.
        text.erase(0, dot + 1);
    }
    return version;
}

} // namespace

bool WebLaunchParser::ParseWithLaunchCode(const std::string& code) {
    // The code isn't logged: whoever has it gets the passwords of the class.
    logInfo("WebLaunchParser::ParseWithLaunchCode: launchCode =(", code.size(),
            " characters) this=", this);
    const std::string text = decodeLaunchCode(code);
    // All seven fields must be there, though only four are used below. Those can then be
    // dereferenced without another test.
    for (const char* key :
         {"api=", "evtID=", "userID=", "siteID=", "updateRoot=", "productName=", "productLang="})
        if (!fieldOf(text, key)) return false;

    const auto element = [&](const std::string& name, const char* key) {
        return "<" + name + ">" + xmlEscape(*fieldOf(text, key)) + "</" + name + ">";
    };
    const std::string request = R"(<?xml version="1.0" encoding="UTF-8"?><getEventParam>)" +
                                element("eventId", "evtID=") + element("userId", "userID=") +
                                element("siteId", "siteID=") + "</getEventParam>";
    // A description still on its way belongs to an earlier launch.
    StopDownload();
    return service_.Init(*fieldOf(text, "api="), this, {.timeout = 60s}) == RESULT_OK &&
           service_.PostMessage("1", request, true) == RESULT_OK;
}

void WebLaunchParser::OnPostMessageResult(int result, const std::string&,
                                          const std::string& answer) {
    logInfo("WebLaunchParser::OnPostMessageResult: nResult=", result, " this=", this);
    // A failed request, an answer that is no XML and one with another root all end the launch with
    // the default reason.
    const auto root = result == RESULT_OK ? xml::parse(answer) : nullptr;
    if (!root || root->ValueStr() != "getEventParamResponse") return Fail();
    const xml::Element* verdict = xml::child(root.get(), "result");
    const xml::Element* reason = xml::child(root.get(), "reason");
    // The server's own reason is passed on only when the answer has both a result and a reason.
    if (xml::text(verdict) != "ok") return verdict && reason ? Fail(xml::text(reason)) : Fail();

    const xml::Element* param = xml::child(root.get(), "param");
    const xml::Element* iniUrl = xml::child(root.get(), "iniUrl");
    if (!param || !iniUrl) return Fail();
    // Kept until OnDownloadResult, because the launch may go on only after the version check.
    launchText_ = Base64Decode(xml::text(param));
    logInfo("WebLaunchParser::OnPostMessageResult: iniUrl=", xml::text(iniUrl), " this=", this);
    StopDownload();
    getter_ = CreateHttpGetFile();
    if (getter_->Download(xml::text(iniUrl), this, "", false, false) != RESULT_OK) Fail();
}

void WebLaunchParser::OnDownloadResult(int result, IHttpGetFile* getter) {
    if (result != RESULT_OK) return Fail();
    const SectionedText description(getter->GetMemoryData()->FlattenPackage());
    // Empties the member, so the text with its passwords isn't kept beyond this launch.
    const std::string launchText = std::exchange(launchText_, {});
    const char* section = IsOnPhone() ? "iOSPhone" : "iOS";
    const std::string range = description.Get(section, "VersionRange");
    const std::string file = description.Get(section, "File1");
    std::string version;
    routine_.SettingQuery("app.version", version);
    logInfo("WebLaunchParser::OnDownloadResult: AppVersion=", version, ", VersionRange=", range,
            ", File1=", file, " this=", this);

    if (version.empty())
        return Fail("WebLaunchParser::OnDownloadResult: application's current version not set!");
    // Without a range there is nothing to compare with, so the launch goes on instead of failing.
    if (range.empty() || file.empty()) {
        logWarn(
            "WebLaunchParser::OnDownloadResult: server need deploy app's VersionRange & File1 !",
            " this=", this);
        return ParseWithINI(launchText);
    }
    const size_t comma = range.find(',');
    if (comma == range.npos) return Fail();
    const auto mine = versionOf(version);
    if (mine < versionOf(range.substr(0, comma)) || mine > versionOf(range.substr(comma + 1)))
        return routine_.NotifyUpgrade(file);
    ParseWithINI(launchText);
}

void WebLaunchParser::ParseWithINI(const std::string& launchText) {
    logInfo("WebLaunchParser::ParseWithINI: iniData = ",
            SectionedText::WithoutPasswords(launchText), " this=", this);
    const LaunchData launch = LaunchData::Parse(launchText, IsOnPhone());
    routine_.SettingSave("event.url", launch.eventUrl);
    if (!launch.webPlayerPreviewUrl.empty())
        routine_.SettingSave("url.for.preview.of.webplayer", launch.webPlayerPreviewUrl);
    // The launch data lives only until this call returns, so the routine has to copy what it
    // keeps.
    routine_.OnWebLaunch(&launch, "ok");
}

// A null launch is what tells the routine of a failure.
void WebLaunchParser::Fail(const std::string& reason) { routine_.OnWebLaunch(nullptr, reason); }

void WebLaunchParser::StopDownload() {
    if (const auto getter = std::move(getter_)) getter->Stop();
}

// Decides both the section of the description and the client type in the launch data. Any value
// but "phone", even a setting that is missing, counts as a tablet.
bool WebLaunchParser::IsOnPhone() {
    std::string platform;
    routine_.SettingQuery("app.platform", platform);
    return platform == "phone";
}
