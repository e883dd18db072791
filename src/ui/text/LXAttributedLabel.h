#pragma once

#include <functional>

#include "platform/view/base/View.h"
#include "ui/text/MarkupParser.h"
#include "ui/text/TextLinks.h"

/// A text with links that can be tapped and with room for small pictures, which its owner lays over
/// it. Starts at the top.
class LXAttributedLabel : public ui::View {
public:
    struct ImageInfo {
        QString fileName;
        QRectF rect; // in the label
    };

    explicit LXAttributedLabel(const QRectF& frame = {});

    // Each of these drops the custom links
    void setText(const QString& text); // without white space around it
    void setAttributedText(const ui::StyledText& text);
    void setAttString(const ui::StyledText& text, std::vector<MarkupImage> images);
    const ui::StyledText& attributedText() const { return text_; }

    // Of the whole text
    void setFont(const QFont& font);
    void setTextColor(const QColor& color);
    void setTextAlignment(ui::Alignment alignment);
    void setLineBreakMode(ui::LineBreak mode);
    void setTextShadow(const QColor& color, const QPointF& offset);
    void setHighlightedTextColor(const QColor& color); // of links too, while it is highlighted
    void setHighlighted(bool highlighted);

    void setCenterVertically(bool center);
    void setExtendBottomToFit(bool extend); // shows lines below the label's own edge

    void setAutomaticallyAddLinksForType(int types); // TextLinkTypes
    void addCustomLink(const QString& url, int start, int length);
    void removeAllCustomLinks();
    const TextLink* linkAtCharacterIndex(int index) const;
    const TextLink* linkAtPoint(const QPointF& point) const;

    // To be set before the text is shown
    QColor linkColor = Qt::blue;
    QColor highlightedLinkColor = ui::rgb(102, 102, 102, 0.3);
    bool underlineLinks = true;
    bool onlyCatchTouchesOnLinks = true;
    std::function<QColor(const TextLink& link, bool& underlined)> colorForLink;

    std::function<bool(const TextLink& link)> shouldFollowLink;
    /// Opens a link outside the application, which sets this.
    static inline std::function<void(const QString& url)> openLink;
    static inline bool canCall = false; // telephone numbers are links

    /// The room left for each picture that is shown.
    const std::vector<ImageInfo>& imageInfoArr() const;

    QSizeF sizeThatFits(const QSizeF& available) const override; // a side of 0 sets no limit
    QString shownText() const override { return text_.text(); }
    ui::View* hitTest(const QPointF& point) override;
    void touchBegan(const ui::Touch& touch) override;
    void touchEnded(const ui::Touch& touch) override;
    void touchCancelled() override;
    bool takesTaps() const override { return true; }

protected:
    bool draws() const override { return !text_.isEmpty(); }
    QRectF drawnArea() const override;
    void draw(QPainter& painter) override;

private:
    void changed();
    ui::StyledText attributedTextWithLinks() const;
    void layOut() const;
    void attachImages() const;
    void drawShadow(QPainter& painter) const;
    void drawActiveLinkHighlight(QPainter& painter) const;

    ui::StyledText text_;
    QFont font_ = ui::systemFont(17);
    QColor textColor_ = Qt::black;
    ui::Alignment alignment_ = ui::Alignment::Left;
    ui::LineBreak lineBreakMode_ = ui::LineBreak::Words;
    QColor shadowColor_;
    QPointF shadowOffset_;
    QColor highlightedTextColor_;
    bool highlighted_ = false;
    std::vector<MarkupImage> images_;
    int linkTypes_;
    bool centerVertically_ = false;
    bool extendBottomToFit_ = false;
    std::vector<TextLink> customLinks_;
    std::optional<TextLink> activeLink_; // under the finger
    QPointF touchStart_;

    // Layout and links are made when they are first asked for, and again for another size.
    mutable ui::TextLayout layout_;
    mutable std::vector<TextLink> links_; // the found ones first
    mutable QSizeF layoutSize_;
    mutable QRectF drawingRect_;
    mutable ui::TextLayout shown_; // as much as the drawing rectangle has room for
    mutable std::vector<ImageInfo> imageInfoArr_;
};
