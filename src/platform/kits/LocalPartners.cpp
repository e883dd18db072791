#include "platform/kits/LocalPartners.h"

#include <QJsonDocument>
#include <QJsonObject>

#include "platform/core/Clock.h"
#include "platform/core/Secrets.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/kits/SignedPatch.h"
#include "platform/net/HttpClient.h"

namespace platform {
namespace {

using namespace std::chrono_literals;
using Reply = std::function<void(const QVariantMap&)>; // empty when the partner is away

/// Asks the page of a partner.
void ask(const QString& page, const Fields& fields, Reply reply) {
    const auto address = setting("partners");
    if (address.isEmpty()) {
        if (reply) later([reply = std::move(reply)] { reply({}); });
        return;
    }
    HttpRequest request;
    request.url = address + "/partner/" + page;
    request.fields = fields;
    HttpClient::shared().send(request, [reply = std::move(reply)](const HttpAnswer& answer) {
        const auto json = answer.ok ? answer.json() : std::nullopt;
        if (reply) reply(json ? json->toObject().toVariantMap() : QVariantMap());
    });
}

class LocalAnalytics : public Analytics {
    void start(const QString&, const QString& version) override {
        send("start", {{"version", version}});
    }
    void event(const QString& name, const QVariantMap& attributes) override {
        Fields fields{{"name", name}};
        for (const auto& [key, value] : attributes.asKeyValueRange())
            fields.append({key, value.toString()});
        send("event", fields);
    }
    void pageBegins(const QString& name) override { send("begin", {{"page", name}}); }
    void pageEnds(const QString& name) override { send("end", {{"page", name}}); }

    static void send(const QString& kind, const Fields& fields) {
        ask("analytics/" + kind, fields, {});
    }
};

/// Registers with the service, as soon as that is there, and asks it now and then for new messages.
class LocalPush : public Push, public Living {
    void registerDevice() override {
        const auto token = md5(installationId().toUtf8()).toLatin1();
        ask("push/register", {{"token", token}},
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
        ask("push/next", {{"token", token}}, weakly(this, [this](const QVariantMap& message) {
                if (message.contains("aps") && onMessage) onMessage(message);
            }));
    }

    Timer poll_;
};

class LocalSocialSignIn : public SocialSignIn {
    void start(Service, const QString&, const QString&, const QString&) override {}
    void signIn(Service service, std::function<void(int, const SocialAccount&)> done) override {
        ask("social", {{"service", service == Service::QQ ? "qq" : "weibo"}},
            [done = std::move(done)](const QVariantMap& answer) {
                done(answer.value("code").toInt(),
                     {answer.value("token").toString(), answer.value("expires").toDouble(),
                      answer.value("id").toString(), answer.value("name").toString(),
                      answer.value("picture").toString()});
            });
    }
    bool handleUrl(const QString&) override { return false; }
};

class LocalPayment : public Payment {
public:
    explicit LocalPayment(const QString& name) : name_(name) {}

private:
    void start(const QString&, const QString&) override {}
    bool pay(const QVariantMap& order, Reply done) override {
        Fields fields{{"by", name_}};
        for (const auto& [key, value] : order.asKeyValueRange())
            fields.append({key, value.toString()});
        ask("pay", fields, std::move(done));
        return true;
    }
    bool handleUrl(const QString&) override { return false; }

    QString name_;
};

class LocalPatches : public Patches {
    void start(const QString& key) override { key_ = key; }
    void synchronise() override {
        ask("patch", {{"key", key_}}, [](const QVariantMap& answer) {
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
    partners.alipay = std::make_unique<LocalPayment>("alipay");
    partners.wechat = std::make_unique<LocalPayment>("wechat");
    partners.patches = std::make_unique<LocalPatches>();
    return partners;
}

} // namespace platform
