#pragma once

#include <QString>
#include <compare>

/// An amount in whole cents, never below zero.
class Money {
public:
    Money() = default;
    /// From yuan as the service writes them ("99", "12.5"); nothing for what is no such number.
    explicit Money(const QString& yuan);
    static bool isAmount(const QString& yuan);

    QString text() const;                    // with two decimals
    Money times(const QString& share) const; // "0.1" gives a tenth, rounded to cents

    Money& operator+=(Money other);
    Money operator-(Money other) const;
    auto operator<=>(const Money&) const = default;

private:
    qint64 cents_ = 0;
};
