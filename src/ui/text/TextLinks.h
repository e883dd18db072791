#pragma once

#include <QString>
#include <vector>

struct TextLink {
    QString url;
    int start;
    int length;
    bool holds(int index) const { return start <= index && index < start + length; }
};

enum TextLinkTypes { WebLinks = 32, PhoneNumbers = 2048 }; // values may be joined

/// The web and mail addresses and the telephone numbers in a text, in order.
std::vector<TextLink> findLinks(const QString& text, int types);
