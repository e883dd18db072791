#pragma once

#include <map>

#include "platform/view/scroll/TableBands.h"
#include "platform/view/scroll/TableView.h"

namespace ui {

/// What a table knows and how it lays out its rows (TableViewLayout.cpp).
struct TableView::Private {
    using Span = TableRows::Span;
    static constexpr double animationSeconds = 0.3;

    explicit Private(TableView& table) : table(table) {}

    TableDataSource* source() const { return sourceLife.expired() ? nullptr : givenSource; }
    TableDelegate* delegate() const { return delegateLife.expired() ? nullptr : givenDelegate; }
    /// Single rows can't be changed now: all of them are about to be asked for, or are being.
    bool takesOnlyReloads() const { return stale || asking; }
    bool showsItsRow(const TableCell& cell) const;

    void measure();
    void measureSection(int section);
    bool measureInsertedRow(IndexPath path);
    double rowHeightAt(IndexPath path) const;
    double bandHeight(double asked, double set, bool titled, bool first) const;
    double width() const { return table.bounds().width(); }
    Span seen() const {
        const double top = table.shownOffset().y();
        return {top, top + table.bounds().height()};
    }
    void setContentHeight();

    void layoutRows(bool placeAll = false);
    void layoutAgain();
    void dropUnseen(const Span& seen);
    void addMissing(const Span& seen);
    TableCell* makeCell(IndexPath path);
    void leave(TableCell* cell);
    void place(TableCell* cell);
    void hideUnused();

    void layoutBands(const Span& seen);
    View* addBand(View* own, const QString& title);
    void placeEnds();

    /// Lays out rows that have come, gone or moved. On the way there, cells that have no row any
    /// more fade, and those that leave the screen slide out.
    void change(std::vector<TableCell*> gone);

    TableView& table;
    Style style = Style::Plain;
    TableDataSource* givenSource = nullptr;
    TableDelegate* givenDelegate = nullptr;
    platform::Life sourceLife;
    platform::Life delegateLife;

    TableRows rows;
    std::vector<double> heights; // of the section being measured; kept for its room
    bool measured = false;
    bool stale = false;  // every cell is to be asked for again
    bool asking = false; // whoever answers may call the table, which is half laid out
    double rowHeight = 0;
    double sectionHeader = -1;
    double sectionFooter = -1;

    std::map<IndexPath, TableCell*> cells; // on the screen
    SpareBands spareBands;
    TableBands headers{spareBands};
    TableBands footers{spareBands};
    QHash<QString, std::vector<TableCell*>> unused;
    int cellCount = 0;
    bool changing = false;
    std::vector<TableCell*> departing;

    View* headerView = nullptr;
    View* footerView = nullptr;
    RefreshHeader* refresh = nullptr;
    LoadMoreFooter* loadMore = nullptr;

    bool separators = true;
    double separatorInset = 15;
    QColor separatorColor = rgb(200, 199, 204);
    bool editing = false;
};

} // namespace ui
