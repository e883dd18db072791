#include "platform/core/Text.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QMimeDatabase>
#include <algorithm>
#include <climits>
#include <clocale>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace platform {
namespace {

/// While it lives, this thread reads and writes numbers with a point, whatever the user's language.
class PlainNumbers {
public:
    PlainNumbers() {
        static const locale_t plain = newlocale(LC_ALL_MASK, "C", nullptr);
        before_ = uselocale(plain);
    }
    ~PlainNumbers() { uselocale(before_); }

private:
    locale_t before_;
};

} // namespace

bool isBlank(const QString& text) {
    return std::all_of(text.begin(), text.end(), [](QChar c) { return c.isSpace(); });
}

QString format(const char* pattern, ...) {
    const PlainNumbers plain;
    va_list arguments;
    va_start(arguments, pattern);
    va_list again;
    va_copy(again, arguments);
    QByteArray text(std::vsnprintf(nullptr, 0, pattern, arguments), Qt::Uninitialized);
    std::vsnprintf(text.data(), size_t(text.size()) + 1, pattern, again);
    va_end(again);
    va_end(arguments);
    return QString::fromUtf8(text);
}

int intValue(const QString& text) {
    const auto value = std::strtoll(text.toLatin1().constData(), nullptr, 10);
    return int(std::clamp<long long>(value, INT_MIN, INT_MAX));
}

double doubleValue(const QString& text) {
    const PlainNumbers plain;
    const auto ascii = text.toLatin1();
    int length = 0;
    // Only plain decimal numbers: strtod would also take "inf", "nan" and hexadecimal ones.
    while (length < ascii.size() && std::strchr(" +-.eE0123456789", ascii[length])) ++length;
    return std::strtod(ascii.left(length).constData(), nullptr);
}

QString md5(const QByteArray& bytes) {
    return QString::fromLatin1(QCryptographicHash::hash(bytes, QCryptographicHash::Md5).toHex());
}

QString mimeType(const QString& fileName) {
    return QMimeDatabase().mimeTypeForFile(fileName, QMimeDatabase::MatchExtension).name();
}

QString formatDate(qint64 unixSeconds, const QString& pattern) {
    if (unixSeconds == 0) return {}; // the service has left it out
    return QDateTime::fromSecsSinceEpoch(unixSeconds).toString(pattern);
}

} // namespace platform
