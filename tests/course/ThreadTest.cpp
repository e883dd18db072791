/*
 * Tests the comment threads of questions and lessons, and the questions that she asks with their
 * answers. Text is typed into the entry that the shared input panel holds, sent with Return, and
 * compared with the fields of the last request. Many tests delay an answer and then leave, write
 * on or change the item, to show that a draft, a picture or a reply stays with what it was meant
 * for. Such tests use the helpers that move only the clock, because waiting for the app would let
 * the request finish first.
 */
#include <QBuffer>
#include <QPainter>

#include "CourseTest.h"
#include "api/client/UserDataCenter.h"
#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "comments/ItemComments.h"
#include "platform/core/Notifications.h"
#include "platform/view/text/InputPanel.h"
#include "ui/LXImagePickerManager.h"

namespace {

constexpr auto commentList = "/course/comment/list";
constexpr auto addComment = "/course/comment/add";
constexpr auto askList = "/course/ask/list";
constexpr auto addAnswer = "/course/ask/addAnswer";

struct Thread : CourseTest {
    // Returns while the request is still under way; send() also gives it time to finish.
    void write(const QString& text) {
        hands::type(text);
        hands::press(Qt::Key_Return);
    }
    App& send(const QString& text) {
        write(text);
        return app.pass(1s).pass(1s);
    }
    // The input that has the focus, or null when nothing is being written.
    static ui::TextInput* entry() { return ui::InputPanel::shared().input(); }
    /// As a quick hand does, while a request is under way.
    void leave() {
        app.screen()->popViewWithoutAnimation();
        platform::Clock::advance(1s);
    }
    template <class Route>
    void openAtOnce(const Route& route) {
        app.screen()->pushView(screens::make(route));
        platform::Clock::advance(1s);
    }
};

struct Comments : Thread {
    // The answers have to be set before the page opens, because opening it loads the list. A reply
    // names whom it answers in funame; where that is the writer too, as in 22, it shows as 乙:补充
    // without 回复.
    Comments() {
        answer(commentList, R"({"list": [
            {"id": "1", "fid": "9", "ftype": "6", "uname": "甲", "content": "第一条"},
            {"id": "2", "fid": "9", "ftype": "6", "uname": "乙", "content": "第二条", "sub": [
                {"id": "21", "uname": "丙", "funame": "乙", "content": "同意"},
                {"id": "22", "uname": "乙", "funame": "乙", "content": "补充"}]}]})");
        // The state of a successful answer serves as the id of the new comment, here 77.
        app.service().answer(addComment, R"({"state": 77, "errmsg": "评论成功"})");
        app.open(routes::QuestionComments{"9"});
    }
    // pid is the comment and spid the reply that is being answered; both are 0 for a new comment.
    std::string posted() { return last(addComment, {"fid", "ftype", "pid", "spid", "content"}); }
};

TEST_F(Thread, APortraitFillsItsCircleWhateverItsShape) {
    for (const auto& size : {QSize(300, 100), QSize(100, 300)}) {
        QImage picture(size, QImage::Format_RGB32);
        picture.fill(Qt::red);
        // The green square lies at (100, 0) in the wide picture and at (0, 100) in the tall one,
        // with red on both sides of it. Green reaches the edge of the circle only if the picture
        // is cropped: squeezed to fit, a third of its longer side would be green.
        const QPoint middle((size.width() - 100) / 2, (size.height() - 100) / 2);
        QPainter(&picture).fillRect(QRect(middle, QSize(100, 100)), Qt::green);
        QBuffer png;
        picture.save(&png, "png");
        const auto path = QString("/%1.png").arg(size.width());
        app.service().answer(path, {.type = "image/png", .body = png.data()});
        const auto head = "http://" + app.service().address() + path;
        answer(commentList, R"({"list": [{"uname": "甲", "head": ")" + head + R"("}]})");

        app.open(routes::QuestionComments{"9"});
        ui::Window::shared().renderNow(); // pictures are asked for when they are laid out
        app.settle();
        const auto* name = app.find("甲");
        const auto seen = ui::Window::shared().picture(1);
        // Both points are measured from the name and lie 13 from a common centre at (-25, 11).
        for (const auto& inCircle : {QPointF(-38, 11), QPointF(-25, -2)}) // left, top
            EXPECT_EQ(seen.pixelColor(name->convertTo(nullptr, inCircle).toPoint()), Qt::green);
    }
}

TEST_F(Comments, AReplyGoesToItsTargetAndShowsFirstAlsoInThePanel) {
    app.tap("丙回复乙:同意");
    ASSERT_TRUE(entry());
    EXPECT_EQ(entry()->placeholder(), "回复：丙");
    EXPECT_TRUE(send("好").shows("小雨回复丙:好"));
    EXPECT_EQ(posted(), "9 6 2 21 好");
    // The new reply comes first, and the last one is now folded away behind 查看全部回复.
    EXPECT_FALSE(app.shows("乙:补充"));

    EXPECT_FALSE(app.tap("查看全部回复").shows("第一条"));
    app.service().answer(addComment, R"({"state": 78})");
    // The delay keeps the request open long enough to see 正在发送….
    app.service().trouble(addComment, {.delay = 1000});
    app.tap("乙:补充");
    write("再问");
    EXPECT_TRUE(app.shows("正在发送…"));
    EXPECT_TRUE(app.settle().shows("小雨回复乙:再问"));
    EXPECT_FALSE(app.shows("我来说几句")) << "the panel covers the bar again";
    EXPECT_EQ(posted(), "9 6 2 22 再问");
    EXPECT_TRUE(app.tap(QPointF(355, 79)).shows("第一条") && app.shows("小雨回复乙:再问"));
    // Replies are put into the list that is already there. Only the load at the opening was
    // requested.
    EXPECT_EQ(sent(commentList), 1);
}

TEST_F(Comments, AReplyShowsInThePanelAlsoWhenTheListHasDroppedItsComment) {
    app.tap("丙回复乙:同意");
    send("好").tap("查看全部回复");
    answer(commentList, R"({"list": [{"id": "3", "content": "第三条"}]})");
    // The panel covers the list, so the refresh is started on the thread itself. It drops comment
    // 2, whose replies the panel still shows.
    auto* thread = dynamic_cast<CommentThread*>(app.screen()->view()->subviews().front());
    ASSERT_TRUE(thread);
    thread->beginRefreshing();
    app.pass(1s).service().answer(addComment, R"({"state": 78})");
    app.tap("乙:补充");
    EXPECT_TRUE(send("再问").shows("小雨回复乙:再问"));
}

TEST_F(Comments, ANewCommentKeepsWhatWasBegunAsAReplyAndRefreshesTheList) {
    app.tap("第一条");
    hands::type("写到一半");
    EXPECT_FALSE(app.tap(QPointF(187, 500)).shows("写到一半"));
    // Starting a new comment keeps the text but drops the target, so it is posted with 0 0. Unlike
    // a reply, it makes the list load again, which gives the second request.
    app.tap("我来说几句");
    send("了");
    EXPECT_EQ(posted(), "9 6 0 0 写到一半了");
    EXPECT_EQ(sent(commentList), 2);
}

TEST_F(Comments, ALateAnswerPutsTheReplyUnderTheCommentThatItWasFor) {
    app.tap("第一条");
    write("给甲");
    auto* thread = dynamic_cast<CommentThread*>(app.screen()->view()->subviews().front());
    ASSERT_TRUE(thread);
    // Picks another comment while the first reply is on its way. The answer must go by the target
    // at the time of sending and not by the one chosen now.
    thread->selectExamCommentWith(1, 0, CommentEvent::ReplyToComment);
    app.pass(1s);
    const auto& comments = thread->commentTableView()->sourceDataArray();
    ASSERT_EQ(comments[0].son.size(), 1);
    EXPECT_EQ(comments[0].son[0].funame + comments[0].son[0].commentId, "甲77");
    EXPECT_EQ(comments[1].son.size(), 2);
}

TEST_F(Comments, AReplyStaysWhenAnOlderRefreshEndsAfterIt) {
    app.service().recover();
    app.screen()->popViewWithoutAnimation();
    app.open(routes::QuestionComments{"9"});
    auto* thread = dynamic_cast<CommentThread*>(app.screen()->view()->subviews().front());
    ASSERT_TRUE(thread);
    const auto& comments = thread->commentTableView()->sourceDataArray();
    app.tap(comments[0].content);
    // This refresh is asked for before the reply exists, so its answer lacks it. Taking that
    // answer as it is would make the reply vanish.
    app.service().trouble(commentList, {.delay = 300});
    thread->beginRefreshing();
    platform::Clock::advance(1s); // it is under way
    EXPECT_TRUE(send("好").shows("小雨回复" + comments[0].uname + ":好"));
}

TEST_F(Comments, NothingBlankIsSentAndNothingRefusedIsLost) {
    app.tap("我来说几句");
    write("  ");
    EXPECT_EQ(app.settle().toast(), "提交内容不能为空!");
    EXPECT_EQ(sent(addComment), 0);

    refuse(addComment);
    write("心血");
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    app.tap("我来说几句");
    ASSERT_TRUE(entry());
    // The two blanks that were not sent stayed in the entry, and the refused text was written
    // after them.
    EXPECT_EQ(entry()->text(), "  心血");
}

TEST_F(Comments, WhatWasRefusedWaitsBehindWhatSheHasBegun) {
    refuse(addComment);
    app.service().trouble(addComment, {.delay = 200});
    app.tap("我来说几句");
    // Kept in a variable because entry() asks for the input in focus, which sending gives up.
    auto* entry = this->entry();
    write("第一句");
    entry->focus();
    hands::type("第二句");
    EXPECT_EQ(app.pass(1s).toast(), "服务繁忙");
    // The refusal arrives while she writes the second text and must not overwrite it. The first
    // one comes back once the second has gone out.
    EXPECT_EQ(entry->text(), "第二句");
    app.service().recover();
    // Types nothing and presses Return, which sends what is already in the entry.
    send("");
    EXPECT_EQ(posted(), "9 6 0 0 第二句");
    EXPECT_EQ(entry->text(), "第一句");
}

TEST_F(Comments, SayThatTheyAreSentAndWhatBecameOfThemAlsoOnceSheHasLeft) {
    const auto writeAndLeave = [&] {
        app.service().trouble(addComment, {.delay = 1000});
        app.tap("我来说几句");
        write("想问一句");
        EXPECT_TRUE(app.shows("正在发送…"));
        leave();
    };
    writeAndLeave();
    EXPECT_EQ(app.settle().toast(), "评论成功");

    refuse(addComment);
    app.open(routes::QuestionComments{"9"});
    // Sets the delay on top of the refusal, so both apply: the answer comes late and is a failure.
    // The page opened meanwhile has to show the sending and then take the text back.
    writeAndLeave();
    openAtOnce(routes::QuestionComments{"9"});
    EXPECT_TRUE(app.shows("正在发送…")) << "or she writes it again";
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    EXPECT_TRUE(app.tap("我来说几句").shows("想问一句"));
}

TEST_F(Comments, GoOnAfterAShortPageUntilAnEmptyOne) {
    answer(commentList, R"({"list": [{"id": "3", "content": "第三条"}]})");
    EXPECT_TRUE(drag(-200).shows("第三条"));
    // skip counts by whole pages: only two comments came at first, yet the next request starts at
    // 10.
    EXPECT_EQ(last(commentList, {"skip"}), "10");
    answer(commentList, R"({"list": []})");
    drag(-200);
    EXPECT_TRUE(drag(-200).shows("第三条"));
    // The opening, the short page and the empty one make three; the last drag asks for nothing
    // more.
    EXPECT_EQ(sent(commentList), 3);
}

TEST_F(Comments, TheEntryGrowsToFourLinesAboveTheKeyboard) {
    ui::InputPanel::shared().setHardwareKeyboard(false);
    app.tap("我来说几句");
    const auto bar = [&](int letters) {
        hands::type(QString(letters, u'字'));
        app.pass(1s).texts();
        return entry()->superview()->convertTo(nullptr, entry()->superview()->bounds());
    };
    // These run from left to right and add to the same text, so the entry holds 1, then 71, then
    // 141 letters. The third bar must be no taller than the second.
    const auto one = bar(1), four = bar(70), more = bar(70);
    EXPECT_GT(four.height(), one.height() + 50);
    EXPECT_EQ(more, four);
    // The bar ends at 451, which is where the keyboard of 216 begins in a window 667 high.
    EXPECT_EQ(one.bottom(), 667 - 216);
    EXPECT_EQ(four.bottom(), one.bottom());
    // The panel is shared and outlives the test, so the setting is put back for the next one.
    ui::InputPanel::shared().setHardwareKeyboard(true);
}

TEST_F(Comments, OfALessonComeInPagesAndGiveWayToThoseOfTheNext) {
    app.service().recover();
    // The cart only lends its view as a place for the comments.
    auto* page = app.open(routes::Cart{}).screen()->view();
    auto* thread = page->add<ItemComments>(page->bounds(), page, ItemComments::Lesson, "1");
    const auto& comments = thread->commentTableView()->sourceDataArray();
    // No item is set yet, so there is nothing to ask for and a toast says to wait.
    thread->beginRefreshing();
    EXPECT_EQ(app.settle().toast(), "请等待数据返回");

    thread->setItem("30101");
    app.pass(1s).texts();
    wheel(-9000);
    wheel(-60);
    EXPECT_EQ(comments.size(), 20);
    EXPECT_EQ(last(commentList, {"fid", "ftype", "skip"}), "30101 3 10");

    // Changes the item twice without a pause. The answer for 30102 must not get into the list,
    // which has to hold just the 10 comments of 30103.
    thread->setItem("30102");
    thread->setItem("30103");
    app.settle();
    ASSERT_EQ(comments.size(), 10);
    EXPECT_EQ(comments.first().fid, "30103");
}

TEST_F(Comments, WhatIsWrittenBelongsToTheLessonThatItWasBegunFor) {
    auto* page = app.open(routes::Cart{}).screen()->view();
    auto* thread = page->add<ItemComments>(page->bounds(), page, ItemComments::Lesson, "1");
    thread->setItem("30101");
    refuse(addComment);
    app.pass(1s).tap("我来说几句");
    send("这一课");

    thread->setItem("30102");
    app.service().recover();
    app.tap("我来说几句");
    EXPECT_EQ(entry()->text(), "");
    hands::type("下一课");
    // The text was begun for 30102, so it is posted there although 30101 is current by now. The
    // refused draft of 30101 has been waiting and shows up afterwards.
    thread->setItem("30101"); // the player goes on while she writes
    send("");
    EXPECT_EQ(posted(), "30102 3 0 0 下一课");
    app.tap("我来说几句");
    EXPECT_EQ(entry()->text(), "这一课");
}

struct Questions : Thread {
    // Hands the picture to the screen as the picker would. The cast to a reference throws if the
    // screen on top can't take pictures.
    App& attachPicture() {
        dynamic_cast<LXImagePickerManagerDelegate&>(*app.screen())
            .selectWithImage(ui::Image::solid(Qt::red, {8, 8}));
        return app.pass(1s).pass(1s);
    }
    bool sentPicture() { return !last(addAnswer, {"pic"}).empty(); }
};

TEST_F(Questions, AreListedBySubjectAndAskedForAgainAfterANewOne) {
    app.open(routes::MyQuestions{});
    // The first load sends no sid at all, while a later tap on 全部 sends 0.
    EXPECT_FALSE(app.service().requests(askList).last().has("sid"));
    EXPECT_TRUE(app.shows("未解决") && app.shows("已解决"));
    app.tap(QPointF(140, 88)).pass(1s);
    EXPECT_EQ(last(askList, {"sid", "skip"}), "1 0");
    EXPECT_FALSE(app.shows("这个长句的主语到底是哪一个？"));

    refuse(askList);
    platform::notify(routes::askSuccessNotify);
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    EXPECT_TRUE(app.shows("已解决"));
    // When another subject fails to load, the rows of the one before must go, but the page may not
    // claim that there are no questions.
    EXPECT_FALSE(app.tap("全部").pass(1s).shows("已解决") || app.shows("您暂时没有答疑"));
    EXPECT_EQ(last(askList, {"sid"}), "0");
    EXPECT_EQ(app.tap("+ 添加答疑").screen()->title(), "提问");
}

TEST_F(Questions, GoOutWithTheirPictureAlsoWhenSheLeavesWhileItUploads) {
    constexpr auto addQuestion = "/course/ask/add";
    constexpr auto upload = "/img/up/add";
    const routes::Correction question{.correctType = routes::Correction::Question,
                                      .sidArray = {{"1", "政治"}}};
    const auto ask = [&](const QString& title) {
        app.open(question).type("用一句话概括你的问题", title).type("请详细描述你的问题", "见图");
        attachPicture();
    };
    const auto submitAndLeave = [&] {
        app.service().trouble(upload, {.delay = 1000});
        // Calls the button's action directly, so that she can leave before the upload is done.
        dynamic_cast<ui::Button&>(*app.find("提交")).onTap();
        leave();
    };
    ask("第一问");
    submitAndLeave();
    // The first question is still being sent, so a new form must start empty.
    openAtOnce(question);
    EXPECT_FALSE(app.shows("第一问")) << "she would send it twice";
    EXPECT_EQ(app.settle().toast(), "提问成功");
    EXPECT_EQ(last(addQuestion, {"title"}), "第一问");
    EXPECT_FALSE(last(addQuestion, {"onpic"}).empty());
    leave();

    ask("第二问");
    refuse(upload);
    submitAndLeave();
    openAtOnce(question);
    EXPECT_EQ(app.settle().toast(), "服务繁忙");
    // The upload was refused, so the question wasn't asked and its text returns to the form that
    // is open now.
    EXPECT_TRUE(app.shows("第二问"));

    app.service().recover();
    submitAndLeave();
    // The session ends during the upload. The one request counted below is that of the first
    // question; the second must not go out in another user's name.
    UserDataCenter::endSession();
    app.settle();
    EXPECT_EQ(sent(addQuestion), 1) << "nobody else asks it";
}

TEST_F(Questions, ANewListStandsAtItsTop) {
    QStringList rows;
    // arg() fills both places of %1, so the id and the title carry the same number.
    for (int id = 1; id <= 20; ++id) rows << QString(R"({"id": "%1", "title": "第%1问"})").arg(id);
    answer(askList,
           R"({"subject": [{"id": "1", "name": "政治"}], "list": [)" + rows.join(',') + "]}");
    // Scrolls as well as checks, so each use moves the list away from its top.
    const auto scrolled = [&] { return !wheel(-900).shows("第1问"); };
    app.open(routes::MyQuestions{});
    EXPECT_TRUE(scrolled());
    app.tap("+ 添加答疑");
    platform::notify(routes::askSuccessNotify);
    EXPECT_TRUE(back().shows("第1问")) << "where the new one stands";
    EXPECT_TRUE(scrolled());
    EXPECT_TRUE(app.tap("政治").pass(1s).shows("第1问"));
}

TEST_F(Questions, NeedABoughtCourse) {
    answer(askList, "{}");
    EXPECT_TRUE(app.open(routes::MyQuestions{"3"}).shows("您暂时没有答疑"));
    EXPECT_EQ(app.tap("+ 添加答疑").toast(), "未购买课程，无法使用答疑特权");
}

TEST_F(Questions, APictureStaysAttachedUntilItWasSent) {
    app.open(routes::MyQuestions{"1"}).tap("主要矛盾变了，为什么基本国情没有变？").pass(1s);
    app.tap(QString::fromStdString(shown("小雨回复")));
    attachPicture();
    send("还有一问");
    EXPECT_EQ(last(addAnswer, {"aid", "content"}), "5 还有一问");
    EXPECT_TRUE(sentPicture());
    // One request opened the question, and the second fetched it again after the answer was sent.
    EXPECT_EQ(sent("/course/ask/get"), 2);

    refuse(addAnswer);
    attachPicture().tap("我来说两句...");
    send("见图");
    app.service().recover();
    app.tap("我来说两句...");
    // The refused text and its picture are both still there, so an empty text with Return sends
    // them again.
    send("");
    EXPECT_EQ(last(addAnswer, {"pid", "spid", "content"}), "0 0 见图");
    EXPECT_TRUE(sentPicture());

    app.tap("我来说两句...");
    send("谢谢");
    EXPECT_FALSE(sentPicture());
}

TEST_F(Questions, APictureIsAttachedAlsoWhenSheLeavesWhileItUploads) {
    const auto open = [this] { app.tap("主要矛盾变了，为什么基本国情没有变？").pass(1s); };
    app.open(routes::MyQuestions{"1"});
    open();
    app.service().trouble("/img/up/add", {.delay = 300});
    // attachPicture() would wait for the upload, so the picture is handed over directly and she
    // leaves while it is under way.
    dynamic_cast<LXImagePickerManagerDelegate&>(*app.screen())
        .selectWithImage(ui::Image::solid(Qt::red, {8, 8}));
    leave();
    app.settle();
    // The picture belongs to the question and not to the page, so opening it again finds it
    // attached.
    open();
    app.tap("我来说两句...");
    send("见图");
    EXPECT_TRUE(sentPicture());
}

TEST_F(Questions, AnAttachedPictureCanBeDeletedAndAFailedUploadAttachesNone) {
    const QPointF camera(25, 645);
    app.open(routes::MyQuestions{}).tap("这个长句的主语到底是哪一个？").pass(1s);
    // With a picture attached, the camera opens a popup on the overlay. Its button has no text to
    // look for, so it is found by its type.
    attachPicture().tap(camera);
    for (auto* part : ui::Window::shared().overlay()->subviews().back()->subviews()) {
        if (auto* deleteButton = dynamic_cast<ui::Button*>(part)) deleteButton->tap();
    }
    refuse("/img/up/add");
    attachPicture();
    // The camera offers the album again, which shows that the deleted picture is gone and the
    // failed one was not attached.
    EXPECT_TRUE(app.tap(camera).shows("从相册选择"));
}

} // namespace
