/*
 * Reads decimal text into whole cents and calculates with integers only, so that no binary
 * fraction distorts a sum.
 */
#include "api/shop/Money.h"

#include <QRegularExpression>
#include <algorithm>

#include "platform/core/Text.h"

static QRegularExpressionMatch partsOf(const QString& text) {
    static const QRegularExpression decimal(R"(^\s*(?=\.?[0-9])([0-9]{0,9})(?:\.([0-9]*))?\s*$)");
    return decimal.match(text);
}

/// A decimal number times ten to the power of `places`, rounded.
static qint64 scaled(const QString& text, int places) {
    // One digit more than needed is kept for rounding: "12.5" gives "12500", then 1250 cents. Text
    // that doesn't match leaves only zeros.
    const auto parts = partsOf(text);
    const auto digits = parts.captured(1) + parts.captured(2).leftJustified(places + 1, '0', true);
    return (digits.toLongLong() + 5) / 10;
}

Money::Money(const QString& yuan) : cents_(scaled(yuan, 2)) {}

bool Money::isAmount(const QString& yuan) { return partsOf(yuan).hasMatch(); }

QString Money::text() const { return platform::format("%lld.%02lld", cents_ / 100, cents_ % 100); }

Money Money::times(const QString& share) const {
    constexpr qint64 whole = 10'000;
    Money part;
    // A share above one counts as one. A tenth of 1250 cents is (1250 * 1000 + 5000) / 10000 =
    // 125.
    part.cents_ = (cents_ * std::min(scaled(share, 4), whole) + whole / 2) / whole;
    return part;
}

Money& Money::operator+=(Money other) {
    cents_ += other.cents_;
    return *this;
}

Money Money::operator-(Money other) const {
    Money rest;
    rest.cents_ = std::max<qint64>(cents_ - other.cents_, 0);
    return rest;
}
