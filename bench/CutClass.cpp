// 20 minutes in the sample class with its connections cut every 30 s: whether chat, sound and
// picture come back each time, and what the process holds. Every fourth cut goes on into the next
// joins. Run it on a display, with a sound server.

#include <arpa/inet.h>

#include <QDeadlineTimer>
#include <QDir>
#include <QElapsedTimer>
#include <cstdio>

#include "InClass.h"
#include "RealTime.h"
#include "live/room/LivePanels.h"

namespace {

using namespace std::chrono_literals;

constexpr int cuts = 40;
constexpr auto period = 30s;

QStringList entriesOf(const QString& folder) {
    return QDir(folder).entryList(QDir::AllEntries | QDir::System | QDir::NoDotAndDotDot);
}

/// Resets every connection of this process to the servers of the class, and counts them.
int cut() {
    int count = 0;
    for (const auto& name : entriesOf("/proc/self/fd")) {
        sockaddr_in peer{};
        socklen_t size = sizeof peer;
        getpeername(name.toInt(), reinterpret_cast<sockaddr*>(&peer), &size);
        if (peer.sin_family != AF_INET || peer.sin_addr.s_addr != inet_addr("127.0.0.2")) continue;
        const sockaddr nowhere{AF_UNSPEC, {}};
        count += connect(name.toInt(), &nowhere, sizeof nowhere) == 0;
    }
    return count;
}

/// Stands between the manager and the chat list.
struct ChatWatch : platform::Living, OVBroadcastChatDelegate {
    void didReceivePublicMessage(OVBroadcastManager& from, const OVChatMessage& message,
                                 const OVUserInfo& user) override {
        answers += message.richText().contains("@小雨");
        list->didReceivePublicMessage(from, message, user);
    }

    OVBroadcastChatDelegate* list = manager().chatDelegate();
    int answers = 0;
};

struct SoundWatch : platform::Living, OVBroadcastAudioDelegate {
    void speakerAudioWaveValue(OVBroadcastManager&, qint64 level) override { sounds += level > 0; }

    int sounds = 0;
};

bool ask() {
    OVChatMessage message;
    message.setText("<span>老师还在吗</span>");
    message.setRichText("老师还在吗");
    return manager().sendMessageToPublic(message);
}

QImage videoOnScreen() {
    const auto* panel = static_cast<LXOVVideoLiveView*>(manager().videoDelegate());
    return ui::Window::shared().picture(1).copy(
        panel->convertTo(nullptr, panel->bounds()).toRect());
}

void measure() {
    enterClass();
    run(10s);
    ChatWatch chat;
    manager().setChatDelegate(&chat);
    SoundWatch sound;
    manager().setAudioDelegate(&sound);
    std::printf(
        "connections cut; seconds until joined, answered by the teacher, her voice, picture "
        "moving (-1: never); threads, descriptors\n");
    for (int round = 1; round <= cuts; ++round) {
        const QDeadlineTimer end(period);
        QElapsedTimer sinceCut;
        sinceCut.start();
        const auto secondsUntil = [&](const auto& happened) {
            for (; !end.hasExpired(); run(100ms)) {
                if (happened()) return double(sinceCut.elapsed()) / 1000;
            }
            return -1.0;
        };

        int connections = cut();
        for (const QDeadlineTimer trouble(round % 4 ? 0s : 7s); !trouble.hasExpired(); run(2ms))
            connections += cut();
        run(500ms);
        const double joined = secondsUntil(ask);
        const double answered =
            secondsUntil([&, before = chat.answers] { return chat.answers > before; });
        // Her picture is still while she pauses.
        const double heard =
            secondsUntil([&, before = sound.sounds] { return sound.sounds > before; });
        const double moving =
            secondsUntil([before = videoOnScreen()] { return videoOnScreen() != before; });
        run(std::chrono::milliseconds(end.remainingTime()));
        std::printf("%2d %5.1f %5.1f %5.1f %5.1f %3lld %3lld  ", connections, joined, answered,
                    heard, moving, entriesOf("/proc/self/task").size(),
                    entriesOf("/proc/self/fd").size());
        printMemory(round);
        std::fflush(stdout);
    }
    ui::Window::shared().setRoot(std::make_shared<ui::Screen>());
}

} // namespace

int main(int count, char** arguments) { return measureInClass(count, arguments, measure); }
