#pragma once

#include <functional>
#include <map>
#include <optional>

#include "platform/view/scroll/ScrollView.h"
#include "practice/sheet/QuestionPage.h"

/// The pages of a sheet side by side. Only those in sight exist.
class SheetPager : public ui::ScrollView {
public:
    using MakePage = std::function<QuestionPage*(const QRectF& frame, int page)>;
    SheetPager(const QRectF& frame, MakePage makePage);

    void reset(int count, int page); // all pages are made anew
    void turnTo(int page, bool animated);
    int page() const { return page_; }
    /// The page that it turns to, or shows: taps may be faster than pages.
    int heading() const { return heading_.value_or(page_); }
    /// By itself, not after a finger.
    bool isTurning() const { return heading_.has_value(); }
    QuestionPage* view(int page) const; // null while it isn't in sight
    std::function<void()> onPage;

    bool wheelTurned(const ui::Wheel& wheel) override;

private:
    void didScroll() override;

    MakePage makePage_;
    std::map<int, QuestionPage*> views_;
    int count_ = 0;
    int page_ = 0;
    std::optional<int> heading_; // while it turns by itself
};
