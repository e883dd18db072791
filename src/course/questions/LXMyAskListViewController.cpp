/*
 * Lists the student's questions page by page, with a strip of subjects above and a button for
 * asking below. Each response passes through takeSubjects(), which builds the strip once, and its
 * rows then reach showRows(), which measures them before the table reloads. Choosing a tab changes
 * selectSid_ and restarts the list, because the request reads that field each time it is sent. The
 * subjects also go along to the screen for a new question.
 */
#include "course/questions/LXMyAskListViewController.h"

#include "app/routes/PracticeRoutes.h"
#include "course/CourseLook.h"
#include "course/questions/LXAskDetailViewController.h"
#include "course/questions/LXMyAskTableViewCell.h"
#include "platform/core/Notifications.h"
#include "platform/view/screens/Dialogs.h"
#include "ui/LXHeadSelectView.h"

using plain::barHeight;

void LXMyAskListViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("我的答疑");
    addList();
    addAskButton();
    platform::observe(this, routes::askSuccessNotify, [this] {
        myAskTableView_->setOffset({}); // where the new question will stand
        loadAgain();
    });
}

void LXMyAskListViewController::addList() {
    // Leaves one barHeight free at the top for the strip of subjects, which comes with the first
    // response, and one at the bottom for the ask button.
    myAskTableView_ = view()->add<LXRefreshTableView>(
        view()->bounds().adjusted(0, barHeight, 0, -barHeight), ui::TableView::Style::Grouped);
    myAskTableView_->setStretch(ui::FlexibleHeight);
    myAskTableView_->setBackgroundColor(artwork::pageGray);
    myAskTableView_->setSeparators(false);
    myAskTableView_->setSectionHeights(12, 0);
    myAskTableView_->setDataSource(this);
    myAskTableView_->setDelegate(this);

    // Only possible now, because the paged list needs the table. The request lambda reads
    // selectSid_ when it runs, so a change of tab needs no new list.
    questions_.emplace(
        myAskTableView_, command_.input.psize,
        [this](bool refresh, auto done) { command_.getAskListWithSid(selectSid_, refresh, done); },
        [this](auto& output) {
            takeSubjects(output.askListData.subject);
            return output.askListData.list;
        });
    questions_->emptyTips = Tips{"您暂时没有答疑", "不懂要提问哦，耐心的老师从不打人", {}};
    questions_->endsWithShortPage = false;
    questions_->onRows = [this](int firstNew) { showRows(firstNew); };
}

void LXMyAskListViewController::addAskButton() {
    auto* bar = plain::addBottomBar(view());
    bar->setBackgroundColor(ui::rgb(247, 247, 247));
    bar->add<ui::Button>(bar->bounds(), "+ 添加答疑", ui::systemFont(15), artwork::deepBlue)
        ->onTap = [this] { ask(); };
}

void LXMyAskListViewController::takeSubjects(const QList<LXCourseSubjectData>& subjects) {
    // Runs with each response, but the strip is built only from the first one that names subjects.
    // Later ones leave the tabs and the selection alone.
    if (!subjects_.isEmpty() || subjects.isEmpty()) return;
    subjects_ = subjects;
    QStringList titles{"全部"};
    int selected = 0;
    for (const auto& subject : subjects) {
        // The size before the append is the tab's index: with only the first title in the list, a
        // match on the first subject gives 1. Without a match the tab for all stays selected.
        if (subject.sid == selectSid_) selected = int(titles.size());
        titles << subject.name;
    }
    auto* strip = view()->add<LXHeadSelectView>(QRectF(0, 0, view()->width(), barHeight));
    strip->setBackgroundColor(Qt::white);
    strip->setItems(titles);
    strip->setSelectIndex(selected);
    // Set after the selection above, so that preselecting a tab can't restart the list whose
    // response is just being handled.
    strip->selectBlock = [this](int tab) { scrollToIndex(tab); };
}

void LXMyAskListViewController::scrollToIndex(int tab) {
    // Tab 0 stands for all subjects and is asked for as "0". The others are shifted by one: tab 2
    // is subjects_[1].
    selectSid_ = tab == 0 ? "0" : subjects_[tab - 1].sid;
    questions_->restart();
}

void LXMyAskListViewController::showRows(int firstNew) {
    // Keeps the heights of rows already shown and measures only the new ones. With 20 rows held
    // and firstNew 20, the first 20 heights stay; with firstNew 0 all are measured again.
    heights_.resize(firstNew);
    for (const auto& question : questions_->rows.mid(firstNew))
        heights_ << LXMyAskTableViewCell::getRowHeightWith(question);
    // Comes last, since the table takes both its row count and its heights from heights_.
    myAskTableView_->reload();
}

void LXMyAskListViewController::ask() {
    // Without subjects there is nothing to ask about. Whether a response has arrived tells a
    // student without courses from one who has to wait a moment.
    if (subjects_.isEmpty()) {
        return ui::toast(questions_->hasLoaded() ? "未购买课程，无法使用答疑特权"
                                                 : "请等待数据返回");
    }
    pushView(screens::make(
        routes::Correction{.correctType = routes::Correction::Question, .sidArray = subjects_}));
}

ui::TableCell* LXMyAskListViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXMyAskTableViewCell>("question");
    cell->updateWith(questions_->rows[path.row], path.row);
    return cell;
}

void LXMyAskListViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    pushView(std::make_shared<LXAskDetailViewController>(questions_->rows[path.row].askid));
}
