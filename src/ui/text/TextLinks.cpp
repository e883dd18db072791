#include "ui/text/TextLinks.h"

#include <QRegularExpression>
#include <array>

namespace {

/// Four groups, one for each way to write a link. An address ends where Chinese text goes on, and
/// before the punctuation of the sentence.
QRegularExpression makePattern() {
    const QString labels = R"((?:[a-z0-9-]++\.)+)";
    const QString rest = R"((?::\d+)?(?:[/?#](?:[\w.~:/?#\[\]@!$&'()*+,;=%-]*[\w~/#$&*+=%-])?)?)";
    const QString full = "https?://(?:" + labels + ")?[a-z0-9-]+" + rest;
    const QString mail = "[a-z0-9._%+-]++@" + labels + "[a-z]{2,}";
    const QString known = labels + "(?:com|cn|net|org|edu|gov|info)";
    const QString bare = "(?:www\\." + labels + "[a-z]{2,}|" + known + ")(?![a-z0-9@-])" + rest;
    const QString phone = R"((?:\+86[ -]?)?(?:1[3-9]\d[ -]?\d{4}[ -]?\d{4}|0\d{2,3}[ -]?\d{7,8}|)"
                          R"(400[ -]?\d{3}[ -]?\d{4})(?![\w-]))";
    // No link begins inside a word, so that each word is read once however long it is.
    return QRegularExpression(
        "(?<![\\w@.%+-])(?:(" + full + ")|(" + mail + ")|(" + bare + ")|(" + phone + "))",
        QRegularExpression::CaseInsensitiveOption);
}

struct Kind {
    TextLinkTypes type;
    const char* scheme; // that the text leaves out
};
constexpr std::array<Kind, 4> kinds{
    {{WebLinks, ""}, {WebLinks, "mailto:"}, {WebLinks, "http://"}, {PhoneNumbers, "tel:"}}};

} // namespace

std::vector<TextLink> findLinks(const QString& text, int types) {
    static const QRegularExpression anyLink = makePattern();
    std::vector<TextLink> links;
    for (auto match = anyLink.globalMatch(text); match.hasNext();) {
        const auto found = match.next();
        const auto [type, scheme] = kinds[size_t(found.lastCapturedIndex() - 1)];
        if (!(types & type)) continue;
        QString address = found.captured();
        if (type == PhoneNumbers) address.remove(' ').remove('-');
        links.push_back(
            {scheme + address, int(found.capturedStart()), int(found.capturedLength())});
    }
    return links;
}
