/*
 * Builds a page of figures and entry buttons for one subject at a time, with a tab for each
 * subject in the title bar. subjects_ loads the data, showSubjects makes the tabs, and showSubject
 * builds a new page and sets it as the header of the table. sid_ carries the choice over a reload,
 * which replaces the tabs. The blocks of a page are stacked from the top down, each returning the
 * bottom edge from which the next is placed.
 */
#include "practice/lists/LXExerciseViewController.h"

#include <algorithm>

#include "api/client/UserDataCenter.h"
#include "app/Links.h"
#include "app/routes/AccountRoutes.h"
#include "platform/core/Notifications.h"
#include "practice/PracticeLook.h"

using namespace practice;
using ui::Alignment;

static QColor colorOf(const LXExerciseHomeData& subject) {
    // Taking the last six characters lets FF8800, #FF8800 and 0xFF8800 all give #FF8800. Empty or
    // malformed text gives no valid colour and falls back to blue.
    const QColor color('#' + subject.color.right(6));
    return color.isValid() ? color : artwork::blue;
}

void LXExerciseViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    const auto change = [this] { pushWithoutTabBar(screens::make(routes::ChangeSubject{})); };
    setRightItems({newBarItem("改科目", change, {.fontSize = 13, .width = 44})});

    table_ = addFilling<LXRefreshTableView>(view());
    // The request takes no page and no refresh flag: all subjects come in one answer.
    subjects_.emplace(
        table_, 0, [](bool, auto done) { LXExerciseHomeCommand().getExerciseIndexWith(done); },
        [](auto& output) { return output.exerciseDataArray; });
    subjects_->onRows = [this](int) { showSubjects(); };
    for (const auto name : {userUpdatedNotify, subjectsChangedNotify, coursesChangedNotify})
        platform::observe(this, name, [this] { loadAgain(); });
}

void LXExerciseViewController::showSubjects() {
    const auto& subjects = subjects_->rows;
    // Leaving here also keeps showSubject from indexing an empty list.
    if (subjects.isEmpty()) {
        setTitleView(nullptr);
        return table_->setHeaderView(nullptr);
    }
    tabs_ = new ui::ScrollView;
    tabs_->setShowsIndicators(false);
    int shown = 0;
    double right = 0;
    for (int i = 0; i < subjects.size(); ++i) {
        // The subject shown before a reload stays selected even if its place has changed; if it is
        // gone, the first one is shown.
        if (subjects[i].sid == sid_) shown = i;
        auto* tab = tabs_->add<ui::Button>(QRectF(right, 0, 0, 44), subjects[i].name,
                                           ui::systemFont(15), artwork::noteGray);
        tab->setTitleColor(artwork::barBlue, ui::Button::Selected);
        tab->setWidth(tab->sizeThatFits({}).width() + 2 * gap);
        tab->setTag(i);
        tab->onTap = [this, i] { showSubject(i); };
        // Each tab starts where the last one ended: widths of 60 and 80 put the tabs at 0 and 60
        // and leave right at 140, the width of the whole content.
        right = tab->right();
    }
    // On a screen 375 wide the strip gets at most 295. The content size below keeps the full
    // width, so the remaining tabs can be scrolled to.
    tabs_->setSize({std::min(right, ui::screenWidth() - 80), 44}); // beside 改科目
    tabs_->setContentSize({right, 44});
    setTitleView(tabs_);
    showSubject(shown);
}

void LXExerciseViewController::showSubject(int index) {
    const auto& subject = subjects_->rows[index];
    sid_ = subject.sid;
    for (auto* view : tabs_->subviews()) {
        auto* tab = dynamic_cast<ui::Button*>(view);
        if (!tab) continue;
        tab->setSelected(tab->tag() == index);
        if (tab->isSelected()) tabs_->scrollTo(tab->frame());
    }
    // The height is known only once the last block is placed, so the page starts at 0 and gets its
    // height before it becomes the header.
    auto* page = new ui::View({0, 0, view()->width(), 0});
    const double figures = addFigures(page, subject);
    // At most two entries are taken, as addLargeEntries lays them out in a single line with room
    // for two.
    const double large = addLargeEntries(page, subject.tmodule.mid(0, 2), figures + gap);
    page->setHeight(addEntries(page, subject.bmodule, large + gap) + gap);
    table_->setHeaderView(page);
}

double LXExerciseViewController::addFigures(ui::View* page, const LXExerciseHomeData& subject) {
    auto* head = addFill(page, {0, 0, page->width(), 156}, colorOf(subject));
    const double third = head->width() / 3;
    const QColor faint = ui::rgb(255, 255, 255, 0.8);
    const auto addFigure = [&](int column, const QString& figure, double size,
                               const QString& caption) {
        // The offsets grow with the size so that figures of different sizes end at nearly the same
        // height above the caption at 82: size 24 spans 44.8 to 78.4, and size 40 spans 24 to 80.
        addText(head, {third * column, 76 - size * 1.3, third, size * 1.4}, figure, size, Qt::white,
                Alignment::Center)
            ->setShrinksToWidth(0.5);
        addText(head, {third * column, 82, third, 18}, caption, 12, faint, Alignment::Center);
    };
    addFigure(0, subject.count.qtotals, 24, "刷题");
    addFigure(1, subject.count.rightrate, 40, "正答率");
    addFigure(2, subject.count.dodays, 24, "天数");

    auto* ahead = addText(head, {head->width() / 2 - 62, 114, 124, 24},
                          QString("超越%1用户").arg(subject.count.orightrate), 12, Qt::white,
                          Alignment::Center);
    ahead->setBackgroundColor(ui::rgb(255, 255, 255, 0.2));
    ahead->setCornerRadius(12);
    return head->bottom();
}

double LXExerciseViewController::addLargeEntries(ui::View* page,
                                                 const QList<LXExerciseModuleData>& entries,
                                                 double top) {
    constexpr double height = 74;
    // Two cards and three gaps fill the width: with a page of 375 and a gap of, say, 15, each card
    // is 165 wide.
    const double width = (page->width() - 3 * gap) / 2;
    double x = gap;
    for (const auto& entry : entries) {
        auto* card = addEntry(page, {x, top, width, height}, entry.url);
        card->setBackgroundColor(Qt::white);
        card->setCornerRadius(6);
        addText(card, {margin, 15, width - 40, 24}, entry.name, 17);
        addText(card, {margin, 42, width - 40, 18}, entry.subtitle, 12, artwork::gray);
        addArrow(card);
        x += width + gap;
    }
    // Without entries the gap that showSubject put before this block is taken back. With the
    // figures ending at 156, this returns 156, and the next block follows after one gap instead of
    // two.
    return entries.isEmpty() ? top - gap : top + height;
}

double LXExerciseViewController::addEntries(ui::View* page,
                                            const QList<LXExerciseModuleData>& entries,
                                            double top) {
    constexpr double height = 92;
    // Rounds up to whole lines: 6 entries give 2, 7 give 3, and none give 0, so the card has no
    // height.
    const int lines = int(entries.size() + 2) / 3;
    auto* card = addFill(page, {gap, top, page->width() - 2 * gap, lines * height}, Qt::white);
    card->setCornerRadius(6);
    const double width = card->width() / 3;
    for (int i = 0; i < entries.size(); ++i) {
        const int line = i / 3;
        auto* button =
            addEntry(card, {i % 3 * width, line * height, width, height}, entries[i].url);
        auto* icon = button->add<ui::ImageView>(QRectF(width / 2 - 21, 14, 42, 42));
        icon->setCornerRadius(12);
        icon->setWebImage(entries[i].img, ui::Image::solid(artwork::mist));
        addText(button, {4, 62, width - 8, 18}, entries[i].name, 13, artwork::ink,
                Alignment::Center);
    }
    return card->bottom();
}

ui::Control* LXExerciseViewController::addEntry(ui::View* page, const QRectF& frame,
                                                const QString& url) {
    auto* entry = page->add<ui::Control>(frame);
    // The url is copied into the handler, which runs after this call has returned.
    entry->onTap = [this, url] { openLink(url, this); };
    return entry;
}
