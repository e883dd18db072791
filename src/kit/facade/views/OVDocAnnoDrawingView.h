#pragma once

#include <QTransform>
#include <memory>

#include "platform/view/base/View.h"

struct OVAnnoBase;

/// The clear top layer of a page, with the annotation of the moment: the teacher's pointer, or the
/// stroke that is being drawn, with a pencil at its tip.
class OVDocAnnoDrawingView : public ui::View {
public:
    using View::View;

    void drawSomeSpecialAnnos(std::shared_ptr<const OVAnnoBase> anno); // null: nothing
    const std::shared_ptr<const OVAnnoBase>& anno() const { return anno_; }
    void setPageToView(const QTransform& pageToView);

protected:
    bool draws() const override { return anno_ != nullptr; }
    QRectF drawnArea() const override;
    void draw(QPainter& painter) override;

private:
    std::shared_ptr<const OVAnnoBase> anno_;
    QTransform pageToView_;
};
