#include "platform/core/ScreenAwake.h"

#include <QCoreApplication>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusReply>
#include <optional>

#include "platform/core/Clock.h"

namespace platform {
namespace {

int holders = 0;

QDBusMessage askScreenSaver(const char* method, const QVariantList& arguments) {
    const auto* name = "org.freedesktop.ScreenSaver";
    auto question =
        QDBusMessage::createMethodCall(name, "/org/freedesktop/ScreenSaver", name, method);
    question.setArguments(arguments);
    return QDBusConnection::sessionBus().call(question, QDBus::Block, 2000);
}

} // namespace

struct ScreenAwake::Ticket {
    std::optional<uint> number;
};

ScreenAwake::ScreenAwake() : ticket_(std::make_shared<Ticket>()) {
    ++holders;
    onQueue("desktop", [ticket = ticket_, application = QCoreApplication::applicationName()] {
        const QDBusReply<uint> number = askScreenSaver("Inhibit", {application, "正在上课"});
        if (number.isValid()) ticket->number = number.value();
    });
}

ScreenAwake::~ScreenAwake() {
    --holders;
    onQueue("desktop", [ticket = ticket_] {
        if (ticket->number) askScreenSaver("UnInhibit", {*ticket->number});
    });
}

bool ScreenAwake::isWanted() { return holders > 0; }

} // namespace platform
