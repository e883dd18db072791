#include "kit/replay-facade/FacadeTest.h"
#include "kit/replay-facade/VodPlayer.h"
#include "kit/replay-facade/player/HYOpenALHelper.h"
#include "support/kit/HandSound.h"

using testing::ElementsAre;

namespace {

constexpr auto channel = "/clientapi/apichannel";

class Player : public FacadeTest, public VodPlayDelegate {
protected:
    void open(const QString& record) {
        player = std::make_unique<VodPlayer>(screen.get(), QRectF(0, 0, 160, 120),
                                             QRectF(0, 120, 600, 360), added(record), this);
    }

    /// Whether the red box of the second slide is on the screen.
    bool showsBox() const {
        const QColor color = screen->snapshot(1).pixelColor(300, 120 + 330 / 2);
        return color.red() > 200 && color.green() < 120;
    }

    void passed(std::chrono::milliseconds time) override {
        for (const int16_t sample : sound.hear(size_t(time.count() * soundRate / 1000)))
            loudest = std::max<int>(loudest, sample);
    }

    void onInit(int result, bool, int duration, const std::vector<VodDocInfo>& infos) override {
        heard << (result ? "failed" : QString("init %1").arg(duration));
        documents = infos;
    }
    void onVideoStart() override { heard << "video"; }
    void onPosition(int now) override { position = now; }
    void onStop() override { heard << "end"; }
    void OnChat(const std::vector<VodChatInfo>& chats) override {
        for (const auto& chat : chats) said << chat.senderName + ": " + chat.text;
    }
    void vodRecChatList(const std::vector<VodChatEntry>& list, bool more, int page) override {
        heard
            << QString("page %1: %2 chats%3").arg(page).arg(list.size()).arg(more ? ", more" : "");
    }
    void vodRecQaList(const std::vector<VodQaEntry>& list, bool, int) override {
        heard << "asked by " + list.front()["sender"];
    }
    void vodRecListFailed() override { heard << "no history"; }

    HandSound sound;
    ui::Owned<> screen{new ui::View({0, 0, 600, 480})};
    std::unique_ptr<VodPlayer> player;
    std::vector<VodDocInfo> documents;
    QStringList said;
    int position = 0;
    int loudest = 0;
};

TEST_F(Player, PlaysOneRecordAfterTheOtherToItsEnd) {
    write(document("onLine/vod-9/media.flv")); // a killed program left it
    open("segments");
    for (const auto* record : {"segments", "parts"}) {
        SCOPED_TRACE(record);
        heard = said = {};
        loudest = 0;
        player->setPlayItem(added(record));
        player->OnlinePlay(true);
        ASSERT_TRUE(hear("end"));

        EXPECT_THAT(heard, ElementsAre("init 12000", "video", "end"));
        EXPECT_EQ(player->mVideoView->movieASImageView()->pictureSize(), QSize(160, 120));
        EXPECT_EQ(documents.at(0).docName, "求极限的方法.pptx");
        EXPECT_TRUE(said.contains("李明: 明白了")) << hands::joined(said);
        EXPECT_GT(position, 11500);
        EXPECT_GT(loudest, 3000);
        EXPECT_FALSE(sound.isPlaying());
    }
    EXPECT_THAT(QDir(document("onLine")).entryList(QDir::Dirs | QDir::NoDotAndDotDot),
                ElementsAre("vod-parts"));
}

TEST_F(Player, ASeekBringsThePageWithItsAnnotationsOfBothKinds) {
    for (const auto& [record, type] : {std::pair("lecture", VodPlayer::DocType::Swf),
                                       std::pair("pictures", VodPlayer::DocType::Picture)}) {
        SCOPED_TRACE(record);
        heard.clear();
        screen->removeAllSubviews();
        open(record);
        player->OnlinePlay(false);
        ASSERT_TRUE(hear("video"));

        EXPECT_EQ(player->seekTo(38000), 0);
        pass(1s);
        EXPECT_EQ(player->docType(), type);
        EXPECT_TRUE(showsBox());

        player->seekTo(22000);
        pass(1s);
        EXPECT_FALSE(showsBox());
    }
}

TEST_F(Player, PausesAndSpeedsUpAlsoWithoutASoundCard) {
    sound.hasSpeaker = false;
    open("parts");
    player->addSubViewOnVideoView(new ui::View);
    player->OnlinePlay(false);
    ASSERT_TRUE(hear("video"));
    EXPECT_EQ(player->mVideoView->subviews().size(), 2);

    player->pause();
    const int paused = position;
    pass(2s);
    EXPECT_EQ(position, paused);

    player->resume();
    player->SpeedPlay(4);
    player->SpeedPlay(9);
    player->closeVideo(true);
    const QImage still = player->mVideoView->snapshot(1);
    pass(3s);
    EXPECT_NEAR(position, paused + 6000, 800);
    EXPECT_EQ(player->mVideoView->snapshot(1), still);
}

TEST_F(Player, PlaysADownloadWithItsChatWhileTheServiceIsAway) {
    open("parts");
    player->OfflinePlay(false);
    ASSERT_TRUE(hear("failed"));
    pass(1s);
    EXPECT_THAT(heard, ElementsAre("failed"));
    EXPECT_FALSE(player->isPlaying() || sound.isPlaying());

    service->answer("/replay/records/parts/chat.xml", local::notFound()); // the site has it then
    downloader.start("vod-parts", true);
    ASSERT_TRUE(hear("finish vod-parts"));
    service.reset();
    player->OfflinePlay(true);
    ASSERT_TRUE(hear("end"));

    EXPECT_TRUE(heard.contains("video"));
    EXPECT_EQ(player->docType(), VodPlayer::DocType::Swf);
    EXPECT_TRUE(said.contains("助教: 下节课之前")) << hands::joined(said);
}

TEST_F(Player, MayBeGlobalAndOutliveTheApplication) { static VodPlayer player; }

TEST_F(Player, RefusesAnIdThatWouldLeaveItsFolder) {
    write(document("user.plist"));
    open("parts");
    downItem record = player->playItem();
    for (const auto* id : {"..", ""}) {
        heard.clear();
        record.strDownloadID = id;
        player->setPlayItem(record);
        player->OnlinePlay(false);
        EXPECT_TRUE(hear("failed"));
    }
    EXPECT_TRUE(QFile::exists(document("user.plist")));
}

TEST_F(Player, ReportsTheHistoryOnlyToWhoAskedForIt) {
    open("parts");
    player->getChatListWithPageIndex(2);
    player->setPlayItem(added("speex"));
    heard.clear();
    player->getChatListWithPageIndex(1);
    player->setDelegate(this);
    hands::settle();
    EXPECT_THAT(heard, ElementsAre());

    for (const int page : {0, 3}) {
        player->getChatListWithPageIndex(page);
        hands::settle();
    }
    player->getQaListWithPageIndex(1);
    hands::settle();
    EXPECT_EQ(service->requests(channel).last().body.toStdString(),
              R"(<?xml version="1.0" encoding="utf-8"?><qaHistory  siteid="7" confid="vod-speex" )"
              R"(userid="1000000001" live="false"  page="1"></qaHistory>)");

    service->answer(channel, local::Answer{.body = "<chatHistoryResponse><chatlist>"});
    player->getChatListWithPageIndex(0);
    hands::settle();
    EXPECT_THAT(heard, ElementsAre("page 1: 10 chats, more", "page 3: 4 chats", "asked by 张伟",
                                   "no history"));
    EXPECT_TRUE(chatListContent({.strDownloadID = "a\"<"}, 0).contains(R"(confid="a&quot;&lt;")"));
}

TEST(ChatItem, IsReadAsFarAsItIsWellFormed) {
    const auto messages = parseChatXML(
        R"(<chat timestamp="30"><ems sender="a" senderId="7" senderRole="1"> hi <richtext>x</richtext></ems>)"
        R"(<ems>first<richtext/>later</ems><ems>lost</chat>)");

    ASSERT_EQ(messages.size(), 2);
    const auto& first = messages[0];
    EXPECT_EQ(std::tie(first.senderName, first.senderID, first.role, first.text, first.richText,
                       first.timestamp),
              std::tuple("a", 7U, 1U, "hi", "x", 30.F));
    EXPECT_EQ(messages[1].text, "later");
}

TEST_F(Player, SoundThatHasPiledUpIsDropped) {
    HYOpenALHelper output;
    ASSERT_TRUE(output.initOpenAL());
    const std::vector<uint8_t> block(soundRate / 20 * 2, 1);
    const auto playFor = [&](int blocks) {
        for (; blocks > 0; --blocks) {
            output.insertPCMDataToQueue(block);
            pass(50ms);
        }
    };

    output.insertPCMDataToQueue(block);
    playFor(60);
    EXPECT_EQ(output.queueLength(), 1) << "a little in hand is kept";

    for (int late = 0; late < 10; ++late) output.insertPCMDataToQueue(block);
    playFor(40);
    EXPECT_EQ(output.queueLength(), 0);
}

} // namespace
