/*
 * Runs the course of a paged list, while a subclass sends the requests and holds the rows. Each
 * request goes through `ask`, whose completion lets `take` store the rows, then settles whether
 * more can follow and shows them. Header and footer end in `ended`.
 */
#include "app/PagedList.h"

#include "platform/core/Callback.h"

Paging::Paging(LXRefreshTableView* table, int pageSize)
    : table_(table), content_(table, [this] { refresh(); }), pageSize_(pageSize) {
    table->setShowFooterView(pageSize > 0);
    table->onRefresh = weakly(this, [this] { refresh(); });
    table->onLoadMore = weakly(this, [this] { loadMore(); });
}

void Paging::refresh() { ask(true); }

void Paging::restart() {
    clear();
    content_.clear();
    hasLoaded_ = false;
    hasMore_ = true;
    showRows(0);
    showFooter();
    table_->setOffset({});
    refresh();
}

void Paging::loadMore() {
    if (content_.isLoading()) return; // the end of that load ends the footer too
    if (!hasMore_) return showFooter();
    // Until a first page has come, this asks for the first page instead of a next one.
    ask(!hasLoaded_);
}

Completion<> Paging::completion(bool refresh, std::function<int(LXBaseCommand_output&)> take) {
    const auto show = [this, refresh, take = std::move(take)](LXBaseCommand_output& output) {
        // Counted before `take` adds rows: with 10 there, the new ones start at 10. A refresh
        // replaces them all, so it starts at 0.
        const int firstNew = refresh ? 0 : count();
        arrived(take(output));
        showRows(firstNew);
    };
    auto completion = content_.completion(show, [this] { ended(); });
    const auto* header = table_->refreshHeader();
    if (header && header->isRefreshing()) content_.setNotice(nullptr); // the header says it already
    return completion;
}

void Paging::ended() {
    if (auto* header = table_->refreshHeader()) header->end();
    showFooter();
    call(onEnded);
}

void Paging::arrived(int rows) {
    hasLoaded_ = true;
    // With a page size of 10, 10 rows promise more and 7 end the list, unless only an empty page
    // may end it. A size of 0 never has more.
    hasMore_ = pageSize_ > 0 && rows >= (endsWithShortPage ? pageSize_ : 1);
    showFooter();
    if (count() == 0 && emptyTips)
        content_.setNotice(table_->add<TipsView>(*emptyTips, table_->size(), onEmptyTips));
}

void Paging::showRows(int firstNew) {
    if (onRows) call(onRows, firstNew);
    else table_->reload();
}

void Paging::showFooter() {
    auto* footer = table_->loadMoreFooter();
    if (!footer) return;
    footer->end();
    if (hasMore_) footer->resetNoMoreData();
    else footer->endWithNoMoreData();
    footer->setHidden(count() == 0);
}
