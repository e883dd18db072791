/*
 * Drives a PagedList through a real table, a command and the local service. The fixture prepares
 * the next answer with answerWith or refuse, pulls the header or the footer of the table, and
 * reads the skip value of the last request to see which page was asked for. The tests follow what
 * failures, repeated rows, empty answers and replaced requests do to the rows, the footer and the
 * messages.
 */
#include "app/PagedList.h"

#include <gtest/gtest.h>

#include "api/account/LXHelpCommand.h"
#include "support/App.h"

namespace {

using Row = decltype(LXHelpCommand_output::list)::value_type;
using State = ui::RefreshBand::State;

class Paged : public testing::Test {
protected:
    // The ids are consecutive: answerWith(10, 8) gives 8 to 17. An answer serves further requests
    // until the next one replaces it.
    void answerWith(int rows, int firstId = 1) {
        QStringList list;
        for (int id = firstId; id < firstId + rows; ++id)
            list << QString(R"({"id": "%1"})").arg(id);
        app.service().answer(path,
                             R"({"state": 1, "res": {"list": [)" + list.join(',').toUtf8() + "]}}");
    }
    void refuse() { app.service().answer(path, R"({"state": 0, "errmsg": "服务繁忙"})"); }
    void pull(ui::RefreshBand* band) {
        band->begin();
        app.pass(1s);
        EXPECT_FALSE(band->isRefreshing());
    }
    QString lastSkip() { return app.service().requests(path).last()["skip"]; }

    // The order of these members matters, as they are initialised from top to bottom: the table
    // needs the screen of the app, and the list needs the table and the command.
    App app{{.signedIn = true}};
    LXHelpCommand command;
    const QString path = command.path;
    LXRefreshTableView* table =
        app.screen()->view()->add<LXRefreshTableView>(app.screen()->view()->bounds());
    PagedList<Row, LXHelpCommand_output> list{
        table, 10,
        [this](bool refresh, auto done) { command.getHelpListWithRefresh(refresh, done); },
        [](auto& output) { return output.list; }};
};

TEST_F(Paged, AFailureKeepsTheRowsAndTheSamePageIsAskedAgain) {
    answerWith(10);
    pull(table->refreshHeader());
    refuse();
    pull(table->loadMoreFooter());
    EXPECT_EQ(app.toast(), "服务繁忙");
    EXPECT_EQ(list.rows.size(), 10);

    answerWith(3, 11);
    pull(table->loadMoreFooter());
    // The failed attempt did not move the position: ten rows are held, so the request skips ten.
    EXPECT_EQ(lastSkip(), "10");
    refuse();
    pull(table->refreshHeader());
    EXPECT_EQ(list.rows.size(), 13);
    // Three rows are fewer than the page size of ten, which ended the list at 10 + 3 = 13. The
    // failed refresh must leave that verdict alone, too.
    EXPECT_EQ(table->loadMoreFooter()->state(), State::NoMoreData);
}

TEST_F(Paged, WhatOthersAddMeanwhileBringsNoRowASecondTime) {
    answerWith(10);
    pull(table->refreshHeader());
    answerWith(10, 8);
    pull(table->loadMoreFooter());
    // The first page brought 1 to 10 and the second 8 to 17. The ids 8, 9 and 10 are dropped, so
    // seven rows join the ten and index 10 holds id 11.
    ASSERT_EQ(list.rows.size(), 17);
    EXPECT_EQ(list.rows[10].cid, "11");
    EXPECT_EQ(table->loadMoreFooter()->state(), State::Idle) << "the page was full";
}

TEST_F(Paged, NothingHereIsSaidOnlyAfterASuccess) {
    refuse();
    pull(table->refreshHeader());
    EXPECT_FALSE(app.shows("这里什么都没有"));
    // Without rows the error stands in the place of the list, so no toast repeats it. With rows,
    // as in the first test, the toast is the way to say it.
    EXPECT_TRUE(app.shows("服务繁忙") && app.toast().isNull()) << "once is enough";
    answerWith(0);
    app.tap("点击加载重试");
    EXPECT_TRUE(app.shows("这里什么都没有"));
    answerWith(1);
    pull(table->refreshHeader());
    EXPECT_FALSE(app.shows("这里什么都没有"));
}

TEST_F(Paged, AReplacedRequestCountsForNothingAndAnEndedSessionEndsTheIndicators) {
    int ends = 0;
    list.onEnded = [&] { ++ends; };
    answerWith(10);
    pull(table->refreshHeader());
    // Replaced at once by the restart. onEnded counts the pull and the restart, which makes 2; the
    // replaced request would make it 3.
    list.loadMore();
    list.restart();
    EXPECT_TRUE(list.rows.isEmpty());
    app.settle();
    EXPECT_EQ(list.rows.size(), 10);
    EXPECT_EQ(ends, 2);

    // This state ends the session. The list must still hear that its request is over, or the
    // header would go on refreshing, which pull() checks.
    app.service().answer(path, R"({"state": -100000})");
    pull(table->refreshHeader());
    EXPECT_EQ(ends, 3);
}

} // namespace
