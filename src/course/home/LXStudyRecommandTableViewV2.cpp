/*
 * Lists recommended goods by section, under a bar with title, subtitle and a button for more.
 * show() replaces the sections, passes the adverts to the base class and reloads; counts, heights,
 * cells and headers are then all read from recommandArray_. A tap on a goods and one on the button
 * both end in onCellSelect with a link, and both are counted under the section's title.
 */
#include "course/home/LXStudyRecommandTableViewV2.h"

#include "api/misc/LXStartupCommand.h"
#include "app/Usage.h"
#include "course/CourseLook.h"
#include "course/home/LXStudyOpenClassTableViewCell.h"
#include "platform/core/Callback.h"

using namespace course;
using plain::addText;

namespace {

constexpr double gapHeight = 15;
constexpr double barHeight = 50;

// The bar of a section, below a gap that lets the background show. The members are built in the
// order of their declaration, so bar_ has to come before its children and more_ before arrow_.
class HeadView : public ui::View {
public:
    HeadView() {
        plain::addHairline(bar_, 0, barHeight, artwork::pageGray);
        more_->setContentAlignment(ui::Alignment::Right);
        // Keeps the caption 4 points clear of the arrow, which lies inside the button at its right
        // edge.
        more_->setTitleInsets({0, 0, arrow_->width() + 4, 0});
        more_->onTap = [this] { call(clickPush); };
    }

    std::function<void()> clickPush;

    void cellForItem(const LXRecommandSectionData& section) {
        more_->setTitle(section.h5url.name);
        more_->setHidden(LXStartupCommand::defaultCommand().output->iospay);
        // The button is placed first because the texts get what it leaves. In a bar of 375, a
        // caption of 48 makes it 60 wide from 300, so the texts end at 295. A title of 64 then
        // reaches 80, and the subtitle takes 85 to 295. The room is kept even when the button is
        // hidden.
        const double caption = ui::measure(section.h5url.name, ui::systemFont(12)).width();
        more_->setSize({std::clamp(caption + 12, 40.0, 100.0), 40});
        more_->setOrigin({bar_->width() - 15 - more_->width(), 5});
        arrow_->setCenter({more_->width() - arrow_->width() / 2, 20.5});

        const double end = more_->left() - 5;
        title_->setText(section.title);
        const double title = ui::measure(section.title, title_->font()).width();
        title_->setFrame(16, 15, std::min(title, end - 16), 20);
        subtitle_->setText(section.subtitle);
        const double left = title_->right() + 5;
        // A title that fills the line leaves end - left at -5, so the width is held at 0. Both
        // texts end at the same height, 35 in the bar.
        subtitle_->setFrame(left, title_->bottom() - 16, std::max(end - left, 0.0), 16);
    }

private:
    View* bar_ = plain::addFill(this, {0, gapHeight, ui::screenWidth(), barHeight}, Qt::white);
    ui::Label* title_ = addText(bar_, {}, {}, 16, artwork::noteGray);
    ui::Label* subtitle_ = addText(bar_, {}, {}, 12, artwork::noteGray);
    ui::Button* more_ =
        bar_->add<ui::Button>(QRectF(), QString(), ui::systemFont(12), artwork::noteGray);
    ui::ImageView* arrow_ = more_->add<ui::ImageView>(ui::Image::named("disclosure_arrow_"));
};

} // namespace

LXStudyRecommandTableViewV2::LXStudyRecommandTableViewV2() : HomePage(End::Top) {
    setShowHeaderView(false);
    setSectionHeights(gapHeight + barHeight, 0);
    auto* hint = newHint("--下拉查看已买课程--");
    // The hint ends where the content begins, so it comes into sight when the list is pulled down
    // past its top.
    hint->setBottom(0);
    addSubview(hint);
    setDataSource(this);
    setDelegate(this);
}

void LXStudyRecommandTableViewV2::show(const QList<LXRecommandSectionData>& sections,
                                       const QList<LXAdvObject>& adverts) {
    recommandArray_ = sections;
    showAdverts(adverts);
    reload();
}

int LXStudyRecommandTableViewV2::numberOfRows(TableView&, int section) {
    return int(recommandArray_[section].list.size());
}

double LXStudyRecommandTableViewV2::heightForRow(TableView&, ui::IndexPath path) {
    // Measured by the cell class itself, so the height fits the frames its layout computes.
    return LXStudyOpenClassTableViewCell::heightFor(recommandArray_[path.section].list[path.row]);
}

ui::TableCell* LXStudyRecommandTableViewV2::cellForRow(TableView&, ui::IndexPath path) {
    auto* cell = dequeue<LXStudyOpenClassTableViewCell>("goods");
    cell->cellForData(recommandArray_[path.section].list[path.row]);
    return cell;
}

ui::View* LXStudyRecommandTableViewV2::viewForHeader(TableView&, int section) {
    auto* header = dequeueHeader<HeadView>("section");
    const auto& item = recommandArray_[section];
    header->cellForItem(item);
    // Link and title are copied into the callback, which may run after the sections have been
    // replaced. It is set at each use, because a reused header still has that of its former
    // section.
    header->clickPush = [this, url = item.h5url.url, title = item.title] {
        call(onCellSelect, url);
        countEvent("good_give", "more", title);
    };
    return header;
}

void LXStudyRecommandTableViewV2::didSelectRow(TableView&, ui::IndexPath path) {
    // A copy, not a reference: the callback below gets a link out of this section and may cause
    // recommandArray_ to be replaced meanwhile.
    const auto section = recommandArray_[path.section];
    countEvent("good_give", "hits", section.title);
    call(onCellSelect, section.list[path.row].url);
}
