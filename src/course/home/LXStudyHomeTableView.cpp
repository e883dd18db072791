/*
 * Draws the bought goods as sections of a table: the header is a picture card with the name of the
 * goods, the rows below it are its entries. setHomeTableData() stores the list and reloads, after
 * which the table asks for counts, headers and cells by section and row, all answered from goods_.
 * Taps leave through onHeaderSelect and onCellSelect, which the owner sets.
 */
#include "course/home/LXStudyHomeTableView.h"

#include "course/CourseLook.h"
#include "platform/core/Callback.h"

using namespace course;
using plain::addText;

namespace {

constexpr double inset = 12;
constexpr double headerHeight = 115;
constexpr double entryHeight = 60;
constexpr double column = 55; // of the icon and the type

double cardWidth() { return ui::screenWidth() - 2 * inset; }

class LXStudyHomeHeader : public ui::Control {
public:
    LXStudyHomeHeader() { title_->setLines(2); }

    void dataOfHeader(const LXPurchaseGoods& goods, int section) {
        // Six pictures take turns: section 0 gets study_home_1, section 5 study_home_6, and
        // section 6 starts again with study_home_1.
        const auto picture = ui::Image::named(QString("study_home_%1").arg(section % 6 + 1));
        card_->setImage(picture.stretchable({10, 0, 165, 0})); // the motif keeps its shape
        title_->setStyledText(spaced(goods.name, 16, 5, Qt::white));
    }

private:
    ui::ImageView* card_ = add<ui::ImageView>(QRectF(inset, 13, cardWidth(), headerHeight - 13));
    ui::Label* title_ =
        add<ui::Label>(QRectF(inset + 20, card_->centerY() - 25, cardWidth() - 40, 50));
};

// One entry, drawn from overlapping fills. The card covers 0 to 55 of the 60 points and the strip
// 50 to 60, so when the strip gets round corners in the last row the card hides the upper two and
// just the lower ones show.
class LXStudyHomeCell : public ui::TableCell {
public:
    LXStudyHomeCell() {
        setBackgroundColor(Qt::transparent);
        setHighlightColor(Qt::transparent);
        icon_->setContentMode(ui::ContentMode::Center);
        plain::addFill(card_, {column, 12.5, 0.5, card_->height() - 25}, artwork::lineGray);
        auto* arrow = card_->add<ui::ImageView>(ui::Image::named("disclosure_arrow"));
        arrow->setRight(cardWidth() - 25);
        arrow->setCenterY(entryHeight / 2);
        // The texts start at 70, right of the icon column, and stop 8 points before the arrow.
        // Title (10 to 27) and info (33 to 45) leave 3 points on either side of the row's middle.
        const double left = column + 15;
        const double room = arrow->left() - 8 - left;
        title_->setFrame(left, entryHeight / 2 - 3 - 17, room, 17);
        info_->setFrame(left, entryHeight / 2 + 3, room, 12);
    }

    void cellForData(const LXPurchasedDetailData& entry, bool isLast) {
        // Types count from 1: 1 gives study_ceping, 2 study_live, 3 study_weike. Any other number,
        // 0 included, falls outside the list and gets the last icon.
        static const QStringList icons{"study_ceping", "study_live", "study_weike"};
        icon_->setImage(ui::Image::named(icons.value(entry.type - 1, icons.last())));
        type_->setText(entry.tname);
        title_->setText(entry.title);
        info_->setText(entry.info);
        // Cells are reused, so line and corners are set both ways; a former last row would
        // otherwise keep its round end.
        line_->setHidden(isLast);
        strip_->setCornerRadius(isLast ? 5 : 0);
    }

private:
    View* strip_ = plain::addFill(this, {inset, entryHeight - 10, cardWidth(), 10}, Qt::white);
    View* card_ = plain::addFill(this, {inset, 0, cardWidth(), entryHeight - 5}, Qt::white);
    View* line_ =
        plain::addFill(this, {inset, entryHeight - 1, cardWidth(), 0.5}, artwork::lineGray);
    ui::ImageView* icon_ = card_->add<ui::ImageView>(QRectF(0, 11.5, column, 20));
    ui::Label* type_ = addText(card_, {0, icon_->bottom() + 1, column, 14}, {}, 10,
                               artwork::noteGray, ui::Alignment::Center);
    ui::Label* title_ = addText(card_, {}, {}, 14);
    ui::Label* info_ = addText(card_, {}, {}, 10, artwork::noteGray);
};

} // namespace

LXStudyHomeTableView::LXStudyHomeTableView() : HomePage(End::Bottom) {
    setRowHeight(entryHeight);
    setSectionHeights(headerHeight, 0);
    setFooterView(newHint("--上拉查看推荐列表--"));
    setDataSource(this);
    setDelegate(this);
}

// goods_ has to be replaced before reload(), because the table's questions are answered from it.
void LXStudyHomeTableView::setHomeTableData(const LXPurchasedData& data) {
    goods_ = data.list;
    showAdverts(data.ads);
    reload();
}

int LXStudyHomeTableView::numberOfRows(TableView&, int section) {
    return int(goods_[section].results.size());
}

ui::TableCell* LXStudyHomeTableView::cellForRow(TableView&, ui::IndexPath path) {
    const auto& entries = goods_[path.section].results;
    auto* cell = dequeue<LXStudyHomeCell>("entry");
    cell->cellForData(entries[path.row], path.row + 1 == entries.size());
    return cell;
}

ui::View* LXStudyHomeTableView::viewForHeader(TableView&, int section) {
    auto* header = dequeueHeader<LXStudyHomeHeader>("goods");
    header->dataOfHeader(goods_[section], section);
    // Set anew at each use, since a reused header still holds the tap of its former section. The
    // goods are captured as a copy and stay valid when goods_ is replaced.
    header->onTap = [this, goods = goods_[section]] { call(onHeaderSelect, goods); };
    return header;
}

void LXStudyHomeTableView::didSelectRow(TableView&, ui::IndexPath path) {
    // value() hands over a copy, and an empty entry if the row no longer exists.
    call(onCellSelect, goods_[path.section].results.value(path.row));
}
