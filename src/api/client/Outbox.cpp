#include "api/client/Outbox.h"

#include <algorithm>
#include <map>

#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"
#include "platform/core/Files.h"
#include "platform/core/Notifications.h"

using namespace std::chrono_literals;

namespace {

/// A post as it was written down.
class Letter : public LXCommand<LXNoInput> {
public:
    explicit Letter(const Outbox::Post& post) : LXCommand(post.path), fields_(post.fields) {}
    QVariantMap form() const override { return fields_; }

private:
    QVariantMap fields_;
};

} // namespace

/// The way of a post to the service and back.
struct Outbox::Trip {
    QString about;
    Post post;
    QList<Completion<>> callers{}; // who wait for the answer

    /// None comes when the sign-in ends meanwhile.
    ~Trip() {
        for (const auto& caller : callers) call(caller.ended);
    }
};

Outbox::Outbox(const QString& uid)
    : uid_(uid),
      file_(platform::documentsFolder() + "/Outbox-" + platform::pathComponent(uid) + ".plist") {}

Outbox& Outbox::of(const QString& uid) {
    static std::map<QString, Outbox> students;
    return students.try_emplace(uid, uid).first->second;
}

Outbox& Outbox::ofStudent() { return of(UserDataCenter::defaultCenter().uid); }

void Outbox::post(const QString& about, const LXBaseCommand& command, Completion<> completion,
                  std::chrono::seconds ago) {
    const auto trip = standings_.value(about).trip.lock();
    if (trip && trip->post.path == command.path && trip->post.fields == command.form()) {
        trip->callers << std::move(completion);
        return;
    }
    keep(about, command, {}, ago);
    send(about, std::move(completion), ago > 0s);
}

void Outbox::keep(const QString& about, const LXBaseCommand& command, const platform::Life& speaker,
                  std::chrono::seconds ago) {
    entries()[about] = QVariantMap{
        {"path", command.path}, {"fields", command.form()}, {"time", now() - qint64(ago.count())}};
    standings_[about] = {speaker};
    save();
}

void Outbox::hold(const QString& about, const platform::Life& speaker) {
    release(about);
    standings_[about].speaker = speaker;
}

void Outbox::release(const QString& about) {
    auto& standing = standings_[about];
    standing.speaker = {};
    standing.round = 0;
    standing.isRefused = false;
}

void Outbox::sendAll() {
    for (auto& standing : standings_) standing.isRefused = false;
    send();
}

void Outbox::send() {
    if (!tripInRound_.expired()) return;
    ++round_;
    sendNext(false);
}

/// The service has just answered, so what gets no answer now may itself be the reason. A round that
/// begins here stops at that, and goes on behind it when the service answers something else: one
/// that is half down isn't asked for everything again and again.
void Outbox::serviceAnswered(const QDateTime& sentAt) {
    if (sentAt.isValid()) ahead_ = platform::Clock::date().secsTo(sentAt);
    if (std::abs(ahead_) < 60) ahead_ = 0; // that may be the time that the answer took
    // What waits while the program starts goes with sendAll(): sent here too, it would go twice.
    if (round_ == 0) return;
    // The answer may be that of the round's last post, whose trip ends only behind this call.
    if (!tripInRound_.expired() || sendNext(true)) return;
    ++round_;
    sendNext(true);
}

/// False when everything has gone out in this round.
bool Outbox::sendNext(bool stopsAtSilence) {
    auto waiting = entries().keys();
    waiting.removeIf([this](const QString& about) {
        const auto standing = standings_.value(about);
        return !standing.speaker.expired() || !standing.trip.expired() || standing.isRefused ||
               standing.round == round_;
    });
    if (waiting.isEmpty()) return false;
    const auto timeOf = [this](const QString& about) {
        return entries_[about].toMap()["time"].toLongLong();
    };
    const auto next = *std::ranges::min_element(waiting, {}, timeOf);
    standings_[next].round = round_;
    const auto goOn = [=, this](const auto* output, bool) {
        if (output || !stopsAtSilence) sendNext(stopsAtSilence);
    };
    tripInRound_ = send(next, {goOn}, true);
    return true;
}

std::weak_ptr<Outbox::Trip> Outbox::send(const QString& about, Completion<> completion,
                                         bool isLate) {
    const auto isSignedIn = [this] {
        return UserDataCenter::defaultCenter().signedInUid() == uid_;
    };
    const auto post = postAbout(about);
    const std::shared_ptr<Trip> trip(new Trip{about, post, {std::move(completion)}});
    if (!isSignedIn()) return {};
    standings_[about].trip = trip;
    const Outcome complete = [this, trip](auto* output, bool failed) {
        answered(*trip, output, failed);
    };
    const auto sendIt = [=, this] {
        if (!isSignedIn()) return;
        // While the service was asked, she may have opened the sheet again, or changed it.
        if (isCurrent(*trip) && standings_[about].speaker.expired())
            Letter(post).startPostWithComplete({complete});
        else complete(nullptr, true);
    };
    const auto ask = isLate ? beforeAgain.value(post.path) : Question();
    if (ask) ask(post, sendIt, complete);
    else sendIt();
    return trip;
}

void Outbox::answered(Trip& trip, LXBaseCommand_output* output, bool failed) {
    constexpr qint64 week = 7 * 24 * 60 * 60;
    const bool isAccepted = isCurrent(trip) && !failed;
    if (isCurrent(trip)) {
        auto& standing = standings_[trip.about];
        standing.trip.reset();
        standing.isRefused = output != nullptr;
        if (isAccepted || (output && now() - trip.post.time > week)) {
            entries().remove(trip.about);
            standings_.remove(trip.about);
            save();
        }
    }
    const auto callers = std::exchange(trip.callers, {});
    for (const auto& caller : callers) call(caller.ended);
    if (isAccepted) heard(trip.post);
    for (const auto& caller : callers) call(caller.complete, output, failed);

    // Pages load again at this, so a round of many posts tells it once, at its end.
    hasNews_ |= isAccepted;
    const auto next = tripInRound_.lock();
    if ((!next || next.get() == &trip) && std::exchange(hasNews_, false))
        platform::notify(coursesChangedNotify);
}

/// Nothing newer is to be said about the same thing.
bool Outbox::isCurrent(const Trip& trip) const {
    return standings_.value(trip.about).trip.lock().get() == &trip;
}

qint64 Outbox::now() const { return platform::Clock::date().toSecsSinceEpoch() + ahead_; }

Outbox::Post Outbox::postAbout(const QString& about) {
    const auto entry = entries().value(about).toMap();
    // One without a time was written by an older version: nothing counts as newer.
    return {uid_, entry["path"].toString(), entry["fields"].toMap(),
            entry.value("time", LLONG_MAX).toLongLong()};
}

QVariantMap& Outbox::entries() {
    if (isRead_) return entries_;
    if (auto waiting = platform::readToChange(file_)) {
        waiting->insert(entries_); // which are newer
        entries_ = *waiting;
        isRead_ = true;
        if (unsaved_.isRunning()) save();
    }
    return entries_;
}

/// Tried until it succeeds: the program may end before there is something else to save.
void Outbox::save() {
    if (isRead_ && platform::writePropertyList(file_, entries_, platform::Access::OwnerOnly))
        return unsaved_.stop();
    unsaved_.once(10s, [this] { entries(), save(); });
}
