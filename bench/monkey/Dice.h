#pragma once

#include <QJsonValue>
#include <QPointF>
#include <QRectF>
#include <QStringList>
#include <random>

/// All chance of a run, and what it makes up.
class Dice {
public:
    explicit Dice(unsigned seed) : engine(seed) {}

    int between(int least, int most) { return std::uniform_int_distribution(least, most)(engine); }
    bool oneIn(int times) { return between(1, times) == 1; }
    template <class List>
    auto oneOf(const List& list) {
        return list[between(0, int(std::size(list)) - 1)];
    }
    QPointF pointIn(const QRectF& area);

    QString text();                                  // harmless, hostile or very long
    QString fittingText(const QString& placeholder); // what a student would write there
    QString link(const QString& host);               // a few of them lead to nothing that exists
    QJsonValue spoilt(const QJsonValue& value); // some parts are missing, empty or out of range

    std::mt19937 engine;

private:
    QString id(int least, int most);
};
