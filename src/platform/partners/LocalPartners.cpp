#include "platform/partners/LocalPartners.h"

#include <QUrlQuery>
#include <QUuid>

#include "platform/core/Clock.h"
#include "platform/partners/LocalLessonHost.h"
#include "platform/partners/LocalStore.h"
#include "platform/partners/PartnerRequest.h"
#include "platform/partners/SignedPatch.h"

namespace platform {
namespace {

Fields fieldsOf(const QVariantMap& values) {
    Fields fields;
    for (const auto& [key, value] : values.asKeyValueRange())
        fields.append({key, value.toString()});
    return fields;
}

class LocalAnalytics : public Analytics {
    void start(const QString&, const QString& version) override {
        send("start", {{"version", version}});
    }
    void event(const QString& name, const QVariantMap& attributes) override {
        send("event", Fields{{"name", name}} + fieldsOf(attributes));
    }
    void pageBegins(const QString& name) override { send("begin", {{"page", name}}); }
    void pageEnds(const QString& name) override { send("end", {{"page", name}}); }

    static void send(const QString& kind, const Fields& fields) {
        askPartner("analytics/" + kind, fields);
    }
};

/// Registers with the service, as soon as that is there, and asks it now and then for new messages.
class LocalPush : public Push, public Living {
    void registerDevice() override {
        const auto token = partnerDeviceId().toLatin1();
        askPartner("push/register", {{"token", token}},
                   weakly(this, [this, token](const QVariantMap& answer) {
                       if (answer.isEmpty()) {
                           if (onFailure) onFailure();
                           return after(this, 10s, [this] { registerDevice(); });
                       }
                       if (onToken) onToken(QByteArray::fromHex(token));
                       poll_.every(10s, [this, token] { askForMessage(token); });
                   }));
    }

    void askForMessage(const QString& token) {
        askPartner("push/next", {{"token", token}},
                   weakly(this, [this](const QVariantMap& message) {
                       if (message.contains("aps") && onMessage) onMessage(message);
                   }));
    }

    Timer poll_;
};

class LocalSocialSignIn : public SocialSignIn {
    void start(Service, const QString&, const QString&, const QString&) override {}
    void signIn(Service service, std::function<void(int, const SocialAccount&)> done) override {
        askPartner("social", {{"service", service == Service::QQ ? "qq" : "weibo"}},
                   [done = std::move(done)](const QVariantMap& answer) {
                       done(answer.value("code").toInt(),
                            {answer.value("token").toString(), answer.value("expires").toDouble(),
                             answer.value("id").toString(), answer.value("name").toString(),
                             answer.value("picture").toString()});
                   });
    }
    bool handleUrl(const QString&) override { return false; } // it answers directly
};

/// Pays at once and comes back with SCHEME://HOST/?code=N&payment=NAME.
class LocalPayment : public Payment, public Living {
public:
    LocalPayment(const QString& name, const QString& host) : name_(name), host_(host) {}

private:
    void start(const QString& id, const QString&) override { scheme_ = id; }

    bool pay(const QVariantMap& order, Result done) override {
        // Addresses of an earlier run may still come, and must not answer for this one.
        const auto payment = QUuid::createUuid().toString(QUuid::WithoutBraces);
        waiting_[payment] = std::move(done);
        askPartner("pay", Fields{{"by", name_}} + fieldsOf(order),
                   weakly(this, [this, payment](const QVariantMap& answer) {
                       const auto code = answer.value("code", unheard).toString();
                       Partners::shared().cameBack(scheme_ + "://" + host_ + "/?code=" + code +
                                                   "&payment=" + payment);
                   }));
        return true;
    }

    bool handleUrl(const QString& text, const Result& receiver) override {
        const QUrl url(text);
        const QUrlQuery result(url);
        bool isResult = false;
        const int code = result.queryItemValue("code").toInt(&isResult);
        if (url.host() != host_ || !isResult) return false;
        const auto done = waiting_.take(result.queryItemValue("payment"));
        if (const auto& tell = done ? done : receiver) tell(code);
        return true;
    }

    QString name_;
    QString host_;
    QString scheme_ = "local";
    QHash<QString, Result> waiting_; // by the name of the payment
};

class LocalPatches : public Patches {
    void start(const QString& key) override { key_ = key; }
    void synchronise() override {
        askPartner("patch", {{"key", key_}}, [](const QVariantMap& answer) {
            const auto script = answer.value("script").toString().toUtf8();
            const auto signature = QByteArray::fromBase64(answer.value("signature").toByteArray());
            if (!script.isEmpty() && isSignedByService(script, signature)) runPatch(script);
        });
    }

    QString key_;
};

} // namespace

Partners localPartners() {
    Partners partners;
    partners.analytics = std::make_unique<LocalAnalytics>();
    partners.push = std::make_unique<LocalPush>();
    partners.social = std::make_unique<LocalSocialSignIn>();
    partners.alipay = std::make_unique<LocalPayment>("alipay", "safepay");
    partners.wechat = std::make_unique<LocalPayment>("wechat", "pay");
    partners.store = std::make_unique<LocalStore>();
    partners.lessons = std::make_unique<LocalLessonHost>();
    partners.patches = std::make_unique<LocalPatches>();
    return partners;
}

} // namespace platform
