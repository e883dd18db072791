#include <QSslConfiguration>

#include "ApiTest.h"
#include "api/client/LXLogManager.h"
#include "api/misc/LXPushHitsCommand.h"
#include "platform/core/Clock.h"
#include "support/kit/Nginx.h"

namespace {

/// Qt reads the system's certificates only.
void trustNginx() {
    auto tls = QSslConfiguration::defaultConfiguration();
    tls.addCaCertificates(qEnvironmentVariable("SSL_CERT_FILE"));
    QSslConfiguration::setDefaultConfiguration(tls);
}

class ConfigTest : public ApiTest {
protected:
    ConfigTest() { platform::Clock::hold(QDateTime(QDate(2018, 3, 1), QTime(8, 0))); }
    ~ConfigTest() override { platform::Clock::release(); }

    QVariantMap afterStart(const QVariantMap& file) {
        platform::writePropertyList(serverConfigPath(), file);
        setDefaultConfig();
        return LXGetConfig();
    }

    /// What the file holds once the service published this.
    QVariantMap afterPublishing(const QByteArray& res) {
        answers_["/qlm.html"] = {.body = R"({"state": 1, "res": )" + res + "}"};
        refreshConfigAtNextStart();
        setUpDomainBackupList();
        waitForRequests();
        return LXGetConfig();
    }
};

TEST_F(ConfigTest, TheFirstStartWritesTheDefaults) {
    EXPECT_EQ(LXGetConfig(), (QVariantMap{{"apiUrl", "http://" + host_},
                                          {"apiHost", ""},
                                          {"apiPort", "80"},
                                          {"domain", "a.example,b.example"},
                                          {"version", "5"},
                                          {"loghits", host_}}));
}

TEST_F(ConfigTest, OnlyTheFileOfAnOldVersionIsReplaced) {
    EXPECT_EQ(afterStart({{"domain", "old.example"}, {"mine", "1"}})["apiUrl"], "http://" + host_);
    EXPECT_EQ(LXGetConfig()["mine"], "1");
    EXPECT_EQ(afterStart({{"domain", "old.example"}, {"ctime", "0"}})["domain"], "old.example");
    EXPECT_EQ(afterStart({{"domain", "new.example"}})["domain"], "new.example");
}

TEST_F(ConfigTest, WhatTheFileDoesNotTellIsThatOfTheSettings) {
    const auto defaults = LXGetConfig();
    const auto expectDefaults = [&] {
        for (const auto* name : {"apiUrl", "domain", "loghits"})
            EXPECT_EQ(LXGetConfig()[name], defaults[name]);
    };
    for (const auto* content : {"", "rubbish", "<plist><dict/></plist>"}) {
        platform::replaceFile(serverConfigPath(), content);
        expectDefaults();
        setDefaultConfig();
        expectDefaults();
    }
    QFile::remove(serverConfigPath());
    expectDefaults();
}

TEST_F(ConfigTest, OtherSettingsCountFromTheNextStart) {
    platform::setSetting("backupListUrl", "");
    afterPublishing(R"({"api": "moved.example"})");
    platform::UserDefaults::set("configuredService", {}); // lost, as with a damaged file
    setDefaultConfig();
    EXPECT_EQ(LXGetConfig()["apiUrl"], "http://moved.example");

    requests_.clear();
    platform::setSetting("apiUrl", "http://127.0.0.1:1");
    setDefaultConfig();
    setUpDomainBackupList();
    waitForRequests();
    EXPECT_EQ(LXGetConfig()["apiUrl"], "http://127.0.0.1:1");
    EXPECT_TRUE(requests_.isEmpty()) << "the list of the service before would lead back to it";
}

TEST_F(ConfigTest, ThePublishedListNamesHostsAndNothingElse) {
    const auto before = LXGetConfig();
    const struct {
        QByteArray res;
        QString apiUrl, domain;
    } cases[] = {
        {R"({"api": "new.example:81"})", "http://new.example:81", "a.example,b.example"},
        {R"({"domain": "c.example,d.example"})", "http://" + host_, "c.example,d.example"},
        {R"({"api": " ", "domain": ""})", "http://" + host_, "a.example,b.example"},
        {R"({"api": "a@evil.example"})", "http://" + host_, "a.example,b.example"},
        {R"({"api": "evil.example/?"})", "http://" + host_, "a.example,b.example"},
        {R"({"domain": "a b", "api": "x.example\n"})", "http://" + host_, "a.example,b.example"},
    };
    for (const auto& [res, apiUrl, domain] : cases) {
        platform::writePropertyList(serverConfigPath(), before);
        const auto config = afterPublishing(res);
        EXPECT_EQ(config["apiUrl"], apiUrl) << res.toStdString();
        EXPECT_EQ(config["domain"], domain) << res.toStdString();
        EXPECT_EQ(config["ctime"], "20180301");
    }
    EXPECT_EQ(requests_[0]["t"].toDouble(), platform::Clock::unixTime());

    requests_.clear();
    setUpDomainBackupList(); // once a day
    waitForRequests();
    EXPECT_TRUE(requests_.isEmpty());

    EXPECT_EQ(afterPublishing("{}")["ctime"], "0");
    EXPECT_EQ(afterPublishing("null")["ctime"], "0");
}

TEST_F(ConfigTest, AnHttpsServiceMovesOnlyToHttpsAndWhenToldSo) {
    const QByteArray moved = R"({"api": "new.example"})";
    platform::setSetting("apiUrl", "https://old.example");
    setDefaultConfig();
    EXPECT_EQ(afterPublishing(moved)["apiUrl"], "https://old.example") << "told over plain http";

    const Nginx site;
    trustNginx();
    platform::replaceFile(QString::fromStdString(site.folder / "qlm.html"),
                          R"({"state": 1, "res": )" + moved + "}");
    platform::setSetting("backupListUrl", QString::fromStdString(site.secureUrl("")));
    EXPECT_EQ(afterPublishing(moved)["apiUrl"], "https://new.example");
}

TEST_F(ConfigTest, HitsGoToTheConfiguredHostOrTheDefault) {
    platform::writePropertyList(serverConfigPath(), {{"loghits", "hits.example"}});
    EXPECT_EQ(LXPushHitsCommand().baseUrl, "http://hits.example");
    platform::writePropertyList(serverConfigPath(), {{"loghits", " "}});
    EXPECT_EQ(LXPushHitsCommand().baseUrl, "http://" + host_);
}

TEST_F(ConfigTest, TimesReadAsTextsOfTheInterface) {
    EXPECT_EQ(formatSecondsToString(3725), "01:02:05");
    EXPECT_EQ(formatSecondsToString(90061), "01:01:01");
    EXPECT_EQ(formatSecondsToString(-1), "00:00:00");
    EXPECT_EQ(formatSecondsToFullString(90061), "01天01时01分01秒");
    EXPECT_EQ(formatSecondsToFullString(-5), "00:00:00");
    const auto now = platform::Clock::unixTime();
    const QMap<int, QString> ages{
        {-100, "刚刚"},      {59, "刚刚"},         {60, "1分钟前"},          {3599, "59分钟前"},
        {86399, "23小时前"}, {6 * 86400, "6天前"}, {7 * 86400, "2018-02-22"}};
    for (auto age = ages.begin(); age != ages.end(); ++age)
        EXPECT_EQ(LXGetToolTime(now - age.key()), *age);
    EXPECT_EQ(LXIntToDate(qint64(now)), "2018-03-01 08:00:00");
    EXPECT_EQ(LXIntToDate(qint64(now), "MM月dd日"), "03月01日");
}

TEST_F(ConfigTest, FoldersAreMeasuredAndClearedWithoutFollowingLinks) {
    const auto folder = home_.filePath("缓存");
    EXPECT_EQ(cacheSizeCheck(folder), 0);
    const auto deep = folder + ("/" + QString("x").repeated(200)).repeated(10);
    QDir().mkpath(deep);
    const auto empty = cacheSizeCheck(folder);
    platform::replaceFile(deep + "/file", QByteArray(2 * 1024 * 1024, 'x'));
    const auto outside = home_.filePath("outside");
    platform::replaceFile(outside, QByteArray(100000, 'x'));
    QFile::link(outside, folder + "/link");
    EXPECT_EQ(cacheSizeCheck(folder), empty + 2 * 1024 * 1024 + outside.toUtf8().size());
    EXPECT_EQ(getCacheSize(home_.filePath("none")), "0.0MB");

    clearCacheFile(folder);
    EXPECT_FALSE(QDir(folder).exists());
    EXPECT_TRUE(QFile::exists(outside));
}

TEST(Log, ShowsNoSecrets) {
    LXNetStartLogManager start;
    start.apiName = "/user/login";
    start.soapMessage = {{"email", "joe"}, {"passwd", "hidden"}};
    EXPECT_TRUE(start.logContent().contains("请求API:\n             /user/login\n"));
    EXPECT_TRUE(start.logContent().contains("joe"));
    EXPECT_FALSE(start.logContent().contains("hidden"));

    LXNetCompleteManager end;
    end.result = JsonDocument(R"({"res": {"list": [{"token": "hidden", "name": "shown"}]}})");
    end.startDate = QDateTime::fromMSecsSinceEpoch(0);
    end.completeDate = QDateTime::fromMSecsSinceEpoch(1500);
    EXPECT_TRUE(end.logContent().contains("1500.000毫秒"));
    EXPECT_TRUE(end.logContent().contains("shown"));
    EXPECT_FALSE(end.logContent().contains("hidden"));
}

} // namespace
