/*
 * Slides a panel up from the bottom edge and lets the user edit an ordered row of schools. The
 * vector of tiles is the working copy: adding, deleting and dropping change it first, and
 * placeTiles then derives the positions from it, so a tile's index is also its column. A drag is
 * held as a column and a grip from touchBegan until touchCancelled, which touchEnded also calls.
 * The finish callback gets the result when the right-hand button is tapped; the cancel button and
 * a tap above the panel close it without reporting.
 */
#include "account/target/LXSchoolsView.h"

#include <algorithm>

#include "account/AccountLook.h"
#include "account/target/LXSchoolSelectViewController.h"
#include "platform/core/Clock.h"
#include "platform/core/Settings.h"
#include "platform/core/Text.h"
#include "platform/view/base/Animation.h"

using namespace account;
using namespace std::chrono_literals;
using ui::Alignment;
using ui::rgb;

namespace {

constexpr double panelHeight = 244;
constexpr double barHeight = 44;
constexpr double seconds = 0.2;
const QColor nameColor = rgb(85, 85, 85);

// When the list of ids is not used, the single school stands in for it, but only with a positive
// id and a name. Otherwise the panel starts without school tiles.
QList<Choice> getUserWithSchool(const UserDataCenter& user) {
    if (user.schids.size() > 2) return choicesOf(user.schids, user.schnames);
    if (platform::intValue(user.schid) <= 0 || user.schname.isEmpty()) return {};
    return {{user.schid, user.schname}};
}

} // namespace

// The panel is created just below the visible area, and the animation lifts its bottom edge to
// height(). In a view 640 high its top moves from 640 to 396. addAddTile has to run before
// placeTiles, which moves the add tile through a pointer that is null until then.
LXSchoolsView::LXSchoolsView(const QRectF& frame, LXViewController* myViewController,
                             const UserDataCenter& user, Finish selectSchoolsWith)
    : View(frame),
      myViewController_(myViewController),
      selectSchoolsWith_(std::move(selectSchoolsWith)),
      frameBgView_(addFill(this, {0, height(), width(), panelHeight}, rgb(244, 244, 244))) {
    addTopBar();
    addAddTile();
    for (const auto& school : getUserWithSchool(user)) addTile(school);
    addText(frameBgView_, {0, 187, width(), 21}, "提示：拖动可以排序", 14, rgb(124, 124, 124),
            Alignment::Center);
    placeTiles();
    ui::animate(seconds, [this] {
        setBackgroundColor(rgb(0, 0, 0, 0.2));
        frameBgView_->setBottom(height());
    });
}

void LXSchoolsView::addTopBar() {
    addFill(frameBgView_, {0, 0, width(), barHeight}, rgb(235, 235, 235));
    addFill(frameBgView_, {0, 0, width(), 0.5}, artwork::lineGray);
    addFill(frameBgView_, {0, barHeight, width(), 0.5}, rgb(221, 221, 221));
    const auto addButton = [this](double x, const QString& title, Alignment alignment) {
        auto* button = frameBgView_->add<ui::Button>(QRectF(x, 3, 50, barHeight), title,
                                                     ui::boldSystemFont(16), rgb(67, 126, 188));
        button->setContentAlignment(alignment);
        return button;
    };
    addButton(15, "取消", Alignment::Left)->onTap = [this] { hide(); };
    // The view is removed only when the slide has ended, so the tiles can still be read after
    // hide() has been called.
    addButton(width() - 65, "完成", Alignment::Right)->onTap = [this] {
        hide();
        selectSchoolsWith_(schools());
    };
}

void LXSchoolsView::addAddTile() {
    auto* tile = frameBgView_->add<ui::Control>(QRectF(0, 74, 50, 90));
    tile->add<ui::ImageView>(ui::Image::named("icon_school_divadd"));
    addText(tile, {-2, 60, 55, 20}, "添加院校", 13, nameColor, Alignment::Center);
    tile->onTap = [this] { addSchoolTap(); };
    addSchoolBgView_ = tile;
}

void LXSchoolsView::addTile(const Choice& school) {
    auto* tile = frameBgView_->add<ui::View>(QRectF(0, 65, 90, 110));
    auto* iconFrame = addFill(tile, {19, 9, 50, 50}, Qt::white);
    iconFrame->setBorder(1, rgb(206, 206, 206));
    iconFrame->setCornerRadius(7);
    iconFrame->add<ui::ImageView>(QRectF(7.5, 7.5, 35, 35))
        ->setWebImage(platform::setting("schoolIcons") +
                          platform::format("/atth/sch/%d.png", platform::intValue(school.id)),
                      ui::Image::named("icon_school_def"));

    auto* name = addText(tile, {0, 55, 90, 50}, school.name, 13, nameColor, Alignment::Center);
    // The width is measured before the second line is allowed. A name that needs 90 points or more
    // starts at 63 instead of 55, which keeps its two lines clear of the icon.
    if (name->sizeThatFits(ui::screenSize()).width() >= name->width()) name->setOrigin({2, 63});
    name->setLines(2);

    auto* remove = tile->add<ui::Button>(QRectF(55, 0, 18, 18));
    remove->setImage(ui::Image::named("icon_school_del"));
    remove->setHitMargin(11);
    remove->onTap = [this, tile] { removeSchoolView(tile); };
    schoolAry_.push_back({school, tile, remove});
}

void LXSchoolsView::placeTiles() {
    const double column = width() / mostTargetSchools;
    double index = 0;
    for (const auto& tile : schoolAry_) {
        // With columns 90 wide, three tiles stand at 6, 95 and 184, and the add tile at 295.
        tile.view->setX((column - 1) * index++ + 6);
        // A lone tile loses its delete button, so the last school can't be removed.
        tile.deleteButton->setHidden(schoolAry_.size() == 1);
    }
    addSchoolBgView_->setX(column * index + 25); // beyond the edge once all columns are taken
}

QList<Choice> LXSchoolsView::schools() const {
    QList<Choice> schools;
    for (const auto& tile : schoolAry_) schools << tile.school;
    return schools;
}

void LXSchoolsView::addSchoolTap() {
    // Taken from the tiles and not from the user's record, so the picker ticks schools added here
    // and leaves out deleted ones before anything is saved.
    const auto ids = listOf(schools(), &Choice::id);
    const auto picked = [this, ids](const Choice& school) {
        if (!ids.contains(school.id)) addTile(school); // the search ticks only those that are saved
        placeTiles();
        // This takes away the picker and also a search opened on top of it. It runs for a
        // duplicate too, which closes the picker without adding a tile.
        myViewController_->popToSelf();
    };
    myViewController_->pushView(
        std::make_shared<LXSchoolSelectViewController>(false, ids, weakly(this, picked)));
}

void LXSchoolsView::removeSchoolView(ui::View* tile) {
    // The entry goes first, because it holds bare pointers to the tile and its button, and
    // placeTiles follows those of each entry left.
    std::erase_if(schoolAry_, [tile](const Tile& other) { return other.view == tile; });
    tile->removeFromSuperview();
    ui::animate(seconds, [this] { placeTiles(); });
}

void LXSchoolsView::hide() {
    // Stops further taps during the slide, so the finish callback isn't run twice.
    setTouchable(false);
    const auto slideOut = [this] {
        setAlpha(0);
        frameBgView_->setY(height());
    };
    ui::animate(this, seconds, slideOut, [this] { removeFromSuperview(); });
}

/// The column at a place; -1 when it has no school.
int LXSchoolsView::columnAt(double x) const {
    // A touch on the right edge gives mostTargetSchools, one past the last column, and one left of
    // the view can go below zero; the clamp brings both back to a real column.
    const int column = std::clamp(int(x * mostTargetSchools / width()), 0, mostTargetSchools - 1);
    return column < int(schoolAry_.size()) ? column : -1;
}

void LXSchoolsView::touchBegan(const ui::Touch& touch) {
    if (schoolAry_.size() == 1) return;
    if (touch.position.y() < frameBgView_->y())
        return platform::after(this, 100ms, [this] { hide(); });
    dragged_ = columnAt(touch.position.x());
    if (dragged_ < 0) return;
    auto* tile = schoolAry_[size_t(dragged_)].view;
    // A finger at 120 on a tile at 98 gives a grip of 22. When the finger reaches 200 the tile
    // moves to 178, so it doesn't jump under the finger.
    grip_ = touch.position.x() - tile->x();
    frameBgView_->bringSubviewToFront(tile);
}

void LXSchoolsView::touchMoved(const ui::Touch& touch) {
    if (dragged_ >= 0) schoolAry_[size_t(dragged_)].view->setX(touch.position.x() - grip_);
}

void LXSchoolsView::touchEnded(const ui::Touch& touch) {
    const int target = columnAt(touch.position.x());
    // The two tiles change places and those between them stay: dragging A onto C turns A, B, C
    // into C, B, A. A drop on a column without a school changes nothing.
    if (dragged_ >= 0 && target >= 0)
        std::swap(schoolAry_[size_t(dragged_)], schoolAry_[size_t(target)]);
    touchCancelled();
}

void LXSchoolsView::touchCancelled() {
    // Ends the drag before the tiles settle, so later moves are ignored. placeTiles also returns a
    // tile that was let go outside the columns.
    dragged_ = -1;
    ui::animate(seconds, [this] { placeTiles(); });
}
