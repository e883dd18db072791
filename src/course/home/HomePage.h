#pragma once

#include "api/misc/LXAdvObject.h"
#include "ui/LXRefreshTableView.h"

/// One of the two lists of the study home, with adverts on top. Past one of its ends, by finger or
/// by wheel, lies the other one.
class HomePage : public LXRefreshTableView,
                 protected ui::TableDataSource,
                 protected ui::TableDelegate {
public:
    std::function<void()> onPastEnd;
    std::function<void(const QString& url)> onAdsSelect;

    bool wheelTurned(const ui::Wheel& wheel) override;

protected:
    enum class End { Top, Bottom };
    explicit HomePage(End towardsOther);

    void showAdverts(const QList<LXAdvObject>& adverts);
    static ui::Label* newHint(const QString& text);

private:
    double pastEnd(double offset) const;

    End end_;
    double wheeledPast_ = 0;
    platform::Timer wheelRests_;
};
