/*
 * The side of the table that screens call. Setters store their values in Private and mark what is
 * out of date: `measured` turned false has the heights asked for again, `stale` every cell as
 * well. The asking itself waits for the next layout pass, or for a call that needs the answer,
 * such as rectForRow() or cellAt(). Scrolling lays out rows through didScroll(), and the cells
 * that this brings in come from dequeue(), which prefers one waiting in `unused` to a new one.
 */
#include "platform/view/scroll/TableView.h"

#include "platform/view/base/Animation.h"
#include "platform/view/scroll/Refresh.h"
#include "platform/view/scroll/TableViewPrivate.h"

namespace ui {
namespace {
constexpr double usualRowHeight = 44;
}

TableView::TableView(const QRectF& frame, Style style)
    : ScrollView(frame), private_(new Private(*this)) {
    private_->style = style;
    setBackgroundColor(style == Style::Plain ? QColor(Qt::white) : rgb(239, 239, 244));
    setAlwaysBounces(Qt::Vertical);
}

// Defined here because the unique_ptr needs the complete Private to delete it.
TableView::~TableView() = default;

void TableView::setDataSource(TableDataSource* source) {
    private_->givenSource = source;
    // The raw pointer is only handed out by source() while this life lasts, so a source may be
    // destroyed before the table.
    private_->sourceLife = source ? source->living_.life() : platform::Life();
    reload();
}

void TableView::setDelegate(TableDelegate* delegate) {
    private_->givenDelegate = delegate;
    private_->delegateLife = delegate ? delegate->living_.life() : platform::Life();
    reload();
}

void TableView::setRowHeight(double height) {
    // Above 0 this overrules heightForRow(). With 0 or less the delegate is asked again, and
    // usualRowHeight fills in where it has no answer.
    private_->rowHeight = height;
    reload();
}

double TableView::rowHeight() const {
    return private_->rowHeight > 0 ? private_->rowHeight : usualRowHeight;
}

void TableView::setSectionHeights(double header, double footer) {
    private_->sectionHeader = header;
    private_->sectionFooter = footer;
    reload();
}

void TableView::setHeaderView(View* view) { setEndView(private_->headerView, view); }

View* TableView::headerView() const { return private_->headerView; }

void TableView::setFooterView(View* view) { setEndView(private_->footerView, view); }

// `place` is the field in Private itself, so one method serves both ends. Setting the same view
// again neither removes nor adds it, but still has everything measured anew.
void TableView::setEndView(View*& place, View* view) {
    if (place && place != view) place->removeFromSuperview();
    if (view && place != view) addSubview(view);
    place = view;
    private_->measured = false;
    private_->layoutAgain();
}

void TableView::setSeparators(bool shown, double leftInset, const QColor& color) {
    private_->separators = shown;
    private_->separatorInset = leftInset;
    private_->separatorColor = color;
    setNeedsLayout();
}

void TableView::setRefreshHeader(std::unique_ptr<RefreshHeader> header) {
    auto& own = private_->refresh;
    if (own) own->removeFromSuperview();
    own = header.release();
    if (own) own->attach(*this);
    // Called for null too, so that room held open for a removed header is given back.
    bandsChanged();
}

RefreshHeader* TableView::refreshHeader() const { return private_->refresh; }

void TableView::setLoadMoreFooter(std::unique_ptr<LoadMoreFooter> footer) {
    auto& own = private_->loadMore;
    if (own) own->removeFromSuperview();
    own = footer.release();
    if (own) own->attach(*this);
    bandsChanged();
}

LoadMoreFooter* TableView::loadMoreFooter() const { return private_->loadMore; }

/// A band that refreshes stays in view until it ends.
void TableView::bandsChanged() {
    const auto* above = private_->refresh;
    const auto* below = private_->loadMore;
    // A header 60 high holds 60 open while it refreshes and 0 otherwise; the footer does the same
    // at the other end.
    setHeldOpen({0, above && above->isRefreshing() ? above->height() : 0, 0,
                 below && below->isRefreshing() ? below->height() : 0});
    private_->placeEnds();
}

void TableView::reload() {
    // Only marks and schedules, so several reloads before the next pass cost one round of
    // questions.
    private_->measured = false;
    private_->stale = true;
    private_->layoutAgain();
}

void TableView::reloadSection(int section) {
    auto& p = *private_;
    if (p.takesOnlyReloads() || !p.source()) return reload();
    // With another number of sections, the paths of the cells that stay could no longer be relied
    // on, so everything is asked for again.
    if (p.source()->numberOfSections(*this) != p.rows.sections()) return reload();

    std::vector<TableCell*> gone;
    // The map is ordered by section, then row, so the cells of this section follow each other.
    // They are taken out without leave(), which keeps them from being reused while change() fades
    // them.
    for (auto cell = p.cells.lower_bound({section, 0});
         cell != p.cells.end() && cell->first.section == section; cell = p.cells.erase(cell))
        gone.push_back(cell->second);
    p.headers.drop(section);
    p.footers.drop(section);
    p.measured = false;
    p.change(std::move(gone));
}

void TableView::insertRows(const std::vector<IndexPath>& paths) {
    auto& p = *private_;
    if (p.takesOnlyReloads()) return reload();
    auto sorted = paths;
    std::sort(sorted.begin(), sorted.end());
    // The paths are those the rows have after the insertion, so they must be applied in ascending
    // order, each on the result of the one before. With rows inserted at 1 and 3, old row 2 first
    // becomes 3 and then 4.
    const auto moved = [&sorted](IndexPath path) {
        for (const auto& inserted : sorted)
            if (inserted.section == path.section && inserted.row <= path.row) ++path.row;
        return path;
    };
    // The map is emptied first, so a cell with its new path can't collide with one that still has
    // its old path.
    for (auto& [path, cell] : std::exchange(p.cells, {})) {
        cell->indexPath_ = moved(path);
        p.cells.emplace(cell->indexPath_, cell);
    }
    // A single row may fit into the known heights; in all other cases every height is asked for
    // again.
    if (paths.size() != 1 || !p.measureInsertedRow(paths.front())) p.measured = false;
    p.change({});
}

void TableView::scrollToRow(IndexPath path, Position position, bool animated) {
    auto& p = *private_;
    // The row may have come with a reload that hasn't been laid out yet, so has() needs fresh
    // counts.
    p.measure();
    if (!p.rows.has(path)) return;
    QRectF target = rectForRow(path);
    // The header of the section stays in view above its rows.
    if (p.style == Style::Plain) target.setTop(target.top() - p.rows.header(path.section).height());
    const double room = bounds().height() - insets().top() - insets().bottom();
    // Makes the target as high as the visible room, with the row at its lower end: a row from 500
    // to 544 in a room of 400 gives 144 to 544. This replaces the allowance for the header made
    // above.
    if (position == Position::Bottom) target.setTop(target.bottom() - room);
    scrollTo(target, animated);
}

void TableView::setEditing(bool editing) {
    // Kept for cells that come later, which makeCell() brings in line; the loop tells those on the
    // screen.
    private_->editing = editing;
    for (auto* cell : visibleCells()) cell->setEditing(editing);
}

TableCell* TableView::cellAt(IndexPath path) const {
    // After a reload the cells still show old rows, so they are replaced first. While the table is
    // asking its source or delegate, this only schedules another pass, and the answer comes from
    // the cells as they stand.
    if (private_->stale) private_->layoutRows();
    const auto cell = private_->cells.find(path);
    return cell == private_->cells.end() ? nullptr : cell->second;
}

std::vector<TableCell*> TableView::visibleCells() const {
    if (private_->stale) private_->layoutRows();
    std::vector<TableCell*> cells;
    for (const auto& [path, cell] : private_->cells) cells.push_back(cell);
    return cells;
}

QRectF TableView::rectForRow(IndexPath path) const {
    // Needs heights but no cells, so it also works for rows off the screen. A path without a row
    // gives an empty rectangle.
    private_->measure();
    if (!private_->rows.has(path)) return {};
    const auto row = private_->rows.row(path);
    return {0, row.top, bounds().width(), row.height()};
}

void TableView::layoutSubviews() {
    // Measuring sets the content as wide as the table, so a difference means that the table has
    // been resized since.
    if (contentSize().width() != bounds().width()) private_->measured = false; // texts wrap anew
    private_->layoutRows(true);
    ScrollView::layoutSubviews();
}

/// The wheel pulls nothing past the end, so turning it on there asks for more.
bool TableView::wheelTurned(const Wheel& wheel) {
    // Scrolling comes first. Only a turn towards the end that the base class leaves unhandled
    // starts the footer, and then the base class is offered the same turn once more.
    if (ScrollView::wheelTurned(wheel)) return true;
    auto* footer = private_->loadMore;
    if (!footer || footer->isHidden() || isDragging() || wheel.delta.y() >= 0) return false;
    footer->begin();
    return ScrollView::wheelTurned(wheel);
}

void TableView::didScroll() {
    auto& p = *private_;
    // Rows are laid out before anyone is told, so a delegate that asks for visibleCells() gets
    // those of the new offset.
    p.layoutRows();
    if (p.refresh) p.refresh->listMoved();
    if (p.loadMore) p.loadMore->listMoved();
    ScrollView::didScroll();
    if (auto* delegate = p.delegate()) delegate->didScroll(*this);
}

void TableView::didLetGo() {
    if (private_->refresh) private_->refresh->letGo();
    if (private_->loadMore) private_->loadMore->letGo();
}

/// Empty for a cell that is never used again.
QString TableView::kindOf(const std::type_info& type, const QString& identifier) {
    // The type in front keeps two cell classes with the same identifier apart, which the
    // static_cast in dequeue() depends on.
    return identifier.isEmpty() ? QString() : QLatin1String(type.name()) + identifier;
}

TableCell* TableView::reusable(const QString& identifier) {
    const auto found = private_->unused.find(identifier);
    if (found == private_->unused.end() || found->empty()) return nullptr;
    // Taken from the back: layoutRows() hands cells in from the last row to the first, so the
    // first row's cell is on top.
    auto* cell = found->back();
    found->pop_back();
    // Undoes what hideUnused() and the fading in change() have left on the cell.
    cell->setHidden(false);
    cell->setAlpha(1);
    cell->prepareForReuse();
    return cell;
}

void TableView::adopt(TableCell* cell, const QString& identifier) {
    cell->table_ = this;
    cell->identifier_ = identifier;
    // Cells go to the very back and are counted, so that `cellCount` is the index just above them,
    // where addBand() inserts.
    insertSubview(cell, 0);
    ++private_->cellCount;
}

View* TableView::reusableHeader(const QString& identifier, const std::type_info& type) {
    return private_->spareBands.take(identifier, type);
}

void TableView::adoptHeader(View* header, const QString& identifier) {
    addSubview(header);
    private_->spareBands.adopt(header, identifier);
}

bool TableView::canHighlight(const TableCell& cell) {
    // After a reload the cell's path may name another row, so it doesn't light up until it has
    // been laid out again.
    if (!private_->showsItsRow(cell)) return false;
    auto* delegate = private_->delegate();
    return !delegate || delegate->shouldHighlightRow(*this, cell.indexPath());
}

void TableView::tapped(TableCell& cell) {
    auto& p = *private_;
    // The table may have reloaded during the touch; then nothing is selected and the highlight is
    // taken back.
    if (!p.showsItsRow(cell)) return cell.setHighlighted(false);
    const auto path = cell.indexPath();
    cell.setHighlighted(true); // a short tap ends before the row has lit up
    animate(Private::animationSeconds, [&cell] { cell.setHighlighted(false); });
    if (p.delegate()) p.delegate()->didSelectRow(*this, path);
}

} // namespace ui
