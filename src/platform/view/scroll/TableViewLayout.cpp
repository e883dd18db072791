/*
 * Turns the answers of source and delegate into positions and keeps cells only for the rows in
 * view. layoutRows() measures if needed, gives up cells that are stale or out of view, fills the
 * gaps, lays out headers and footers and hides what is left over; in that order, a cell given up
 * can serve another row in the same pass. `asking` is set throughout, because whoever answers may
 * call the table, and a nested pass then only schedules a later one. change() runs the same pass
 * inside an animation and holds back the departing cells until it is done.
 */
#include <QScopedValueRollback>

#include "platform/view/base/Animation.h"
#include "platform/view/scroll/Refresh.h"
#include "platform/view/scroll/TableViewPrivate.h"

namespace ui {
namespace {

constexpr double titleHeight = 28;
constexpr double groupGap = 17.5;
constexpr double nothing = 0.02; // screens say 0.01 for no header

// Turns 0.01 into 0, while 0.02 and more stay as they are.
double orNothing(double height) { return height < nothing ? 0 : height; }

} // namespace

bool TableView::Private::showsItsRow(const TableCell& cell) const {
    const auto shown = cells.find(cell.indexPath());
    // A cell waiting in `unused` keeps its last path, so the path alone proves nothing: the map
    // must hold this very cell there.
    return !stale && shown != cells.end() && shown->second == &cell;
}

void TableView::Private::measure() {
    if (measured || asking) return;
    // Set before anything is asked, so that a reload() from within an answer can clear it again.
    // The loop then stops, and the next pass measures from the start.
    measured = true;
    asking = true;
    rows.clear(headerView ? headerView->height() : 0);
    const int sections = source() ? source()->numberOfSections(table) : 0;
    for (int section = 0; section < sections && measured; ++section) measureSection(section);
    asking = false;
    setContentHeight();
}

void TableView::Private::measureSection(int section) {
    auto* asked = delegate();
    const int count = std::max(source()->numberOfRows(table, section), 0);
    const bool titled = !source()->titleForHeader(table, section).isEmpty();
    const double header = bandHeight(asked ? asked->heightForHeader(table, section) : -1,
                                     sectionHeader, titled, section == 0);
    const double footer = bandHeight(asked ? asked->heightForFooter(table, section) : -1,
                                     sectionFooter, false, false);
    // With one height for all rows, only their number is stored and heightForRow() isn't called,
    // however long the section is.
    if (!asked || rowHeight > 0) return rows.addSection(header, count, table.rowHeight(), footer);
    heights.resize(size_t(count));
    for (int row = 0; row < count; ++row) heights[size_t(row)] = rowHeightAt({section, row});
    rows.addSection(header, heights, footer);
}

/// A chat grows by a row at a time, and asking for all the others again would take ever longer.
/// False when that isn't what has happened.
bool TableView::Private::measureInsertedRow(IndexPath path) {
    // Row 20 of a section with 20 rows still passes, since it is appended.
    if (!measured || rows.sections() != 1 || path > IndexPath{0, rows.rows(0)}) return false;
    // The source must already have the new row, and just that one more than was measured.
    if (!source() || source()->numberOfRows(table, 0) != rows.rows(0) + 1) return false;
    const double height = rowHeightAt(path);
    if (!measured) return false; // the delegate has reloaded
    rows.insertRow(path.row, height);
    setContentHeight();
    return true;
}

double TableView::Private::rowHeightAt(IndexPath path) const {
    // The delegate counts only without a fixed row height, and an answer below 0 falls back to the
    // table's own.
    auto* asked = rowHeight <= 0 ? delegate() : nullptr;
    const double height = asked ? asked->heightForRow(table, path) : -1;
    return height < 0 ? table.rowHeight() : orNothing(height);
}

double TableView::Private::bandHeight(double asked, double set, bool titled, bool first) const {
    // The delegate goes first, then setSectionHeights(), then the style. Grouped, a title gives 28
    // + 17.5 = 45.5, the first header without one 35, and other bands 17.5; plain bands without a
    // title take no room.
    if (asked >= 0) return orNothing(asked);
    if (set >= 0) return orNothing(set);
    if (style == Style::Plain) return titled ? titleHeight : 0;
    return titled ? titleHeight + groupGap : first ? 2 * groupGap : groupGap;
}

void TableView::Private::setContentHeight() {
    // The header view is already in rows.bottom(), because the rows start below it.
    table.setContentSize({width(), rows.bottom() + (footerView ? footerView->height() : 0)});
}

// Rows

void TableView::Private::layoutRows(bool placeAll) {
    if (asking) return layoutAgain();
    // Has to be worked out before measure(), which sets `measured`.
    placeAll |= !measured || stale;
    measure();
    // Goes back to false on every way out of the pass.
    const QScopedValueRollback inPass(asking, true);
    if (stale) {
        // Cleared before the source is asked, so that a reload() during this pass sets it again
        // and is seen by addMissing() and layoutBands().
        stale = false;
        // Backwards, so that each row gets the cell back that it had.
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) leave(cell->second);
        cells.clear();
        headers.clear();
        footers.clear();
    }
    const auto now = seen();
    dropUnseen(now);
    // Scrolling alone moves no row within the content, so the cells that stay keep their frames.
    if (placeAll) {
        for (auto& [path, cell] : cells) place(cell);
        placeEnds();
    }
    addMissing(now);
    layoutBands(now);
    hideUnused();
}

/// What a view asks for during its own layout pass is forgotten at the end of that.
void TableView::Private::layoutAgain() {
    table.setNeedsLayout();
    if (asking) platform::later(&table, [this] { table.setNeedsLayout(); });
}

void TableView::Private::dropUnseen(const Span& seen) {
    std::erase_if(cells, [&](const auto& entry) {
        const auto& [path, cell] = entry;
        if (rows.has(path) && rows.row(path).meets(seen)) return false;
        // Outside an animation the cell can be used again at once. During change() it is first
        // sent to its row's new place, so that it slides out, and waits in `departing`. A cell
        // whose row is gone stays where it is.
        if (!changing) {
            leave(cell);
            return true;
        }
        if (rows.has(path)) place(cell);
        departing.push_back(cell);
        return true;
    });
}

void TableView::Private::addMissing(const Span& seen) {
    if (seen.height() <= 0) return;
    for (int section = rows.sectionAt(seen.top);
         section < rows.sections() && rows.section(section).top < seen.bottom; ++section) {
        // Where the view starts within a header, rowAt() gives row 0; in the sections further down
        // it does so as well.
        for (int row = rows.rowAt(section, seen.top); row < rows.rows(section); ++row) {
            const IndexPath path{section, row};
            const auto span = rows.row(path);
            if (span.top >= seen.bottom) break;
            if (stale || !source()) return; // the data has changed while it was asked for
            // Rows without height get no cell. The right side of the assignment runs first, so
            // while makeCell() asks the source, the map has no entry for this path instead of a
            // null one. Without animation, a new cell appears in its place rather than moving
            // there during change().
            if (span.height() > 0 && !cells.contains(path))
                withoutAnimation([&] { cells[path] = makeCell(path); });
        }
    }
}

TableCell* TableView::Private::makeCell(IndexPath path) {
    auto* cell = source()->cellForRow(table, path);
    // A source that returns null gets an empty cell, so that the map never holds null.
    if (!cell) cell = new TableCell;
    // A cell that didn't come from dequeue() is adopted without an identifier, and leave() will
    // therefore remove it instead of keeping it.
    if (cell->table_ != &table) table.adopt(cell, {});
    if (changing) table.sendSubviewToBack(cell);
    cell->indexPath_ = path;
    cell->setNeedsLayout(); // for what it holds now, though its size may be the same
    place(cell);
    // A reused cell may still have the state from before the last setEditing().
    if (cell->isEditing() != editing) cell->setEditing(editing);
    if (delegate() && !stale) delegate()->willDisplay(table, *cell, path);
    return cell;
}

void TableView::Private::leave(TableCell* cell) {
    cell->touchCancelled();
    cell->didLeaveScreen();
    // A cell with an identifier stays a subview and stays counted. One without is removed, and
    // `cellCount` must fall with it, or addBand() would insert too high.
    if (!cell->identifier_.isEmpty()) return unused[cell->identifier_].push_back(cell);
    --cellCount;
    cell->removeFromSuperview();
}

void TableView::Private::place(TableCell* cell) {
    const auto path = cell->indexPath();
    const auto row = rows.row(path);
    const QRectF frame(0, row.top, width(), row.height());
    if (frame != cell->frame()) cell->setFrame(frame);
    // In a group of three rows, row 2 is the last and gets no separator.
    const bool last = style == Style::Grouped && path.row + 1 == rows.rows(path.section);
    cell->setSeparator(separators && !last, separatorInset, separatorColor);
}

/// Cells that were used again in the same pass have stayed as they were on the screen.
void TableView::Private::hideUnused() {
    for (auto& cells : unused)
        for (auto* cell : cells) cell->setHidden(true);
}

void TableView::Private::change(std::vector<TableCell*> gone) {
    // With nobody watching there is nothing to animate, so the cells are free for reuse before the
    // layout.
    if (!table.shownIn()) {
        for (auto* cell : gone) leave(cell);
        return layoutRows(true);
    }
    const auto apply = [&] {
        // Set only around the layout, where dropUnseen() and makeCell() look at it.
        changing = true;
        layoutRows(true);
        changing = false;
        for (auto* cell : gone) cell->setAlpha(0);
    };
    // Cells on their way out are not used again before they are there.
    const auto done = [this, gone] {
        // `gone` is captured by copy because this may run after change() has returned. The cells
        // reach `unused` only here, after the pass has hidden its leftovers, so they need hiding
        // again.
        for (auto* cell : gone) leave(cell);
        for (auto* cell : std::exchange(departing, {})) leave(cell);
        hideUnused();
    };
    animate(&table, animationSeconds, apply, done);
}

// Headers and footers

void TableView::Private::layoutBands(const Span& seen) {
    if (seen.height() <= 0) return;
    // In a plain table the next section pushes the header out that stays in view.
    const auto headerPlace = [&](int section) {
        Span place = rows.header(section);
        if (style != Style::Plain) return place;
        // The header follows the visible top but stops where it would cover its footer. With rows
        // ending at 300 and a header of 28 it goes no further than 272; at a visible top of 280,
        // its upper 8 are pushed out. The outer max keeps it at its own place until that is
        // reached.
        const double last = rows.footer(section).top - place.height();
        const double top = std::max(place.top, std::min(seen.top + table.insets().top(), last));
        return Span{top, top + place.height()};
    };
    const auto footerPlace = [&](int section) { return rows.footer(section); };
    const auto header = [&](int section) -> View* {
        // Asked anew for each band, since the previous answer may have reloaded the table or ended
        // the source.
        if (stale || !source()) return nullptr;
        const QString title = source()->titleForHeader(table, section);
        return addBand(delegate() ? delegate()->viewForHeader(table, section) : nullptr, title);
    };
    const auto footer = [&](int section) -> View* {
        if (stale || !delegate()) return nullptr;
        return addBand(delegate()->viewForFooter(table, section), {});
    };
    headers.layout(rows, seen, {width(), headerPlace, header});
    footers.layout(rows, seen, {width(), footerPlace, footer});
}

View* TableView::Private::addBand(View* own, const QString& title) {
    if (!own && title.isEmpty()) return nullptr;
    if (!own) {
        const bool plain = style == Style::Plain;
        own = new View({0, 0, 100, 20});
        if (plain) own->setBackgroundColor(rgb(247, 247, 247));
        // Leaves 15 on both sides of the provisional width of 100, for the stretch to keep when
        // the band gets its real width.
        auto* label = own->add<Label>(QRectF(15, 0, 70, 20), title,
                                      plain ? boldSystemFont(14) : systemFont(13),
                                      plain ? rgb(51, 51, 51) : rgb(109, 109, 114));
        label->setStretch(FlexibleWidth | FlexibleHeight);
    }
    table.insertSubview(own, cellCount); // over the rows, under what screens lay over the table
    return own;
}

void TableView::Private::placeEnds() {
    const auto put = [this](View* view, double top) {
        if (view) view->setFrame(0, top, width(), view->height());
    };
    const double room = table.bounds().marginsRemoved(table.insets()).height();
    // Lies above the content: a header 60 high starts at -60 and shows only when the list is
    // pulled down.
    put(refresh, refresh ? -refresh->height() : 0);
    put(headerView, 0);
    put(footerView, rows.bottom());
    // Below the content, or below the visible room if that is larger: with content of 200 in a
    // room of 600 it starts at 600, out of sight.
    put(loadMore, std::max(table.contentSize().height(), room));
}

} // namespace ui
