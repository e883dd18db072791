#pragma once

#include <QDateTime>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QSet>
#include <functional>
#include <memory>

#include "local-service/http/Http.h"
#include "local-service/world/Content.h"
#include "platform/core/Clock.h"
#include "platform/core/Signal.h"

namespace local {

class LiveServer;
class SampleClasses;

/// Plays every remote party with sample content.
///
/// A path is answered, in this order, by what a test said with answer(), by a handler of one of the
/// feature files (what a request changes is changed for the next one), by the file of that path
/// below answers/ or pages/, and otherwise with "not found". See answers/README.md for the files.
class Service : public platform::Living {
public:
    using Handler = std::function<QJsonObject(const Request&)>;
    using UserHandler = std::function<QJsonObject(QJsonObject& user, const Request&)>;

    explicit Service(quint16 port = 0); // 0: a free one
    bool isListening() const { return server_.isListening(); }
    QString address() const; // "127.0.0.1:PORT"
    /// The servers of the live classes. They start with the first call, and the kits with them.
    LiveServer& live();
    platform::Signal<QString> liveClassEntered; // at each login that its site grants, with its id
    /// From the first call on, the sample class is on air wherever somebody enters.
    SampleClasses& sampleClasses();

    // What happens next, for tests
    void answer(const QString& path, const QByteArray& json);
    void answer(const QString& path, const Answer& answer) { prepared_[path] = answer; }
    void trouble(const QString& path, const Trouble& trouble) { server_.setTrouble(path, trouble); }
    void recover();
    const QList<Request>& requests() const { return requests_; }
    QList<Request> requests(const QString& path) const;
    void forgetRequests() { requests_.clear(); }

    // For the feature files
    void handle(const QString& path, Handler handler) { handlers_[path] = std::move(handler); }
    /// Asks to sign in when nobody is.
    void handleForUser(const QString& path, UserHandler handler);
    void page(const QString& path, std::function<Answer(const Request&)> page) {
        pages_[path] = std::move(page);
    }
    QJsonObject ask(const Request& request) const; // what the service answers; empty without answer
    QJsonObject fromFile(const Request& request) const; // what the files alone would answer
    QJsonArray rows(const QString& name) const;         // the list in a file below answers/
    QJsonDocument content(const QString& name) const;   // a file below answers/
    /// The user who sent the request; null when nobody is signed in.
    QJsonObject* user(const Request& request);
    QList<QJsonObject>& users() { return users_; }
    /// Signs the user in: the next answer carries the cookie.
    void signIn(const QJsonObject& user);
    void signOut(const Request& request);

private:
    Answer respond(const Request& request);
    Answer asAnswer(QJsonObject object);

    const QDateTime started_ = platform::Clock::date();
    HttpServer server_;
    QHash<QString, Answer> prepared_;
    QHash<QString, Handler> handlers_;
    QHash<QString, std::function<Answer(const Request&)>> pages_;
    QList<Request> requests_;
    QList<QJsonObject> users_;
    QSet<QString> ended_; // sessions, by the value of their cookie
    QByteArray newCookie_;
    std::shared_ptr<LiveServer> live_;
    std::shared_ptr<SampleClasses> sampleClasses_;
};

/// Answers with what the service says when it refuses.
inline QJsonObject refusal(const QString& message, int state = 0) {
    return {{"state", state}, {"errmsg", message}};
}
inline QJsonObject success(const QString& message = {}, const QJsonObject& res = {}) {
    return {{"state", 1}, {"errmsg", message}, {"res", res}};
}

/// A series of lessons, a live class or a paper, as every list shows it, with what the user has
/// watched of it.
QJsonObject courseItem(const Service& service, const QString& id,
                       const QJsonObject* user = nullptr);

// The feature files
void addAccount(Service& service);
void addAsks(Service& service);
void addComments(Service& service);
void addCourse(Service& service);
void addGoods(Service& service);
void addLessons(Service& service);
void addLiveSite(Service& service);
void addLiveLaunch(Service& service);
void addMisc(Service& service);
void addPartners(Service& service);
void addPictures(Service& service);
void addPractice(Service& service);
void addRecords(Service& service);
void addReplaySite(Service& service);
void addShop(Service& service);

} // namespace local
