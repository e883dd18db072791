#pragma once

#include <QImage>
#include <memory>

#include "platform/core/Weak.h"
#include "platform/view/pictures/ImageView.h"

class QdDrawingTool;
struct XMLElement;

/// Keeps a page that came as a picture, and paints its annotations into it. They stay until the
/// next page: cleaners remove nothing here.
class VodCreateDoc : public platform::Living {
public:
    void setMShowDocView(platform::Weak<ui::ImageView> view) { mShowDocView_ = view; }

    /// The size is in the units of the annotations. A null picture ends the page before it.
    void addDocInfo(const QSizeF& pageSize, const QImage& docImage);
    /// XML that isn't well-formed paints nothing. The view is updated once for all annotations that
    /// arrive together.
    void addAnnotaion(const QString& strAnnoXML);
    const QImage& currentImage() const { return mCurrentImage_; }

    /// Null for a command that shows nothing.
    static std::unique_ptr<QdDrawingTool> toolWithCurrentSettings(const XMLElement& command);
    static QColor colorWithHexString(const QString& text); // clear unless it has six digits

private:
    void showSoon();

    platform::Weak<ui::ImageView> mShowDocView_;
    QSizeF pageSize_;
    QImage mCurrentImage_;
    bool showsSoon_ = false;
};
