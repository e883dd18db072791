#pragma once

#include "app/LXViewController.h"
#include "platform/kits/Partners.h"

/// The other ways in: an account of QQ or Weibo, or a look around without signing in.
class LXThirdPlantView : public ui::View {
public:
    explicit LXThirdPlantView(const QRectF& frame);
    void setMyViewController(LXViewController* screen); // every further step starts from it

private:
    void addButton(int tag, const QString& picture, const QString& caption,
                   std::function<void()> action);
    void signIn(platform::SocialSignIn::Service service);
    void bind(const QVariantMap& account);
    void lookAround();

    std::weak_ptr<LXViewController> screen_;
};
