#pragma once

#include "platform/view/base/View.h"
#include "platform/view/text/TextLayout.h"

namespace ui {

/// Text. Lets touches through until it gets a gesture.
class Label : public View {
public:
    explicit Label(const QRectF& frame = {}, const QString& text = {},
                   const QFont& font = systemFont(17), const QColor& color = Qt::black,
                   Alignment alignment = Alignment::Left);

    QString text() const { return text_.text(); }
    void setText(const QString& text); // with the label's own font and colour
    const StyledText& styledText() const { return text_; }
    void setStyledText(const StyledText& text);

    void setFont(const QFont& font);
    QFont font() const { return font_; }
    void setTextColor(const QColor& color);
    QColor textColor() const { return color_; }
    void setAlignment(Alignment alignment);
    void setLines(int lines); // 1 at first; 0: as many as fit; cut with "…"
    int lines() const { return lines_; }
    void setShrinksToWidth(double smallestScale); // one line only; 0: never
    void setTextShadow(const QColor& color, const QPointF& offset);

    double heightForWidth(double width) const;
    QSizeF sizeThatFits(const QSizeF& available) const override;
    QString shownText() const override { return text(); }

protected:
    bool draws() const override { return !text_.isEmpty(); }
    QRectF drawnArea() const override;
    void draw(QPainter& painter) override; // centred vertically

private:
    void changed();
    void layOut() const;
    QPointF textOrigin() const;

    StyledText text_;
    QFont font_;
    QColor color_;
    Alignment alignment_;
    int lines_ = 1;
    double smallestScale_ = 0;
    QColor shadowColor_;
    QPointF shadowOffset_;
    mutable TextLayout layout_; // for one size of the label
    mutable QSizeF layoutSize_;
    mutable double scale_ = 1;
};

} // namespace ui
