/*
 * Plays real movies from files, from the local service and from small TCP servers that answer
 * badly on purpose. The fixture puts a player on a red page in the shared window and notes its
 * signals as words, so that a test can compare the whole course of a playback as one string.
 * Positions are polled while the movie runs in real time, and tests start near the end or raise
 * the rate to stay short. Others look at the pixels of the window, or stop and kill the sound
 * server during playback.
 */
#include "platform/media/MoviePlayer.h"

#include <gtest/gtest.h>

#include <QTcpSocket>
#include <QTransform>
#include <QtEndian>

#include "local-service/http/Service.h"
#include "platform/core/Files.h"
#include "platform/view/base/Window.h"
#include "support/Hands.h"
#include "support/WaitFor.h"
#include "support/kit/SoundServer.h"

using namespace std::chrono_literals;
using ui::MoviePlayer;

namespace {

/// With the sample lesson of the local service: a minute, blue, 16:9. Movies take their own time,
/// so no more than moments of it are played.
class Movie : public testing::Test, public platform::Living {
protected:
    Movie() {
        // Nothing should be heard, and the red page shows wherever the blue film does not cover
        // it.
        MoviePlayer::setVolume(0);
        ui::Window::shared().show();
        page->setBackgroundColor(Qt::red);
        player->durationAvailable.connect(this, [this] { events << "duration"; });
        player->loadStateChanged.connect(this, [this] {
            // The words are picked by the number of the state, so their order must follow the
            // enumeration.
            loads << QStringList{"unknown", "playable", "stalled"}[int(player->loadState())];
        });
        player->playbackStateChanged.connect(this, [this] {
            events << QStringList{"stopped", "playing", "paused"}[int(player->playbackState())];
        });
        player->finished.connect(this, [this](MoviePlayer::Finish reason) {
            events << (reason == MoviePlayer::Finish::Ended ? "ended" : "error");
        });
    }
    // The window is shared by all tests and would otherwise keep the page, and the player on it,
    // for the next one.
    ~Movie() override { page->removeFromSuperview(); }

    QUrl online(const QString& name) const {
        return "http://" + service.address() + "/partner/lesson/files/" + name;
    }
    QByteArray bytes() const {
        QByteArray movie;
        // The answer is written into a local variable, so the function must not return before the
        // client is idle.
        platform::HttpClient::shared().send({.url = online("movie.mp4").toString()},
                                            [&](const auto& answer) { movie = answer.body; });
        waitFor([] { return !platform::HttpClient::shared().isBusy(); });
        return movie;
    }
    // The default name has a space, a Chinese character and an ending that does not fit a movie,
    // so the player cannot rely on the name.
    static QUrl file(const QByteArray& content, const QString& name = "课 1.pcm") {
        const auto path = platform::documentsFolder() + "/" + name;
        platform::replaceFile(path, content);
        return QUrl::fromLocalFile(path);
    }

    void play(const QUrl& url, double from = 0) {
        player->setContentUrl(url);
        // Cleared after the address is set and before play(), so that a stop of the previous movie
        // is not counted with this one.
        events.clear();
        player->play();
        if (from > 0) player->setCurrentPlaybackTime(from);
    }
    std::string untilFinished() {
        const auto isOver = [this] { return events.contains("ended") || events.contains("error"); };
        // A busy machine plays slowly: the patience ends only where the movie stands still.
        while (!isOver()) {
            const double before = player->currentPlaybackTime();
            waitFor([&] { return isOver() || player->currentPlaybackTime() != before; });
        }
        return hands::joined(events);
    }

    local::Service service;
    ui::View* page = ui::Window::shared()
                         .layer(ui::Window::Layer::Overlay)
                         ->add<ui::View>(QRectF(0, 0, 320, 320));
    MoviePlayer* player = page->add<MoviePlayer>(page->bounds());
    QStringList events;
    QStringList loads;
};

TEST_F(Movie, PlaysFilesAndPlayListsToTheirEnd) {
    for (const auto& url : {file(bytes()), online("movie.mp4"), online("list.m3u8")}) {
        SCOPED_TRACE(url.toString().toStdString());
        // Half a second of the minute remains to be played.
        play(url, 59.5);
        EXPECT_EQ(untilFinished(), "playing, duration, stopped, ended");
        EXPECT_NEAR(player->duration(), 60, 0.3);
        EXPECT_NEAR(player->currentPlaybackTime(), 60, 0.3);
    }
}

TEST_F(Movie, IsSeenAsLargeAsItFitsUntilItIsStopped) {
    const auto colorAt = [](int x, int y) {
        return ui::Window::shared().picture(1).pixelColor(x, y);
    };
    const auto isBlue = [&](int x, int y) {
        // False on the red page, where blue is 0, and true on the film.
        return colorAt(x, y).blue() > 3 * colorAt(x, y).red();
    };
    player->setContentUrl(file(bytes()));
    player->prepareToPlay();
    // At 16:9 the film is 320x180 in the square page, which leaves (320 - 180) / 2 = 70 rows free
    // above and below. Rows 72 and 248 are therefore just inside, and row 68 is outside.
    waitFor([&] { return isBlue(2, 72) && isBlue(317, 248); });
    EXPECT_EQ(colorAt(160, 68), Qt::red);

    player->setFrame(0, 0, 320, 90);
    // A height of 90 gives a width of 160 and margins of 80, so the film begins between columns 78
    // and 82.
    waitFor([&] { return isBlue(82, 2) && !isBlue(78, 2); });
    player->stop();
    EXPECT_EQ(colorAt(82, 2), Qt::red);
}

/// Phones only note in the film how they were held: in `matrix`, its way to an upright picture.
QByteArray held(QByteArray movie, const QTransform& matrix) {
    // The first five entries in the order in which the film stores them; the third is 0 for a
    // rotation.
    const double entries[] = {matrix.m11(), matrix.m12(), 0, matrix.m21(), matrix.m22()};
    // Each track has a header of its own, so all that are found get the same matrix.
    for (auto at = movie.indexOf("tkhd"); at >= 0; at = movie.indexOf("tkhd", at + 1)) {
        // The matrix begins 44 bytes after the start of the name "tkhd". Entries are big-endian
        // with 16 binary places, so 1.0 is stored as 0x10000.
        for (int i = 0; i < 5; ++i)
            qToBigEndian(qint32(entries[i] * 0x10000), movie.data() + at + 44 + 4 * i);
    }
    return movie;
}

TEST_F(Movie, StandsUprightHoweverThePhoneWasHeld) {
    const auto movie = bytes();
    for (const int angle : {0, 90, 180, 270}) {
        SCOPED_TRACE(angle);
        const auto turn = QTransform().rotate(angle);
        player->setContentUrl(file(held(movie, turn)));
        player->prepareToPlay();
        waitFor([this] { return !player->pictureSize().isEmpty(); });
        EXPECT_EQ(player->pictureSize(), angle % 180 == 0 ? QSize(320, 180) : QSize(180, 320));
        // The film's slide is white at its lower left, and blue at its lower right.
        const auto picture = ui::Window::shared().picture(1);
        const auto colorAt = [&](double x, double y) {
            // Points are measured from the middle of the upright film, turned like the film and
            // moved to the page's middle. At 90 degrees (-140, 78) becomes (-78, -140) and is
            // looked up at (82, 20).
            return picture.pixelColor((turn.map(QPointF(x, y)) + QPointF(160, 160)).toPoint());
        };
        EXPECT_GT(colorAt(-140, 78).red(), 200);
        EXPECT_LT(colorAt(140, 78).red(), 100);
    }
}

TEST_F(Movie, APlayListBeginsWithItsFirstPicture) {
    const auto begins = [this] {
        waitFor([this] { return loads.contains("playable") && !player->pictureSize().isEmpty(); });
        // Lets it play for a moment: a start at some later part of the list would then show in the
        // position.
        runFor(300ms);
        EXPECT_LT(player->currentPlaybackTime(), 5);
        EXPECT_EQ(player->playbackState(), MoviePlayer::PlaybackState::Playing);
    };
    play(online("list.m3u8"));
    begins();

    play(online("list.m3u8"), 45);
    // Waits until it really plays there, so that the way back to 0 starts from a late part of the
    // list.
    waitFor([this] { return player->currentPlaybackTime() > 45; });
    player->setCurrentPlaybackTime(0);
    begins();
}

TEST_F(Movie, SoundAloneBeginsWithItsFirstSecond) {
    play(file(QByteArray::fromHex("52494646a438010057415645666d7420" // 10 s of silence
                                  "1000000001000100401f0000401f0000"
                                  "010008006461746180380100") +
              QByteArray(80'000, '\x80')),
         5);
    waitFor([this] { return player->currentPlaybackTime() > 5; });
    player->pause();
    player->setCurrentPlaybackTime(0);
    runFor(300ms);
    // It is paused, so the position must still be at the start after 300 ms and not back at 5 s.
    EXPECT_LT(player->currentPlaybackTime(), 0.1);
}

TEST_F(Movie, GoesOnWhereItWasIfItsHostKnowsNoRanges) {
    const auto movie = bytes();
    QTcpServer plain;
    plain.listen(QHostAddress::LocalHost);
    play("http://127.0.0.1:" + QString::number(plain.serverPort()));
    waitFor([&] { return plain.hasPendingConnections(); });
    auto* socket = plain.nextPendingConnection();
    // The answer names no length and offers no ranges, and only half of the movie follows, so the
    // rest cannot be fetched out of order.
    socket->write("HTTP/1.1 200 OK\r\n\r\n" + movie.left(movie.size() / 2));
    waitFor([this] { return player->currentPlaybackTime() > 0.2; });

    // Lies beyond the half that was sent. The position has to fall back and then move on from
    // there.
    player->setCurrentPlaybackTime(55);
    waitFor([this] { return player->currentPlaybackTime() < 50; });
    const double before = player->currentPlaybackTime();
    waitFor([&] { return player->currentPlaybackTime() > before + 0.2; });
    EXPECT_EQ(player->loadState(), MoviePlayer::LoadState::Playable);

    // This part has been received already, so the seek succeeds without the host.
    player->setCurrentPlaybackTime(10);
    waitFor([this] { return player->currentPlaybackTime() > 10.2; });
    // Lets the rest of the minute pass quickly.
    player->setCurrentPlaybackRate(100);
    socket->write(movie.mid(movie.size() / 2));
    // Without a stated length, the closed connection is what marks the end of the movie.
    socket->disconnectFromHost();
    EXPECT_TRUE(untilFinished().ends_with("stopped, ended"));
}

TEST_F(Movie, PausesSeeksAndKeepsItsPositionWhenStopped) {
    play(file(bytes()));
    waitFor([this] { return player->currentPlaybackTime() > 0.1; });
    player->pause();
    // Beyond the end, the position is limited to the duration.
    player->setCurrentPlaybackTime(1000);
    EXPECT_EQ(player->currentPlaybackTime(), player->duration());
    player->setCurrentPlaybackTime(21);
    player->play();
    waitFor([this] {
        // Checked at every poll: after the seek the position must not drop back to where it was
        // before, not even for a moment.
        EXPECT_GE(player->currentPlaybackTime(), 20.9);
        return player->currentPlaybackTime() > 21.2;
    });
    player->stop();
    player->setContentUrl({});
    EXPECT_GT(player->currentPlaybackTime(), 21.2);
    // Nor may anything be left of the earlier seek to the end.
    EXPECT_LT(player->currentPlaybackTime(), 55);
    // Seeking adds no event of its own, neither while paused nor at the limit.
    EXPECT_EQ(hands::joined(events), "playing, duration, paused, playing, stopped");
    EXPECT_EQ(hands::joined(loads), "playable");
}

TEST_F(Movie, WaitsForDataAndGoesOnAtItsRate) {
    const auto movie = bytes();
    QTcpServer slow;
    slow.listen(QHostAddress::LocalHost);
    player->setCurrentPlaybackRate(100); // or the minute would outlast the patience
    play("http://127.0.0.1:" + QString::number(slow.serverPort()));
    waitFor([&] { return slow.hasPendingConnections(); });
    auto* socket = slow.nextPendingConnection();
    // The full length is announced but only half is sent, so the player knows that more must come
    // and waits instead of ending.
    socket->write("HTTP/1.1 200 OK\r\nContent-Length: " + QByteArray::number(movie.size()) +
                  "\r\n\r\n" + movie.left(movie.size() / 2));
    waitFor([this] { return loads.contains("stalled"); });

    socket->write(movie.mid(movie.size() / 2));
    // Running dry shows in the load state alone; the playback events are those of an undisturbed
    // movie.
    EXPECT_EQ(untilFinished(), "playing, duration, stopped, ended");
    EXPECT_EQ(loads.last(), "playable");
}

TEST_F(Movie, WhatIsNoWholeMovieEndsInAnError) {
    const auto movie = bytes();
    const auto whole = file(movie);
    // The list comes from the network and names a local file. That file is whole, so the expected
    // error is due to where the list leads.
    service.answer("/partner/lesson/files/local.m3u", whole.toEncoded());
    player->setCurrentPlaybackRate(100);
    // Besides missing, damaged and cut movies, the last two name the whole file in ways that are
    // no file address: with another scheme and with none.
    for (const auto& url :
         {QUrl(), QUrl::fromLocalFile("/missing"), online("missing"), file("rubbish", "a.pcm"),
          file(movie.left(movie.size() / 3), "cut.pcm"), online("local.m3u"),
          QUrl("lavf://" + whole.path()), QUrl(whole.path())}) {
        play(url);
        EXPECT_TRUE(untilFinished().ends_with("stopped, error")) << url.toString().toStdString();
    }
    play(file(movie.left(movie.size() / 3), "cut.pcm"), 59);
    EXPECT_TRUE(untilFinished().ends_with("stopped, error"))
        << "nor does a seek to its last second";
    // The failed seek leaves the position where it was asked to be.
    EXPECT_EQ(player->currentPlaybackTime(), 59);
}

TEST_F(Movie, ListenersMayPlayTheNextOneAndDestroyIt) {
    const auto url = file(bytes());
    // Connected after the fixture's own listener, so "ended" is noted before the next movie
    // starts.
    player->finished.connect(this, [&](MoviePlayer::Finish) {
        player->setContentUrl(url);
        player->play();
        // Connected only now, so it answers to the second movie. The pointer is cleared before the
        // player is destroyed, from within the player's own signal.
        player->durationAvailable.connect(this, [this] { delete std::exchange(player, nullptr); });
    });
    // Starts at the very end, so the first movie finishes at once.
    play(url, 60);
    waitFor([this] { return !player; });
    EXPECT_EQ(hands::joined(events), "playing, duration, stopped, ended, playing, duration");
}

TEST_F(Movie, PlaysWhileTheSoundServerHangsAndSoundsAgainWithAnyOutput) {
    if (SoundServer::isReplaced()) GTEST_SKIP() << "PipeWire is installed, not PulseAudio";
    // The server lists one such input for each stream that is being played, so an empty list means
    // silence.
    const auto sounds = [] { return !SoundServer::control("list short sink-inputs").empty(); };
    SoundServer server;
    server.start();
    // A stopped process keeps its connections but no longer answers, so a player that waited for
    // it would stand still.
    server.tell(SIGSTOP);
    play(file(bytes()));
    waitFor([this] { return player->currentPlaybackTime() > 0.3; });
    server.tell(SIGCONT);
    waitFor(sounds);

    server.tell(SIGSTOP);
    const double before = player->currentPlaybackTime();
    waitFor([&] { return player->currentPlaybackTime() > before + 1; });
    server.tell(SIGCONT);
    waitFor(sounds);

    // This time the connection is lost for good, and the player has to make a new one to the
    // restarted server.
    server.tell(SIGKILL);
    server.start();
    waitFor(sounds);

    // Without this module the sound has no output left; the stream must return when one with
    // another name appears.
    SoundServer::control("unload-module module-null-sink");
    waitFor([&] { return !sounds(); });
    SoundServer::control("load-module module-null-sink sink_name=another");
    waitFor(sounds);
}

TEST_F(Movie, TakesTheProxyOfAllOtherRequests) {
    QTcpServer proxy;
    proxy.listen(QHostAddress::LocalHost);
    const auto address = "http://127.0.0.1:" + QByteArray::number(proxy.serverPort());
    setenv("http_proxy", address.constData(), 1);
    // Takes the local service out of the proxy's reach. The proxy here never answers, so the first
    // movie can end only if it is fetched directly.
    setenv("no_proxy", "127.0.0.0/8", 1);
    play(online("movie.mp4"), 59.5);
    EXPECT_TRUE(untilFinished().ends_with("ended"));
    // Names under .invalid do not resolve, so nothing but the proxy can be contacted for it; that
    // it is contacted is enough.
    play(QUrl("http://lessons.invalid/movie.mp4"));
    waitFor([&] { return proxy.hasPendingConnections(); });
}

} // namespace
