#pragma once

#include <functional>
#include <vector>

#include "platform/view/controls/Button.h"
#include "platform/view/pictures/ImageView.h"
#include "platform/view/text/Label.h"

/// One button of an alert.
struct LXAlertAction {
    enum Style { Filled, Outlined };
    using Handler = std::function<void(const LXAlertAction&)>;

    LXAlertAction(QString title, Style style = Filled, Handler handler = {})
        : actionTitle(std::move(title)), actionStyle(style), actionHandler(std::move(handler)) {}

    QString actionTitle;
    Style actionStyle;
    Handler actionHandler; // the alert closes after it
};

/// A question in the application's own look, with a picture above it. Whoever shows it owns it no
/// longer: a button closes it for good.
class LXAlertView : public ui::View {
public:
    enum Style { SideBySide, Stacked }; // the buttons

    LXAlertView(const QString& title, const QString& message, const ui::Image& iconImage = {},
                Style preferredStyle = SideBySide);

    void addAction(const LXAlertAction& action);
    void show(const platform::Living* owner); // over the owner's screen, and goes with it
    void showInView(ui::View* view);

    void layoutSubviews() override;

private:
    void buttonPressed(const ui::Button& button);
    double placeText(ui::Label* label, double y, double gapBelow);
    double placeButtons(double y);

    Style alertViewStyle_;
    ui::View* dimLayer_;
    ui::View* box_;
    ui::ImageView* iconImageView_;
    ui::Label* titleLabel_;
    ui::Label* messageLabel_;
    std::vector<LXAlertAction> actions_;
    std::vector<ui::Button*> buttons_;
};
