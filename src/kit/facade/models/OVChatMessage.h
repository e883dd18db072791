#pragma once

#include <QString>

/// A line of chat, plain and with mark-up. Both are kept with their common entities decoded.
class OVChatMessage {
public:
    const QString& text() const { return text_; }
    void setText(const QString& text) { text_ = escapedString(text); }
    const QString& richText() const { return richText_; }
    void setRichText(const QString& richText) { richText_ = escapedString(richText); }

private:
    static QString escapedString(QString text) {
        // The ampersand goes first: some clients encode their entities twice.
        return text.replace("&amp;", "&")
            .replace("&nbsp;", " ")
            .replace("&#47;", "/")
            .replace("&#92;", "\\")
            .replace("&#39;", "'")
            .replace("&quot;", "\"")
            .replace("<br>", " ");
    }

    QString text_;
    QString richText_;
};
