#pragma once

#include <functional>

#include "platform/view/controls/Button.h"

/// Holds a kit's video or document view on black. In the small place it follows the finger and can
/// be closed; in the big place its content has the touches.
class StagePanel : public ui::View {
public:
    StagePanel();

    /// Makes the view that fills the panel.
    template <class Content>
    Content* addContent() {
        auto* content = new Content(bounds());
        content_ = content;
        insertSubview(content, 0);
        return content;
    }

    virtual void setCanDrag(bool canDrag);
    bool canDrag() const { return !dragView_->isHidden(); }

    std::function<void()> closeSelfBlock; // the panel has hidden itself
    std::function<void()> onFixedTap;     // a tap while the panel can't be dragged

    void layoutSubviews() override;

private:
    void handleTap();
    void closeButton();

    ui::View* content_ = nullptr;
    ui::View* dragView_;
    ui::Button* closeBtn_;
};
