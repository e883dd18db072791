#pragma once

#include <QImage>
#include <QTransform>
#include <memory>
#include <vector>

#include "kit/facade-base/OVDocPage.h"
#include "platform/view/base/View.h"

/// The clear layer with the lasting annotations of a page. After setNeedsDisplay() it shows them as
/// they are then. It keeps its picture and paints only those that were added, so the thousandth
/// costs what the first did; when one was removed, replaced or has grown it starts anew.
class OVDocPageLabelView : public ui::View {
public:
    explicit OVDocPageLabelView(const QRectF& frame = {});

    void drawPage(std::shared_ptr<const OVDocPage> page); // may be null
    void setPageToView(const QTransform& pageToView);

protected:
    bool draws() const override { return page_ && page_->annos.size() > 0; }
    void draw(QPainter& painter) override;

private:
    struct Painted {
        std::shared_ptr<const OVAnnoBase> anno;
        qsizetype points; // of a stroke, which grows in its place
    };
    bool cacheIsBeginningOfPage() const;

    std::shared_ptr<const OVDocPage> page_;
    QTransform pageToView_;
    QImage cacheImage_;
    std::vector<Painted> painted_; // what the cache shows
};
