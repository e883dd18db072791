#pragma once

#include "ApiTest.h"
#include "api/account/LXLoginCommand.h"
#include "local-service/http/Service.h"
#include "platform/net/HttpClient.h"

/// The service client before the sample world of the local service, signed in as 小雨.
class WorldTest : public ApiTest {
protected:
    WorldTest() {
        platform::setSetting("apiUrl", "http://" + service_.address());
        QFile::remove(serverConfigPath());
        setDefaultConfig();
        outcome(sends(&LXLoginCommand::requestWithDictionary,
                      LXLoginCommand_input{.email = "小雨", .passwd = "123456"}));
    }

    /// The answer to a request method of a new command.
    template <class Command, class... Parameters>
    auto ask(void (Command::*method)(Parameters...), auto... arguments) {
        Command command;
        outcome([&](Completion<> done) { (command.*method)(arguments..., std::move(done)); });
        return command.output;
    }
    /// The body of an answer; null when it is none.
    QByteArray fetch(const QString& path) {
        std::optional<platform::HttpAnswer> answer;
        platform::HttpRequest request;
        request.url = "http://" + service_.address() + path;
        platform::HttpClient::shared().send(request, [&](const auto& come) { answer = come; });
        waitFor([&] { return answer.has_value(); });
        return answer->ok ? answer->body : QByteArray();
    }

    local::Service service_;
};
