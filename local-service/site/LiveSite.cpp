/*
 * Plays the site that a live class application visits before it joins: it describes a room, checks
 * the login and hands out the addresses to go on with. accessInfo() turns a room number into a
 * webcast id, which loginInfo() expects back. Only an admitted login reaches the service as an
 * entered class and learns the balancer's address. Two site paths share the handlers, and the
 * upload path and web API named in the login answer are served here too.
 */
#include "local-service/site/LiveSite.h"

#include <QRandomGenerator>

#include "local-service/http/Service.h"
#include "local-service/live/LiveServer.h"

namespace local {
namespace {

// The numbers are sent as "result", so a new value belongs at the end.
enum Result { NoSuchRoom, Granted, NoSuchWebcast, WrongLogin, WrongRole, WrongWatchword };

const QString subject = "考研直播课";
const QString uploadPath = "/live/diagnosis/upload";
const QString webApiPath = "/live/api";

Answer asAnswer(const QJsonObject& reply) {
    return {200, "application/json", QJsonDocument(reply).toJson()};
}

QJsonObject accessInfo(const Request& request) {
    if (request["number"].isEmpty()) return {{"result", NoSuchRoom}};
    return {{"result", Granted},  {"webcastId", liveClassId(request["number"])},
            {"subject", subject}, {"login", 0},
            {"liveEnable", 0},    {"watchword", 1}};
}

Result admission(const Request& request) {
    // The id for an empty number is the part that all class ids share, so this accepts any room
    // that accessInfo() could have named.
    if (!request["webcastId"].startsWith(liveClassId({}))) return NoSuchWebcast;
    const QString account =
        QMap<QString, QString>{{"3", "teacher"}, {"4", "assistant"}}.value(request["role"]);
    // Other roles have no account and are judged by the watchword alone, where just the word
    // "wrong" is turned down; this lets a client see that failure.
    if (account.isEmpty()) return request["watchword"] == "wrong" ? WrongWatchword : Granted;
    // The login is compared before the password, so a teacher's login under the assistant's role
    // gives WrongRole whatever the password.
    if (request["login"] != account) return WrongRole;
    return request["password"] == account ? Granted : WrongLogin;
}

QJsonObject loginInfo(Service& service, const Request& request) {
    // A refused login returns here, so it isn't recorded as entering the class.
    if (const Result result = admission(request); result != Granted) return {{"result", result}};
    const QString site = "http://" + service.address();
    const QString balancer = QString::fromStdString(service.live().albUrl());
    service.liveClassEntered(request["webcastId"]);
    // A new one each time, so that two applications of one student can both be in a class.
    const int userId = QRandomGenerator::global()->bounded(1'000'000, 1'000'000'000);
    // The sites differ in one field: servicetype is 1 under /training and 0 under /webcast.
    return {{"result", Granted},
            {"userId", userId},
            {"nickName", request["nickName"]},
            {"webcastId", request["webcastId"]},
            {"siteId", 1},
            {"webcastSubject", subject},
            {"webUrl", site + webApiPath},
            {"servicetype", request.path.startsWith("/training") ? 1 : 0},
            {"ablServer", balancer},
            {"ipowner", 0},
            {"isNeedVisitALB", true},
            {"diagnoseUploadUrl", site + uploadPath},
            {"mainIDC",
             QJsonObject{{"id", 1}, {"code", "local"}, {"diagnoseUploadUrl", site + uploadPath}}},
            {"array", QJsonArray{QJsonObject{
                          {"pingUrl", balancer}, {"code", "local"}, {"description", "本机"}}}}};
}

/// Answers with the address under which a real site would keep the archive.
Answer takeDiagnosis(const Service& service, const Request& request) {
    // Zip archives begin with these two letters; a missing file gives empty data and is refused
    // too.
    if (!request.files.value("file1").startsWith("PK")) return {400, "text/plain", "no archive"};
    // The number comes from the service's record of requests to this path, so no counter is kept
    // here.
    const auto number = QString::number(service.requests(uploadPath).size());
    return {200, "text/plain",
            ("http://" + service.address() + "/live/diagnosis/" + number + ".zip").toUtf8()};
}

} // namespace

void addLiveSite(Service& service) {
    const auto logIn = [&service](const Request& request) {
        return asAnswer(loginInfo(service, request));
    };
    // Both login paths get the same handler, which holds a reference to the service, so the
    // service must outlive its handlers.
    for (const QString site : {"/training/site/", "/webcast/site/"}) {
        service.page(site + "accessInfo",
                     [](const Request& request) { return asAnswer(accessInfo(request)); });
        service.page(site + "loginInfo", logIn);
        service.page(site + "loginInfoEnhanced", logIn);
    }
    service.page(uploadPath,
                 [&service](const Request& request) { return takeDiagnosis(service, request); });
    // Any call gets the same reply, whatever it asks.
    service.page(webApiPath, [](const Request&) {
        return Answer{200, "text/xml", "<result>ok</result>"};
    });
}

} // namespace local
