#pragma once

#include <functional>
#include <vector>

#include "platform/core/Clock.h"
#include "platform/view/controls/Button.h"

namespace ui {

class Slider : public View {
public:
    explicit Slider(const QRectF& frame = {});

    void setRange(double from, double to);
    void setValue(double value); // cut to the range; reports nothing
    double value() const { return value_; }
    bool isDragging() const { return dragging_; }
    void setColors(const QColor& before, const QColor& after);
    void setThumb(const Image& normal, const Image& pressed = {});
    void setEnabled(bool enabled);
    bool isEnabled() const { return enabled_; }

    std::function<void()> onDown;
    std::function<void(double value)> onChange;  // continuously, while dragged
    std::function<void(double value)> onRelease; // wherever the finger is, or when it is taken away

    bool takesTaps() const override { return true; }
    bool takesDrags() const override { return enabled_; }
    void touchBegan(const Touch& touch) override;
    void touchMoved(const Touch& touch) override;
    void touchEnded(const Touch& touch) override;
    void touchCancelled() override;

protected:
    bool draws() const override { return true; }
    QRectF drawnArea() const override;
    void draw(QPainter& painter) override;

private:
    const Image& thumb() const;
    double thumbCenter() const;
    QRectF thumbRect() const;

    double from_ = 0;
    double to_ = 1;
    double value_ = 0;
    double grip_ = 0; // from the finger to the middle of the thumb
    bool dragging_ = false;
    bool enabled_ = true;
    QColor before_ = rgb(52, 149, 232);
    QColor after_ = rgb(183, 183, 183);
    Image thumb_;
    Image pressedThumb_;
};

class SegmentedControl : public View {
public:
    explicit SegmentedControl(const QRectF& frame = {}, const QStringList& titles = {});

    void setSelected(int index); // -1: none; reports nothing
    int selected() const { return selected_; }
    void setColor(const QColor& color);
    void setFont(const QFont& font);
    std::function<void(int index)> onChange;

    bool takesTaps() const override { return true; }
    void touchBegan(const Touch&) override {}
    void touchMoved(const Touch&) override {}
    void touchEnded(const Touch& touch) override;
    QString shownText() const override { return titles_.join(' '); }

protected:
    bool draws() const override { return !titles_.isEmpty(); }
    void draw(QPainter& painter) override;

private:
    QStringList titles_;
    int selected_ = 0;
    QColor color_ = rgb(52, 149, 232);
    QFont font_ = systemFont(13);
};

/// The row of dots that says which page is shown.
class PageControl : public View {
public:
    explicit PageControl(const QRectF& frame = {});

    void setPages(int pages);
    int pages() const { return pages_; }
    void setCurrentPage(int page);
    int currentPage() const { return current_; }
    void setColors(const QColor& others, const QColor& current);
    void setHidesForOnePage(bool hides);

protected:
    bool draws() const override { return pages_ > (hidesForOne_ ? 1 : 0); }
    void draw(QPainter& painter) override;

private:
    int pages_ = 0;
    int current_ = 0;
    bool hidesForOne_ = false;
    QColor others_ = rgb(255, 255, 255, 0.5);
    QColor currentColor_ = Qt::white;
};

/// A wheel that turns while something runs; invisible when it doesn't.
class ActivityIndicator : public View {
public:
    explicit ActivityIndicator(double size = 20, const QColor& color = rgb(153, 153, 153));

    void start();
    void stop();
    bool isRunning() const { return timer_.isRunning(); }

protected:
    bool draws() const override { return isRunning(); }
    void draw(QPainter& painter) override;

private:
    QColor color_;
    int step_ = 0;
    platform::Timer timer_;
};

} // namespace ui
