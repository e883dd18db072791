#pragma once

#include <QByteArray>
#include <QString>
#include <QVariantMap>
#include <functional>
#include <memory>

#include "platform/core/Signal.h"
#include "platform/partners/InAppPurchase.h"
#include "platform/partners/LessonHost.h"

namespace platform {

/// Page views, events and crash reports. Sent and forgotten.
class Analytics {
public:
    virtual ~Analytics() = default;
    virtual void start(const QString& key, const QString& applicationVersion) = 0;
    virtual void event(const QString& name, const QVariantMap& attributes = {}) = 0;
    virtual void pageBegins(const QString& name) = 0;
    virtual void pageEnds(const QString& name) = 0;
};

/// Messages pushed to this device.
class Push {
public:
    virtual ~Push() = default;
    virtual void registerDevice() = 0; // answers through one of the next two
    std::function<void(const QByteArray& token)> onToken;
    std::function<void()> onFailure;
    std::function<void(const QVariantMap& payload)> onMessage; // while the application runs
    int badge = 0;
};

/// Signing in with an account of another service.
struct SocialAccount {
    QString token;
    double expires = 0; // Unix time
    QString id;
    QString name;
    QString picture;
};
class SocialSignIn {
public:
    enum class Service { QQ, Weibo };
    virtual ~SocialSignIn() = default;
    virtual void start(Service service, const QString& id, const QString& key,
                       const QString& address) = 0;
    /// `code` is 200 for a success.
    virtual void signIn(Service service,
                        std::function<void(int code, const SocialAccount&)> done) = 0;
    virtual bool handleUrl(const QString& url) = 0; // true: it was the answer of that service
};

/// Paying in another application, which comes back by opening an address in this one.
class Payment {
public:
    /// 0: paid, which only the service can confirm. Anything else: not paid, unless it is
    /// `unheard`.
    using Result = std::function<void(int errorCode)>;
    static constexpr int unheard = -100; // the partner's answer was lost

    virtual ~Payment() = default;
    virtual void start(const QString& id, const QString& description) = 0;
    virtual bool pay(const QVariantMap& order, Result done) = 0; // `done` may be empty
    /// True for the address of a result. It counts only for the payment call that it names. One
    /// that names none may be old or forged: the receiver, if there is one, asks the service.
    virtual bool handleUrl(const QString& url, const Result& receiver) = 0;
};

/// A screen that waits for the result of a payment.
class PaymentReceiver {
public:
    virtual ~PaymentReceiver() = default;
    virtual void onResp(int errorCode) = 0;
};

/// Patches published for this application. Only a script whose signature fits is ever run.
class Patches {
public:
    virtual ~Patches() = default;
    virtual void start(const QString& key) = 0;
    virtual void synchronise() = 0;
};

/// The services behind the application that belong to others. By default they talk to the local
/// service; tests put recording ones here.
struct Partners {
    std::unique_ptr<Analytics> analytics;
    std::unique_ptr<Push> push;
    std::unique_ptr<SocialSignIn> social;
    std::unique_ptr<Payment> alipay;
    std::unique_ptr<Payment> wechat;
    std::unique_ptr<InAppPurchase> store;
    std::unique_ptr<LessonHost> lessons;
    std::unique_ptr<Patches> patches;

    Signal<QString> cameBack; // a partner opens an address without the desktop's help

    static Partners& shared();
};

} // namespace platform
