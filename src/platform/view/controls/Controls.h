#pragma once

#include <functional>

#include "platform/core/Clock.h"
#include "platform/view/controls/Button.h"

namespace ui {

class Slider : public View {
public:
    explicit Slider(const QRectF& frame = {});

    void setEnd(double end);     // the value is between 0 and that
    void setValue(double value); // cut to the range; reports nothing
    double value() const { return value_; }
    bool isDragging() const { return dragging_; }
    void setThumb(const Image& normal, const Image& pressed = {});
    void setEnabled(bool enabled);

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

    double end_ = 1;
    double value_ = 0;
    double grip_ = 0; // from the finger to the middle of the thumb
    bool dragging_ = false;
    bool enabled_ = true;
    Image thumb_;
    Image pressedThumb_;
};

class SegmentedControl : public View {
public:
    SegmentedControl(const QRectF& frame, const QStringList& titles);

    void setSelected(int index); // -1: none; reports nothing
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
};

/// The row of dots that says which of several pages is shown.
class PageControl : public View {
public:
    PageControl() { setTouchable(false); }

    void setPages(int pages);
    void setCurrentPage(int page);
    void setColors(const QColor& others, const QColor& current);

protected:
    bool draws() const override { return pages_ > 1; }
    void draw(QPainter& painter) override;

private:
    int pages_ = 0;
    int current_ = 0;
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
