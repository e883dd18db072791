#pragma once

#include "platform/view/text/Label.h"

/// "联报价：", the price in a joint offer and the regular one, on one bottom edge.
class JointPriceLine : public ui::View {
public:
    struct Look {
        double priceSize = 16;
        double beforePrice = 2;
        double afterPrice = 10;
    };
    static constexpr double lineHeight = 15;

    JointPriceLine(const QPointF& origin, const Look& look);
    void show(const QString& price, const QString& regularPrice);

private:
    Look look_;
    ui::Label* caption_;
    ui::Label* price_;
    ui::Label* regularPrice_;
};
