#pragma once

#include <array>
#include <functional>

#include "platform/view/controls/Controls.h"
#include "platform/view/text/Label.h"

namespace ui {

class TableView;

/// What a refresh header and a load-more footer have in common: a band at the end of a list that
/// is dragged into view, and the states it goes through.
class RefreshBand : public View {
public:
    enum class State { Idle, Pulling, Refreshing, NoMoreData }; // pulling: letting go refreshes

    State state() const { return state_; }
    bool isRefreshing() const { return state_ == State::Refreshing; }
    void setStateText(State state, const QString& text);
    Label* stateLabel() const { return label_; }

    /// As if it had been dragged. The action runs later in the main loop, never inside the call.
    void begin();
    void end();

    std::function<void()> onRefresh;

    QString shownText() const override { return texts_[size_t(state_)]; }

protected:
    explicit RefreshBand(double height);

    // For looks of its own, each after the band has done its part.
    virtual void setUp() {}                     // once, in the list
    virtual void pulled(double /*fraction*/) {} // of its height; 1: letting go refreshes
    virtual void stateChanged(State /*from*/) {}

    void setState(State state);
    TableView* list() const { return list_; }

private:
    friend class TableView;
    virtual double pulledBy() const = 0; // points
    virtual void willRefresh() {}
    virtual void comeIntoView() {}

    void attach(TableView& list);
    void listMoved();
    void letGo();
    void refresh();

    State state_ = State::Idle;
    std::array<QString, 4> texts_;
    Label* label_;
    double fraction_ = 0;
    TableView* list_ = nullptr;
};

/// Above the first row.
class RefreshHeader : public RefreshBand {
public:
    explicit RefreshHeader(double height = 54);
    void layoutSubviews() override;

private:
    double pulledBy() const override;
    void willRefresh() override;
    void comeIntoView() override;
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
    double pulledBy() const override;

    ActivityIndicator* indicator_;
};

} // namespace ui
