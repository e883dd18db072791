#include "kit/facade/connect/OVBroadcastInitHelper.h"

#include <QJsonDocument>
#include <algorithm>

#include "kit/facade-base/SiteValues.h"
#include "kit/facade/connect/LaunchText.h"
#include "platform/core/Files.h"

using platform::HttpAnswer;
using platform::UserDefaults;
using Failure = HttpAnswer::Failure;
using Result = OVBroadcastConnectResult;

namespace {

enum Role { Organizer = 3, Panelist = 4, TrainingAttendee = 7, Attendee = 8 };

/// What the site's replies say in "result".
enum SiteResult {
    NoSuchRoom = 0,
    Granted = 1,
    NoSuchWebcast = 2,
    WrongLogin = 3,
    WrongRole = 4,
    WrongWatchword = 5,
    WrongToken = 10
};

/// An error page counts as an answer, and what it says decides. A reply that breaks off is none.
Failure failureOf(const HttpAnswer& answer) {
    return answer.status >= 400 ? Failure::None : answer.failure;
}

Result whatTheRoomWants(const QJsonObject& room) {
    if (replyNumber(room["login"]) == 1) return Result::NeedsLogin;
    if (replyNumber(room["liveEnable"]) == 1) return Result::LiveEnabled;
    return replyNumber(room["watchword"]) == 1 ? Result::NeedsWatchPassword : Result::NeedsNickName;
}

void remember(const QString& key, const QJsonValue& value) {
    const QString text = replyText(value);
    UserDefaults::set(key, text.isNull() ? QVariant() : text);
}

void rememberForDiagnosis(const QJsonObject& reply, int role) {
    remember("userId", reply["userId"]);
    remember("userName", reply["nickName"]);
    remember("userRole", role);
    remember("confId", reply["webcastId"]);
    remember("confSiteId", reply["siteId"]);
    remember("confName", reply["webcastSubject"]);
    remember("confSiteName", reply["webUrl"]);
    const QJsonValue nearest = reply["mainIDC"]["diagnoseUploadUrl"];
    remember("diagnoseUploadUrl",
             replyText(nearest).isEmpty() ? reply["diagnoseUploadUrl"] : nearest);
}

} // namespace

void OVBroadcastInitHelper::fetchBroadcastInitParamWithRoomNumber(const QString& roomNumber) {
    post("accessInfo", {{"number", roomNumber}, {"domain", info_.domain}},
         [this](const HttpAnswer& answer) { didAccess(answer); });
}

void OVBroadcastInitHelper::fetchBroadcastInitParamWithWebcastID(const QString& webcastID) {
    logins_ = info_.onlyAttendee ? std::vector<Login>{{Attendee}}
                                 : std::vector<Login>{{Organizer}, {Attendee}, {Panelist}};
    for (auto& login : logins_) logIn(webcastID, login);
}

void OVBroadcastInitHelper::post(const QString& step, const platform::Fields& fields,
                                 std::function<void(const HttpAnswer&)> done) {
    const QString service = info_.serviceType == OVServiceType::Training ? "training" : "webcast";
    QByteArrayList form;
    for (const auto& field : fields) {
        // The site knows this word for a value that wasn't given.
        form << (field.second.isNull() ? field.first.toUtf8() + "=(null)"
                                       : platform::encodeFields({field}));
    }
    platform::HttpClient::shared().send(
        {.method = platform::HttpRequest::Method::Post,
         .url = "http://" + info_.domain + "/" + service + "/site/" + step + "?",
         .body = form.join('&'),
         .timeout = std::chrono::seconds(10)},
        [self = shared_from_this(), done = std::move(done)](const auto& answer) { done(answer); });
}

void OVBroadcastInitHelper::didAccess(const HttpAnswer& answer) {
    if (failureOf(answer) == Failure::NoNetwork) return didFailwithError(Result::NetworkError);
    const auto document = QJsonDocument::fromJson(answer.body);
    if (!document.isObject()) return didFailwithError(Result::SiteUnreachable);

    const QJsonObject room = document.object();
    if (replyText(room["result"]) == QString::number(NoSuchRoom))
        return didFailwithError(Result::RoomNotFound);
    if (replyNumber(room["result"]) != Granted) return didFailwithError(Result::UnknownError);
    if (info_.liveFlag && info_.nickName.isEmpty()) {
        remember("BroadcastName", room["subject"]);
        return didFailwithError(whatTheRoomWants(room));
    }
    fetchBroadcastInitParamWithWebcastID(replyText(room["webcastId"]));
    remember("OVWebcastID", room["webcastId"]);
}

void OVBroadcastInitHelper::logIn(const QString& webcastID, Login& login) {
    const bool attendsTraining =
        login.role == Attendee && info_.serviceType == OVServiceType::Training;
    platform::Fields fields{
        {"login", info_.loginName},
        {"password", info_.loginPassword},
        {"watchword", info_.watchPassword},
        {"webcastId", webcastID},
        {"nickName", info_.nickName},
        {"role", QString::number(attendsTraining ? TrainingAttendee : login.role)}};
    if (!info_.oldVersion) fields.append({"k", info_.thirdToken});
    post(info_.oldVersion ? "loginInfo" : "loginInfoEnhanced", fields,
         [this, &login](const HttpAnswer& answer) {
             login.reply = siteJson(answer.body).object();
             login.failure = failureOf(answer);
             didLogIn();
         });
}

void OVBroadcastInitHelper::didLogIn() {
    if (!std::ranges::all_of(logins_, [](const Login& one) { return one.failure.has_value(); }))
        return;
    for (const auto& login : std::as_const(logins_)) {
        if (replyNumber(login.reply["result"]) != Granted) continue;
        rememberForDiagnosis(login.reply, login.role);
        return didReceiveResult(launchText(login.reply, login.role, info_));
    }
    didFailwithError(refusal());
}

Result OVBroadcastInitHelper::refusal() const {
    const auto ended = [this](Failure how) {
        return std::ranges::count(logins_, how, &Login::failure);
    };
    const auto answered = [this](int result) {
        return std::ranges::count(
            logins_, result, [](const Login& one) { return replyNumber(one.reply["result"]); });
    };
    const auto all = std::ssize(logins_);
    if (ended(Failure::HostNotFound) && !info_.onlyAttendee) return Result::SiteUnreachable;
    if (ended(Failure::None) < all) return Result::NetworkError;
    if (answered(WrongWatchword)) return Result::WatchPasswordError;
    if (answered(NoSuchWebcast)) return Result::WebcastNotFound;
    if (answered(WrongLogin)) return Result::LoginFailed;
    if (answered(WrongRole) == all) return Result::RoleOrDomainError;
    return answered(WrongToken) ? Result::ThirdTokenError : Result::UnknownError;
}
