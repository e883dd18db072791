#pragma once

#include <gtest/gtest.h>

#include <QCoreApplication>
#include <QTemporaryDir>

#include "api/client/HostApplication.h"
#include "api/client/LXBaseCommand.h"
#include "api/client/LXSettings.h"
#include "api/client/ServerConfig.h"
#include "api/client/UserDataCenter.h"
#include "local-service/http/Http.h"
#include "platform/core/Clock.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/CookieStore.h"
#include "platform/net/HttpClient.h"
#include "support/WaitFor.h"

/// Until every request is over, also those that tell nobody.
inline void waitForRequests() {
    waitFor([] { return !platform::HttpClient::shared().isBusy(); });
}

/// What a call sends. "GET", "POST", or "CACHED" for a GET that shows its stored answer first.
struct SentRequest {
    QString request; // "GET /misc/text/get"
    std::function<void(Completion<>)> send;
    QMap<QString, QString> fields;
};

/// A request method of a new command, with its arguments.
template <class Command, class... Parameters>
std::function<void(Completion<>)> sends(void (Command::*method)(Parameters...), auto... arguments) {
    return [=](Completion<> done) { (Command().*method)(arguments..., std::move(done)); };
}

/// The answer as its command reads it from the service's bytes.
template <class Command>
auto answered(const QByteArray& json) {
    Command command;
    command.reader()(JsonDocument(json));
    return command.output;
}

/// The service client with a home of its own, before a server that answers as the test says.
class ApiTest : public testing::Test, protected HostApplication {
protected:
    ApiTest() {
        platform::setHomeFolder(home_.path());
        platform::CookieStore::shared().load();
        HostApplication::setCurrent(this);
        platform::Device::current() = {
            .applicationVersion = "2.1", .systemVersion = "9.3.1", .model = "Phone 7"};
        server_.listen(QHostAddress::LocalHost);
        host_ = "127.0.0.1:" + QString::number(server_.serverPort());
        platform::setSetting("apiUrl", "http://" + host_);
        platform::setSetting("backupListUrl", "http://" + host_);
        platform::setSetting("domain", "a.example,b.example");
        platform::setSetting("legacyDomain", "old.example");
        platform::setSetting("loghits", host_);
        platform::setSetting("requestSalt", "abcdefghijklmnopqr");
        setDefaultConfig();
    }
    ~ApiTest() override {
        bool isWritten = false; // what goes to files in the background
        platform::inBackground([] {}, [&] { isWritten = true; });
        waitFor([&] { return isWritten; });
        HostApplication::setCurrent(nullptr);
    }

    void addUserLoginStateObserver() override { ++gates_; }
    void showUpdateView() override { ++updateAlerts_; }
    void submitTokenInfo() override { ++tokenSubmits_; }

    /// Sends something through a command and waits until it is over. `outcome` then tells how the
    /// request completed: "ok", "failed", or "nothing" for a failure without an answer.
    template <class Send>
    QStringList outcome(Send send) {
        QStringList seen;
        bool ended = false;
        send(Completion<>{[&](LXBaseCommand_output* output, bool failed) {
                              seen << (!output ? "nothing" : failed ? "failed" : "ok");
                          },
                          [&] { ended = true; }});
        waitFor([&] { return ended; });
        return seen;
    }

    void expectSent(const std::vector<SentRequest>& cases) {
        for (const auto& [expected, send, fields] : cases) {
            outcome(send);
            const auto& request = requests_.last();
            const auto method = expected.section(' ', 0, 0);
            EXPECT_EQ(request.method, method == "CACHED" ? "GET" : method);
            EXPECT_EQ(request.path, expected.section(' ', 1));
            auto sent = request.fields;
            EXPECT_EQ(sent.remove("_t"), method == "GET");
            EXPECT_EQ(sent, fields) << expected.toStdString();
        }
    }

    QTemporaryDir home_;
    QMap<QString, local::Answer> answers_; // by path
    QList<local::Request> requests_;
    local::HttpServer server_{[this](const local::Request& request) {
        requests_ << request;
        return answers_.value(request.path, {.body = R"({"state": 1})"});
    }};
    QString host_;
    int gates_ = 0;
    int updateAlerts_ = 0;
    int tokenSubmits_ = 0;
};
