/*
 * Tests the way of a replay from its number to a stored record and a finished download, against
 * the local site and a real SQLite file. The Site tests cover the requests and their result codes,
 * the Store tests the database and the folders on disk, and the Download tests the states that a
 * record goes through. They share the fixture, and store() reaches the same store that the
 * downloader writes to.
 */
#include <sqlite3.h>

#include "kit/replay-facade/FacadeTest.h"
#include "kit/replay-facade/items/VodManage.h"
#include "kit/replay-facade/items/VodRequireNet.h"
#include "platform/core/Device.h"
#include "support/WaitFor.h"

using testing::ElementsAre;

namespace {

// The access request turns a number into an id, and the login request then uses that id. Tests
// replace the answer to one or the other.
constexpr auto accessPath = "/training/site/accessVodInfo";
constexpr auto loginPath = "/training/site/loginVod";

VodManage& store() { return VodManage::shareManage(); }

std::string idsOf(const VodManage::Items& items) {
    QStringList ids;
    for (const auto& item : items) ids << item.strDownloadID;
    return hands::joined(ids);
}

using Site = FacadeTest;

TEST_F(Site, ResolvesANumberAndStoresTheRecord) {
    const downItem found = added("segments");

    EXPECT_EQ(found.strDownloadID, "vod-segments");
    EXPECT_EQ(found.name, "求极限的方法");
    EXPECT_EQ(found.llSiteID, 7);
    EXPECT_EQ(found.llUserID, 1000000001);
    EXPECT_EQ(found.strAlbAddress, "http://" + service->address());
    EXPECT_EQ(found.endtime, "2026-03-05 19:00:12");
    EXPECT_EQ(found.sc, 1);
    EXPECT_EQ(found.downFlag, 1);
    // Compares the whole record, so what was handed out and what was stored can't differ in any
    // field.
    EXPECT_EQ(store().findDownItem("vod-segments"), found);
}

TEST_F(Site, GetsEachValueAsItIsAndOnlyThePasswordsThatItWants) {
    vodItem login{.domain = "site:80",
                  .vodId = "v",
                  .loginName = "a b",
                  .vodPassword = "w",
                  .loginPassword = "l",
                  .serverType = "training",
                  .token = "t"};
    // The newer login leaves loginPassword empty although one is set, escapes the space in the
    // name and sends a missing nickname as "(null)". The older one does send the login password.
    EXPECT_EQ(login.GetStringOfVodLoginEx().toStdString(),
              "http://site:80/training/site/loginVodEnhanced?vodId=v&loginPassword=&password="
              "&loginName=a%20b&nickName=(null)&k=t&device=136");
    login.oldVersion = true;
    EXPECT_TRUE(
        login.GetStringOfVodLoginEx().contains("loginVod?vodId=v&loginPassword=l&password=w&"));

    login = loginTo("1");
    // These characters have a meaning in a query. Unescaped, & would end the value, # would cut
    // off the rest, + could arrive as a space and %41 as A.
    login.vodPassword = "a&b#c+d%41 密";
    login.loginPassword = "unasked";
    EXPECT_EQ(add(login), VodWrongPassword);
    const auto sent = service->requests(loginPath).last();
    EXPECT_EQ(sent["password"], login.vodPassword);
    // The site hadn't asked for a login password, so the one that was set isn't sent.
    EXPECT_EQ(sent["loginPassword"], "");
    EXPECT_EQ(sent["device"], "136");
}

TEST_F(Site, AKnownIdSkipsTheAccessRequest) {
    vodItem login = loginTo({});
    login.vodId = "vod-parts";

    ASSERT_EQ(add(login), VodSuccess);
    EXPECT_EQ(item->name, "求极限的方法");
    EXPECT_TRUE(service->requests(accessPath).isEmpty());
}

TEST_F(Site, WhatGoesWrongEndsWithItsCodeAndStoresNothing) {
    // The third answer has a line break and a tab inside its string and must still be read, as it
    // yields its own code and not VodRequestFailed. The last one names a file on this machine,
    // which must not be opened as an index.
    const struct {
        QString path;
        QByteArray answer;
        int result;
    } cases[] = {
        {accessPath, "<html>", VodRequestFailed},
        {accessPath, "[1]", VodRequestFailed},
        {accessPath, "{\"result\": \"1\r\n\t0\"}", VodInvalidAddress},
        {accessPath, R"({"result": 1, "ipad": 0})", VodNotForMobiles},
        {loginPath, R"({"result": 5})", VodWrongLogin},
        {loginPath, R"({"result": 1})", VodRequestFailed},
        {loginPath, R"({"result": 1, "xmlUrl": "file://)" SAMPLE_RECORDS "/parts/record.xml\"}",
         VodRequestFailed},
    };
    for (const auto& [path, answer, result] : cases) {
        service->recover();
        service->answer(path, local::Answer{.body = answer});
        EXPECT_EQ(add(loginTo("1")), result) << answer.left(60).toStdString();
        EXPECT_FALSE(item);
    }
    // One result for each case: a failure is neither reported twice nor passed over.
    EXPECT_EQ(results.size(), std::size(cases));
    EXPECT_EQ(idsOf(store().getListDownItem()), "");
}

TEST_F(Site, AnIndexThatDoesNotComeAtOnceOrHasAFaultIsLeftToThePlayer) {
    const QString index = "/replay/records/parts/record.xml";
    const QByteArray root = "<conf storage='12' endtime='today'>";
    // The size comes from the root element, so 12 is known even when a fault follows it. Only the
    // empty index leaves it at 0.
    for (const QByteArray& fault : {root + "<open></conf>", root + "a & b", root, QByteArray()}) {
        service->answer(index, local::Answer{.body = fault});
        ASSERT_EQ(add(loginTo("parts")), VodSuccess);
        EXPECT_EQ(item->fileSize, fault.isEmpty() ? "0" : "12");
    }
    service->recover();
    for (const local::Trouble& trouble : {local::Trouble{.refuse = true}, {.cutAt = 100}}) {
        service->trouble(index, trouble);
        ASSERT_EQ(add(loginTo("parts")), VodSuccess);
        EXPECT_TRUE(item->strURL.endsWith(index));
    }

    results.clear();
    service->forgetRequests();
    // The answer is held back for 60 s, but the record is to be handed over after 10. The request
    // has to have arrived before the clock moves, which is why add() isn't used here.
    service->trouble(index, {.delay = 60'000});
    downloader.addItem(loginTo("parts"), 1);
    waitFor([&] { return !service->requests(index).isEmpty(); });
    platform::Clock::advance(9s);
    EXPECT_THAT(results, testing::IsEmpty());
    platform::Clock::advance(1s);
    EXPECT_THAT(results, ElementsAre(VodSuccess));
}

TEST_F(Site, TwoReplaysAtOnceKeepTheirOwnAnswers) {
    // Not settled before the second is added, so both are under way together and a mixed-up answer
    // would show in the addresses.
    downloader.addItem(loginTo("parts"), 0);
    add(loginTo("speex"));

    for (const QString name : {"parts", "speex"})
        EXPECT_TRUE(store().findDownItem("vod-" + name).value().strURL.contains(name));
}

TEST_F(Site, CancelsAllThatItWasAskedSoFar) {
    auto& net = VodRequireNet::shareNet();
    const QString url = added("speex").strURL;
    net.requireUrl(url, [this](const auto&) { heard << "cancelled"; });
    net.requireUrlJson(url, [this](const auto&) { heard << "cancelled"; });
    // Drops the two requests above without calling them back, while requests made afterwards go
    // through.
    net.requestCancel();
    const auto answer = [this](const auto&) { heard << "answered"; };
    net.requireUrl(url, answer);
    // The object is destroyed at the end of this statement, yet its request must still be
    // answered.
    std::make_unique<VodRequireNet>()->requireUrl(url, answer); // which is gone by then
    hands::settle();
    EXPECT_EQ(heard, QStringList({"answered", "answered"}));
}

/// The database as another program has it open.
class OtherConnection {
public:
    explicit OtherConnection(const QString& folder) {
        sqlite3_open(qUtf8Printable(folder + "/vod.sqlite"), &connection_);
    }
    ~OtherConnection() { sqlite3_close(connection_); }
    void run(const char* sql) { ASSERT_EQ(sqlite3_exec(connection_, sql, {}, {}, {}), SQLITE_OK); }

private:
    sqlite3* connection_ = nullptr;
};

using Store = FacadeTest;

TEST_F(Store, KeepsOneRowForEachIdAndListsThemByState) {
    // State 3 is Finished, so 3 is missing from the unfinished lists. Only 0 has no downFlag, so
    // it alone counts as not needed.
    for (int state = 0; state <= 4; ++state)
        downloader.addItemToDataBase(
            {.strDownloadID = QString::number(state), .state = state, .downFlag = state > 0});
    EXPECT_EQ(store().findDownItem("3")->name, "(null)");
    EXPECT_EQ(idsOf(store().getListOfUnDownloadedItem()), "0, 1, 2, 4");
    EXPECT_EQ(idsOf(store().searchNeedDownloadAndUnFinishedItems()), "1, 2, 4");
    EXPECT_EQ(idsOf(store().searchUnNeedDownloadItems()), "0");

    // Turns the downloading record 1 into a finished one. Record 3 was finished as well, but is
    // then replaced by one with the default state, so only 1 is listed.
    store().updateAllItemState(downItem::Downloading, downItem::Finished);
    // The name has to be stored as text and not run as SQL. The user id is 2^53 + 1, the first
    // whole number that a double can't hold, so a detour through floating point would change it.
    const downItem again{.strDownloadID = "3",
                         .strURL = "u",
                         .name = "it's'); DROP TABLE VODTABLE;--",
                         .llSiteID = -1,
                         .llUserID = 9007199254740993};
    downloader.addItemToDataBase(again);
    EXPECT_EQ(store().findDownItem("3"), again);
    EXPECT_EQ(idsOf(store().searchFinishedItems()), "1");
    EXPECT_EQ(idsOf(store().getListDownItem()), "0, 1, 2, 3, 4");
}

TEST_F(Store, TakesOverAnOldFileFromTheCaches) {
    // The old table has no sc column, keeps the tid under downloadpath, holds the user id as text
    // and has a column that the store doesn't know. The connection closes with this statement,
    // before the store looks for the file.
    OtherConnection(platform::cachesFolder())
        .run(
            "CREATE TABLE VODTABLE (ID INTEGER PRIMARY KEY, downloadid, donwloadurl, state, "
            "vodname,"
            "downloadpath, filesize, downsize, llSiteID, llUserID, strUserName, strAlbAddress,"
            "sertype, domain, downFlag, starttime, endtime, somebodyElses);"
            "INSERT INTO VODTABLE (downloadid, downloadpath, llUserID) VALUES ('old', 't', '12')");

    downItem old = store().findDownItem("old").value();
    EXPECT_EQ(old.tid, "t");
    EXPECT_EQ(old.llUserID, 12);
    // Storing sc in the old row and in a new one shows that the column was added.
    old.sc = 3;
    EXPECT_TRUE(store().updateItem(old));
    EXPECT_EQ(store().findDownItem("old")->sc, 3);
    EXPECT_TRUE(downloader.addItemToDataBase({.strDownloadID = "new", .sc = 4}));
    EXPECT_EQ(store().findDownItem("new")->sc, 4);
    EXPECT_FALSE(QFile::exists(platform::cachesFolder() + "/vod.sqlite"));
}

TEST_F(Store, WorksAgainAfterItWasDamagedOrLocked) {
    // A file that is no database makes the write fail. Once it is gone the next write must
    // succeed, so the store may not cling to the failed attempt.
    write(document("vod.sqlite"), QByteArray(4096, 'x'));
    EXPECT_FALSE(downloader.addItemToDataBase({.strDownloadID = "a"}));
    QFile::remove(document("vod.sqlite"));
    EXPECT_TRUE(downloader.addItemToDataBase({.strDownloadID = "a"}));

    OtherConnection other(platform::documentsFolder());
    // Holds the file against other connections until the COMMIT. The refused write must leave the
    // row from before as it was.
    other.run("BEGIN EXCLUSIVE");
    EXPECT_FALSE(downloader.addItemToDataBase({.strDownloadID = "a"}));
    other.run("COMMIT");
    EXPECT_EQ(idsOf(store().getListDownItem()), "a");
}

TEST_F(Store, DeletesNothingButARecordsOwnFolders) {
    for (const auto* path : {"lessons/1.mp4", "OrvaneVodDownloads/a/record.xml",
                             "OrvaneVodDownloads/b/record.xml", "a/record.xml"})
        write(document(path));
    downloader.addItemToDataBase({.strDownloadID = "a"});

    // An empty id, dots or a slash could lead to a folder that isn't the record's own, so both
    // ways of deleting refuse them.
    for (const auto* id : {"", ".", "..", "../lessons", "b/"}) {
        EXPECT_FALSE(store().deleteItem(id)) << id;
        EXPECT_FALSE(downloader.deleteItem(id)) << id;
    }
    // These are plain names and are accepted, yet the first two are also folders that hold other
    // things and must survive. For a, both its folder in the documents and the one under the
    // downloads go, and b stays.
    for (const auto* id : {"lessons", "OrvaneVodDownloads", "a"})
        EXPECT_TRUE(store().deleteItem(id));

    EXPECT_THAT(QDir(document("")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
                ElementsAre("lessons", "OrvaneVodDownloads"));
    EXPECT_THAT(QDir(document("OrvaneVodDownloads")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
                ElementsAre("b"));
    EXPECT_FALSE(store().findDownItem("a"));
}

using Download = FacadeTest;

TEST_F(Download, RunsOneAtATimeAndGoesOnAfterAStop) {
    added("parts");
    added("speex");
    downloader.start("vod-parts", false);
    downloader.start("vod-speex", false);
    EXPECT_EQ(results.back(), VodDownloadRefused);

    // Only a waiting record, not the one being loaded, so the download goes on and no stop is
    // reported.
    downloader.stop("vod-speex");
    EXPECT_TRUE(downloader.isDownloading());
    downloader.stop("vod-parts");
    EXPECT_THAT(heard, ElementsAre("stop vod-parts"));
    EXPECT_EQ(store().findDownItem("vod-parts")->state, downItem::Stopped);
    EXPECT_EQ(store().findDownItem("vod-speex")->state, downItem::Waiting);

    downloader.start("vod-parts", false);
    ASSERT_TRUE(hear("finish vod-parts"));
    // Ending the application marks a running download as stopped, but must not touch one that has
    // finished.
    platform::Lifecycle::shared().willTerminate();
    EXPECT_EQ(store().findDownItem("vod-parts")->state, downItem::Finished);
    EXPECT_EQ(store().findDownItem("vod-parts")->downLoadedSize, "100");
    EXPECT_TRUE(service->requests("/clientapi/apichannel").isEmpty());
}

TEST_F(Download, IsFreeAgainAfterARefusalOrAFailureAndStopsWithTheApplication) {
    const downItem record = added("speex");
    // The first has an id that is no folder name, the second no address. Each is refused with one
    // result, and the download further down shows that the downloader wasn't left busy.
    for (const downItem& bad : {downItem{.strDownloadID = "..", .strURL = record.strURL},
                                downItem{.strDownloadID = "no-address"}}) {
        results.clear();
        downloader.download(bad, false);
        EXPECT_THAT(results, ElementsAre(VodDownloadRefused));
    }

    service->answer("/replay/records/speex/record.xml", local::notFound());
    downloader.download(record, false);
    ASSERT_TRUE(hear("error vod-speex"));
    EXPECT_EQ(store().findDownItem("vod-speex")->state, downItem::Failed);

    service->recover();
    // A failed record can be started again. It is still running when the application ends, so it
    // is stored as stopped.
    downloader.download(record, false);
    platform::Lifecycle::shared().willTerminate();
    EXPECT_EQ(store().findDownItem("vod-speex")->state, downItem::Stopped);
}

} // namespace
