#include "ui/LXRefreshTableView.h"

#include "platform/core/Callback.h"
#include "ui/Artwork.h"
#include "ui/LXRefreshHeader.h"

namespace {

constexpr int releaseFrames = 37;
constexpr double releaseSeconds = 1.2;

/// A function that runs whatever `action` holds when it is called: screens set the table's
/// onRefresh after its header was made, and may set another one from inside it.
std::function<void()> runs(const std::function<void()>& action) {
    return [&action] { call(action); };
}

} // namespace

LXRefreshTableView::LXRefreshTableView(const QRectF& frame, Style style) : TableView(frame, style) {
    setShowHeaderView(true);
}

void LXRefreshTableView::setShowHeaderView(bool show) {
    if (show == showHeaderView()) return;
    if (!show) return setRefreshHeader(nullptr);
    auto header = std::make_unique<LXRefreshHeader>();
    header->setImages(artwork::frames("pull_release_", releaseFrames), releaseSeconds);
    header->onRefresh = runs(onRefresh);
    setRefreshHeader(std::move(header));
}

void LXRefreshTableView::setShowFooterView(bool show) {
    if (show == showFooterView()) return;
    if (!show) return setLoadMoreFooter(nullptr);
    auto footer = std::make_unique<ui::LoadMoreFooter>();
    footer->onRefresh = runs(onLoadMore);
    setLoadMoreFooter(std::move(footer));
}
