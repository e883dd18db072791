#pragma once

#include <QHash>
#include <chrono>

#include "api/client/LXBaseCommand.h"
#include "platform/core/Signal.h"

/// What the service must hear of a student, though the line breaks or the program ends. Each post
/// stands in a file of hers before it goes out, and until the service has answered it. Whatever
/// still waits goes out again after the start, after signing in, when another one was heard, and
/// when the service answers anything again.
class Outbox {
public:
    static Outbox& of(const QString& uid);
    static Outbox& ofStudent(); // of the one who is signed in, or was last

    /// Sends it, in place of what was to be said about the same thing. What she did some time `ago`
    /// goes out only as something that has waited does.
    void post(const QString& about, const LXBaseCommand& command, Completion<> completion,
              std::chrono::seconds ago = {});
    /// The same when the speaker is gone, unless there is something newer by then.
    void keep(const QString& about, const LXBaseCommand& command, const platform::Life& speaker);
    /// The same, and again after a refusal.
    void insist(const QString& about, const LXBaseCommand& command, const platform::Life& speaker);
    void send();                              // all that waits
    void lineIsBack(const QDateTime& sentAt); // the service has answered something, then

    QVariantMap fields(const QString& about) const; // of what waits or is on its way

    struct Post {
        QString uid;
        QString path;
        QVariantMap fields;
        qint64 time; // when she did it, by the service's clock
    };
    static inline platform::Signal<Post> heard; // the service has accepted it
    /// By path: asks the service whether it has something newer. That is a success, and the post is
    /// over; otherwise it goes out again.
    using Question = std::function<void(const Post&, Completion<>)>;
    static inline QHash<QString, Question> beforeAgain;

    explicit Outbox(const QString& uid);

private:
    void put(const QString& about, const LXBaseCommand& command, const platform::Life& speaker,
             bool staysWhenRefused = false, std::chrono::seconds ago = {});
    void send(const QString& about, Completion<> completion, bool isAgain = false);
    void answered(const QString& about, const QVariantMap& entry, bool isRefused);
    Post postOf(const QVariantMap& entry) const;
    void save() const;

    QString uid_;
    QString file_;
    QVariantMap entries_; // by what they are about
    QHash<QString, platform::Life> speakers_;
    QList<QVariantMap> onItsWay_;
    bool waitsForLine_ = false;
    qint64 ahead_ = 0; // seconds by which the service's clock is ahead
    QString last_;     // that was sent again
};
