#pragma once

#include <QList>
#include <QSet>
#include <functional>
#include <optional>

#include "app/Content.h"
#include "app/TipsView.h"
#include "ui/LXRefreshTableView.h"

/// What a PagedList does whatever its rows are.
class Paging : public platform::Living {
public:
    void refresh();  // the first page again; the rows stay until it has come
    void restart();  // loads another list (a tab, a subject): the rows go at once
    void loadMore(); // the next page, unless one is on its way or the last has come

    bool hasLoaded() const { return hasLoaded_; } // a first page has come

    std::optional<Tips> emptyTips = Tips::of(Tips::Empty); // for a list without rows
    std::function<void()> onEmptyTips;                     // a tap on these tips
    bool endsWithShortPage = true;                         // false: only an empty page is the last
    std::function<void()> onEnded; // the screen's own indicators end here, whatever the answer
    /// Shows the rows, which are new from `firstNew` on. When null, the table is reloaded.
    std::function<void(int firstNew)> onRows;

protected:
    Paging(LXRefreshTableView* table, int pageSize);

    /// `take` adds the rows of an answer and says how many there were.
    Completion<> completion(bool refresh, std::function<int(LXBaseCommand_output&)> take);

private:
    virtual void ask(bool refresh) = 0;
    virtual int count() const = 0;
    virtual void clear() = 0;

    void ended();
    void arrived(int rows);
    void showRows(int firstNew);
    void showFooter();

    LXRefreshTableView* table_;
    Content content_;
    int pageSize_;
    bool hasLoaded_ = false;
    bool hasMore_ = true;
};

/// The rows of a list that comes from the service, joined to its table, with the house rules: a
/// late answer is dropped, a failure keeps the rows and says what failed, and "nothing here" is
/// shown only after a success. It takes over the table's refresh header and footer; the screen
/// stays the table's data source, and makes the list once it has the table:
///
///     list_.emplace(table_, 10,
///         [this](bool refresh, auto done) { command_.getHelpListWithRefresh(refresh, done); },
///         [](auto& output) { return output.list; });
///
/// `void load() override { list_->refresh(); }` then loads it.
template <class Row, class Output>
class PagedList : public Paging {
public:
    using Ask = std::function<void(bool refresh, Completion<Output> done)>;
    /// Called only for answers that count, so it may take whatever else they carry.
    using RowsOf = std::function<QList<Row>(Output& output)>;

    /// A page size of 0: the list comes whole, and has no footer.
    PagedList(LXRefreshTableView* table, int pageSize, Ask ask, RowsOf rowsOf)
        : Paging(table, pageSize), ask_(std::move(ask)), rowsOf_(std::move(rowsOf)) {}

    QList<Row> rows;

private:
    void ask(bool refresh) override {
        ask_(refresh, completion(refresh, [this, refresh](LXBaseCommand_output& output) {
                 auto page = rowsOf_(static_cast<Output&>(output));
                 const auto size = int(page.size());
                 if (refresh) rows.clear();
                 // What others add at the top meanwhile moves rows that have come to the next page.
                 QSet<QString> known;
                 for (const Row& row : std::as_const(rows)) known << idOf(row);
                 known.remove({}); // rows without a number
                 page.removeIf([&known](const Row& row) { return known.contains(idOf(row)); });
                 rows += page;
                 return size;
             }));
    }
    /// What the service knows a row by; empty for rows that it doesn't number.
    static QString idOf(const Row& row) {
        QString id;
        if constexpr (mapper::Record<const Row>) {
            mapper::forEachField(row, [&id](std::string_view name, const auto& field) {
                if constexpr (std::is_same_v<decltype(field), const QString&>)
                    if (name == "id") id = field;
            });
        }
        return id;
    }
    int count() const override { return int(rows.size()); }
    void clear() override { rows.clear(); }

    Ask ask_;
    RowsOf rowsOf_;
};
