#pragma once

#include <array>
#include <functional>

#include "platform/view/base/View.h"
#include "platform/view/text/TextLayout.h"

namespace ui {

/// Anything that can be pressed. Disabled or hidden it sends nothing. One finger presses at a time:
/// no two controls are ever held together.
class Control : public View {
public:
    explicit Control(const QRectF& frame = {}) : View(frame) {}

    std::function<void()> onTap; // touch up inside
    std::function<void()> onDown;

    void setEnabled(bool enabled);
    bool isEnabled() const { return enabled_; }
    void setSelected(bool selected);
    bool isSelected() const { return selected_; }
    bool isHighlighted() const { return highlighted_; }
    void setHitMargin(double margin) { hitMargin_ = margin; } // takes touches around its bounds too
    void tap();                                               // as if touched

    bool contains(const QPointF& point) const override;
    bool takesTaps() const override { return true; }
    void touchBegan(const Touch& touch) override;
    void touchMoved(const Touch& touch) override;
    void touchEnded(const Touch& touch) override;
    void touchCancelled() override;

protected:
    virtual void stateChanged(); // fades what can be tapped while it is pressed
    virtual void tapped();       // runs onTap

private:
    void setHighlighted(bool highlighted);
    bool isNear(const QPointF& point) const;

    bool enabled_ = true;
    bool selected_ = false;
    bool highlighted_ = false;
    double hitMargin_ = 0;
};

class Button : public Control {
public:
    enum State { Normal, Highlighted, Selected, Disabled };

    explicit Button(const QRectF& frame = {}, const QString& title = {},
                    const QFont& font = systemFont(15), const QColor& color = Qt::white);

    // What a state doesn't have is taken from Normal; pressed, that is then shown fainter.
    void setTitle(const QString& title, State state = Normal);
    void setTitleColor(const QColor& color, State state = Normal);
    void setImage(const Image& image, State state = Normal); // beside the title, on its left
    void setBackgroundImage(const Image& image, State state = Normal); // stretched over the bounds
    void setFont(const QFont& font);
    void setContentAlignment(Alignment alignment);
    void setTitleInsets(const QMarginsF& insets); // may be negative, as may the next
    void setImageInsets(const QMarginsF& insets);

    QString title() const; // of the present state
    QSizeF sizeThatFits(const QSizeF& available) const override;
    QString shownText() const override { return title(); }

protected:
    bool draws() const override { return true; }
    QRectF drawnArea() const override;
    void draw(QPainter& painter) override;
    void stateChanged() override { setNeedsDisplay(); }

private:
    struct Look { // of one state; what is null or invalid is absent
        QString title;
        QColor color;
        Image image;
        Image background;
    };
    struct Content {
        QRectF image;
        QRectF title;
        TextLayout text;
    };
    const Look& look(bool (*has)(const Look&)) const;
    StyledText shownTitle() const;
    const Image& shownImage() const;
    const Image& shownBackground() const;
    Content content() const;

    std::array<Look, 4> looks_;
    QFont font_;
    Alignment alignment_ = Alignment::Center;
    QMarginsF titleInsets_;
    QMarginsF imageInsets_;
};

} // namespace ui
