/*
 * Prepares what has to stand before the launch animation starts: the look of the navigation bar,
 * the partner kits, the configuration, push messages and the stored student. setupAll runs the
 * steps in order, and the keys come from the settings.
 */
#include "api/account/LXUserDataCommand.h"
#include "api/client/ServerConfig.h"
#include "api/client/UserDataCenter.h"
#include "app/AppDelegate.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Settings.h"
#include "platform/partners/Partners.h"
#include "ui/text/LXAttributedLabel.h"

using platform::setting;

void AppDelegate::setupAll() {
    setupNavigationBar();
    setupPartners();
    setDefaultConfig();
    platform::Partners::shared().patches->start(setting("patchKey"));
    platform::Partners::shared().patches->synchronise();
    setupPush();

    // Neither of the two requests is waited for.
    UserDataCenter::defaultCenter().readUserDataFromFile();
    // Depends on the stored user data having been read just before; for a guest no request is
    // made.
    if (UserDataCenter::defaultCenter().isLogined()) {
        // An answer is only stored when somebody asks for it.
        LXUserDataCommand().getMyInfo([](auto*, bool) {});
    }
    setUpDomainBackupList();
    LXAttributedLabel::openLink = platform::openOutside;
}

void AppDelegate::setupNavigationBar() {
    // The function returns a reference, so this assignment replaces the picture that the stacks
    // share.
    ui::NavigationStack::backPicture() = ui::Image::named("backButton.png");
}

void AppDelegate::setupPartners() {
    using Service = platform::SocialSignIn::Service;
    auto& partners = platform::Partners::shared();
    partners.analytics->start(setting("analyticsKey"),
                              platform::Device::current().applicationVersion);
    partners.social->start(Service::QQ, setting("qqId"), setting("qqKey"), setting("webSite"));
    partners.social->start(Service::Weibo, setting("weiboKey"), {}, setting("weiboRedirect"));
    partners.wechat->start(setting("wechatId"), "Corvina");
    // Addresses that come back through a partner take the same way as any other opened address.
    partners.cameBack.connect(this, [this](const QString& url) { openUrl(url); });
}
