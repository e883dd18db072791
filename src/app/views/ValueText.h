#pragma once

#include "api/shop/Money.h"
#include "platform/core/Text.h"

// Texts for values that the service may leave out.

namespace plain {

/// The price, or a text in place of a missing one, which must not look like a free course.
inline QString priceText(const QString& price, const QString& sign = "￥") {
    return Money::isAmount(price) ? sign + price : "价格待确认";
}

/// The caption and the value, or nothing when that is missing.
inline QString captioned(const QString& caption, const QString& value) {
    return platform::isBlank(value) ? QString() : caption + value;
}

} // namespace plain
