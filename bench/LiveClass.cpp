// The screen of a live class, against the local service in a process of its own:
//   - processor time in the sample class, against mpv playing its picture and speech from a
//   file;
//   - from a frame's arrival at the socket to the screen;
//   - the 5,000th chat row against the 50th;
//   - memory after entering and leaving 100 times, against 10 times.
// live-class [watching] [frames] [memory] [chat] measures only those.
// Run it on a display, with a sound server, for the first two.

#include <sys/socket.h>

#include <QProcess>
#include <QQuickWindow>
#include <algorithm>
#include <cstdio>
#include <mutex>

#include "InClass.h"
#include "MpvProgram.h"
#include "RealTime.h"
#include "kit/base/codec/CRTPPacket.h"
#include "kit/media/video/VideoPacket.h"
#include "live/chat/ChatMarkup.h"
#include "live/chat/ChatView.h"
#include "platform/core/Files.h"
#include "platform/media/MoviePlayer.h"
#include "platform/view/base/Window.h"
#include "support/Figures.h"

namespace {

using namespace std::chrono_literals;
using std::chrono::steady_clock;

ui::View* showEmptyScreen() {
    const auto screen = std::make_shared<ui::Screen>();
    ui::Window::shared().setRoot(screen);
    return screen->view();
}

/// Finds the video frames in what the kit's network thread reads.
class Arrivals {
public:
    void lookAt(std::span<uint8_t> bytes) {
        constexpr int headerSize = 12;
        const std::scoped_lock guard(lock_);
        for (auto rest = bytes; watches_ && rest.size() >= headerSize; rest = rest.subspan(1)) {
            if (rest[0] != 0x80 || rest[1] != videoPayloadType) continue;
            // Any bytes may look like a header, but hardly like the next one of the same source.
            const CRTPPacket header(rest.data(), headerSize);
            const uint16_t before =
                std::exchange(sequences_[header.GetSSRC()], header.GetSequence());
            if (header.GetSequence() == uint16_t(before + 1)) times_.push_back(steady_clock::now());
        }
    }
    void watch() {
        const std::scoped_lock guard(lock_);
        watches_ = true;
    }
    std::vector<steady_clock::time_point> take() {
        const std::scoped_lock guard(lock_);
        return std::exchange(times_, {});
    }

private:
    std::mutex lock_;
    bool watches_ = false;
    std::map<uint32_t, uint16_t> sequences_;
    std::vector<steady_clock::time_point> times_;
} arrivals;

/// Stands between the manager and the video panel. A frame that is left out counts as shown with
/// the next one.
struct FrameWatch : platform::Living, OVBroadcastVideoDelegate {
    void renderVideoFrame(OVBroadcastManager& from, qint64 user,
                          const OVVideoFrame& frame) override {
        std::ranges::copy(arrivals.take(), std::back_inserter(waiting));
        panel->renderVideoFrame(from, user, frame);
    }
    void drawn() {
        for (const auto arrived : std::exchange(waiting, {}))
            delays.push_back((steady_clock::now() - arrived) / 1.0ms);
    }

    OVBroadcastVideoDelegate* panel = manager().videoDelegate();
    std::vector<steady_clock::time_point> waiting;
    std::vector<double> delays;
};

void measureFrames() {
    enterClass();
    run(4s);
    FrameWatch watch;
    const QObject context;
    QObject::connect(ui::Window::shared().quickWindow(), &QQuickWindow::frameSwapped, &context,
                     [&] { watch.drawn(); });
    manager().setVideoDelegate(&watch);
    arrivals.watch();
    run(20s);
    std::printf(
        "%zu frames from the socket to the screen: median %.1f ms, 95 %% within %.1f ms, all "
        "within %.1f ms (goal 40)\n",
        watch.delays.size(), quantile(watch.delays, 0.5), quantile(watch.delays, 0.95),
        quantile(watch.delays, 1));
}

QString filmOfTheTeacher() {
    const QString file = platform::cachesFolder() + "/teacher.flv";
    const QString options =
        "-v error -stream_loop -1 -f rawvideo -pix_fmt yuvj420p -s 320x240 -r 5 -i \"%1\" "
        "-f s16le -ar 16000 -i \"%2\" -t 30 -c:v libx264 -c:a libspeex \"%3\"";
    QProcess::execute("ffmpeg", QProcess::splitCommand(
                                    options.arg(TEACHER_FILM, SAMPLE_RECORDS "/voice.raw", file)));
    return file;
}

void measureWatching() {
    const QString film = filmOfTheTeacher();
    QProcess mpv;
    startMpv(mpv, {"--geometry=375x210", film});
    const double program = percentOfACore(mpv.processId());
    mpv.terminate();
    mpv.waitForFinished();

    auto* movie = showEmptyScreen()->add<ui::MoviePlayer>(QRectF(0, 0, 375, 210));
    movie->setContentUrl(QUrl::fromLocalFile(film));
    movie->play();
    const double library = ownPercentOfACore();

    enterClass();
    const double live = ownPercentOfACore();
    std::printf(
        "of a core: the class %.2f %%, mpv %.2f %%, in our window %.2f %%: %.2f times the "
        "lesser (goal 1.5)\n",
        live, program, library, live / std::min(program, library));
}

void measureChat() {
    auto* list = showEmptyScreen()->add<ChatView>(QRectF(0, 210, 375, 457));
    std::vector<double> times;
    for (int row = 0; row < 5020; ++row) {
        OVChatMessage message;
        message.setRichText(
            chat::chatString(QString("第%1题【微笑】为什么不能直接代换？").arg(row)));
        const double start = processorMilliseconds();
        list->didReceivePublicMessage(manager(), message, {.userName = "李明"});
        ui::Window::shared().renderNow();
        times.push_back(processorMilliseconds() - start);
        if (row < 70 || row > 4950) run(50ms); // the list follows
    }
    const auto around = [&](int row) {
        return quantile({times.begin() + row - 20, times.begin() + row + 20}, 0.5);
    };
    std::printf("chat row 50: %.2f ms, row 5,000: %.2f ms: %.2f times\n", around(50), around(5000),
                around(5000) / around(50));
}

void measureMemory() {
    for (int visit = 1; visit <= 100; ++visit) {
        enterClass();
        // Libraries and fonts come with their first use, which the first visit has time for.
        run(visit == 1 ? 10s : 1200ms);
        showEmptyScreen();
        if (visit != 10 && visit != 100) continue;
        run(3s);
        printMemory(visit);
    }
}

} // namespace

// Takes the place of the C library's, for the kit that is linked into this program.
extern "C" ssize_t recv(int socket, void* bytes, size_t size, int flags) {
    const ssize_t count = recvfrom(socket, bytes, size, flags, nullptr, nullptr);
    if (count > 0) arrivals.lookAt({static_cast<uint8_t*>(bytes), size_t(count)});
    return count;
}

int main(int count, char** arguments) {
    return measureInClass(count, arguments, [] {
        const auto wants = [parts = QCoreApplication::arguments().mid(1)](const char* part) {
            return parts.isEmpty() || parts.contains(part);
        };
        if (wants("watching")) measureWatching();
        if (wants("frames")) measureFrames();
        if (wants("memory")) measureMemory();
        if (wants("chat")) measureChat();
    });
}
