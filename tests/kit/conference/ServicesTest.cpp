/*
 * Runs the conference kit's web and upload clients against peers that the test scripts: ping and
 * the probing of data centres, red packets, and file upload. Each fixture is itself the sink of
 * the client under test and stores what it hears, in result or heard; a test drives the client
 * until the answer is there, then compares it and the requests that the peer saw. HttpPeer plays
 * the web servers, ScriptedServer the upload node.
 */
#include <filesystem>
#include <fstream>

#include "ScriptedServer.h"
#include "kit/conference/hongbao/CHongbaoImp.h"
#include "kit/conference/messages/UploadMessages.h"
#include "kit/conference/ping/CArmPing.h"
#include "kit/conference/upload/CUploadService.h"
#include "support/kit/HttpPeer.h"
#include "support/kit/KitLog.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

class Ping : public KitTest, public IArmPingSink, public IIDCCheckResult {
protected:
    Ping() { KitClock::hold(); }

    PingResult ask(const std::string& address, const std::string& backup = {},
                   const PingRequest& request = {}) {
        // The cases of one test share the fixture, so an old answer would end the wait below at
        // once.
        result.reset();
        CArmPing ping(address, backup, this);
        ping.BuildRequest(request);
        EXPECT_TRUE(beatUntil([&] { return result.has_value(); }));
        return result.value_or(PingResult{});
    }

    void OnPingResult(PingResult answer) override { result = answer; }
    void OnPingInfo(std::vector<IdcInfo>) override {}
    void OnIDCResult(std::string id, uint32_t ipOwner, uint32_t) override {
        result = {.ipOwner = ipOwner, .idcId = id};
    }

    std::optional<PingResult> result;
};

TEST_F(Ping, AsksTheBackupOverHttpAndLogsNoPassword) {
    // The password appears as element text, as an attribute and inside CDATA, because the log has
    // to lose it in each form.
    const std::string setting =
        "<conf><hostpassword>s3cret</hostpassword><tel "
        "password=\"s3cret\"><password><![CDATA[s3cret]]></password></conf>";
    HttpPeer dead, alb({{reply(R"(<PingResult result="succeeded" connectsvr="tcp://a:1" )"
                               R"(ipowner="2" idcid="5" hostid="9">)" +
                               setting + "</PingResult>")}});
    dead.refuseConnections();
    PingResult answer;
    const auto log = logOf([&] {
        answer = ask(dead.url(), alb.url(),
                     {.siteId = 7,
                      .confId = "c 1&x",
                      .serviceType = 2,
                      .userId = UserId{8},
                      .idc = "5_9",
                      .host = true});
    });
    // Finding the tag proves that the setting was logged at all; without this the next check would
    // pass on an empty log.
    EXPECT_THAT(log, HasSubstr("<hostpassword>"));
    EXPECT_THAT(log, Not(HasSubstr("s3cret")));
    // The idc 5_9 goes out in two parts, idc=5 and excepthostid=9, and the confId is escaped so
    // that its & does not begin a new parameter.
    EXPECT_THAT(alb.requests(),
                ElementsAre(StartsWith("GET /albcmd/createping?siteid=7&userid=8&confid=c%201%26x&"
                                       "servicetype=2&idc=5&excepthostid=9&ishost=true&ver=1&"
                                       "port=true&public=false&getconfig=true ")));
    EXPECT_EQ(answer.connectServer, "tcp://a:1");
    EXPECT_EQ(answer.hostId, "9");
    EXPECT_EQ(answer.setting, setting);
}

TEST_F(Ping, ReportsFailuresAsFailures) {
    // A numeric reason is passed on as the code. A reason that is no number, a body that is no
    // ping result and an HTTP error, even with a body that says succeeded, become RESULT_FAILURE.
    const std::pair<std::string, int> cases[] = {
        {reply(R"(<PingResult result="failed" reason="3"/>)"), 3},
        {reply(R"(<PingResult result="failed" reason="none"/>)"), RESULT_FAILURE},
        {reply("<html>"), RESULT_FAILURE},
        {reply(R"(<PingResult result="succeeded"/>)", "", "500 Oops"), RESULT_FAILURE},
    };
    for (const auto& [answer, code] : cases) {
        HttpPeer alb({{answer}});
        EXPECT_EQ(ask(alb.url()).result, code) << answer;
    }
}

TEST_F(Ping, ProbeTakesTheCentreThatAnswersOrElseTheMainOne) {
    // A 404 does not count as an answer and the silent peer gives none, so c wins, which also
    // stands before main in the list.
    HttpPeer missing({{reply("", "", "404 Not Found")}}), good({{reply("")}}), silent;
    const std::vector<IdcInfo> idcs{{missing.url(), "a", 1},
                                    {silent.url(), "b", 1},
                                    {good.url(), "c", 6},
                                    {good.url(), "main", 4}};
    CCheckIDC probe(this, 15000, 1);
    probe.CheckIDC(idcs, "main");
    ASSERT_TRUE(beatUntil([&] { return result.has_value(); }));
    EXPECT_EQ(std::pair(result->idcId, result->ipOwner), std::pair(std::string("c"), 2u));

    CCheckIDC unanswered(this, 15000, 2);
    unanswered.CheckIDC({idcs[1], idcs[1], idcs[3]}, "main");
    // Moves the clock by the whole 15000 ms given above. The result still holds c from the first
    // probe, so main can only come from a new report.
    KitClock::pass(15s);
    EXPECT_EQ(result->idcId, "main");
}

class RedPackets : public KitTest, public IHongBaoSink {
protected:
    void OnQueryBalance(int, uint32_t) override {}
    void OnCreateHongbaoResult(int result, const std::string& id) override {
        OnGrabHongbao(result, id, 0);
    }
    void OnGrabHongbao(int result, const std::string& id, uint32_t amount) override {
        heard.emplace_back(result, id, amount);
    }
    void OnQueryHongbaoList(const std::vector<HongbaoInfo>&) override {}
    void OnQueryHongbaoGrabLog(const std::string&, const std::vector<HongbaoGrabInfo>&) override {}
    void OnQuerySelfGrabList(const std::vector<HongbaoGrabInfo>&) override {}

    std::vector<std::tuple<int, std::string, uint32_t>> heard;
};

TEST_F(RedPackets, AreAskedForOneAtATimeWithSafeValues) {
    HttpPeer service({{reply("{}")}, {reply(R"({"amount":88})")}});
    const HongbaoIdentity me{"c1", 7, UserId{8}, 2, "http://alb:80", "A B"};
    const auto packets = makeCounted<CHongbaoImp>(service.url("/hb"), me, this);
    std::string id;
    ASSERT_EQ(packets->CreateHongbaoToUser(100, 60, UserId{9}, "", "", id), RESULT_OK);
    // The first request is still under way, so a second is turned away, not queued; hence the wait
    // before GrabHongbao.
    EXPECT_EQ(packets->QueryBalance(), RESULT_NOT_INITIALIZED);
    ASSERT_TRUE(beatUntil([&] { return heard.size() == 1; }));
    // Unescaped, this id would add a userid of its own to the query.
    ASSERT_EQ(packets->GrabHongbao("x&userid=1"), RESULT_OK);
    ASSERT_TRUE(beatUntil([&] { return heard.size() == 2; }));

    EXPECT_THAT(id, testing::EndsWith("7 8"));
    EXPECT_THAT(heard, ElementsAre(std::tuple(0, id, 0), std::tuple(0, "x&userid=1", 88)));
    EXPECT_THAT(
        service.requests(),
        ElementsAre(HasSubstr("7%208&siteid=7&confid=c1&servicetype=2&alb=http://alb:80&userid=8&"
                              "username=A+B&sum=100&count=1&type=2&timelimit=60&touserid=9&"
                              "tousername=any HTTP"),
                    StartsWith("GET /hb/grabHongbao?hongbaoid=x%26userid%3D1&userid=8&")));

    // A request that cannot start has to fail in the same way when it is tried again.
    const auto nowhere = makeCounted<CHongbaoImp>("no address", me, this);
    const int failure = nowhere->QueryBalance();
    EXPECT_NE(failure, RESULT_OK);
    EXPECT_EQ(nowhere->QueryBalance(), failure);
}

class Upload : public KitTest, public IUploadServiceSink {
protected:
    Upload() {
        KitClock::hold();
        std::ofstream(path) << std::string(100000, 'x');
    }
    ~Upload() override { std::filesystem::remove(path); }

    void OnUploadStatus(const std::string&, UploadStatus status, uint32_t percent) override {
        heard.emplace_back(static_cast<int>(status), percent);
    }

    // Plays the node for one file up to the end request, which must bring back the saved name; the
    // caller then decides how to answer it. The pieces may be of any size but have to add up to
    // the file.
    void takeFile() {
        node.takeOne<CUpLoadRequestExPdu>();
        node.send(CUpLoadResponsePdu{.savedName = "saved"});
        KitClock::pass(1s);
        uint32_t bytes = 0;
        for (const auto* piece : node.take<CUploadSendData>())
            bytes += piece->data.GetPackageLength();
        EXPECT_EQ(bytes, 100000);
        EXPECT_EQ(node.takeOne<CUploadEndRequest>().savedName, "saved");
    }

    const std::string path = testing::TempDir() + "upload" + std::to_string(getpid());
    ScriptedServer<CUpLoadPduBase> node;
    std::vector<std::pair<int, uint32_t>> heard;
};

TEST_F(Upload, GoesOnWithTheQueueWhateverBecomesOfAFile) {
    CUploadService service(this, {}, node.url());
    for (const std::string& file : {path + ".missing", path, path, path})
        service.Upload(file, 1, true, "");

    EXPECT_EQ(node.takeOne<CUpLoadRequestExPdu>().uploadType, 0x8001);
    node.send(CUpLoadResponsePdu{.result = 1});
    takeFile();
    node.send(CUploadEndResponse{.result = 1});
    takeFile();
    // Dropped before its end is confirmed, the file is sent again from the first byte, as the full
    // count in takeFile shows.
    node.dropConnections();
    KitClock::pass(5s);
    takeFile();
    node.send(CUploadEndResponse{});

    // Progress above 0 depends on how the file is cut into pieces, so it is left out of the
    // comparison.
    std::erase_if(heard, [](auto report) { return report.first == 1 && report.second > 0; });
    // In order: the missing file fails, the refused one fails, the next starts and fails at its
    // end, and the last starts, starts again after the drop and finishes at 100.
    EXPECT_EQ(heard,
              (decltype(heard){{-1, 0}, {-1, 0}, {1, 0}, {-1, 0}, {1, 0}, {1, 0}, {2, 100}}));
}

TEST_F(Upload, AsksForANodeBeforeEachFile) {
    const std::string escaped = R"(tcp:\/\/)" + node.url().substr(6);
    // The first answer names no node, so the first file fails with -1; the second file gets the
    // address, its slashes escaped as JSON allows.
    HttpPeer control({{reply("{}")}, {reply(R"({"upload_url": ")" + escaped + R"(", "a": 1})")}});
    CUploadService service(this, {}, control.url(""));
    service.Upload(path, 0, true, "");
    service.Upload(path, 0, true, "");
    EXPECT_TRUE(beatUntil([&] { return !node.take<CUpLoadRequestExPdu>().empty(); }));
    EXPECT_THAT(control.requests(), testing::Each(StartsWith("GET /nodes/pick?role=ul ")));

    service.Cancel(path);
    // An acceptance that comes after Cancel must cause no report; heard keeps just the first
    // file's failure.
    node.send(CUpLoadResponsePdu{});
    EXPECT_EQ(heard, (decltype(heard){{-1, 0}}));
}
