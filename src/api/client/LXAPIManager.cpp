#include "api/client/LXAPIManager.h"

#include <algorithm>
#include <deque>
#include <map>

#include "api/client/DeviceIdentity.h"
#include "api/client/HostApplication.h"
#include "api/client/LXLogManager.h"
#include "api/client/Outbox.h"
#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"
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

/// A request under way. Its command may be gone by the time the answer comes.
struct Call {
    Call(HttpRequest request, LXBaseCommand& command, Completion<> completion)
        : request(std::move(request)),
          baseUrl(command.baseUrl),
          path(command.path),
          read(command.reader()),
          storesAnswer(command.storesAnswer()),
          isInTurn(command.isInTurn),
          completion(std::move(completion)) {}

    HttpRequest request;
    QString baseUrl;
    QString path;
    LXBaseCommand::Reader read;
    bool storesAnswer;
    bool isInTurn;
    Completion<> completion;
    QDateTime started = platform::Clock::date();
    int signIn = UserDataCenter::signIn(); // once another has taken its place, the answer is late

    /// Null when the answer is no object.
    std::shared_ptr<LXBaseCommand_output> mapData(const QByteArray& body) const {
        const JsonDocument answer(body);
        if (!answer.root().isObject()) return nullptr;
        LXNetCompleteManager::creatAndLogWithURL(baseUrl, path, answer, started,
                                                 platform::Clock::date());
        return read(answer);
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
    request.takesCookies = [signIn = call.signIn] { return signIn == UserDataCenter::signIn(); };
    platform::SecretStore::whenReady(
        [request = std::move(request), received = std::move(received)]() mutable {
            request.headers = identityHeaders() + request.headers;
            if (request.method != Method::Get) {
                QVariantMap form;
                for (const auto& [name, value] : request.fields) form[name] = value;
                request.headers.append({"QP-UKEY", getUKey(form)});
            }
            HttpClient::shared().send(request, std::move(received));
        });
}

/// Ends the request. Returns an answer that holds for the present sign-in.
std::shared_ptr<LXBaseCommand_output> receive(const Call& call, const HttpAnswer& answer) {
    // Reading an answer may itself begin or end a sign-in, so this comes first.
    const bool isLate = call.signIn != UserDataCenter::signIn();
    const bool isWanted = call.completion.complete && !(call.storesAnswer && isLate);
    const auto output = isWanted && answer.ok ? call.mapData(answer.body) : nullptr;
    platform::call(call.completion.ended);
    if (!isWanted) return nullptr;

    if (!output || output->state != sessionExpired) {
        call.completion.complete(output.get(), !output || output->state <= 0);
    } else if (!isLate) {
        HostApplication::current().whenRefused(output->errmsg);
    }
    const bool isUpload = call.request.method == Method::Upload;
    if (output && !isUpload && platform::intValue(output->version) > interfaceVersion)
        HostApplication::current().showUpdateView();
    if (output) Outbox::ofStudent().serviceAnswered(answer.sentAt);
    return isLate ? nullptr : output;
}

/// The requests that go out one after the other (LXBaseCommand::isInTurn). Each sign-in has a queue
/// of its own, so that no student waits for another one's. The first of a queue is under way; what
/// is requested while its answer is handled comes behind those that wait.
std::map<int, std::deque<Call>> callsInTurn;

void sendFirst(int signIn) {
    auto& calls = callsInTurn[signIn];
    transmit(calls.front(), [signIn, &calls](const HttpAnswer& answer) {
        receive(calls.front(), answer);
        calls.pop_front();
        while (!calls.empty() && signIn != UserDataCenter::signIn()) {
            platform::call(calls.front().completion.ended);
            calls.pop_front();
        }
        if (calls.empty()) callsInTurn.erase(signIn);
        else sendFirst(signIn);
    });
}

void send(const Call& call) {
    if (!call.isInTurn)
        return transmit(call, [call](const HttpAnswer& answer) { receive(call, answer); });
    auto& calls = callsInTurn[call.signIn];
    calls.push_back(call);
    if (calls.size() == 1) sendFirst(call.signIn);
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
    send({std::move(request), command, std::move(completion)});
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
            const auto output = receive(call, answer);
            if (output && output->state > 0) cache.write(key, {{"answer", answer.body}});
        };
        if (lookup->done) lookup->next();
    });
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
