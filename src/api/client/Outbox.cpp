#include "api/client/Outbox.h"

#include <QUuid>
#include <algorithm>
#include <map>

#include "api/client/UserDataCenter.h"
#include "platform/core/Callback.h"
#include "platform/core/Clock.h"
#include "platform/core/Files.h"
#include "platform/core/Notifications.h"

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

Outbox::Outbox(const QString& uid)
    : uid_(uid),
      file_(platform::documentsFolder() + "/Outbox-" + platform::pathComponent(uid) + ".plist"),
      entries_(platform::readPropertyList(file_).value_or(QVariantMap())) {}

Outbox& Outbox::of(const QString& uid) {
    static std::map<QString, Outbox> students;
    return students.try_emplace(uid, uid).first->second;
}

Outbox& Outbox::ofStudent() { return of(UserDataCenter::defaultCenter().uid); }

void Outbox::post(const QString& about, const LXBaseCommand& command, Completion<> completion,
                  std::chrono::seconds ago) {
    put(about, command, {}, false, ago);
    send(about, std::move(completion), ago.count() > 0);
}

void Outbox::keep(const QString& about, const LXBaseCommand& command,
                  const platform::Life& speaker) {
    put(about, command, speaker);
}

void Outbox::insist(const QString& about, const LXBaseCommand& command,
                    const platform::Life& speaker) {
    put(about, command, speaker, true);
}

void Outbox::put(const QString& about, const LXBaseCommand& command, const platform::Life& speaker,
                 bool staysWhenRefused, std::chrono::seconds ago) {
    const qint64 time = platform::Clock::date().toSecsSinceEpoch() + ahead_ - ago.count();
    entries_[about] = QVariantMap{{"path", command.path},
                                  {"fields", command.form()},
                                  {"time", time},
                                  {"staysWhenRefused", staysWhenRefused}};
    speakers_[about] = speaker;
    save();
}

/// One after the other, so that a service that is down is asked once. The next occasion begins
/// behind what got no answer, which may be that entry's own fault.
void Outbox::send() {
    if (!onItsWay_.isEmpty()) return;
    auto abouts = entries_.keys();
    std::ranges::rotate(abouts, std::ranges::upper_bound(abouts, last_));
    const auto next = std::ranges::find_if(
        abouts, [this](const QString& about) { return speakers_.value(about).expired(); });
    if (next != abouts.end()) send(last_ = *next, {}, true);
}

void Outbox::send(const QString& about, Completion<> completion, bool isAgain) {
    if (UserDataCenter::defaultCenter().signedInUid() != uid_) return call(completion.ended);
    const auto entry = entries_[about].toMap();
    onItsWay_ << entry;
    waitsForLine_ = false;
    const auto complete = [=, this, complete = completion.complete](auto* output, bool failed) {
        const bool isOver = output && !(failed && entry["staysWhenRefused"].toBool());
        waitsForLine_ = !output;
        if (output) answered(about, entry, failed);
        call(complete, output, failed);
        if (isOver) send();
    };
    const auto ended = [=, this, ended = completion.ended] {
        onItsWay_.removeOne(entry);
        call(ended);
    };
    const auto post = postOf(entry);
    const auto ask = isAgain ? beforeAgain.value(post.path) : Question();
    if (!ask) return Letter(post).startPostWithComplete({complete, ended});
    const auto decide = [=, this](auto* output, bool failed) {
        if (output && failed && entries_.value(about) == entry) send(about, {completion.complete});
        else complete(output, failed);
    };
    ask(post, {decide, ended});
}

void Outbox::answered(const QString& about, const QVariantMap& entry, bool isRefused) {
    if (entries_.value(about) != entry) return; // there is something newer
    entries_.remove(about);
    // Apart and behind all others, so that what comes later isn't refused with it.
    if (isRefused && entry["staysWhenRefused"].toBool())
        entries_[last_ = "refused-" + QUuid::createUuid().toString()] = entry;
    save();
    if (isRefused) return;
    heard(postOf(entry));
    platform::notify(coursesChangedNotify);
}

/// One without a time was written by an older version: nothing counts as newer.
Outbox::Post Outbox::postOf(const QVariantMap& entry) const {
    return {uid_, entry["path"].toString(), entry["fields"].toMap(),
            entry.value("time", LLONG_MAX).toLongLong()};
}

void Outbox::lineIsBack(const QDateTime& sentAt) {
    if (sentAt.isValid()) ahead_ = platform::Clock::date().secsTo(sentAt);
    if (std::abs(ahead_) < 60) ahead_ = 0; // that may be the time that the answer took
    if (waitsForLine_) send();
}

QVariantMap Outbox::fields(const QString& about) const {
    return entries_.value(about).toMap()["fields"].toMap();
}

void Outbox::save() const {
    platform::writePropertyList(file_, entries_, platform::Access::OwnerOnly);
}
