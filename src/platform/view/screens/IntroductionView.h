#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Controls.h"
#include "platform/view/scroll/ScrollView.h"

namespace ui {

/// Pages to swipe through, laid over everything.
class IntroductionView : public View {
public:
    IntroductionView(const QRectF& frame, const std::vector<View*>& pages); // owns them

    void showIn(View* parent, double seconds);
    void hide(double seconds); // fades out
    int currentPage() const;
    int pages() const { return pages_; }
    std::function<void()> onFinish; // after hide(), or when swiped past the last page

    void layoutSubviews() override;
    bool wheelTurned(const Wheel& wheel) override;

private:
    void finish();

    ScrollView* scroll_;
    PageControl* dots_;
    int pages_;
    bool finished_ = false;
};

} // namespace ui
