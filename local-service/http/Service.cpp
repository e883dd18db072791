/*
 * Answers HTTP requests on the local machine with sample content, partly computed and partly read
 * from files. Each request enters at respond, which logs it and tries the prepared answers, then
 * ask, then the pages. ask gets a JSON object from a handler or a file, and asAnswer turns it into
 * an HTTP answer. The users are read once and then changed in memory. signIn and signOut leave a
 * cookie in newCookie_, which the next call of asAnswer takes along.
 */
#include "local-service/http/Service.h"

#include <QCryptographicHash>
#include <QJsonArray>
#include <utility>

#include "local-service/live/LiveServer.h"
#include "local-service/live/class/SampleClasses.h"

namespace local {
namespace {

const QString cookieName = "YFE_pfyp";
constexpr int keptRequests = 2000; // the service may run for days

/// The same for each start of the service, so that the sample students stay signed in.
QString sessionOf(const QJsonObject& user) {
    // Derived from the uid alone, so a cookie can be checked without a table of open sessions.
    const auto name = "session of " + user["uid"].toString();
    return QCryptographicHash::hash(name.toUtf8(), QCryptographicHash::Md5).toHex();
}

bool fits(const QJsonObject& condition, const Request& request) {
    // A field that the request lacks reads as an empty string, so a condition of "" also fits when
    // it is absent. Numbers compare as text: 5 fits "5". An empty condition fits every request.
    for (auto entry = condition.begin(); entry != condition.end(); ++entry) {
        if (request[entry.key()] != entry.value().toVariant().toString()) return false;
    }
    return true;
}

/// The page of a long list that was asked for.
void cutToPage(QJsonObject& answer, const Request& request) {
    auto res = answer.value("res").toObject();
    if (!request.has("psize") || !res.contains("list")) return;
    const auto all = res.value("list").toArray();
    // Text that is no number counts as 0, and so does a negative number. With 25 entries, skip 20
    // and psize 10, the page holds entries 20 to 24 and total says 25.
    const qsizetype skip = std::max(request["skip"].toInt(), 0);
    const qsizetype size = std::max(request["psize"].toInt(), 0);
    QJsonArray page;
    for (auto i = skip; i < std::min(all.size(), skip + size); ++i) page.append(all[i]);
    res["list"] = page;
    res["total"] = all.size();
    res["skip"] = skip;
    res["psize"] = size;
    answer["res"] = res;
}

} // namespace

Service::Service(quint16 port)
    : server_([this](const Request& request) { return respond(request); }) {
    // Requests are served from the event loop, so listening can come before the handlers as long
    // as none of the calls below runs that loop.
    server_.listen(QHostAddress::LocalHost, port);
    for (const auto& user : rows("users")) users_.append(user.toObject());
    addAccount(*this);
    addAsks(*this);
    addComments(*this);
    addCourse(*this);
    addGoods(*this);
    addLessons(*this);
    addLiveSite(*this);
    addLiveLaunch(*this);
    addMisc(*this);
    addPartners(*this);
    addPictures(*this);
    addPractice(*this);
    addRecords(*this);
    addReplaySite(*this);
    addShop(*this);
}

QString Service::address() const { return "127.0.0.1:" + QString::number(server_.serverPort()); }

LiveServer& Service::live() {
    if (!live_) live_ = std::make_shared<LiveServer>();
    return *live_;
}

SampleClasses& Service::sampleClasses() {
    if (sampleClasses_) return *sampleClasses_;
    // Reached only once, so the signal is connected a single time.
    sampleClasses_ = std::make_shared<SampleClasses>(live());
    liveClassEntered.connect(this,
                             [this](const QString& id) { sampleClasses_->open(id.toStdString()); });
    return *sampleClasses_;
}

void Service::answer(const QString& path, const QByteArray& json) {
    // Goes out as it stands: respond returns it before asAnswer could add a state or a Date, or
    // replace {host}.
    prepared_[path] = {.body = json};
}

void Service::recover() {
    // requests_ and users_ stay as they are, with whatever earlier requests have changed.
    prepared_.clear();
    server_.clearTroubles();
}

QList<Request> Service::requests(const QString& path) const {
    QList<Request> found;
    for (const auto& request : requests_) {
        if (request.path == path) found.append(request);
    }
    return found;
}

Answer Service::respond(const Request& request) {
    requests_.append(request);
    if (requests_.size() > keptRequests) requests_.removeFirst();
    if (prepared_.contains(request.path)) return prepared_[request.path];
    const auto answer = ask(request);
    // A handler's answer counts even when it is empty. Without a handler, an empty object means
    // that no file has an answer, and the search goes on.
    if (handlers_.contains(request.path) || !answer.isEmpty()) return asAnswer(answer);
    for (auto page = pages_.begin(); page != pages_.end(); ++page) {
        // A page also serves what lies below it: "/a" takes "/a/b" but not "/ab".
        if (request.path == page.key() || request.path.startsWith(page.key() + "/"))
            return (*page)(request);
    }
    if (auto html = readPageFile(request.path + ".html"); !html.isEmpty())
        return {.body = html.replace("{host}", address().toLatin1())};
    return notFound();
}

QJsonObject Service::ask(const Request& request) const {
    const auto handler = handlers_.value(request.path);
    auto answer = handler ? handler(request) : fromFile(request);
    cutToPage(answer, request);
    return answer;
}

QJsonArray Service::rows(const QString& name) const {
    const auto file = content(name);
    return file.isArray() ? file.array() : file["res"].toObject()["list"].toArray();
}

QJsonDocument Service::content(const QString& name) const { return readAnswerFile(name, started_); }

QJsonObject Service::fromFile(const Request& request) const {
    const auto file = content(request.path);
    if (file.isObject()) return file.object();
    for (const auto& entry : file.array()) {
        auto answer = entry.toObject();
        // The first entry that fits wins, so one without "when" belongs at the end. take removes
        // the condition, which keeps it out of the answer.
        if (fits(answer.take("when").toObject(), request)) return answer;
    }
    return {};
}

Answer Service::asAnswer(QJsonObject object) {
    // Only fills gaps, so the state of a refusal stays.
    if (!object.contains("state")) object["state"] = 1;
    if (!object.contains("version")) object["version"] = "5";
    // The C locale gives the English names that a Date header needs, whatever the language of the
    // machine.
    const auto now =
        QLocale::c().toString(platform::Clock::date().toUTC(), "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    Answer answer{.headers = {{"Date", now.toLatin1()}}};
    answer.body = QJsonDocument(object).toJson(QJsonDocument::Compact);
    answer.body.replace("{host}", address().toLatin1());
    if (!newCookie_.isNull()) answer.headers.append({"Set-Cookie", std::exchange(newCookie_, {})});
    return answer;
}

void Service::handleForUser(const QString& path, UserHandler handler) {
    handle(path, [this, handler = std::move(handler)](const Request& request) -> QJsonObject {
        // The handler gets the entry in users_ itself, so what it changes there remains for later
        // requests.
        auto* user = this->user(request);
        return user ? handler(*user, request) : refusal("请重新登录", -100000);
    });
}

QJsonObject* Service::user(const Request& request) {
    const auto session = request.cookie(cookieName);
    if (session.isEmpty() || ended_.contains(session)) return nullptr;
    // The pointer leads into users_ and must not be kept once that list grows or shrinks.
    for (auto& user : users_) {
        if (sessionOf(user) == session) return &user;
    }
    return nullptr;
}

void Service::signIn(const QJsonObject& user) {
    const auto session = sessionOf(user);
    // A user's session is the same at each sign-in, so an earlier sign-out has to be struck from
    // ended_, or user would go on finding nobody. The cookie lasts 365 days.
    ended_.remove(session);
    newCookie_ = cookieName.toLatin1() + "=" + session.toLatin1() + "; Path=/; Max-Age=31536000";
}

void Service::signOut(const Request& request) {
    ended_.insert(request.cookie(cookieName));
    // Max-Age=0 makes the browser drop the cookie. The path must match the one in signIn, as a
    // browser takes another path for another cookie.
    newCookie_ = cookieName.toLatin1() + "=; Path=/; Max-Age=0";
}

} // namespace local
