#include "api/client/JsonRepair.h"

#include <QString>
#include <algorithm>
#include <charconv>
#include <optional>
#include <string_view>

namespace {

using Rest = std::string_view;

QByteArrayView take(Rest& rest, size_t count) {
    const auto taken = rest.substr(0, count);
    rest.remove_prefix(taken.size());
    return {taken.data(), qsizetype(taken.size())};
}

/// What the \uXXXX at the front stands for.
std::optional<QChar> escapedUnit(Rest rest) {
    if (rest.size() < 6 || !rest.starts_with("\\u")) return {};
    quint16 unit = 0;
    if (std::from_chars(&rest[2], &rest[2] + 4, unit, 16).ptr != &rest[2] + 4) return {};
    return QChar(unit);
}

QByteArrayView takeEscape(Rest& rest) {
    if (const auto unit = escapedUnit(rest)) {
        if (!unit->isSurrogate()) return take(rest, 6);
        const auto next = escapedUnit(rest.substr(6));
        if (unit->isHighSurrogate() && next && next->isLowSurrogate()) return take(rest, 12);
        take(rest, 6);
        return "\\ufffd";
    }
    if (rest.size() > 1 && Rest(R"("\/bfnrt)").find(rest[1]) != Rest::npos) return take(rest, 2);
    take(rest, 1);
    return "\\\\";
}

void copyText(Rest& rest, QByteArray& repaired) {
    repaired.append(take(rest, 1));
    while (!rest.empty() && rest.front() != '"') {
        if (rest.front() == '\\') {
            repaired.append(takeEscape(rest));
        } else if (uchar(rest.front()) < ' ') {
            repaired.append("\\u00" + take(rest, 1).toByteArray().toHex());
        } else {
            repaired.append(take(rest, 1));
        }
    }
    repaired.append(take(rest, 1));
}

template <class Number>
bool holds(QByteArrayView digits) {
    Number number;
    return std::from_chars(digits.begin(), digits.end(), number).ec == std::errc();
}

void copyNumber(Rest& rest, QByteArray& repaired) {
    const auto digits = take(rest, rest.find_first_not_of("+-.0123456789Ee"));
    const bool isWhole = std::ranges::none_of(digits, [](char c) { return c == '.' || c > '9'; });
    const bool fits =
        isWhole ? holds<qint64>(digits) || holds<quint64>(digits) : holds<double>(digits);
    if (!fits) repaired.append('"');
    repaired.append(digits);
    if (!fits) repaired.append('"');
}

} // namespace

QByteArray repairedJson(const QByteArray& bytes) {
    const auto valid = QString::fromUtf8(bytes.constData(), bytes.size()).toUtf8();
    QByteArray repaired;
    for (Rest rest(valid.constData(), size_t(valid.size())); !rest.empty();) {
        if (rest.front() == '"') {
            copyText(rest, repaired);
        } else if (rest.front() == '-' || (rest.front() >= '0' && rest.front() <= '9')) {
            copyNumber(rest, repaired);
        } else {
            repaired.append(take(rest, 1));
        }
    }
    return repaired;
}
