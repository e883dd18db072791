#pragma once

#include <functional>

#include "platform/view/scroll/Refresh.h"
#include "platform/view/scroll/TableView.h"

/// The list of every screen that loads its rows page by page: pulled down it refreshes, and when
/// asked for, pulled up it loads more. Screens end both through refreshHeader() and
/// loadMoreFooter().
class LXRefreshTableView : public ui::TableView {
public:
    explicit LXRefreshTableView(const QRectF& frame = {}, Style style = Style::Plain);

    std::function<void()> onRefresh;
    std::function<void()> onLoadMore;

    void setShowHeaderView(bool show); // there from the start
    bool showHeaderView() const { return refreshHeader() != nullptr; }
    void setShowFooterView(bool show);
    bool showFooterView() const { return loadMoreFooter() != nullptr; }
};
