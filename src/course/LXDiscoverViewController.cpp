/*
 * Shows a list of links, each as a row with an icon, a name and an intro. viewDidLoad builds the
 * table and the paged list behind it, load() then fetches, and the table reads its rows from
 * entries_. A tap is counted and opens the link of its row.
 */
#include "course/LXDiscoverViewController.h"

#include "app/Links.h"
#include "app/Usage.h"
#include "course/CourseLook.h"

using namespace course;

namespace {

// The icon needs 15 + 55 + 15 = 85, and the hairline is placed by the same number.
constexpr double rowHeight = 85;

class LXDiscoveryCell : public ui::TableCell {
public:
    LXDiscoveryCell() {
        setAccessory(Accessory::Arrow);
        icon_->setCornerRadius(icon_->width() / 2);
        icon_->setBackgroundColor(artwork::mist);
        plain::addHairline(this, 17, rowHeight, artwork::ruleGray);
    }

    void show(const LXDiscoveryItem& item) {
        icon_->setWebImage(item.iconurl);
        name_->setText(item.name);
        intro_->setText(item.intro);
    }

    void layoutSubviews() override {
        TableCell::layoutSubviews();
        // 28 is the gap of 15 after the icon and 13 at the right end.
        const double room = content()->width() - icon_->right() - 28;
        name_->setFrame(icon_->right() + 15, height() / 2 - 3 - 20, room, 20);
        intro_->setFrame(name_->left(), height() / 2 + 3, room, 14);
    }

private:
    ui::ImageView* icon_ = content()->add<ui::ImageView>(QRectF(10, 15, 55, 55));
    ui::Label* name_ = plain::addText(content(), {}, {}, 16);
    ui::Label* intro_ = plain::addText(content(), {}, {}, 11, artwork::noteGray);
};

} // namespace

void LXDiscoverViewController::viewDidLoad() {
    LXViewController::viewDidLoad();
    setTitle("发现");
    auto* table = plain::addFilling<LXRefreshTableView>(view());
    // The first argument of the fetch is ignored, so the same request is sent whatever its value.
    // An answer without discoveryData counts as an empty list.
    entries_.emplace(
        table, 0, [](bool, auto done) { LXDiscoveryCommand().startGetWithComplete(done); },
        [](auto& output) { return output.discoveryData.value_or(LXDiscoveryData()).listArray; });
    entries_->emptyTips.reset();
    table->setSeparators(false);
    table->setRowHeight(rowHeight);
    table->setDataSource(this);
    table->setDelegate(this);
}

ui::TableCell* LXDiscoverViewController::cellForRow(ui::TableView& table, ui::IndexPath path) {
    auto* cell = table.dequeue<LXDiscoveryCell>("discoveryCell");
    cell->show(entries_->rows[path.row]);
    return cell;
}

void LXDiscoverViewController::didSelectRow(ui::TableView&, ui::IndexPath path) {
    // A copy, so it stays intact even if the rows are replaced while the link opens.
    const auto entry = entries_->rows[path.row];
    countEvent("find", "action", entry.name);
    openLink(entry.targeturl, this);
}
