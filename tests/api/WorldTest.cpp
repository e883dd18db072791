#include <QRegularExpression>

#include "WorldTest.h"
#include "api/account/LXBindPhoneCommand.h"
#include "api/account/LXChangePwdCommand.h"
#include "api/account/LXChangeSubjectCommand.h"
#include "api/account/LXChangeUserDataCommand.h"
#include "api/account/LXFeedBackCommand.h"
#include "api/account/LXSubjectListCommand.h"
#include "api/account/LXUploadAvatarCommand.h"
#include "api/course/LXActivityDetailCommand.h"
#include "api/course/LXAddCommentCommand.h"
#include "api/course/LXCommentListCommand.h"
#include "api/course/LXCourseDetailCommand.h"
#include "api/course/LXStudyHomeCommand.h"
#include "api/shop/LXAddCartCommand.h"
#include "api/shop/LXAddCouponCommand.h"
#include "api/shop/LXCouponListCommand.h"
#include "api/shop/LXOrderAddCommand.h"
#include "api/shop/LXOrderCancelCommand.h"
#include "api/shop/LXOrderDetailCommand.h"
#include "api/shop/LXOrderListCommand.h"
#include "api/shop/LXOrderPayCommand.h"
#include "api/shop/LXOrderStatusCommand.h"
#include "api/shop/LXReplaceCommand.h"
#include "api/shop/LXShopCartGetCommand.h"
#include "platform/core/Clock.h"

using namespace std::chrono_literals;

namespace {

class ShopWorldTest : public WorldTest {
protected:
    LXCourseDetailData goods(const QString& id) {
        return ask(&LXCourseDetailCommand::loadCourseDetail, id)
            ->courseIntroData.value_or(LXCourseDetailData());
    }
    QString cart() {
        QStringList ids;
        const auto output = ask(&LXShopCartGetCommand::getShopCartWith);
        for (const auto& item : output->cartArray) ids << item.good_id;
        return ids.join(' ');
    }
    auto order(const LXOrderAddCommand_input& fields) {
        return ask(&LXOrderAddCommand::startAddOrderWith, fields);
    }
    LXOrderInfoObject order(const QString& id) {
        return ask(&LXOrderDetailCommand::getOrderDetailWith, id)->orderDetailData.info;
    }
};

TEST_F(ShopWorldTest, SimilarGoodsTakeEachOthersPlaceInTheCart) {
    EXPECT_EQ(cart(), "108 106 122");
    const auto refused = ask(&LXAddCartCommand::addCartWithGids, "109");
    EXPECT_EQ(refused->state, -1);
    ASSERT_EQ(refused->replaceData.list.size(), 1);
    EXPECT_EQ(refused->replaceData.list[0].name, "数学一全程班");
    ask(&LXReplaceCommand::replaceGoods, "109");
    EXPECT_EQ(cart(), "109 106 122");
    ask(&LXReplaceCommand::replaceGoods, "122"); // no longer sold
    EXPECT_EQ(goods("104").cartcount, 3);
}

TEST_F(ShopWorldTest, ACodeBecomesACouponThatPaysForAnOrderOnce) {
    const auto coupons = [&] {
        return ask(&LXCouponListCommand::getMyCouponListWith)->list.list.size();
    };
    const auto before = coupons();
    const auto redeem = [&] { return ask(&LXAddCouponCommand::startAddCouponWith, "KAOYAN"); };
    const auto coupon = redeem()->couponData;
    EXPECT_EQ(coupon.cut_price, "150");
    EXPECT_EQ(redeem()->state, 0);
    EXPECT_EQ(coupons(), before + 1);

    const auto added = order({.gids = "105", .phone = "138", .coupon = coupon.coupon_id});
    const auto placed = order(added->res["id"].toString());
    EXPECT_EQ(placed.price, "1230.00");
    EXPECT_EQ(placed.oprice, "1380.00");
    EXPECT_EQ(coupons(), before);
    EXPECT_EQ(order({.gids = "105", .coupon = coupon.coupon_id})->state, 0);
}

TEST_F(ShopWorldTest, APaidOrderOpensTheCourse) {
    EXPECT_FALSE(goods("107").courseIntro.isbuy);
    const auto id = order({.gids = "107", .phone = "138"})->res["id"].toString();
    const auto state = [&] { return ask(&LXOrderStatusCommand::getOrderStateWith, id)->state; };
    const auto payment = ask(&LXOrderPayCommand::startPayOrderWith, id, "1");
    EXPECT_EQ(state(), 0);
    fetch("/partner/pay?order=" + payment->alipayData->orderText().section('&', 4, 4));
    EXPECT_EQ(state(), 1);
    EXPECT_TRUE(goods("107").courseIntro.isbuy);
    const auto home = ask(&LXStudyHomeCommand::getPurchasedByPosition, "1");
    EXPECT_EQ(home->purchasedData.total, 4);
    EXPECT_EQ(home->purchasedData.list[0].name, "核心词汇打卡营");

    EXPECT_EQ(order({.gids = "112", .phone = "138"})->state, -1); // free
    EXPECT_TRUE(goods("112").courseIntro.isbuy);
}

TEST_F(ShopWorldTest, AJointOfferIsNotForSaleToWhoHasAPartOfIt) {
    const auto stateOf = [&](const QString& offer) {
        return ask(&LXActivityDetailCommand::getActivityDetail, offer)->detailData->info.state;
    };
    EXPECT_EQ(stateOf("612"), 1);
    EXPECT_EQ(stateOf("613"), 1);
    const auto id = order({.gids = "105", .phone = "138"})->res["id"].toString();
    ask(&LXOrderPayCommand::startPayOrderWith, id, "4");
    fetch("/partner/pay?order=" + order(id).ordersn);
    EXPECT_EQ(stateOf("612"), 10);
    EXPECT_EQ(stateOf("613"), 10) << "another goods with the same lessons";
    EXPECT_EQ(order({.aids = "613", .phone = "138"})->state, 0);
    EXPECT_TRUE(goods("113").nohitlbactivity.isEmpty());
}

TEST_F(ShopWorldTest, AnOrderIsClosedAfterADay) {
    platform::Clock::hold(platform::Clock::date());
    const auto id = order({.gids = "107", .phone = "138"})->res["id"].toString();
    platform::Clock::advance(23h);
    EXPECT_EQ(order(id).state, 2);
    EXPECT_NEAR(order(id).duration, 3600, 1);
    platform::Clock::advance(1h);
    EXPECT_EQ(order(id).state, 9);
    platform::Clock::release();

    const auto change = [&](int state) {
        return ask(&LXOrderCancelCommand::startCancelOrderWith, state, id)->state;
    };
    const auto total = [&] {
        return ask(&LXOrderListCommand::getOrderListWith, 0, true)->list.total.toInt();
    };
    const int before = total();
    EXPECT_EQ(change(9), 0);
    EXPECT_EQ(change(4), 1);
    EXPECT_EQ(total(), before - 1);
}

TEST_F(ShopWorldTest, WhatIsWrittenAndChosenIsThereForTheNextRequest) {
    const auto comments = [&](const QString& item) {
        return ask(&LXCommentListCommand::getCommentListWith, item, "3", true)->list.list;
    };
    const auto write = [&](const LXAddCommentCommand_input& comment) {
        const auto output = ask(&LXAddCommentCommand::startAddCommentWith, comment);
        return QString::number(output->state);
    };
    const auto id = write({.fid = "30101", .ftype = "3", .content = "第一次听懂"});
    const auto reply = write({.fid = "30101", .ftype = "3", .pid = id, .content = "同感"});
    write({.fid = "30101", .ftype = "3", .pid = id, .spid = reply, .content = "+1"});
    const auto latest = comments("30101")[0];
    EXPECT_EQ(latest.commentId, id);
    EXPECT_EQ(latest.uname, "小雨");
    ASSERT_EQ(latest.son.size(), 2);
    EXPECT_EQ(latest.son[0].spid, reply);
    EXPECT_EQ(comments("30102").size(), 10);
    EXPECT_NE(comments("30102")[0].uname, "小雨");

    ask(&LXChangeSubjectCommand::startChangeSubjectWith, "1,4,5,401");
    const auto subjects = ask(&LXSubjectListCommand::getSubjectListWith);
    EXPECT_EQ(subjects->info, QList<int>({1, 4, 5, 401}));
    EXPECT_EQ(goods("115").courseIntro.sid, 401); // no longer asks to choose one of the group
    EXPECT_EQ(goods("116").courseIntro.sid, 300);
}

TEST_F(WorldTest, ANewStudentKeepsWhatSheTellsAboutHerself) {
    const auto& user = UserDataCenter::defaultCenter();
    ask(&LXLoginCommand::requestWithDictionary,
        LXLoginCommand_input{.email = "新同学", .passwd = "123456"});
    const auto avatar = QUrl(user.onpic).path();
    ask(&LXUploadAvatarCommand::startPostUploadAvatarWith, "jpeg");
    EXPECT_EQ(fetch(avatar), "jpeg"); // the application knows no other address

    const auto bind = [&](const QString& phone) {
        return ask(&LXBindPhoneCommand::startPostBindPhoneWith, phone, "1234", 1);
    };
    EXPECT_EQ(bind("13800138000")->state, 0); // it is somebody else's
    const auto ticket = bind("13900139000")->res["yaozi"].toString();
    EXPECT_EQ(ask(&LXChangePwdCommand::requestWithPasswd, "654321", ticket)->state, 1);

    ask(&LXChangeUserDataCommand::requestWithUserInfo,
        LXChangeUserDataCommand_input{
            .proid = "1", .cityid = "106", .schids = "3,1", .speid = "101", .year = "2019"});
    ask(&LXUserDataCommand::getMyInfo);
    EXPECT_EQ(user.isdone, 1);
    EXPECT_EQ(user.subcity, "北京 海淀区");
    EXPECT_EQ(user.schname, "江海大学");
    EXPECT_FALSE(user.subids.isEmpty());
    EXPECT_TRUE(ask(&LXFeedBackCommand::getFeedBackListWithRefresh, true)->list.isEmpty());
}

TEST_F(WorldTest, ARestartedServiceGivesNobodyTheIdOfAnEarlierStudent) {
    const auto idOfANewStudent = [] {
        local::Request request;
        request.path = "/user/register";
        request.fields = {{"uname", "阿文"}, {"phone", "13900001111"}, {"code", "1234"}};
        return local::Service().ask(request)["res"].toObject()["uid"].toString();
    };
    EXPECT_NE(idOfANewStudent(), idOfANewStudent());
}

TEST_F(WorldTest, LongListsComeInPagesWithoutARowTwice) {
    for (const QString list :
         {"/course/comment/list?fid=1&ftype=3", "/course/comment/list?fid=1&ftype=6",
          "/course/ask/list?sid=0", "/shop/order/list?state=0", "/misc/feedback/list?",
          "/zode/sheet/list?sid=3&type=1", "/zode/record/list?sid=3"}) {
        QSet<QString> ids;
        std::optional<qint64> total;
        for (int skip = 0; skip < total.value_or(1); skip += 100) {
            const JsonDocument page(fetch(list + "&psize=100&skip=" + QString::number(skip)));
            page.root()["res.list"].forEach([&](Json row) { ids << row["id"].text(); });
            total = page.root()["res.total"].integer();
        }
        EXPECT_EQ(ids.size(), total) << list.toStdString();
        EXPECT_GT(ids.size(), 200) << list.toStdString();
    }
    EXPECT_TRUE(fetch("/course/forgotten/list?psize=10").isNull());
}

TEST_F(WorldTest, EveryLinkLeadsSomewhere) {
    // Where the application finds what a link opens; nothing for links that need no answer.
    const QMap<QString, QString> places{{"good_topic", "/shop/goods/get?id="},
                                        {"activity_topic", "/shop/activity/get?id="},
                                        {"video_topic", "/course/video/get?subjectid="},
                                        {"live_topic", "/course/live/get?id="},
                                        {"live_list", "/course/live/list?ids="},
                                        {"exam_list", "/zode/sheet/evaluation?ids="},
                                        {"ask_my", "/course/ask/list?sid="},
                                        {"learn_examlist", "/zode/sheet/list?type=2&sid="},
                                        {"learn_smarttiku", "/zode/create/get?stype=2&sid="},
                                        {"learn_chapter", "/zode/sheet/examlist?sid="},
                                        {"learn_special", "/zode/sheet/special?sid="},
                                        {"learn_wrong", "/zode/wrong/list?sid="},
                                        {"learn_coll", "/zode/coll/list?sid="},
                                        {"learn_record", "/zode/record/list?sid="},
                                        {"h5", ""},
                                        {"", ""},
                                        {"coupon", ""},
                                        {"login", ""},
                                        {"qrcode", ""},
                                        {"tel", ""}};
    static const QRegularExpression link(R"re(velmar://\?([^"'\\]*))re");
    static const QRegularExpression act("(?:^|&)act=([^&]*)");
    static const QRegularExpression id("(?:^|&)ids?=([^&]*)");
    QStringList open{
        "/misc/startup/get", "/shop/goods/purchased", "/shop/goods/listindex", "/course/find/list",
        "/shop/cart/get",    "/shop/coupon/list",     "/shop/order/list",      "/zode/index"};
    for (qsizetype i = 0; i < open.size(); ++i) {
        const auto body = fetch(open[i]);
        const JsonDocument answer(body); // missing for a web page
        EXPECT_FALSE(body.isEmpty()) << open[i].toStdString();
        EXPECT_NE(answer.root()["state"].integer().value_or(1), 0) << open[i].toStdString();
        EXPECT_FALSE(body.contains("\"res\":[]")) << open[i].toStdString();
        for (const auto& match : link.globalMatch(QString::fromUtf8(body))) {
            const auto query = match.captured(1);
            const auto action = act.match(query).captured(1);
            EXPECT_TRUE(places.contains(action)) << query.toStdString();
            auto next = places[action].isEmpty() ? query.section(service_.address(), 1)
                                                 : places[action] + id.match(query).captured(1);
            if (!next.isEmpty() && !open.contains(next)) open << next;
        }
    }
    EXPECT_GT(open.size(), 40);
}

} // namespace
