#pragma once

#include <array>
#include <functional>

#include "platform/view/Controls.h"
#include "platform/view/Label.h"

namespace ui {

class ScrollView;

/// What a refresh header and a load-more footer have in common: a band at the end of a list that
/// is dragged into view, and the states it goes through.
class RefreshBand : public View {
public:
    enum class State { Idle, Pulling, Refreshing, NoMoreData };

    State state() const { return state_; }
    bool isRefreshing() const { return state_ == State::Refreshing; }
    void setStateText(State state, const QString& text);
    Label* stateLabel() const { return label_; }

    /// As if it had been dragged. The action runs later in the main loop, never inside the call.
    void begin();
    void end();

    std::function<void()> onRefresh;

protected:
    explicit RefreshBand(double height);

    // For looks of its own, each after the band has done its part.
    virtual void setUp() {}                     // once, in the list
    virtual void pulled(double /*fraction*/) {} // 1: letting go refreshes; may be more
    virtual void stateChanged(State /*from*/) {}

    void setState(State state);

private:
    friend class TableView;
    State state_ = State::Idle;
    std::array<QString, 4> texts_;
    Label* label_;
    ScrollView* list_ = nullptr;
};

/// Above the first row.
class RefreshHeader : public RefreshBand {
public:
    explicit RefreshHeader(double height = 54);
    void layoutSubviews() override;
};

/// Below the last row; seen while the list is dragged past its end.
class LoadMoreFooter : public RefreshBand {
public:
    explicit LoadMoreFooter(double height = 44);
    void endWithNoMoreData();
    void resetNoMoreData(); // a refresh of the header does this too
    void layoutSubviews() override;

protected:
    void stateChanged(State from) override;

private:
    ActivityIndicator* indicator_;
};

} // namespace ui
