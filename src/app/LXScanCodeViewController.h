#pragma once

#include <array>

#include "app/LXViewController.h"
#include "platform/media/Camera.h"
#include "platform/view/pictures/PictureSurface.h"

/// Reads a code with the camera and opens what it names: once each time that the screen is shown.
class LXScanCodeViewController : public LXViewController {
public:
    void viewDidLoad() override;
    void viewDidLayout() override;
    void viewWillAppear(bool animated) override;
    void viewWillDisappear(bool animated) override;

private:
    void goWithoutCamera();
    void addScanView();
    void addRoundView();
    void startReading();
    void stopReading();
    void moveScanLine();
    void captureOutput(const QImage& frame);
    void dealWithResult(const QString& text);

    platform::Camera camera_;
    bool hasCamera_ = true;
    bool isSearching_ = false; // a frame is being searched for a code
    platform::Timer timer_;    // begins each sweep of the line

    ui::PictureSurface* preview_ = nullptr;
    ui::ImageView* box_ = nullptr;
    ui::ImageView* line_ = nullptr;
    ui::View* hint_ = nullptr;
    std::array<ui::View*, 4> dimmed_{}; // above, left, right, below
};
