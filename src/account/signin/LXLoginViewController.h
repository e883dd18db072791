#pragma once

#include "app/LXViewController.h"
#include "platform/view/text/TextInput.h"

/// Signs in with a name and a password, or leads to the other ways. Goes away only when somebody
/// has signed in.
class LXLoginViewController : public LXViewController {
public:
    LXLoginViewController() { hidesNavigationBar = true; }

    void loadView() override;
    void viewWillDisappear(bool animated) override;

private:
    struct Row {
        ui::TextField* field;
        ui::View* underline;
    };
    void addFields(double top);
    void addEye();
    void addButtons(double top);
    Row addRow(const QString& icon, double iconTop, double fieldWidth, double underlineTop,
               const QString& placeholder);
    ui::Button* addLink(const QRectF& frame, const QString& title, ui::Alignment alignment);
    void highlight(const Row& row);
    void hideKeyBoard();

    void loginButtonMethod();
    void registerButtonMethod();
    void forgetPwdButtonMethod();
    void displayPwdButtonMethod();

    ui::View* headerBgView_ = nullptr; // holds everything
    Row uname_{};
    Row pwd_{};
    ui::Button* displayPwdButton_ = nullptr;
};
