#include "app/PagedList.h"

#include "app/Failure.h"
#include "platform/core/Callback.h"

Paging::Paging(LXRefreshTableView* table, int pageSize) : table_(table), pageSize_(pageSize) {
    table->setShowFooterView(pageSize > 0);
    table->onRefresh = weakly(this, [this] { refresh(); });
    table->onLoadMore = weakly(this, [this] { loadMore(); });
}

void Paging::refresh() { start(true); }

void Paging::restart() {
    clear();
    hasLoaded_ = false;
    hasMore_ = true;
    showTips({});
    showRows(0);
    showFooter();
    refresh();
}

void Paging::loadMore() {
    if (isLoading_) return; // its end ends the footer too
    if (!hasMore_) return showFooter();
    start(!hasLoaded_);
}

void Paging::start(bool refresh) {
    ++request_;
    isLoading_ = true;
    ask(refresh);
}

Completion<> Paging::completion(bool refresh, std::function<int(LXBaseCommand_output&)> take) {
    const auto complete = [this, request = request_, refresh, take = std::move(take)](
                              LXBaseCommand_output* output, bool hasFailed) {
        if (request != request_) return;
        if (hasFailed) return failed(output);
        const int firstNew = refresh ? 0 : count();
        arrived(take(*output));
        showRows(firstNew);
    };
    return {weakly(this, complete), weakly(this, [this, request = request_] {
                if (request == request_) ended();
            })};
}

void Paging::ended() {
    isLoading_ = false;
    if (auto* header = table_->refreshHeader()) header->end();
    showFooter();
    call(onEnded);
}

void Paging::arrived(int rows) {
    hasLoaded_ = true;
    hasMore_ = pageSize_ > 0 && rows >= (endsWithShortPage ? pageSize_ : 1);
    showFooter();
    showTips(count() == 0 ? emptyTips : std::nullopt, onEmptyTips);
}

void Paging::failed(const LXBaseCommand_output* output) {
    const bool showsTips = showsFailureTips && count() == 0;
    if (showsTips) showTips(Tips::of(Tips::NetworkFailure), weakly(this, [this] { refresh(); }));
    if (!showsTips || output) toastFailure(output);
}

void Paging::showRows(int firstNew) { onRows ? call(onRows, firstNew) : table_->reload(); }

void Paging::showFooter() {
    auto* footer = table_->loadMoreFooter();
    if (!footer) return;
    footer->end();
    hasMore_ ? footer->resetNoMoreData() : footer->endWithNoMoreData();
    footer->setHidden(count() == 0);
}

void Paging::showTips(const std::optional<Tips>& tips, std::function<void()> onTouch) {
    if (tips_) std::exchange(tips_, nullptr)->removeFromSuperview();
    if (tips) tips_ = table_->add<TipsView>(*tips, table_->size(), std::move(onTouch));
}
