/*
 * Tests an HTTP client, its cookie store, resumable file downloads and the network state against
 * real servers on the loopback address. The fixture's server records each request in requests_ and
 * replies with whatever answer_ holds at that moment, so a test first sets answer_, then sends,
 * then looks at what arrived. Client, cookie store and reachability are objects shared by the
 * whole process, so what one test leaves in them can reach the next. Tests that need another
 * behaviour start a second server and either point url_ at it or let a redirect lead there.
 */
#include <gtest/gtest.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <unistd.h>

#include <QCoreApplication>
#include <QDir>
#include <QElapsedTimer>
#include <QJsonObject>
#include <QNetworkReply>
#include <QRegularExpression>
#include <QTcpServer>
#include <QTcpSocket>
#include <QTemporaryDir>
#include <csignal>
#include <thread>

#include "local-service/http/Http.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/net/CookieStore.h"
#include "platform/net/FileDownload.h"
#include "platform/net/HttpClient.h"
#include "platform/net/Reachability.h"
#include "support/NoFreeFiles.h"
#include "support/TlsServer.h"
#include "support/WaitFor.h"

using namespace platform;

namespace {

// Each test gets a fresh home folder, an empty list of requests and a server on a port of its own.
// HttpTest and CookieTest are aliases of this class, so a change here touches them as well as
// DownloadTest.
class NetTest : public testing::Test {
protected:
    NetTest() {
        // The folder has to be set before the store loads. Loading replaces what the shared store
        // holds, so the cookies of an earlier test don't leak into this one.
        setHomeFolder(home_.path());
        CookieStore::shared().load();
        server_.listen(QHostAddress::LocalHost);
        // The system chooses a free port while listening, so the address can only be put together
        // afterwards.
        url_ = "http://127.0.0.1:" + QString::number(server_.serverPort());
    }

    // Takes the path in request.url and puts url_ before it, so a test changes the server by
    // assigning url_. Waits until the callback has run; the callback writes to a local variable,
    // so this method must not return earlier.
    HttpAnswer send(HttpRequest request) {
        request.url = url_ + request.url;
        std::optional<HttpAnswer> answer;
        HttpClient::shared().send(request, [&](const HttpAnswer& received) { answer = received; });
        // The callback must come later, not from within the client's own send(), or callers would
        // be answered before they hold the request's id.
        EXPECT_FALSE(answer);
        waitFor([&] { return answer.has_value(); });
        return *answer;
    }

    QTemporaryDir home_;
    QString url_;
    local::Answer answer_;
    QList<local::Request> requests_;
    // Declared last, so it is destroyed first: its handler uses requests_ and answer_, which must
    // still exist while it can be called. The answer is read anew for each request.
    local::HttpServer server_{[this](const local::Request& request) {
        requests_ << request;
        return answer_;
    }};
};

using HttpTest = NetTest;

TEST_F(HttpTest, FieldsArriveAsTheyWereGiven) {
    const Fields fields{{"a b", "1+1=2 & more"}, {"中", "文%20\n"}, {"", ""}};
    // A sorted map on both sides makes the comparison independent of the order in which the fields
    // are sent.
    const QMap<QString, QString> expected(std::map<QString, QString>(fields.begin(), fields.end()));
    const auto file = home_.filePath("a.txt");
    // The length is given because the text contains a zero byte, at which a plain C string would
    // end. The line break with two dashes looks like the start of a multipart boundary, and 11
    // bytes repeated 100000 times make 1.1 MB, too much for one read.
    const auto content = QByteArray("\r\n--\0 bytes", 11).repeated(100000);
    replaceFile(file, content);
    using Method = HttpRequest::Method;
    for (const auto method : {Method::Get, Method::Post, Method::Upload}) {
        send({.method = method, .url = "/x", .fields = fields, .filePart = "f", .filePath = file});
        EXPECT_EQ(requests_.last().fields, expected) << int(method);
    }
    // The last method in the loop was Upload, the one whose file is checked. Comparing inside
    // EXPECT_TRUE keeps a failure from printing the whole file.
    EXPECT_TRUE(requests_.last().files["f"] == content);
}

TEST_F(HttpTest, AValueCannotAddAHeader) {
    // Written out unchanged, the line break would end the field Year and start a second header
    // line named Cookie.
    send({.headers = {{"Year", "2019\r\nCookie: other"}}});
    EXPECT_FALSE(requests_.last().headers.contains("cookie"));
}

/// Answers each request with the same bytes, on a thread of its own, and closes the connection.
/// What is to be repeated never ends.
class ClosingServer {
public:
    // Binds to port 0, which lets the system choose, and reads the chosen port back for url. The
    // thread starts last, when the socket is already listening, so a client can connect as soon as
    // the constructor returns.
    explicit ClosingServer(QByteArray answer, QByteArray repeated = {}) {
        sockaddr_in address{AF_INET, 0, {htonl(INADDR_LOOPBACK)}, {}};
        socklen_t size = sizeof address;
        EXPECT_EQ(bind(listener_, reinterpret_cast<sockaddr*>(&address), size), 0);
        listen(listener_, 8);
        getsockname(listener_, reinterpret_cast<sockaddr*>(&address), &size);
        url = "http://127.0.0.1:" + QString::number(ntohs(address.sin_port));
        thread_ = std::jthread([this, answer = std::move(answer), repeated = std::move(repeated)] {
            // Accept fails once the destructor has shut the listener down, which ends the loop.
            // The continue below still passes through close(peer), so no connection stays open.
            for (int peer; (peer = accept(listener_, nullptr, nullptr)) >= 0; close(peer)) {
                // The request is read to its end before anything is closed: closing a socket with
                // unread bytes resets the connection, and the client might lose an answer already
                // sent.
                if (!readRequest(peer)) continue;
                // Counted before the answer is written, so a test that has received the answer
                // also sees the new count.
                ++requests;
                write(peer, answer);
                // Runs until the client closes its side and sending fails.
                while (!repeated.isEmpty() && write(peer, repeated)) {
                }
            }
        });
    }
    ~ClosingServer() {
        // Wakes the thread if it is waiting in accept. It is joined before the socket is closed,
        // so that it can't use a descriptor number that meanwhile belongs to something else.
        shutdown(listener_, SHUT_RDWR);
        thread_.join();
        close(listener_);
    }

    QString url;
    // Atomic because the server's thread writes it while the test reads it.
    std::atomic<int> requests = 0;

private:
    static bool write(int peer, const QByteArray& bytes) {
        // Without MSG_NOSIGNAL, writing to a connection that the client has closed would raise
        // SIGPIPE and end the test process.
        return ::send(peer, bytes.data(), size_t(bytes.size()), MSG_NOSIGNAL) > 0;
    }
    // Reads byte by byte until head and body are complete, and returns false if the client leaves
    // before that. Without a Content-Length the text is empty and toInt() gives 0, so the request
    // ends at the blank line. With a blank line found at 76 and a length of 6, it is complete at
    // 76 + 4 + 6 = 86 bytes.
    static bool readRequest(int peer) {
        QByteArray bytes;
        for (char byte; read(peer, &byte, 1) == 1;) {
            const auto headEnd = bytes.append(byte).indexOf("\r\n\r\n");
            const auto length = QString(bytes).section("Content-Length: ", 1).section('\r', 0, 0);
            if (headEnd >= 0 && bytes.size() == headEnd + 4 + length.toInt()) return true;
        }
        return false;
    }

    int listener_ = socket(AF_INET, SOCK_STREAM, 0);
    std::jthread thread_;
};

// A request may have taken effect although the connection ended without an answer, so sending it
// again could do the same thing twice. The count on the server's side also shows repetitions that
// the client doesn't report.
TEST_F(HttpTest, ARequestIsSentOnceAlsoWhenNoAnswerComes) {
    const auto file = home_.filePath("a.txt");
    replaceFile(file, "content");
    using Method = HttpRequest::Method;
    for (const auto method : {Method::Get, Method::Post, Method::Upload}) {
        for (const auto& fields : {Fields(), Fields{{"gids", "1"}}}) {
            // A new server for each case starts the count at 0 and leaves no open connection from
            // the case before.
            const ClosingServer server({});
            url_ = server.url;
            EXPECT_FALSE(send({.method = method, .fields = fields, .filePath = file}).ok);
            EXPECT_EQ(server.requests, 1) << int(method);
        }
    }
}

TEST_F(HttpTest, WhatOnlyReadsSharesAConnection) {
    struct : local::HttpServer {
        using HttpServer::HttpServer;
        // Called by QTcpServer once for each new connection, so it counts connections and not
        // requests.
        void incomingConnection(qintptr handle) override {
            ++connections;
            HttpServer::incomingConnection(handle);
        }
        int connections = 0;
    } server(
        [](const local::Request& request) { return local::Answer{.body = request["a"].toUtf8()}; });
    server.listen(QHostAddress::LocalHost);
    url_ = "http://127.0.0.1:" + QString::number(server.serverPort());
    using enum HttpRequest::Method;
    const auto connections = [&](HttpRequest::Method method, bool mayRepeat) {
        const int before = server.connections;
        // The requests follow one another, so a single connection can serve all three. The echoed
        // value shows that each answer belongs to its own request.
        for (const QString value : {"1", "2", "3"}) {
            const HttpRequest request{
                .method = method, .fields = {{"a", value}}, .mayRepeat = mayRepeat};
            EXPECT_EQ(send(request).body, value.toUtf8());
        }
        return server.connections - before;
    };
    // The order of these three matters. The first opens one connection, the second finds it still
    // open and needs none, and the third, which may not be repeated, takes a new one for each of
    // its three requests.
    EXPECT_EQ(connections(Get, true), 1);
    EXPECT_EQ(connections(Post, true), 0);
    EXPECT_EQ(connections(Post, false), 3);
}

// Without a Content-Length only the closed connection marks the end of the body, so the client
// must tell this ending from a broken one. The third case names a length and closes without having
// announced it.
TEST_F(HttpTest, AWholeAnswerCountsAlsoWhenTheConnectionEndsWithIt) {
    const struct {
        QByteArray header, body;
    } cases[] = {{"Connection: close", "paid"},
                 {"Connection: close", QByteArray(1'000'000, 'x')},
                 {"Content-Length: 4", "paid"}}; // as if the connection stayed
    using enum HttpRequest::Method;
    for (const auto& [header, body] : cases) {
        const ClosingServer server("HTTP/1.1 200 OK\r\n" + header + "\r\n\r\n" + body);
        url_ = server.url;
        for (int i = 1; i <= 100; ++i) { // it depends on what the two threads see first
            // Every fourth request is a Get, so each case sends 25 of them and 75 Posts.
            const auto answer = send({.method = i % 4 ? Post : Get, .fields = {{"a", "1"}}});
            ASSERT_TRUE(answer.ok && answer.body == body) << answer.error.toStdString();
            // The count must equal the number of requests so far: an answer that was only got by
            // asking twice would show here.
            ASSERT_EQ(server.requests, i);
        }
    }
}

TEST_F(HttpTest, AnAnswerWithoutEndStopsBeforeItFillsTheMemory) {
    // The value is the highest use so far and never sinks, so the difference of two calls is the
    // growth of the peak, even if the memory has been freed in between.
    const auto peakMemory = [] { // in kB
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        return usage.ru_maxrss;
    };
    const auto before = peakMemory();
    const ClosingServer server("HTTP/1.1 200 OK\r\nConnection: close\r\n\r\n",
                               QByteArray(1'000'000, 'x'));
    url_ = server.url;
    for (const bool mayRepeat : {false, true}) EXPECT_FALSE(send({.mayRepeat = mayRepeat}).ok);
    EXPECT_FALSE(send({.method = HttpRequest::Method::Post}).ok);
    // Two Gets and one Post, each given up without a second attempt.
    EXPECT_EQ(server.requests, 3);
    EXPECT_LT(peakMemory() - before, 500'000); // the address sanitiser keeps what was freed
}

TEST_F(HttpTest, AnAnswerWithTooManyHeaderFieldsIsRefusedAtOnce) {
    answer_ = {.body = "{}"};
    for (int i = 0; i < 150; ++i) answer_.headers.append({"X-" + QByteArray::number(i), "1"});
    QElapsedTimer time;
    time.start();
    for (const bool mayRepeat : {false, true}) EXPECT_FALSE(send({.mayRepeat = mayRepeat}).ok);
    // Far more than two refusals need, but it shows if the client waits for a timeout instead of
    // refusing.
    EXPECT_LT(time.elapsed(), 10'000);
}

TEST_F(HttpTest, ABodyGoesAsItIsAndFailuresTellTheirKind) {
    using enum HttpAnswer::Failure;
    const HttpRequest report{
        .method = HttpRequest::Method::Post, .body = "<a b='+'/>", .bodyType = "text/xml"};
    EXPECT_EQ(send(report).failure, None);
    EXPECT_EQ(requests_.last().body, "<a b='+'/>");
    EXPECT_EQ(requests_.last().headers["content-type"], "text/xml");

    server_.setTrouble("", {.refuse = true});
    EXPECT_EQ(send(report).failure, Other);
    url_ = "http://"; // no host, so that no name server is asked
    EXPECT_EQ(send(report).failure, HostNotFound);
    Reachability::shared().set(Reach::None);
    // The same request to the same address as before: only the reachability has changed, and with
    // it the kind of failure.
    EXPECT_EQ(send(report).failure, NoNetwork);
}

TEST_F(HttpTest, AFormThatIsSentOnArrivesWhole) {
    local::HttpServer other([](const local::Request& request) {
        return local::Answer{.body = request["gids"].toUtf8()};
    });
    other.listen(QHostAddress::LocalHost);
    const auto port = QByteArray::number(other.serverPort());
    // Status 307 demands the same method and body at the new address, unlike 302 below. The second
    // server echoes the field, so a body of 1 proves that the form was sent there too, in both
    // encodings.
    answer_ = {.status = 307, .headers = {{"Location", "http://127.0.0.1:" + port}}};
    const auto file = home_.filePath("a.txt");
    replaceFile(file, "content");
    for (const auto method : {HttpRequest::Method::Post, HttpRequest::Method::Upload})
        EXPECT_EQ(send({.method = method, .fields = {{"gids", "1"}}, .filePath = file}).body, "1");
}

TEST_F(HttpTest, RedirectsAreFollowed) {
    answer_ = {.status = 302, .headers = {{"Location", "/next"}, {"Set-Cookie", "a=1"}}};
    EXPECT_FALSE(send({.url = "/first"}).ok); // it goes in circles
    // The first request and 50 redirects, after which the client gives up.
    ASSERT_EQ(requests_.size(), 51) << "each is sent once";
    EXPECT_EQ(requests_[1].path, "/next");
    // The cookie came with the redirect itself and must already go along with the request that
    // follows it.
    EXPECT_EQ(requests_[1].cookie("a"), "1");

    send({.method = HttpRequest::Method::Post, .url = "/order", .fields = {{"gids", "1"}}});
    // The 51 requests above have the indexes 0 to 50, so 51 is the Post and 52 what follows its
    // redirect. After a 302 a Post goes on as a Get, without its fields.
    EXPECT_EQ(requests_[52].method, "GET");
    EXPECT_TRUE(requests_[52].fields.isEmpty());
}

TEST_F(HttpTest, NoRedirectLeadsToAFileOrOutOfHttps) {
    const auto file = home_.filePath("a.txt");
    replaceFile(file, "private");
    answer_ = {.status = 302, .headers = {{"Location", QUrl::fromLocalFile(file).toEncoded()}}};
    // The redirect itself is the answer, not the content of the file it points to.
    EXPECT_EQ(send({}).status, 302);
    // The scheme decides: from https to http is refused, while from http to https is allowed even
    // to another host.
    EXPECT_FALSE(mayRedirect(QUrl("https://a.example"), QUrl("http://a.example")));
    EXPECT_TRUE(mayRedirect(QUrl("http://a.example"), QUrl("https://b.example")));
}

TEST_F(HttpTest, ACancelledRequestIsNeverAnswered) {
    auto& client = HttpClient::shared();
    bool isAnswered = false;
    const auto id = client.send({.url = url_}, [&](auto&) { isAnswered = true; });
    client.cancel(id);
    // An upload whose file is missing can fail before anything is sent. That failure too must be
    // told later, so that there is time to cancel it.
    const auto early = client.send({.method = HttpRequest::Method::Upload, .filePath = "missing"},
                                   [&](auto&) { isAnswered = true; });
    client.cancel(early);
    // Waiting for a whole further request gives the event loop the chance to deliver a late
    // callback of the two cancelled ones.
    send({.url = "/"});
    EXPECT_FALSE(isAnswered);
}

TEST_F(HttpTest, AnswersAreReadAsJson) {
    const auto json = [](const QByteArray& body) { return HttpAnswer{.body = body}.json(); };
    // A single value is valid JSON, not only an object or a list.
    EXPECT_EQ(json("5"), 5);
    EXPECT_EQ(json(R"({"a": []})")->toObject().keys(), QStringList("a"));
    // An empty body, something left over after the value and an unfinished object all give no
    // value at all, which differs from a JSON null.
    for (const QByteArray rubbish : {"", "1, 2", "{", "<html>"}) EXPECT_FALSE(json(rubbish));
}

using CookieTest = NetTest;

TEST_F(CookieTest, ACookieWithoutAPathGoesEverywhereOnItsHost) {
    QStringList seen;
    Living owner;
    auto& store = CookieStore::shared();
    store.added.connect(&owner, [&](auto& cookie) { seen << "+" + cookie.value(); });
    store.removed.connect(&owner, [&](auto& cookie) { seen << "-" + cookie.value(); });

    // By the cookie standard a cookie without a path would be limited to the folder of the
    // request, here /deep. The store sends it to /other as well, while b keeps the path it names.
    answer_.headers = {{"Set-Cookie", "a=1; Expires=Wed, 01 Jan 2098 00:00:00 GMT"},
                       {"Set-Cookie", "b=2; path=/deep"}};
    send({.url = "/deep/er"});
    send({.url = "/other"}); // sets them again, which is no event
    EXPECT_EQ(requests_.last().headers["cookie"], "a=1");
    EXPECT_EQ(store.value(QUrl(url_), "a"), "1");
    EXPECT_TRUE(store.value(QUrl(url_), "b").isNull());

    answer_.headers = {{"Set-Cookie", "a=; Max-Age=0"}};
    send({.url = "/"});
    EXPECT_TRUE(store.value(QUrl(url_), "a").isNull());
    // The first request adds 1 and 2, and the second sets the same values and tells nothing. The
    // removal passes on the cookie that deleted it, whose value is empty, hence the bare minus.
    EXPECT_EQ(seen.join(' '), "+1 +2 -");
}

TEST_F(CookieTest, LastingCookiesOutliveARestart) {
    answer_.headers = {{"Set-Cookie", "a=1; Max-Age=1000; HttpOnly"}, {"Set-Cookie", "b=2"}};
    send({.url = "/deep/er"});
    // Stands for a restart: the store starts again from what was saved. Only a has a lifetime, so
    // b ends with the session.
    CookieStore::shared().load();
    EXPECT_EQ(CookieStore::shared().value(QUrl(url_), "a"), "1");
    EXPECT_TRUE(CookieStore::shared().value(QUrl(url_), "b").isNull());
}

TEST_F(CookieTest, LastingCookiesOutliveTooManyOpenFiles) {
    auto& store = CookieStore::shared();
    const auto set = [&](const QByteArray& cookie) {
        store.setCookiesFromUrl(QNetworkCookie::parseCookies(cookie + "; Max-Age=1000"), url_);
    };
    set("a=1");
    set("b=2");
    store.load();
    {
        // While no file can be opened, loading fails. If the store took that for an empty file,
        // saving b=3 afterwards would write a file without a, and the load after it would show the
        // loss.
        const NoFreeFiles none;
        store.load();
    }
    set("b=3");
    store.load();
    EXPECT_EQ(store.value(url_, "a"), "1");
    EXPECT_EQ(store.value(url_, "b"), "3");
}

TEST_F(CookieTest, LastAsLongAsTheirServiceMeansWhateverThisMachineTakesTheTimeFor) {
    // Gives the time so many hours ago in the form that HTTP uses; a negative number lies ahead.
    // The C locale keeps the names of days and months English on every machine.
    const auto before = [](int hours) {
        const auto date = QDateTime::currentDateTimeUtc().addSecs(-3600 * hours);
        return QLocale::c().toString(date, "ddd, dd MMM yyyy HH:mm:ss 'GMT'");
    };
    // Offers the cookie a with the given attributes and tells whether the store holds it
    // afterwards. Expired ones must also delete what an earlier call stored, or the next check
    // would still find it.
    const auto isKept = [this](const QString& cookie) {
        answer_.headers.append({"Set-Cookie", "a=1; " + cookie.toLatin1()});
        send({});
        answer_.headers.removeLast();
        return !CookieStore::shared().value(QUrl(url_), "a").isNull();
    };
    // Max-Age outranks Expires: two hours to live count more than a date that passed an hour ago.
    EXPECT_TRUE(isKept("Max-Age=7200; Expires=" + before(1)));
    EXPECT_FALSE(isKept("Expires=" + before(1)));
    // The server's clock now runs three hours behind. A cookie that expired an hour ago by this
    // machine has two hours left by the server, and one from four hours ago had already ended an
    // hour before the answer.
    answer_.headers = {{"Date", before(3).toLatin1()}};
    EXPECT_TRUE(isKept("Expires=" + before(1)));
    EXPECT_FALSE(isKept("Expires=" + before(4)));
    EXPECT_FALSE(isKept("Expires=" + before(-9) + "; Max-Age=0"));
}

TEST_F(CookieTest, AFloodOfCookiesIsSavedTenTimesASecond) {
    // With the clock held, only advance() moves time, so the count doesn't depend on how fast the
    // machine is.
    Clock::hold(QDateTime(QDate(2018, 10, 8), QTime(9, 30)));
    const auto file = documentsFolder() + "/Cookies";
    QByteArray saved;
    int saves = 0;
    for (int i = 0; i < 1000; ++i) {
        QNetworkCookie cookie("page", QByteArray::number(i));
        cookie.setDomain("127.0.0.1");
        cookie.setExpirationDate(Clock::date().addDays(1));
        CookieStore::shared().set(cookie);
        Clock::advance(1ms);
        QFile cookies(file);
        if (!cookies.open(QIODevice::ReadOnly)) continue;
        // Each cookie has a new value, so changed content means a new save. exchange() keeps the
        // new content and returns the old one for the comparison.
        if (const auto content = cookies.readAll(); std::exchange(saved, content) != content)
            ++saves;
    }
    // A thousand steps of 1 ms make one second, with at most one save in each 100 ms.
    EXPECT_EQ(saves, 10);
    Clock::release();
}

TEST_F(CookieTest, WhoeverAnswersHttpBesideAnEncryptedServiceNeitherSeesNorChangesASignIn) {
    QStringList seen; // by the service
    local::HttpServer service([&](const local::Request& request) {
        seen << request.path + " " + request.headers["cookie"];
        local::Answer answer;
        if (request.path == "/login") answer.headers = {{"Set-Cookie", "YFE_pfyp=hers"}};
        return answer;
    });
    service.listen(QHostAddress::LocalHost);
    // The plain server stays behind the encrypted one, so it sees each request that came through
    // TLS and can list its cookies.
    const TlsServer encrypted(service.serverPort());
    setSetting("apiUrl", encrypted.url());
    // From here url_ is the encrypted service and other the plain server of the fixture, which
    // plays whoever answers on http.
    const auto other = std::exchange(url_, encrypted.url());
    send({.url = "/login"});

    url_ = other;
    answer_ = {.status = 302,
               .headers = {{"Location", encrypted.url().toUtf8() + "/logout"},
                           {"Set-Cookie", "YFE_pfyp=his"},
                           {"Set-Cookie", "also=his; Secure"}}};
    send({});
    // Pictures and repeatable requests, and then a download, have to keep the same rule as an
    // ordinary request, so each is tried.
    EXPECT_TRUE(send({.mayRepeat = true, .isPicture = true}).ok);
    EXPECT_EQ(requests_.last().cookie("YFE_pfyp"), "his") << "a class may know its session by it";
    FileDownload download(other, home_.filePath("film"));
    bool hasFailed = false;
    Living owner;
    download.failed.connect(&owner, [&](auto&) { hasFailed = true; });
    download.start();
    waitFor([&] { return hasFailed; });

    url_ = encrypted.url();
    send({.url = "/order"});
    EXPECT_EQ(seen.join(", ").toStdString(),
              "/login , /logout , /logout , /logout , /order YFE_pfyp=hers");
}

TEST_F(CookieTest, ASiteThatLeadsOnToHttpsKnowsItsSessionThere) {
    local::HttpServer site([](const local::Request& request) -> local::Answer {
        // Without its own session the site sets one and leads back to the same path, so the record
        // only comes if the cookie is kept from one step to the next.
        if (request.cookie("session") == "its") return {.body = "record"};
        return {.status = 302,
                .headers = {{"Location", request.path.toUtf8()}, {"Set-Cookie", "session=its"}}};
    });
    site.listen(QHostAddress::LocalHost);
    const TlsServer encrypted(site.serverPort());
    setSetting("apiUrl", "https://api.example");
    answer_ = {.status = 302,
               .headers = {{"Location", encrypted.url().toUtf8() + "/login"},
                           {"Set-Cookie", "session=of whoever answers"}}};
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(send({}).body, "record");
        // The first round has nothing to send yet, the second returns the plain server's cookie to
        // it. In both the site must see its own session, although the two have the same name.
        EXPECT_EQ(requests_.last().cookie("session"), i ? "of whoever answers" : "");
    }
}

TEST_F(CookieTest, BesideAnEncryptedServiceACookieGoesOnlyTheWayThatItCame) {
    const QString http = "http://www.site.example/", https = "https://www.site.example/";
    const struct {
        QString from;
        QByteArray cookie;
        QStringList seenBy;
    } cases[] = {{http, "a=1", {http}},
                 {http, "a=1; Secure", {}},
                 {http, "a=1; Domain=site.example", {http, "http://site.example/"}},
                 {http, "a=1; Domain=site.example; Secure", {}},
                 {https, "a=1", {https}},
                 {https, "a=1; Secure", {https}},
                 {https, "a=1; Domain=site.example", {https, "https://site.example/"}},
                 {https, "a=1; Domain=other.example", {}}};
    for (const auto& [from, cookie, seenBy] : cases) {
        ForeignCookies jar;
        jar.setCookiesFromUrl(QNetworkCookie::parseCookies(cookie), from);
        QStringList seen;
        // The order has to match that in seenBy, as lists are compared. A Domain widens a cookie
        // to the parent host but not to the other scheme, and http can't set a Secure cookie at
        // all.
        for (const auto& url :
             {http, https, QString("http://site.example/"), QString("https://site.example/"),
              QString("https://other.example/")})
            if (!jar.cookiesForUrl(url).isEmpty()) seen << url;
        EXPECT_EQ(seen, seenBy) << from.toStdString() << cookie.toStdString();
    }
}

TEST_F(CookieTest, AnEncryptedCookieTakesThePlaceOfAllThatAnHttpPageHasSetForItsHost) {
    auto& store = CookieStore::shared();
    const QUrl service("https://api.study.example/user/login"), page("http://www.study.example/");
    store.setCookiesFromUrl(QNetworkCookie::parseCookies("a=1; domain=study.example; path=/order\n"
                                                         "a=2; domain=study.example\n"
                                                         "b=3; domain=study.example\n"
                                                         "a=4"),
                            page);
    EXPECT_EQ(store.all().size(), 4);
    // Cookies from an http page don't count as the service's own, even where their domain covers
    // it.
    EXPECT_TRUE(ownCookies(store, service).isEmpty());
    store.setCookiesFromUrl({QNetworkCookie("a", "hers")}, service);
    QStringList left;
    for (const auto& cookie : store.all()) left << cookie.value();
    // Both a=1 and a=2 would have gone to the service beside its own a, so they are gone. b=3 has
    // another name and a=4 another host.
    EXPECT_EQ(left.join(' '), "3 4 hers");
    EXPECT_EQ(ownCookies(store, service).size(), 1);
}

class DownloadTest : public NetTest {
protected:
    DownloadTest() {
        // The repeated alphabet makes a wrongly joined file visible: byte 100000 is e, because
        // 100000 % 26 is 4, and a part put elsewhere breaks the sequence unless it is off by a
        // multiple of 26.
        for (int i = 0; i < 300000; ++i) content_ += char('a' + i % 26);
        content_[0] = '\0'; // which no text has, unlike the parts that follow
        answer_ = {.type = "video/mp4", .body = content_, .headers = {{"ETag", "\"1\""}}};
    }

    /// Starts the download and tells how it ended.
    QString run(FileDownload& download) {
        QString end;
        Living owner;
        download.finished.connect(&owner, [&] { end = "finished"; });
        download.failed.connect(&owner, [&](auto&) { end = "failed"; });
        download.start();
        waitFor([&] { return !end.isNull(); });
        EXPECT_FALSE(download.isRunning());
        return end;
    }
    // A missing file gives empty bytes, so the tests can also use it to check that nothing is
    // there.
    static QByteArray read(const QString& path) {
        QFile file(path);
        return file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    }

    QByteArray content_;
    // While a download is unfinished, its bytes lie beside this path under the same name with
    // .part added, and the version of the host's file in .part.version.
    QString path_ = home_.filePath("lesson.mp4");
};

TEST_F(DownloadTest, GoesOnWhereItWasCut) {
    server_.setTrouble("", {.cutAt = 100000});
    {
        // The object ends with this block, so the second one can only know what lies on the disk.
        FileDownload download(url_, path_);
        EXPECT_EQ(run(download), "failed");
        EXPECT_EQ(download.received(), 100000);
        EXPECT_EQ(download.total(), content_.size());
        EXPECT_FALSE(QFile::exists(path_));
    }
    server_.clearTroubles();
    replaceFile(path_, "an older file");
    FileDownload again(url_, path_); // as after a restart
    EXPECT_EQ(run(again), "finished");
    EXPECT_EQ(requests_.last().headers["range"], "bytes=100000-");
    // Asks for the rest only if the file is still this version; otherwise the server sends all of
    // it.
    EXPECT_EQ(requests_.last().headers["if-range"], "\"1\"");
    EXPECT_EQ(read(path_), content_);
    // Neither the part nor its version is left behind after success.
    EXPECT_EQ(QDir(home_.path()).entryList({"lesson*"}), QStringList("lesson.mp4"));
}

TEST_F(DownloadTest, GoesOnAtAnotherMachineWithTheSameFile) {
    const QPair<QByteArray, QByteArray> date("Last-Modified", "Sat, 26 Dec 2026 08:00:00 GMT");
    answer_.headers = {{"ETag", "\"1\""}, date};
    server_.setTrouble("", {.cutAt = 100000});
    FileDownload download(url_, path_);
    EXPECT_EQ(run(download), "failed");
    server_.clearTroubles();
    answer_.headers = {{"ETag", "\"2\""}, date};
    EXPECT_EQ(run(download), "finished");
    // Machines that serve the same file may give it different ETags, so the date is preferred if
    // there is one. With the ETag as the condition, the whole film would come again.
    EXPECT_EQ(requests_.last().headers["if-range"], date.second);
    EXPECT_EQ(read(path_), content_);
}

TEST_F(DownloadTest, AFileThatChangedMeanwhileComesWhole) {
    server_.setTrouble("", {.cutAt = 100000});
    FileDownload download(url_, path_);
    EXPECT_EQ(run(download), "failed");
    server_.clearTroubles();
    // The capital letters tell the new version from the old one, so even a few bytes left from the
    // first attempt would show.
    answer_ = {.body = content_.toUpper(), .headers = {{"ETag", "\"2\""}}};
    EXPECT_EQ(run(download), "finished");
    EXPECT_TRUE(read(path_) == answer_.body);
}

TEST_F(DownloadTest, AnotherFilmOfAHostThatNamesNoVersionComesWhole) {
    const auto other = content_.toUpper();
    // The other film is one byte shorter, half as long or exactly as long as the part already
    // stored. In the last case there is nothing to ask for beyond the part.
    for (const auto size : {content_.size() - 1, content_.size() / 2, qsizetype(100000)}) {
        for (const bool namesSize : {true, false}) {
            answer_ = {.type = "video/mp4", .body = content_};
            server_.setTrouble("", {.cutAt = 100000});
            EXPECT_EQ(run(*std::make_unique<FileDownload>(url_, path_)), "failed");

            local::HttpServer host([&](const local::Request& request) -> local::Answer {
                const auto film = other.left(size);
                const auto first =
                    request.headers["range"].section(QRegularExpression("[=-]"), 1, 1);
                if (namesSize || first.isEmpty() || first.toInt() >= size) return {.body = film};
                const auto range = QString("bytes %1-%2/*").arg(first).arg(size - 1).toLatin1();
                return {206, "video/mp4", film.mid(first.toInt()), {{"Content-Range", range}}};
            });
            host.listen(QHostAddress::LocalHost);
            FileDownload download("http://127.0.0.1:" + QString::number(host.serverPort()), path_);
            EXPECT_EQ(run(download), "finished");
            EXPECT_TRUE(read(path_) == other.left(size)) << size << namesSize;
        }
    }
}

TEST_F(DownloadTest, AFilmWithoutAVersionAndASizeIsNeverJoinedFromTwoAnswers) {
    QTcpServer host;
    host.listen(QHostAddress::LocalHost);
    {
        FileDownload download("http://127.0.0.1:" + QString::number(host.serverPort()), path_);
        download.start();
        waitFor([&] { return host.hasPendingConnections(); });
        host.nextPendingConnection()->write(
            "HTTP/1.1 200 OK\r\nTransfer-Encoding: chunked\r\n\r\n3e8\r\n" + content_.left(1000));
        waitFor([&] { return download.received() == 1000; });
    }
    answer_ = {.body = content_.toUpper()};
    FileDownload download(url_, path_);
    EXPECT_EQ(run(download), "finished");
    EXPECT_TRUE(read(path_) == answer_.body);
}

TEST_F(DownloadTest, AnOldPartNeverBearsTheNameOfANewVersion) {
    QDir().mkdir(path_ + ".part"); // can't be emptied, as if the process ended just then
    replaceFile(path_ + ".part.version", "\"0\"");
    FileDownload download(url_, path_);
    EXPECT_EQ(run(download), "failed");
    // The old part must be emptied before the new version is noted. In the other order, a process
    // that ends in between would leave old bytes under the new version, and the next download
    // would add to them.
    EXPECT_EQ(read(path_ + ".part.version"), "\"0\"");
}

TEST_F(DownloadTest, AFullDiskLosesNothing) {
    // By default this signal ends the process when a file grows past the limit. Ignored, it lets
    // the write fail with an error, as on a full disk.
    std::signal(SIGXFSZ, SIG_IGN);
    // Only the soft limit is lowered, since an unprivileged process can't raise its hard limit
    // again.
    const rlimit full{100000, RLIM_INFINITY}, free{RLIM_INFINITY, RLIM_INFINITY};
    FileDownload download(url_, path_);
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_EQ(run(download), "failed");
    EXPECT_FALSE(QFile::exists(path_));
    // The limit holds for the whole process, so it must be lifted before anything else writes a
    // large file.
    setrlimit(RLIMIT_FSIZE, &free);
    EXPECT_EQ(run(download), "finished");
    EXPECT_EQ(requests_.last().headers["range"], "bytes=100000-");
    EXPECT_EQ(read(path_), content_);
}

TEST_F(DownloadTest, WhatCannotBeAPartOfTheFileIsDropped) {
    // One part is already as long as the file, the other five bytes longer. Neither leaves a rest
    // that could be asked for.
    for (const auto size : {content_.size(), content_.size() + 5}) {
        replaceFile(path_ + ".part", (content_ + "extra").left(size));
        FileDownload download(url_, path_);
        EXPECT_EQ(run(download), "finished");
        EXPECT_EQ(read(path_), content_);
    }
}

TEST_F(DownloadTest, APartGoesWhereTheServerSaysOrNowhere) {
    const struct {
        int first, last;
        QString end;
    } cases[] = {{500, 299999, "finished"}, {1000, 1999, "failed"}, {2000, 299999, "failed"}};
    // The part holds bytes 0 to 999. An answer from 500 overlaps and is written at its own place;
    // one from 1000 to 1999 fits but ends short of 300000; one from 2000 would leave a gap.
    for (const auto& [first, last, end] : cases) {
        replaceFile(path_ + ".part", content_.left(1000));
        const auto range = QString("bytes %1-%2/300000").arg(first).arg(last).toLatin1();
        answer_ = {
            206, "video/mp4", content_.mid(first, last + 1 - first), {{"Content-Range", range}}};
        FileDownload download(url_, path_);
        EXPECT_EQ(run(download), end) << first;
        EXPECT_TRUE(read(path_) == (end == "finished" ? content_ : QByteArray())) << first;
        // Whatever happened, the part stays a correct beginning of the file. After success it is
        // gone and reads as empty, which also passes.
        EXPECT_TRUE(content_.startsWith(read(path_ + ".part"))) << first;
        QFile::remove(path_);
    }
}

TEST_F(DownloadTest, ErrorsAreNoContent) {
    replaceFile(path_ + ".part", content_.left(1000));
    answer_ = {.status = 404, .body = "not found"};
    FileDownload download(url_, path_);
    EXPECT_EQ(run(download), "failed");
    EXPECT_EQ(read(path_ + ".part"), content_.left(1000));

    answer_ = {.body = content_};
    auto nowhere = std::make_unique<FileDownload>(url_, "/dev/full/lesson.mp4");
    Living owner;
    // The owner may destroy the download from within its own signal, so the download must not
    // touch its members after telling the failure.
    nowhere->failed.connect(&owner, [&](auto&) { nowhere.reset(); });
    nowhere->start();
    waitFor([&] { return !nowhere; });
}

TEST_F(DownloadTest, WhatAnswersInPlaceOfTheHostLeavesThePartAsItIs) {
    const auto whole = answer_;
    replaceFile(path_ + ".part", content_.left(1000));
    FileDownload download(url_, path_);
    // These answers come from something other than the film's host or tell of trouble, some with
    // status 200 and one even with the type of a video. None may be added to the part or empty it.
    for (const auto& answer :
         {local::Answer{.body = "<html>welcome to this hotel</html>"},
          {.type = "video/mp4", .body = "\xEF\xBB\xBF\r\n <!doctype html><p>hello"},
          {.body = R"({"code":503})"},
          {.body = "<h1>busy</h1>"},
          {.body = "\x1F\x8B\x08 a page that came compressed"},
          {.body = ""},
          {.status = 302, .headers = {{"Location", "ftp://login.example"}}},
          {.status = 503, .body = "busy"}}) {
        answer_ = answer;
        EXPECT_EQ(run(download), "failed") << answer.body.toStdString();
        EXPECT_EQ(read(path_ + ".part"), content_.left(1000));
    }
    download.setTimeout(200ms);
    for (const auto& silence : {local::Trouble{.refuse = true}, {.delay = 1000}}) {
        server_.setTrouble("", silence);
        EXPECT_EQ(run(download), "failed");
    }

    server_.clearTroubles();
    answer_ = whole;
    // The same object has now failed ten times, eight by answers and twice by silence, and can
    // still complete the file.
    EXPECT_EQ(run(download), "finished");
    EXPECT_EQ(read(path_), content_);
}

TEST_F(DownloadTest, TheHostMaySetACookieFirstWhichNoOtherHostSees) {
    local::HttpServer host([&](const local::Request& request) -> local::Answer {
        // The host only leads on to the film if its cookie comes back, so the download has to keep
        // cookies between redirects.
        if (request.cookie("seen") != "1")
            return {.status = 302, .headers = {{"Location", "/film"}, {"Set-Cookie", "seen=1"}}};
        // Another name for the same machine counts as another host for cookies, so the seen cookie
        // must not go there.
        return {.status = 302,
                .headers = {{"Location", url_.replace("127.0.0.1", "localhost").toUtf8()}}};
    });
    host.listen(QHostAddress::LocalHost);
    FileDownload download("http://127.0.0.1:" + QString::number(host.serverPort()), path_);
    EXPECT_EQ(run(download), "finished");
    EXPECT_EQ(read(path_), content_);
    EXPECT_FALSE(requests_.last().headers.contains("cookie"));
}

TEST_F(DownloadTest, APausedOneEndsItsConnection) {
    QTcpServer host; // of a film that goes on and on
    host.listen(QHostAddress::LocalHost);
    const auto film = QString("http://127.0.0.1:%1/").arg(host.serverPort());
    for (int tries = 0; tries < 7; ++tries) { // Qt opens six connections to a host
        FileDownload download(film, path_);
        Living owner;
        // Pauses from within the progress signal, while the reply is still delivering data.
        download.progressed.connect(&owner, [&] { download.pause(); });
        download.start();
        waitFor([&] { return host.hasPendingConnections(); });
        const std::unique_ptr<QTcpSocket> connection(host.nextPendingConnection());
        connection->write("HTTP/1.1 200 OK\r\nContent-Length: 1000000000\r\n\r\n" +
                          QByteArray(10000, '\0'));
        // Pausing must close the connection itself. If paused downloads kept theirs, the seventh
        // try would get none and no connection would arrive above.
        waitFor([&] { return connection->state() == QTcpSocket::UnconnectedState; });
        EXPECT_GT(download.received(), 0);
        download.cancel();
    }
}

TEST_F(DownloadTest, ASecondAnswerInOneReplyIsNoPartOfTheFile) {
    FileDownload download(url_, path_);
    {
        Living owner;
        download.progressed.connect(&owner, [] { // as Qt says it
            const auto replies = HttpClient::shared().network().findChildren<QNetworkReply*>();
            // Emits the signal for a new head in the middle of the body. The download must fail
            // then, as the bytes that follow might belong to another answer.
            replies.last()->metaDataChanged();
        });
        EXPECT_EQ(run(download), "failed");
    }
    EXPECT_TRUE(content_.startsWith(read(path_ + ".part")));
    // The connection that disturbed the first run ended with its owner, so this run goes
    // undisturbed.
    EXPECT_EQ(run(download), "finished");
    EXPECT_EQ(read(path_), content_);
}

TEST_F(DownloadTest, PausesAndCancels) {
    FileDownload download(url_, path_);
    Living owner;
    bool isPaused = false;
    download.progressed.connect(&owner, [&] {
        // Progress may be told more than once, but the pause is asked for only the first time.
        if (std::exchange(isPaused, true)) return;
        download.pause();
    });
    download.start();
    waitFor([&] { return isPaused; });
    EXPECT_FALSE(download.isRunning());
    // What was counted as received must already be in the file after a pause, because a later
    // start goes on from there.
    EXPECT_EQ(QFileInfo(path_ + ".part").size(), download.received());
    download.cancel();
    EXPECT_EQ(QDir(home_.path()).entryList({"lesson*"}), QStringList());
}

TEST(Reachability, TellsEveryChangeOnce) {
    auto& reachability = Reachability::shared();
    // Sets a known start, as the shared object may still hold what an earlier test left.
    reachability.set(Reach::Wifi);
    int told = 0;
    Living owner;
    reachability.changed.connect(&owner, [&](Reach) { ++told; });
    reachability.set(Reach::Cellular);
    reachability.set(Reach::Cellular);
    reachability.set(Reach::None);
    // From Wifi to Cellular and from there to None are two changes; setting Cellular a second time
    // tells nothing.
    EXPECT_EQ(told, 2);
    EXPECT_FALSE(reachability.isReachable());
    EXPECT_EQ(Device::current().dataNetwork, DataNetwork::None);
}

} // namespace
