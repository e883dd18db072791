#pragma once

#include <QString>
#include <functional>
#include <memory>

#include "kit/replay-facade/items/downItem.h"
#include "platform/core/Clock.h"

class QJsonObject;

/// How the way into a replay ends. The site may answer other codes, which are passed on.
enum VodResult {
    VodRoomMissing = 0,
    VodSuccess = 1,
    VodNumberUnknown = 2,
    VodWrongPassword = 4,
    VodWrongLogin = 5,
    VodInvalidAddress = 10,
    VodDownloadRefused = 13,
    VodRequestFailed = 14,
    VodNotForMobiles = 18,
};

/// Who asks for which replay.
struct vodItem {
    QString domain{};
    QString number{};
    QString vodId{}; // when it is known, the site isn't asked for it
    QString loginName{};
    QString nickName{};
    QString vodPassword{};
    QString loginPassword{};
    QString serverType = "training"; // where the site keeps its records
    bool oldVersion = false;         // the plain login; the enhanced one takes the token
    QString token{};
    bool isBox = false; // may also watch what isn't open to mobile devices

    // What the site wants to see
    bool loginRequired = false;
    bool pwdRequired = false;

    QString GetStringOfAccessVodInfo() const;
    QString GetStringOfVodLogin() const;
    QString GetStringOfVodLoginEx() const; // without the access request before it
};

/// One way into a replay: access, login, the record's index. It lives until it has called its
/// block, which is later and once; the item counts only with VodSuccess.
class VodItem : public std::enable_shared_from_this<VodItem> {
public:
    using Block = std::function<void(int result, const downItem& item)>;

    static void initVod(vodItem login, Block block);
    VodItem(vodItem login, Block block) : vodItem_(std::move(login)), mBlock_(std::move(block)) {}

private:
    using Step = void (VodItem::*)(const QJsonObject& answer);

    void login();
    void ask(const QString& url, Step next);
    void checkVodDomain(const QJsonObject& access);
    void enterDirectly(const QJsonObject& login);
    void requireMoreByXml(const QJsonObject& login);
    void anyniseXml(const QString& index);
    void showErrorMsg(int code) const { mBlock_(code, {}); }

    vodItem vodItem_;
    Block mBlock_;
    downItem found_;
    platform::Timer patience_; // with the index
};
