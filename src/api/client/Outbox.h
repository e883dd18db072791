#pragma once

#include <QHash>
#include <chrono>

#include "api/client/LXBaseCommand.h"
#include "platform/core/Clock.h"
#include "platform/core/Signal.h"

/// What the service must hear of a student though the connection breaks or the program ends: that
/// she has left a sheet, handed it in, or watched a lesson. Each of these posts is written into a
/// file of hers before it is sent. It leaves the file once the service has accepted it, or when it
/// is refused and more than a week old. A newer post about the same sheet or lesson takes its
/// place.
///
/// The posts that wait in the file are sent in rounds: one after the other, the oldest first, each
/// once in a round, whatever the service answers.
class Outbox {
public:
    static Outbox& of(const QString& uid);
    static Outbox& ofStudent(); // of the one who is signed in, or was last

    /// Writes the command down and sends it at once. While an equal one is on its way, nothing is
    /// sent: both complete with its answer. If the student has done some time `ago` what it
    /// reports, it is sent as one that has waited: only when the service knows of nothing newer.
    void post(const QString& about, const LXBaseCommand& command, Completion<> completion,
              std::chrono::seconds ago = {});
    /// Writes the command down, to be sent in a round once the speaker is gone: the screen or
    /// player that may still change what there is to say.
    void keep(const QString& about, const LXBaseCommand& command, const platform::Life& speaker,
              std::chrono::seconds ago = {});
    /// Leaves the post that waits as it is, to be sent once it is released or this speaker is gone,
    /// also if the service has refused it before.
    void hold(const QString& about, const platform::Life& speaker);
    void release(const QString& about); // it goes with the next round

    void sendAll(); // a round, as the program starts or a student signs in
    void send();    // a round without what the service has refused since; nothing during a round
    void serviceAnswered(const QDateTime& sentAt); // any request, then

    struct Post {
        QString uid;
        QString path;
        QVariantMap fields;
        qint64 time; // when she did it, by the service's clock
    };
    /// What waits to be said about this sheet or lesson; without a path when nothing does.
    Post postAbout(const QString& about);

    static inline platform::Signal<Post> heard; // the service has accepted it

    using Outcome = std::function<void(LXBaseCommand_output* output, bool failed)>;
    /// Asks the service whether it knows of something newer than a post that has waited, and calls
    /// `send` only if it doesn't. Any other outcome becomes the post's own: if there is something
    /// newer, the post counts as accepted.
    using Question =
        std::function<void(const Post&, const std::function<void()>& send, const Outcome&)>;
    static inline QHash<QString, Question> beforeAgain; // by the path of the post

    explicit Outbox(const QString& uid);

private:
    struct Trip;
    struct Standing { // of a post, while the program runs
        platform::Life speaker;
        std::weak_ptr<Trip> trip{}; // while it is on its way
        int round = 0;              // the last one in which it was sent
        bool isRefused = false;     // since the last start or sign-in
    };
    std::weak_ptr<Trip> send(const QString& about, Completion<> completion, bool isLate);
    bool sendNext(bool stopsAtSilence);
    void answered(Trip& trip, LXBaseCommand_output* output, bool failed);
    bool isCurrent(const Trip& trip) const;
    qint64 now() const;
    QVariantMap& entries();
    void save();

    QString uid_;
    QString file_;
    QVariantMap entries_;     // the posts as they stand in the file, by what they are about
    bool isRead_ = false;     // the file was; until then these are only those that have come since
    platform::Timer unsaved_; // until what has changed is in the file
    QHash<QString, Standing> standings_;
    int round_ = 0;
    std::weak_ptr<Trip> tripInRound_; // of the post that the round is at; expired between rounds
    bool hasNews_ = false;            // the service has accepted something, and no page knows yet
    qint64 ahead_ = 0;                // seconds by which the service's clock is ahead
};
