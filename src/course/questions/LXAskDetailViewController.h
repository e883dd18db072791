#pragma once

#include "app/LXViewController.h"
#include "ui/LXImagePickerManager.h"

class AnswerThread;

/// One question of the student, and what the teachers say.
class LXAskDetailViewController : public LXViewController, public LXImagePickerManagerDelegate {
public:
    explicit LXAskDetailViewController(QString aid) : aid_(std::move(aid)) {}

    void viewDidLoad() override;
    void load() override;
    void selectWithImage(const ui::Image& image) override;

private:
    QString aid_;
    AnswerThread* thread_ = nullptr;
};
