/*
 * Shows a scrolling list of rows in sections while keeping views just for what is on the screen.
 * Changes to the source, delegate or heights mark the state as out of date and leave the work to
 * the next layout pass. There layoutRows measures, drops cells out of sight, asks the source for
 * missing ones and sets the section headers and footers. Cells with an identifier that leave go to
 * a pool, from which reusable hands them out again. Inserted rows and reloaded sections go through
 * change, which can run the same pass inside an animation.
 */
#include "platform/view/TableView.h"

#include <map>

#include "platform/view/Animation.h"
#include "platform/view/Refresh.h"

namespace ui {
namespace {

// Used when no row height is set, and when the delegate answers with a negative one.
constexpr double usualRowHeight = 44;
constexpr double titleHeight = 28;
constexpr double groupGap = 17.5;
constexpr double nothing = 0.02; // screens say 0.01 for no header
constexpr double animationSeconds = 0.3;

double orNothing(double height) { return height < nothing ? 0 : height; }

} // namespace

struct TableView::Private {
    using Span = TableRows::Span;

    explicit Private(TableView& table) : table(table) {}

    void measure();
    double rowHeightAt(IndexPath path) const;
    double bandHeight(double asked, double set, bool titled, bool first) const;
    // The stretch of content on the screen. Insets are not taken off, so rows that lie under them
    // count as seen and keep their cells.
    Span seen() const { return {table.offset().y(), table.offset().y() + table.height()}; }
    void setContentHeight();

    void layoutRows(bool placeAll = false);
    void dropUnseen(const Span& seen);
    void addMissing(const Span& seen);
    TableCell* makeCell(IndexPath path);
    void leave(TableCell* cell);
    void place(TableCell* cell);
    void hideUnused();

    void layoutBands(const Span& seen);
    View* makeBand(View* own, const QString& title);
    void placeEnds();

    /// Lays out rows that have come, gone or moved. On the way there, cells that have no row any
    /// more fade, and those that leave the screen slide out.
    void change(std::vector<TableCell*> gone, bool animated);

    TableView& table;
    Style style = Style::Plain;
    TableDataSource* source = nullptr;
    TableDelegate* delegate = nullptr;

    TableRows rows;
    // False when heights and counts must be asked for again. The cells on the screen survive that
    // and are just moved, unlike with stale.
    bool measured = false;
    bool stale = false; // every cell is to be asked for again
    // At 0 or less the delegate, if there is one, is asked for the height of each row.
    double rowHeight = 0;
    // Negative means not set; 0 is a real answer and leaves the band out.
    double sectionHeader = -1;
    double sectionFooter = -1;

    std::map<IndexPath, TableCell*> cells; // on the screen
    std::map<int, View*> headers;          // null where a section has none
    std::map<int, View*> footers;
    // Cells free for another row, by identifier. They remain subviews of the table and are hidden
    // at the end of a pass.
    QHash<QString, std::vector<TableCell*>> unused;
    // Counts the cells among the subviews, pooled ones included. They lie at the bottom, so this
    // is also the index at which bands are inserted above them.
    int cellCount = 0;
    // True just while change lays out inside its animation. Cells that drop out of sight then go
    // to departing instead of the pool.
    bool changing = false;
    std::vector<TableCell*> departing;

    View* headerView = nullptr;
    View* footerView = nullptr;
    RefreshHeader* refresh = nullptr;
    LoadMoreFooter* loadMore = nullptr;

    bool separators = true;
    double separatorInset = 15;
    QColor separatorColor = rgb(200, 199, 204);
    std::optional<IndexPath> selected;
    bool editing = false;
};

TableView::TableView(const QRectF& frame, Style style)
    : ScrollView(frame), private_(new Private(*this)) {
    private_->style = style;
    setBackgroundColor(style == Style::Plain ? QColor(Qt::white) : rgb(239, 239, 244));
    setAlwaysBounces(Qt::Vertical);
}

TableView::~TableView() = default;

void TableView::setDataSource(TableDataSource* source) {
    private_->source = source;
    reload();
}

void TableView::setDelegate(TableDelegate* delegate) {
    private_->delegate = delegate;
    reload();
}

void TableView::setRowHeight(double height) {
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

void TableView::setHeaderView(View* view) {
    auto& own = private_->headerView;
    if (own && own != view) own->removeFromSuperview();
    // A view that is set again is not added twice, but the rows are still measured anew, which
    // picks up a changed height.
    if (view && own != view) addSubview(view);
    own = view;
    private_->measured = false;
    setNeedsLayout();
}

View* TableView::headerView() const { return private_->headerView; }

void TableView::setFooterView(View* view) {
    auto& own = private_->footerView;
    if (own && own != view) own->removeFromSuperview();
    if (view && own != view) addSubview(view);
    own = view;
    private_->measured = false;
    setNeedsLayout();
}

View* TableView::footerView() const { return private_->footerView; }

void TableView::setSeparators(bool shown, double leftInset, const QColor& color) {
    private_->separators = shown;
    private_->separatorInset = leftInset;
    private_->separatorColor = color;
    // Cells that come later get the new look from place, which makeCell calls.
    for (auto& [path, cell] : private_->cells) private_->place(cell);
}

void TableView::setRefreshHeader(std::unique_ptr<RefreshHeader> header) {
    auto& own = private_->refresh;
    if (own) own->removeFromSuperview();
    // From here on a plain pointer is kept; the unique_ptr gives up ownership.
    own = header.release();
    if (own) own->attach(*this);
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
    // Holds open the height of a band while it refreshes, and 0 otherwise, so calling this again
    // after the end lets the list close.
    setHeldOpen({0, above && above->isRefreshing() ? above->height() : 0, 0,
                 below && below->isRefreshing() ? below->height() : 0});
    private_->placeEnds();
}

void TableView::reload() {
    // Nothing is asked of the source here. Several setters in a row therefore cost one pass, and
    // cellAt or visibleCells run that pass early if they are called before it.
    private_->measured = false;
    private_->stale = true;
    private_->selected.reset();
    setNeedsLayout();
}

void TableView::reloadSection(int section, bool animated) {
    auto& p = *private_;
    // A full reload is already due and will ask for this section too.
    if (p.stale) return;
    // With another number of sections the kept cells could belong to the wrong ones, so everything
    // is asked for again.
    if (p.source && p.source->numberOfSections(*this) != p.rows.sections()) return reload();

    std::vector<TableCell*> gone;
    // The map is sorted by section and then row, so the cells of one section lie next to each
    // other. They leave the map but not yet the screen, since change may fade them out.
    for (auto cell = p.cells.lower_bound({section, 0});
         cell != p.cells.end() && cell->first.section == section; cell = p.cells.erase(cell))
        gone.push_back(cell->second);
    // Erasing the entry, even a null one, makes layoutBands ask for the header and footer again.
    for (auto* bands : {&p.headers, &p.footers}) {
        const auto band = bands->find(section);
        if (band == bands->end()) continue;
        if (band->second) band->second->removeFromSuperview();
        bands->erase(band);
    }
    if (p.selected && p.selected->section == section) p.selected.reset();
    p.change(std::move(gone), animated);
}

void TableView::reloadRows(const std::vector<IndexPath>& paths) {
    auto& p = *private_;
    if (p.stale) return;
    p.measure();
    for (const auto path : paths) {
        if (!p.rows.has(path)) continue;
        // The new height may move the rows below, hence the new content height and the placing of
        // all cells at the end.
        p.rows.setRowHeight(path, p.rowHeightAt(path));
        const auto cell = p.cells.find(path);
        if (cell == p.cells.end()) continue;
        // The cell leaves even though its row stays in sight; layoutRows then finds the row
        // without a cell and asks the source for it. A selected row stays selected, as makeCell
        // sets that again.
        p.leave(cell->second);
        p.cells.erase(cell);
    }
    p.setContentHeight();
    p.layoutRows(true);
}

void TableView::insertRows(const std::vector<IndexPath>& paths, bool animated) {
    auto& p = *private_;
    if (p.stale) return;
    auto sorted = paths;
    // The paths are positions after the insertion, so they must be applied in ascending order.
    // With rows 1 and 2 inserted, the old row 1 moves to 2 and then to 3.
    std::sort(sorted.begin(), sorted.end());
    const auto moved = [&sorted](IndexPath path) {
        for (const auto& inserted : sorted)
            if (inserted.section == path.section && inserted.row <= path.row) ++path.row;
        return path;
    };
    // The map is emptied first and filled anew, because changing keys in place could run into rows
    // that have not moved yet.
    for (auto& [path, cell] : std::exchange(p.cells, {})) {
        cell->indexPath_ = moved(path);
        p.cells.emplace(cell->indexPath_, cell);
    }
    if (p.selected) p.selected = moved(*p.selected);
    p.change({}, animated);
}

void TableView::scrollToRow(IndexPath path, Position position, bool animated) {
    auto& p = *private_;
    p.measure();
    if (!p.rows.has(path)) return;
    QRectF target = rectForRow(path);
    // The header of the section stays in view above its rows.
    if (p.style == Style::Plain) target.setTop(target.top() - p.rows.header(path.section).height());
    // What is left of the visible height beside the row. The target grows by it on the side away
    // from the wanted edge: with 600 visible and a row of 44, room is 556, and Middle adds 278
    // above and below.
    const double room = height() - insets().top() - insets().bottom() - target.height();
    if (position == Position::Top) target.setHeight(target.height() + room);
    if (position == Position::Middle) target.adjust(0, -room / 2, 0, room / 2);
    if (position == Position::Bottom) target.setTop(target.top() - room);
    scrollTo(target, animated);
}

void TableView::selectRow(IndexPath path) {
    if (private_->selected && *private_->selected != path) deselectRow(*private_->selected, false);
    // The choice is kept even if the row has no cell now; makeCell applies it when the row comes
    // into sight. The delegate is not told here, that is left to tapped.
    private_->selected = path;
    if (auto* cell = cellAt(path)) cell->setSelected(true);
}

void TableView::deselectRow(IndexPath path, bool animated) {
    // A row that is not the selected one is left alone, so a late call cannot undo a newer choice.
    if (private_->selected != path) return;
    private_->selected.reset();
    auto* cell = cellAt(path);
    if (!cell) return;
    if (!animated) return cell->setSelected(false);
    animate(animationSeconds, [cell] { cell->setSelected(false); });
}

std::optional<IndexPath> TableView::selectedRow() const { return private_->selected; }

void TableView::setEditing(bool editing) {
    private_->editing = editing;
    // Rows out of sight take the mode over in makeCell.
    for (auto* cell : visibleCells()) cell->setEditing(editing);
}

bool TableView::isEditing() const { return private_->editing; }

TableCell* TableView::cellAt(IndexPath path) const {
    // While a reload is due, the cells in the map still show the old data, so the pass is run
    // before one is handed out.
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
    private_->measure();
    if (!private_->rows.has(path)) return {};
    const auto row = private_->rows.row(path);
    return {0, row.top, width(), row.height()};
}

int TableView::numberOfSections() const {
    private_->measure();
    return private_->rows.sections();
}

int TableView::numberOfRows(int section) const {
    private_->measure();
    return private_->rows.rows(section);
}

void TableView::layoutSubviews() {
    ScrollView::layoutSubviews();
    // The width may have changed, so the cells that stay are placed again as well. didScroll can
    // do without that.
    private_->layoutRows(true);
}

void TableView::didScroll() {
    auto& p = *private_;
    // The rows come first, so that the bands and the delegate find the cells for the new offset in
    // place.
    p.layoutRows();
    if (p.refresh) p.refresh->listMoved();
    if (p.loadMore) p.loadMore->listMoved();
    ScrollView::didScroll();
    if (p.delegate) p.delegate->didScroll(*this);
}

void TableView::didLetGo() {
    if (private_->refresh) private_->refresh->letGo();
    if (private_->loadMore) private_->loadMore->letGo();
}

TableCell* TableView::reusable(const QString& identifier) {
    const auto found = private_->unused.find(identifier);
    if (found == private_->unused.end() || found->empty()) return nullptr;
    // Takes the cell that was put in last; layoutRows counts on this when it empties the screen.
    auto* cell = found->back();
    found->pop_back();
    cell->setHidden(false);
    // A cell that faded out in change comes back with an alpha of 0 and would stay invisible.
    cell->setAlpha(1);
    cell->prepareForReuse();
    return cell;
}

void TableView::adopt(TableCell* cell, const QString& identifier) {
    cell->table_ = this;
    cell->identifier_ = identifier;
    // At the very bottom, so that cells stay under the section bands and whatever else lies on the
    // table.
    insertSubview(cell, 0);
    ++private_->cellCount;
}

bool TableView::canHighlight(const TableCell& cell) {
    const auto* delegate = private_->delegate;
    return !delegate || private_->delegate->shouldHighlightRow(*this, cell.indexPath());
}

void TableView::tapped(TableCell& cell) {
    auto& p = *private_;
    const auto path = cell.indexPath();
    // Kept before selectRow overwrites it. A tap on the row already selected reports didSelectRow
    // again, but no didDeselectRow.
    const auto before = p.selected;
    selectRow(path);
    cell.setHighlighted(false);
    if (!p.delegate) return;
    if (before && *before != path) p.delegate->didDeselectRow(*this, *before);
    p.delegate->didSelectRow(*this, path);
}

// Measuring

void TableView::Private::measure() {
    if (measured) return;
    // Set before the source and delegate are asked, so that a question they put to the table in
    // return, such as numberOfRows, does not start measuring again.
    measured = true;
    rows.clear(headerView ? headerView->height() : 0);
    const int sections = source ? source->numberOfSections(table) : 0;
    for (int section = 0; section < sections; ++section) {
        const bool titled = !source->titleForHeader(table, section).isEmpty();
        const double header = bandHeight(delegate ? delegate->heightForHeader(table, section) : -1,
                                         sectionHeader, titled, section == 0);
        const double footer = bandHeight(delegate ? delegate->heightForFooter(table, section) : -1,
                                         sectionFooter, false, false);
        const int count = source->numberOfRows(table, section);
        // One height for the whole section spares asking the delegate row by row.
        if (!delegate || rowHeight > 0) {
            rows.addSection(header, count, table.rowHeight(), footer);
            continue;
        }
        std::vector<double> heights(size_t(std::max(count, 0)));
        for (int row = 0; row < count; ++row) heights[size_t(row)] = rowHeightAt({section, row});
        rows.addSection(header, heights, footer);
    }
    setContentHeight();
}

double TableView::Private::rowHeightAt(IndexPath path) const {
    const double height =
        delegate && rowHeight <= 0 ? delegate->heightForRow(table, path) : table.rowHeight();
    return height < 0 ? usualRowHeight : orNothing(height);
}

double TableView::Private::bandHeight(double asked, double set, bool titled, bool first) const {
    // The delegate's answer goes before the height set on the table, and a negative value passes
    // the question on. Left to the style, a grouped header is 45.5 high with a title, 35 without
    // one in the first section and 17.5 in the others; a plain one is 28 or 0.
    if (asked >= 0) return orNothing(asked);
    if (set >= 0) return orNothing(set);
    if (style == Style::Plain) return titled ? titleHeight : 0;
    return titled ? titleHeight + groupGap : first ? 2 * groupGap : groupGap;
}

void TableView::Private::setContentHeight() {
    table.setContentSize({table.width(), rows.bottom() + (footerView ? footerView->height() : 0)});
}

// Rows

void TableView::Private::layoutRows(bool placeAll) {
    // Has to be worked out before measure and the exchange below, which reset both flags.
    placeAll |= !measured || stale;
    measure();
    if (std::exchange(stale, false)) {
        // Backwards, so that each row gets the cell back that it had.
        for (auto cell = cells.rbegin(); cell != cells.rend(); ++cell) leave(cell->second);
        cells.clear();
        for (auto* bands : {&headers, &footers}) {
            for (auto& [section, band] : *bands)
                if (band) band->removeFromSuperview();
            bands->clear();
        }
    }
    const auto now = seen();
    // Dropping comes before adding, so that cells that scroll out at one end can serve the rows
    // that come in at the other.
    dropUnseen(now);
    if (placeAll) {
        for (auto& [path, cell] : cells) place(cell);
        placeEnds();
    }
    addMissing(now);
    layoutBands(now);
    hideUnused();
}

void TableView::Private::dropUnseen(const Span& seen) {
    std::erase_if(cells, [&](const auto& entry) {
        const auto& [path, cell] = entry;
        if (rows.has(path) && rows.row(path).meets(seen)) return false;
        if (!changing) {
            leave(cell);
            return true;
        }
        // Moved to its new place out of sight while the animation records, which makes it slide
        // there. It is freed when the animation ends.
        if (rows.has(path)) place(cell);
        departing.push_back(cell);
        return true;
    });
}

void TableView::Private::addMissing(const Span& seen) {
    if (!source || seen.height() <= 0) return;
    // Starts at the section and row at the top edge and stops at the first one below the bottom,
    // so the cost depends on what is visible and not on the length of the list.
    for (int section = rows.sectionAt(seen.top);
         section < rows.sections() && rows.section(section).top < seen.bottom; ++section) {
        for (int row = rows.rowAt(section, seen.top); row < rows.rows(section); ++row) {
            const IndexPath path{section, row};
            const auto span = rows.row(path);
            if (span.top >= seen.bottom) break;
            // Rows without height get no cell. New cells are made without animation, or they would
            // fly in from wherever they were before.
            if (span.height() > 0 && !cells.contains(path))
                withoutAnimation([&] { cells[path] = makeCell(path); });
            if (!measured) return; // reloaded while it was asked: the next pass does it
        }
    }
}

TableCell* TableView::Private::makeCell(IndexPath path) {
    auto* cell = source->cellForRow(table, path);
    if (!cell) cell = new TableCell;
    // A cell that the source made itself is taken in without an identifier, so leave removes it
    // instead of pooling it.
    if (cell->table_ != &table) table.adopt(cell, {});
    // Rows that come in during a change appear from behind the cells that are moving.
    if (changing) table.sendSubviewToBack(cell);
    cell->indexPath_ = path;
    place(cell);
    if (cell->isEditing() != editing) cell->setEditing(editing);
    if (cell->isSelected() != (selected == path)) cell->setSelected(selected == path);
    // Comes last, so that the delegate sees the cell in place and can override its state.
    if (delegate) delegate->willDisplay(table, *cell, path);
    return cell;
}

void TableView::Private::leave(TableCell* cell) {
    cell->touchCancelled();
    cell->didLeaveScreen();
    // A pooled cell stays a subview, so cellCount goes down just for those that are removed.
    if (!cell->identifier_.isEmpty()) return unused[cell->identifier_].push_back(cell);
    --cellCount;
    cell->removeFromSuperview();
}

void TableView::Private::place(TableCell* cell) {
    const auto path = cell->indexPath();
    const auto row = rows.row(path);
    const QRectF frame(0, row.top, table.width(), row.height());
    if (frame != cell->frame()) cell->setFrame(frame);
    // In a grouped table the last row of a section has no separator: with 3 rows, that is row 2.
    const bool last = style == Style::Grouped && path.row + 1 == rows.rows(path.section);
    cell->setSeparator(separators && !last, separatorInset, separatorColor);
}

/// Cells that were used again in the same pass have stayed as they were on the screen.
void TableView::Private::hideUnused() {
    for (auto& cells : unused)
        for (auto* cell : cells) cell->setHidden(true);
}

void TableView::Private::change(std::vector<TableCell*> gone, bool animated) {
    measured = false;
    // Off the screen nobody would see the animation, so the cells are freed at once and can be
    // used again in this very pass.
    if (!animated || !table.shownIn()) {
        for (auto* cell : gone) leave(cell);
        return layoutRows(true);
    }
    // Refers to the locals of this call and so must run before it returns. The closing step runs
    // later and holds its own copy of gone.
    const auto apply = [&] {
        changing = true;
        layoutRows(true);
        changing = false;
        for (auto* cell : gone) cell->setAlpha(0);
    };
    // Cells on their way out are not used again before they are there.
    animate(animationSeconds, apply, weakly(&table, [this, gone, &table = table] {
                (void)table;
                for (auto* cell : gone) leave(cell);
                for (auto* cell : std::exchange(departing, {})) leave(cell);
                hideUnused();
            }));
}

// Headers and footers

void TableView::Private::layoutBands(const Span& seen) {
    const auto layout = [&](std::map<int, View*>& bands, bool header) {
        const bool sticks = header && style == Style::Plain;
        const auto span = [&](int section) {
            // A plain header may stick, so it lives as long as any part of its section is in
            // sight; other bands live as long as they are in sight themselves.
            return sticks   ? rows.section(section)
                   : header ? rows.header(section)
                            : rows.footer(section);
        };
        std::erase_if(bands, [&](const auto& entry) {
            const auto& [section, band] = entry;
            // The section is checked first, since after a reload there may be fewer of them than
            // bands.
            if (section < rows.sections() && span(section).meets(seen)) return false;
            if (band) band->removeFromSuperview();
            return true;
        });
        for (int section = rows.sectionAt(seen.top);
             section < rows.sections() && rows.section(section).top < seen.bottom; ++section) {
            auto place = header ? rows.header(section) : rows.footer(section);
            if (place.height() <= 0 || !span(section).meets(seen)) continue;
            if (!bands.contains(section)) {
                withoutAnimation([&] {
                    View* own = !delegate ? nullptr
                                : header  ? delegate->viewForHeader(table, section)
                                          : delegate->viewForFooter(table, section);
                    // A null is stored too, so that a section without a view is not asked again at
                    // every scroll step.
                    bands[section] =
                        makeBand(own, header ? source->titleForHeader(table, section) : QString());
                });
            }
            auto* band = bands[section];
            if (!band) continue;
            double top = place.top;
            if (sticks) {
                // The header follows the top edge but stops where its section's footer begins. If
                // it is 28 high and the footer starts at 500, it stops at 472 and is pushed out
                // from there.
                const double end = rows.footer(section).top - place.height();
                top = std::max(top, std::min(seen.top + table.insets().top(), end));
            }
            const QRectF frame(0, top, table.width(), place.height());
            if (frame != band->frame()) band->setFrame(frame);
        }
    };
    if (!source || seen.height() <= 0) return;
    layout(headers, true);
    layout(footers, false);
}

View* TableView::Private::makeBand(View* own, const QString& title) {
    if (!own && title.isEmpty()) return nullptr;
    if (!own) {
        own = new View;
        const bool plain = style == Style::Plain;
        if (plain) own->setBackgroundColor(rgb(247, 247, 247));
        // The label is 30 narrower than the band and stretches with it: in a band of 320 it gets
        // 290, with 15 free on either side.
        auto* label = own->add<Label>(QRectF(15, 0, -30, 0), title,
                                      plain ? boldSystemFont(14) : systemFont(13),
                                      plain ? rgb(51, 51, 51) : rgb(109, 109, 114));
        label->setStretch(FlexibleWidth | FlexibleHeight);
    }
    table.insertSubview(own, cellCount); // over the rows, under what screens lay over the table
    return own;
}

void TableView::Private::placeEnds() {
    const double width = table.width();
    if (headerView) headerView->setFrame(0, 0, width, headerView->height());
    if (footerView) footerView->setFrame(0, rows.bottom(), width, footerView->height());
    if (refresh) refresh->setFrame(0, -refresh->height(), width, refresh->height());
    // In a short list the footer goes below the visible area instead of right after the rows. With
    // content of 200, a height of 600 and a top inset of 64, it starts at 536.
    const double end = std::max(table.contentSize().height(),
                                table.height() - table.insets().top() - table.insets().bottom());
    if (loadMore) loadMore->setFrame(0, end, width, loadMore->height());
}

} // namespace ui
