#pragma once

#include "api/shop/Money.h"
#include "platform/core/Text.h"

// Texts for values that the service may leave out.

namespace plain {

/// Never as if it were free.
inline QString priceText(const QString& price, const QString& sign = "￥") {
    return Money::isAmount(price) ? sign + price : "价格待确认";
}

/// Nothing without a value.
inline QString captioned(const QString& caption, const QString& value) {
    return platform::isBlank(value) ? QString() : caption + value;
}

} // namespace plain
