#pragma once

#include "app/LXViewController.h"
#include "app/Stage.h"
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
/// fill the screen. It has the stage from when it appears until somebody else performs.
class StageScreen : public LXViewController, public Performer {
public:
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

protected:
    explicit StageScreen(ClassEntry entry) : entry_(std::move(entry)) { hidesNavigationBar = true; }

    /// Takes over the three views, once, in viewDidLoad(). The video begins in the big place.
    void setUpStage(ui::View* chat, StagePanel* video, StagePanel* documents);
    static QRectF chatFrame();

    const ClassEntry& entry() const { return entry_; }
    LXOVSwitchView* switchView() const { return switchView_; }

    bool isOnStage() const;
    virtual void perform() {} // called when the screen gets the stage
    void leaveStage() override {}

    /// Goes back, consults, swaps and turns. A screen adds its own events.
    virtual void switchViewUpdateWith(LXOVSwitchView::Event event);

private:
    void returnToStage() override;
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
