#pragma once

#include "api/account/AccountFields.h"
#include "app/LXViewController.h"
#include "platform/core/Weak.h"
#include "platform/partners/Partners.h"

/// The other ways in: an account of QQ or Weibo, or a look around without signing in.
class LXThirdPlantView : public ui::View {
public:
    explicit LXThirdPlantView(const QRectF& frame);
    /// The screen from which every further step starts.
    void setMyViewController(LXViewController* screen) { screen_ = screen; }

private:
    void addButton(int tag, const QString& picture, const QString& caption,
                   std::function<void()> action);
    void signIn(platform::SocialSignIn::Service service);
    void bind(const LinkedAccountFields& account);
    void lookAround();

    platform::Weak<LXViewController> screen_;
};
