/*
 * Answers the two requests that follow from a launch code: the launch parameters of a conference,
 * and the list of supported application versions. launch() reads the conference and the user from
 * an XML body, has the live server's launch text made for them, and tells the service that the
 * class was entered. Its answer also names the address of the version list, so both handlers
 * depend on the same path constant.
 */
#include "kit/base/core/TextUtil.h"
#include "kit/base/core/Xml.h"
#include "kit/room/users/UserInfo.h"
#include "local-service/http/Service.h"
#include "local-service/live/class/SampleClasses.h"

// The web service that a launch code names: "api=" is the address of /live/launch, and "evtID=" the
// conference. Whoever has a code gets in, as an attendee.

namespace local {
namespace {

const QString versionsPath = "/live/versions.ini";

Answer launchAnswer(const std::string& content) {
    // Failures use this envelope and status 200 as well, so a caller has to read the result
    // element.
    const std::string text = "<getEventParamResponse>" + content + "</getEventParamResponse>";
    return {200, "text/xml", QByteArray::fromStdString(text)};
}

Answer launch(Service& service, const Request& request) {
    const auto asked = xml::parse(request.body.toStdString());
    const std::string confId = xml::childText(asked.get(), "eventId");
    const auto user =
        QByteArray::fromStdString(xml::childText(asked.get(), "userId")).toULongLong();
    // toULongLong() gives 0 for text that is empty or not a number, so 0 can't serve as a user id.
    if (confId.empty() || user == 0)
        return launchAnswer("<result>failed</result><reason>no such event or user</reason>");

    const std::string text = launchText(service.live(), confId, UserId{user},
                                        "同学" + std::to_string(user), ROLE_ATTENDEE);
    service.liveClassEntered(QString::fromStdString(confId));
    const QString versions = "http://" + service.address() + versionsPath;
    // Base64 keeps the launch text from being read as part of the surrounding XML.
    return launchAnswer("<result>ok</result><param>" + Base64Encode(text) + "</param><iniUrl>" +
                        versions.toStdString() + "</iniUrl>");
}

/// Every version of the application is served.
Answer versions(const Service& service) {
    // Both sections below get the same entries, so phones and other devices see the same range.
    const QString entries =
        "VersionRange=0.0.0.0,999.0.0.0\nFile1=http://" + service.address() + "/store.html\n";
    return {200, "text/plain", ("[iOSPhone]\n" + entries + "[iOS]\n" + entries).toUtf8()};
}

} // namespace

void addLiveLaunch(Service& service) {
    service.page("/live/launch",
                 [&service](const Request& request) { return launch(service, request); });
    service.page(versionsPath, [&service](const Request&) { return versions(service); });
}

} // namespace local
