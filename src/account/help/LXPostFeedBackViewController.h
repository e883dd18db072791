#pragma once

#include "account/AccountLook.h"
#include "app/Draft.h"
#include "app/LXViewController.h"

/// A message to the service, with a way to reach the student.
class LXPostFeedBackViewController : public LXViewController {
public:
    void viewDidLoad() override;
    void load() override;

private:
    void addMessageBox();
    void addContactField();
    void updateContract(const QString& hint); // what stands below it follows its height
    void sendMessage();
    void askFor(const QString& message, ui::TextInput* input);

    ui::TextArea* messageView_ = nullptr;
    ui::Label* contactLabel_ = nullptr;
    ui::TextField* contactName_ = nullptr;
    ui::Button* sendBtn_ = nullptr;
    Draft draft_{"feedback"};
};
