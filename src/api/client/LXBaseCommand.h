#pragma once

#include <QString>
#include <QVariantMap>
#include <concepts>
#include <functional>
#include <memory>

#include "api/client/Mapper.h"
#include "platform/core/Weakly.h"

// A command is one request of the service with its answer. Writing one takes its request fields,
// its answer and a line for each way to send it; what has no fields of its own is an alias:
//
//     struct LXTextCommand_input {
//         QString position;
//         int psize = 10; // a default
//         static void fields(auto& m, auto&& field) { field(NAMED(position, psize)); }
//     };
//
//     struct LXTextCommand_output : LXBaseCommand_output {
//         QString text;
//         static void fields(auto& m, auto&& field) { field("res.text", m.text); }
//     };
//
//     class LXTextCommand : public LXCommand<LXTextCommand_input, LXTextCommand_output> {
//     public:
//         LXTextCommand() : LXCommand("/misc/text/get") {}
//         void getTextWithPosition(const QString& position, Completion complete) {
//             input.position = position;
//             startGetWithComplete(std::move(complete));
//         }
//     };
//
// Mapper.h says what the types of fields mean. Null texts and empty optionals are not sent, numbers
// always are. A method that sends many fields takes the whole input, whose callers name each of
// them. A list that comes in pages is an LXListCommand.
//
// Using one: the command need not outlive its request, the caller is held weakly.
//
//     LXTextCommand().getTextWithPosition("1", weakly(this, [this](auto* output, bool failed) {
//         if (failed) return toastFailure(output);
//         hint_->setText(output->text);
//     }));

/// What every answer carries.
struct LXBaseCommand_output {
    qint64 state = 0; // above 0 is success; some commands give it a meaning of its own
    qint64 errcode = 0;
    QString errmsg;  // for the user
    QString version; // of the service's interface
    Payload res;

    static constexpr bool isStored = false; // reading the answer changes the user's record
    static void fields(auto&, auto&&) {}
};

/// No fields; a GET still sends its time.
struct LXBaseCommand_input {
    static void fields(auto&, auto&&) {}
};

/// For a command that sends nothing at all.
struct LXNoInput {
    static void fields(auto&, auto&&) {}
};

/// What to do with an answer: `complete` gets it, or null when no usable one came, and whether the
/// request failed. A cached request may complete twice, first with the stored answer. A request
/// that is refused because the sign-in has ended doesn't complete, nor does the record of a user
/// who has left. `ended` always runs, once, when the request is over and before its last
/// completion: indicators end there.
template <class Output = LXBaseCommand_output>
struct Completion {
    std::function<void(Output* output, bool failed)> complete;
    std::function<void()> ended;

    Completion() = default;
    Completion(std::nullptr_t, std::function<void()> ended = {}) : ended(std::move(ended)) {}
    template <std::invocable<Output*, bool> Function>
    Completion(Function complete, std::function<void()> ended = {})
        : complete(std::move(complete)), ended(std::move(ended)) {}
    template <class General> // what takes any answer takes this one
    requires std::derived_from<Output, General>
    Completion(Completion<General> other)
        : complete(std::move(other.complete)), ended(std::move(other.ended)) {}
};

class LXBaseCommand : public platform::Living {
public:
    /// Makes the command's output from an answer, which is an object; works on when the command is
    /// gone.
    using Reader = std::function<std::shared_ptr<LXBaseCommand_output>(const JsonDocument&)>;

    virtual ~LXBaseCommand() = default;

    QString baseUrl; // the configured address of the service
    QString path;
    /// Whether the request changes nothing at the service, so that it may share a connection and go
    /// again. Unless a command says otherwise, this is so for a GET and not for a POST.
    std::optional<bool> mayRepeat;
    /// Whether the request reads or changes the student's record. Such requests go out one after
    /// the other: so the last thing that she did counts, at the service and here.
    bool isInTurn = false;

    virtual QVariantMap form() const = 0; // the request fields as they are sent
    virtual bool sendsTime() const = 0;
    virtual bool storesAnswer() const = 0;
    virtual Reader reader() = 0;

protected:
    explicit LXBaseCommand(const QString& path);

    void sendGet(Completion<> complete);
    void sendPost(Completion<> complete);
    void sendCached(const QString& cacheName, Completion<> complete);
    void sendFile(const QString& filePath, const QString& keyName, Completion<> complete);
    static void readEnvelope(LXBaseCommand_output& output, const JsonDocument& answer);
};

template <class Input = LXBaseCommand_input, class Output = LXBaseCommand_output>
class LXCommand : public LXBaseCommand {
public:
    using Completion = ::Completion<Output>;

    Input input;
    std::shared_ptr<Output> output = std::make_shared<Output>(); // the last answer, never null

    void startGetWithComplete(Completion complete) { sendGet(plain(std::move(complete))); }
    void startPostWithComplete(Completion complete) { sendPost(plain(std::move(complete))); }
    void startCacheName(const QString& name, Completion complete) {
        sendCached(name, plain(std::move(complete)));
    }
    void startUploadFilePath(const QString& path, const QString& keyName, Completion complete) {
        sendFile(path, keyName, plain(std::move(complete)));
    }

    QVariantMap form() const override { return toDictionary(input); }
    bool sendsTime() const override { return !std::same_as<Input, LXNoInput>; }
    bool storesAnswer() const override { return Output::isStored; }
    Reader reader() override {
        return [this, life = life()](const JsonDocument& answer) {
            auto read = std::make_shared<Output>();
            readEnvelope(*read, answer);
            mapper::set(*read, answer.root());
            if (!life.expired()) output = read;
            return read;
        };
    }

protected:
    explicit LXCommand(const QString& path) : LXBaseCommand(path) {}

private:
    static ::Completion<> plain(Completion complete) {
        if (!complete.complete) return {nullptr, std::move(complete.ended)};
        return {
            [complete = std::move(complete.complete)](LXBaseCommand_output* output, bool failed) {
                complete(static_cast<Output*>(output), failed);
            },
            std::move(complete.ended)};
    }
};
