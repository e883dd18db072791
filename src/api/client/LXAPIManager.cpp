#include "api/client/LXAPIManager.h"

#include <algorithm>

#include "api/client/DeviceIdentity.h"
#include "api/client/HostApplication.h"
#include "api/client/LXLogManager.h"
#include "api/client/UserDataCenter.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Secrets.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"

using platform::HttpAnswer;
using platform::HttpClient;
using platform::HttpRequest;
using Method = HttpRequest::Method;

namespace {

constexpr int sessionExpired = -100000;
constexpr int interfaceVersion = 5;

int refusedSessions = 0; // since the launch

/// The sign-in that a request was sent with (none is one too), and whether another one had taken
/// its place when the answer came.
class SignIn {
public:
    /// The first call counts, which comes before the answer's own cookies are stored.
    void answerComes() {
        if (!present_) present_.emplace();
    }
    bool hasChanged() const { return present_ != sent_; }
    bool wasReplaced() const { return hasChanged() && !present_->session.isEmpty(); }

private:
    /// The service may give a student who comes back the same session.
    struct Moment {
        QString session = UserDataCenter::session();
        int refused = refusedSessions;
        bool operator==(const Moment&) const = default;
    };
    Moment sent_;
    std::optional<Moment> present_;
};

/// A request under way. Its command may be gone by the time the answer comes.
struct Call {
    Call(HttpRequest request, LXBaseCommand& command, Completion<> completion)
        : request(std::move(request)),
          baseUrl(command.baseUrl),
          path(command.path),
          read(command.reader()),
          storesAnswer(command.storesAnswer()),
          completion(std::move(completion)) {}

    HttpRequest request;
    QString baseUrl;
    QString path;
    LXBaseCommand::Reader read;
    bool storesAnswer;
    Completion<> completion;
    QString student = UserDataCenter::defaultCenter().uid; // whose screen asked, if anybody's
    QDateTime started = platform::Clock::date();
    std::shared_ptr<SignIn> signIn = std::make_shared<SignIn>();

    /// Null when the answer is no object.
    std::shared_ptr<LXBaseCommand_output> mapData(const QByteArray& body) const {
        const JsonDocument answer(body);
        if (!answer.root().isObject()) return nullptr;
        LXNetCompleteManager::creatAndLogWithURL(baseUrl, path, answer, started,
                                                 platform::Clock::date());
        return read(answer);
    }

    /// What would change the sign-in counts only for the one under which it was asked.
    bool isWanted() const { return completion.complete && !(storesAnswer && signIn->hasChanged()); }

    /// Ends the request. Null when no answer came or nobody waits for it.
    std::shared_ptr<LXBaseCommand_output> end(const HttpAnswer& answer) const {
        const bool isRead = isWanted() && answer.ok;
        auto output = isRead ? mapData(answer.body) : nullptr;
        if (completion.ended) completion.ended();
        return output;
    }

    void complete(LXBaseCommand_output* output) const {
        if (isWanted()) completion.complete(output, !output || output->state <= 0);
    }
};

void addExtraHeader(HttpRequest& request) { request.headers += targetHeaders(); }

void addStartLog(const LXBaseCommand& command, const QVariantMap& form) {
    LXNetStartLogManager::creatAndLogSoapStart(command.baseUrl, command.path, form);
}

HttpRequest makeRequest(const LXBaseCommand& command, Method method) {
    const auto form = command.form();
    HttpRequest request;
    request.method = method;
    request.mayRepeat = command.mayRepeat.value_or(method == Method::Get);
    request.url = command.baseUrl + command.path;
    addExtraHeader(request);
    request.headers.append({"User-Agent", userAgent()});
    for (auto field = form.begin(); field != form.end(); ++field)
        request.fields.append({field.key(), textOf(*field)});
    request.accepted = QStringList{"text/html", "image/gif"}; // the JSON types are failures too
    addStartLog(command, form);
    return request;
}

/// Adds what names the device, which a new installation may have to wait for, and sends.
void transmit(const Call& call, HttpClient::Completion received) {
    auto request = call.request;
    request.takesCookies = [signIn = call.signIn] {
        signIn->answerComes();
        return !signIn->hasChanged();
    };
    auto completion = [signIn = call.signIn, received = std::move(received)](const auto& answer) {
        signIn->answerComes();
        received(answer);
    };
    platform::SecretStore::whenReady(
        [request = std::move(request), completion = std::move(completion)]() mutable {
            request.headers = identityHeaders() + request.headers;
            if (request.method != Method::Get) {
                QVariantMap form;
                for (const auto& [name, value] : request.fields) form[name] = value;
                request.headers.append({"QP-UKEY", getUKey(form)});
            }
            HttpClient::shared().send(request, std::move(completion));
        });
}

bool receive(const Call& call, const HttpAnswer& answer);

void send(const Call& call) {
    transmit(call, [call](const HttpAnswer& answer) { receive(call, answer); });
}

/// What was refused because the sign-in had ended, until a student is there again.
std::vector<Call>& refusedCalls() {
    static auto* calls = new std::vector<Call>;
    return *calls;
}

/// Only for the student who has asked: another one has screens of her own.
void repeat(Call call) {
    if (!call.student.isEmpty() && call.student != UserDataCenter::defaultCenter().uid) return;
    call.completion.ended = {}; // has run
    call.started = platform::Clock::date();
    call.signIn = std::make_shared<SignIn>();
    send(call);
}

/// The service no longer knows the user. What it says about an earlier sign-in doesn't concern the
/// present one.
void refused(const Call& call) {
    const bool isSignedIn = call.signIn->wasReplaced();
    if (call.request.method == Method::Get && !call.storesAnswer)
        isSignedIn ? repeat(call) : refusedCalls().push_back(call);
    if (isSignedIn) return;
    if (!UserDataCenter::session().isEmpty()) {
        ++refusedSessions;
        UserDataCenter::endSession();
    }
    HostApplication::current().addUserLoginStateObserver();
}

/// Tells whether the request succeeded.
bool receive(const Call& call, const HttpAnswer& answer) {
    const auto output = call.end(answer);
    if (output && output->state == sessionExpired) {
        refused(call);
    } else {
        call.complete(output.get());
    }
    if (output && platform::intValue(output->version) > interfaceVersion)
        HostApplication::current().showUpdateView();
    return output && output->state > 0;
}

} // namespace

LXAPIManager& LXAPIManager::sharedManager() {
    static LXAPIManager manager;
    return manager;
}

void LXAPIManager::startGet(LXBaseCommand& command, Completion<> completion) {
    auto request = makeRequest(command, Method::Get);
    if (command.sendsTime())
        request.fields.append({"_t", platform::format("%0.0f", platform::Clock::unixTime())});
    send({std::move(request), command, std::move(completion)});
}

void LXAPIManager::startPost(LXBaseCommand& command, Completion<> completion) {
    send({makeRequest(command, Method::Post), command, std::move(completion)});
}

void LXAPIManager::uploadFilePath(const QString& path, const QString& keyName,
                                  LXBaseCommand& command, Completion<> completion) {
    auto request = makeRequest(command, Method::Upload);
    request.filePath = path;
    request.filePart = keyName;
    const Call call(std::move(request), command, std::move(completion));
    transmit(call, [call](const HttpAnswer& answer) { call.complete(call.end(answer).get()); });
}

void LXAPIManager::startCacheName(const QString& name, LXBaseCommand& command,
                                  Completion<> completion) {
    struct Lookup {
        bool done = false;
        std::function<void()> next;
    };
    const Call call(makeRequest(command, Method::Get), command, std::move(completion));
    const auto lookup = std::make_shared<Lookup>();
    const platform::DiskCache cache(platform::cachesFolder(), name);
    const auto key = command.baseUrl + command.path;

    cache.read(key, [call, lookup](const std::optional<QVariantMap>& stored) {
        const auto body = stored ? stored->value("answer").toByteArray() : QByteArray();
        if (const auto output = call.completion.complete ? call.mapData(body) : nullptr)
            call.completion.complete(output.get(), false);
        lookup->done = true;
        if (lookup->next) lookup->next();
    });
    transmit(call, [=](const HttpAnswer& answer) {
        // The stored answer is the older one, so it always goes first.
        lookup->next = [=] {
            if (receive(call, answer) && !call.signIn->hasChanged())
                cache.write(key, {{"answer", answer.body}});
        };
        if (lookup->done) lookup->next();
    });
}

void LXAPIManager::repeatRefused() {
    for (auto& call : std::exchange(refusedCalls(), {})) repeat(std::move(call));
}

platform::Fields identityHeaders() {
    return {{"QP-APPTYPE", clientType},          {"QP-APPVERS", QString::number(interfaceVersion)},
            {"QP-APPVER", applicationVersion()}, {"QP-UUID", getUUID()},
            {"QP-SYSVER", systemVersion()},      {"QP-SYSDEV", deviceModel()},
            {"QP-APPCHG", salesChannel}};
}

platform::Fields targetHeaders() {
    const auto& user = UserDataCenter::defaultCenter();
    return {{"QP-SCHID", user.schid}, {"QP-SPEID", user.speid}, {"QP-YEAR", user.year}};
}

QString userAgent() {
    // The service knows this text as it is, with its two blanks and without a closing parenthesis.
    return QString("Corvina VozUre/1.0 (Corvina-IOS/%1;  iOS/%2; %3")
        .arg(applicationVersion(),
             platform::format("%0.2f", platform::Device::current().systemVersionNumber()),
             deviceModel());
}

QString getUKey(const QVariantMap& form) {
    auto names = form.keys();
    std::stable_sort(names.begin(), names.end(), [](const QString& a, const QString& b) {
        return a.compare(b, Qt::CaseInsensitive) < 0;
    });
    QStringList values;
    for (const auto& name : names) values << textOf(form[name]);
    const auto digest = platform::md5(values.join(',').toUtf8());
    return platform::md5(
        QStringList{getUUID(), digest, platform::setting("requestSalt")}.join(',').toUtf8());
}
