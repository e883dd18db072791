#include "kit/replay-facade/items/VodItem.h"

#include <QJsonObject>
#include <QUrl>
#include <QXmlStreamReader>

#include "kit/facade-base/SiteValues.h"
#include "kit/replay-facade/items/VodRequireNet.h"
#include "platform/core/Files.h"

using namespace std::chrono_literals;

namespace {

constexpr auto deviceNumber = "136";

/// Only what would change the query is escaped; the site reads "(null)" as it stands.
QString field(const char* name, const QString& value) {
    return name + ("=" + QUrl::toPercentEncoding(orNullWord(value), "!$'()*,/:?@"));
}

QString siteUrl(const vodItem& item, const QString& request, const QStringList& fields) {
    return "http://" + orNullWord(item.domain) + "/" + orNullWord(item.serverType) + "/site/" +
           request + "?" + fields.join('&');
}

QString loginUrl(const vodItem& item, bool withBothPasswords) {
    QStringList fields{
        field("vodId", item.vodId),
        field("loginPassword", withBothPasswords || item.loginRequired ? item.loginPassword : ""),
        field("password", withBothPasswords || item.pwdRequired ? item.vodPassword : ""),
        field("loginName", item.loginName),
        field("nickName", item.nickName),
    };
    if (!item.oldVersion) fields << field("k", item.token);
    fields << field("device", deviceNumber);
    return siteUrl(item, item.oldVersion ? "loginVod" : "loginVodEnhanced", fields);
}

} // namespace

QString vodItem::GetStringOfAccessVodInfo() const {
    return siteUrl(*this, "accessVodInfo", {field("number", number), field("domain", domain)});
}

QString vodItem::GetStringOfVodLogin() const { return loginUrl(*this, false); }

QString vodItem::GetStringOfVodLoginEx() const { return loginUrl(*this, oldVersion); }

void VodItem::initVod(vodItem login, Block block) {
    std::make_shared<VodItem>(std::move(login), std::move(block))->login();
}

void VodItem::login() {
    if (vodItem_.vodId.isEmpty())
        ask(vodItem_.GetStringOfAccessVodInfo(), &VodItem::checkVodDomain);
    else ask(vodItem_.GetStringOfVodLoginEx(), &VodItem::enterDirectly);
}

void VodItem::ask(const QString& url, Step next) {
    VodRequireNet::shareNet().requireUrlJson(
        url, [self = shared_from_this(), next](const auto& json) {
            if (!json || !json->isObject()) return self->showErrorMsg(VodRequestFailed);
            const QJsonObject answer = json->toObject();
            const int result = int(longValue(replyText(answer["result"])));
            if (result != VodSuccess) return self->showErrorMsg(result);
            ((*self).*next)(answer);
        });
}

void VodItem::checkVodDomain(const QJsonObject& access) {
    if (!vodItem_.isBox && longValue(replyText(access["ipad"])) == 0)
        return showErrorMsg(VodNotForMobiles);
    vodItem_.loginRequired = boolValue(replyText(access["loginRequired"]));
    vodItem_.pwdRequired = boolValue(replyText(access["pwdRequired"]));
    vodItem_.vodId = replyText(access["vodId"]);
    found_.name = replyText(access["subject"]);
    ask(vodItem_.GetStringOfVodLogin(), &VodItem::requireMoreByXml);
}

void VodItem::enterDirectly(const QJsonObject& login) {
    found_.name = replyText(login["vodSubject"]);
    requireMoreByXml(login);
}

void VodItem::requireMoreByXml(const QJsonObject& login) {
    // A record whose id can't name a folder could neither be played nor be deleted again.
    if (!platform::isPathComponent(vodItem_.vodId)) return showErrorMsg(VodRequestFailed);

    const QString server = replyText(login["connectSvr"]);
    found_.strDownloadID = vodItem_.vodId;
    found_.strURL = replyText(login["xmlUrl"]);
    found_.tid = replyText(login["tid"]);
    found_.llSiteID = longValue(replyText(login["siteId"]));
    found_.llUserID = longValue(replyText(login["userId"]));
    found_.strUserName = vodItem_.loginName;
    found_.strAlbAddress = server.startsWith("http") ? server : "http://" + orNullWord(server);
    found_.mDomain = vodItem_.domain;
    found_.sc = login.contains("sc") ? longValue(replyText(login["sc"]))
                                     : qint64(vodItem_.serverType == "training");
    if (!found_.strURL.startsWith("http")) return showErrorMsg(VodRequestFailed);
    auto& net = VodRequireNet::shareNet();
    const auto request =
        net.requireUrl(found_.strURL, [self = shared_from_this()](const auto& index) {
            self->anyniseXml(index.value_or(QString()));
        });
    patience_.once(10s, [this, &net, request] {
        const auto self = shared_from_this(); // the request, which held this, is cancelled
        net.requestCancel(request);
        anyniseXml({});
    });
}

/// An index that is missing or broken is no failure here: the player asks for it again, and plays
/// it up to the fault.
void VodItem::anyniseXml(const QString& index) {
    QXmlStreamReader reader(index);
    reader.setNamespaceProcessing(false);
    reader.readNextStartElement();
    const auto root = reader.attributes();
    if (root.hasAttribute("storage")) found_.fileSize = root.value("storage").toString();
    found_.starttime = root.value("starttime").toString();
    found_.endtime = root.value("endtime").toString();
    mBlock_(VodSuccess, found_);
}
