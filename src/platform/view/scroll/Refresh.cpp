/*
 * Takes a band at either end of a list through its states. Dragging moves it between Idle and
 * Pulling in listMoved(), letGo() turns Pulling into Refreshing, and that lasts until end() or
 * endWithNoMoreData(). The base class keeps state, text and action together, while header and
 * footer supply the distance pulled and their own looks.
 */
#include "platform/view/scroll/Refresh.h"

#include "platform/core/Callback.h"
#include "platform/view/scroll/TableView.h"

namespace ui {

RefreshBand::RefreshBand(double height)
    : View({0, 0, 0, height}),
      label_(
          add<Label>(QRectF(), QString(), systemFont(13), rgb(136, 136, 136), Alignment::Center)) {}

void RefreshBand::setStateText(State state, const QString& text) {
    texts_[size_t(state)] = text;
    if (state == state_) label_->setText(text);
}

void RefreshBand::begin() {
    // After NoMoreData the band stays refused until resetNoMoreData() makes it idle again.
    if (isRefreshing() || state_ == State::NoMoreData) return;
    refresh();
    // The list isn't moved under a finger that is dragging it.
    if (list_ && !list_->isDragging()) comeIntoView();
}

void RefreshBand::end() {
    if (isRefreshing()) setState(State::Idle);
}

void RefreshBand::setState(State state) {
    if (state == state_) return;
    const auto from = std::exchange(state_, state);
    label_->setText(texts_[size_t(state)]);
    setNeedsLayout();
    if (list_) list_->bandsChanged();
    // Comes last, so an override already finds the new state and its text.
    stateChanged(from);
}

void RefreshBand::attach(TableView& list) {
    list_ = &list;
    list.addSubview(this);
    setUp();
}

void RefreshBand::listMoved() {
    if (isHidden()) return;
    const double by = std::max(pulledBy(), 0.0);
    // Only a finger changes the state here: a list rolling back after the release leaves it alone.
    // With a height of 54, 27 gives a fraction of 0.5 and 54 gives Pulling.
    if (list_->isDragging() && (state_ == State::Idle || state_ == State::Pulling))
        setState(by >= height() ? State::Pulling : State::Idle);
    if (const double fraction = by / height(); fraction != fraction_) pulled(fraction_ = fraction);
}

void RefreshBand::letGo() {
    if (state_ == State::Pulling) refresh();
}

void RefreshBand::refresh() {
    willRefresh();
    setState(State::Refreshing);
    // By then the state is Refreshing, so an action that calls end() straight away does take
    // effect.
    platform::later(this, [this] { call(onRefresh); });
}

RefreshHeader::RefreshHeader(double height) : RefreshBand(height) {
    setStateText(State::Idle, "下拉刷新");
    setStateText(State::Pulling, "释放刷新");
    setStateText(State::Refreshing, "刷新中");
}

void RefreshHeader::layoutSubviews() {
    setY(-height());
    stateLabel()->setFrame(bounds());
}

// With a top inset of 20 the list rests at -20, which gives 0; dragged to -74 it gives 54.
double RefreshHeader::pulledBy() const { return -list()->offset().y() - list()->insets().top(); }

void RefreshHeader::willRefresh() {
    // A footer left at NoMoreData would go on refusing to load after the list has been refreshed.
    if (list() && list()->loadMoreFooter()) list()->loadMoreFooter()->resetNoMoreData();
}

void RefreshHeader::comeIntoView() {
    const double top = -list()->insets().top() - height();
    list()->setOffset({list()->offset().x(), top}, list()->shownIn() != nullptr);
}

LoadMoreFooter::LoadMoreFooter(double height)
    : RefreshBand(height), indicator_(add<ActivityIndicator>()) {
    setStateText(State::Idle, "上拉加载更多");
    setStateText(State::Pulling, "松开加载更多");
    setStateText(State::Refreshing, "加载中…");
    setStateText(State::NoMoreData, "没有更多了");
}

void LoadMoreFooter::endWithNoMoreData() { setState(State::NoMoreData); }

void LoadMoreFooter::resetNoMoreData() {
    // A load that is still running isn't cut off.
    if (state() == State::NoMoreData) setState(State::Idle);
}

void LoadMoreFooter::layoutSubviews() {
    stateLabel()->setFrame(bounds());
    const double text = stateLabel()->sizeThatFits(bounds().size()).width();
    // With a width of 300, a text of 80 and an indicator of 20 the centre is at 90, which leaves a
    // gap of 10 before the text.
    indicator_->setCenter({(width() - text) / 2 - indicator_->width(), height() / 2});
}

void LoadMoreFooter::stateChanged(State) {
    if (isRefreshing()) indicator_->start();
    else indicator_->stop();
}

double LoadMoreFooter::pulledBy() const {
    const auto insets = list()->insets();
    const double last =
        list()->contentSize().height() + insets.bottom() - list()->bounds().height();
    // Content of 1000 in bounds of 600 without insets ends at offset 400, so 444 gives 44. Content
    // shorter than the list would give a negative end; the resting offset takes its place, or the
    // footer would count as pulled at rest.
    return list()->offset().y() - std::max(last, -insets.top());
}

} // namespace ui
