#pragma once

#include "platform/view/text/Label.h"

/// A label whose text is struck through, for former prices.
class LPLabel : public ui::Label {
public:
    using Label::Label;

    void setStrikeThroughEnabled(bool enabled);
    void setStrikeThroughColor(const QColor& color);

protected:
    void draw(QPainter& painter) override;

private:
    bool strikeThroughEnabled_ = true;
    QColor strikeThroughColor_ = Qt::black;
};
