#pragma once

#include <QTransform>
#include <memory>

#include "kit/facade-base/OVDocPage.h"
#include "kit/page/SwfPlayerBase.h"
#include "platform/core/Clock.h"
#include "platform/view/base/View.h"

class OVDocPageLabelView;

/// One page of a class with its animation steps and, in a layer above, its lasting annotations. The
/// page is fitted and centred, and drawn only when it changes, as sharp as the view is zoomed.
class DocPageView : public ui::View, private SwfPlayerSink {
public:
    explicit DocPageView(const QRectF& frame = {});
    ~DocPageView() override;

    /// Makes it the page whose size and annotations count, and leaves the picture as it is.
    void setDocPage(std::shared_ptr<OVDocPage> page); // may be null
    const std::shared_ptr<OVDocPage>& docPage() const { return docPage_; }
    /// Gives the page's bytes to the player; false when it doesn't take them. Without any the view
    /// is blank.
    bool openDocPage();
    void goToAnimationStep(int step);
    /// Call it when the page's annotations have changed.
    void redrawAnnos();

    void setFullMode(bool full); // the page is stretched over the view
    bool fullMode() const { return fullMode_; }
    void openGLViewShow(); // stretches only the picture, and only the next time that it is drawn
    /// Behind the page, and around it unless the view has a background colour; white at first.
    void setGlkBackColor(int red, int green, int blue);

    /// From the page's units to the view's. A page without a size isn't scaled.
    QTransform pageToView() const;
    SwfPlayerBase& player() const { return *player_; }
    static QString getDeviceVersion(); // the model

    void layoutSubviews() override;

protected:
    bool draws() const override { return docPage_ || backgroundColor().alpha() == 0; }
    void draw(QPainter& painter) override;

private:
    void OnBeginDraw(SwfPlayerBase*) override {}
    void OnEndDraw(SwfPlayerBase*) override {}
    void OnSetTimer(SwfPlayerBase*) override;
    void OnKillTimer(SwfPlayerBase*) override { animation_.stop(); }
    void NeedDraw(SwfPlayerBase*) override { setNeedsDisplay(); }
    void OnOpenComplete(SwfPlayerBase*, int) override {}

    QSizeF pageSize() const;
    void fitPage();

    std::unique_ptr<SwfPlayerBase> player_;
    platform::Timer animation_;
    OVDocPageLabelView* annoLabelView_;
    std::shared_ptr<OVDocPage> docPage_;
    bool fullMode_ = false;
    bool stretchesOnce_ = false;
};
