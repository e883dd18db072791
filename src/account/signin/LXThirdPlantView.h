#pragma once

#include "api/account/AccountFields.h"
#include "app/LXViewController.h"
#include "platform/core/Weak.h"
#include "platform/partners/Partners.h"
#include "platform/view/controls/Controls.h"

/// The other ways in: an account of QQ or Weibo, or a look around without signing in.
class LXThirdPlantView : public ui::View {
public:
    explicit LXThirdPlantView(const QRectF& frame);
    /// The screen from which every further step starts.
    void setMyViewController(LXViewController* screen) { screen_ = screen; }

private:
    ui::Button* addButton(int tag, const QString& picture, const QString& caption);
    void signIn(platform::SocialSignIn::Service service, const ui::Button* button);
    void bind(const LinkedAccountFields& account);
    void lookAround();

    platform::Weak<LXViewController> screen_;
    ui::ActivityIndicator* wheel_; // below the partner that is asked
};
