#pragma once

#include "app/LXViewController.h"
#include "live/stage/LXOVSwitchView.h"
#include "live/stage/StagePanel.h"

/// What opens the room of a class, or its replay.
struct ClassEntry {
    QString roomID;
    QString watchPassword;
    QString messageUrl{}; // blank: no button for it
};

/// What the screens of a class and of its replay share: a big place with the overlay on it, a small
/// place that floats, and the chat below. Video and documents swap places, and the whole turns to
/// fill the screen.
class StageScreen : public LXViewController {
public:
    void viewWillDisappear(bool animated) override;

protected:
    explicit StageScreen(ClassEntry entry) : entry_(std::move(entry)) { hidesNavigationBar = true; }

    /// Takes over the three views, once, in viewDidLoad(). The video begins in the big place.
    void setUpStage(ui::View* chat, StagePanel* video, StagePanel* documents);
    static QRectF chatFrame();

    const ClassEntry& entry() const { return entry_; }
    LXOVSwitchView* switchView() const { return switchView_; }

    /// Another stage was opened over this one, and is the one to be heard until this one appears.
    virtual void yieldStage() {}

    /// Goes back, consults, swaps and turns. A screen adds its own events.
    virtual void switchViewUpdateWith(LXOVSwitchView::Event event);

private:
    void adopt(StagePanel* panel, const QString& titleWhenClosed);
    void switchVideoAndDoc();
    void toggleFullScreen();
    void place();

    ClassEntry entry_;
    ui::View* stage_ = nullptr;
    StagePanel* big_ = nullptr;
    StagePanel* small_ = nullptr;
    LXOVSwitchView* switchView_ = nullptr;
    bool videoFullScreen_ = false;
};
