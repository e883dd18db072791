#pragma once

#include <QVariantMap>
#include <memory>

#include "api/client/HostApplication.h"
#include "app/LXTabbarController.h"
#include "app/LXViewController.h"
#include "platform/core/Signal.h"
#include "platform/core/Weak.h"
#include "platform/view/screens/IntroductionView.h"

class LXLaunchAnimationManager;
class LXSplashManager;
class VideoDownload;

/// Where the queue of lesson downloads stands.
struct DownloadInfo {
    bool isdownloading = false;
    QString downloadItem{}; // the videoId of the one started last
};

/// The application as a whole: its start-up, its main screen, the sign-in gate, push messages and
/// addresses that other applications open, and what several features share.
class AppDelegate : public platform::Living, public HostApplication {
public:
    AppDelegate();
    ~AppDelegate() override;
    static AppDelegate& shared(); // the only one, as long as it lives

    /// Starts the application. The options hold the push message with which it was opened, if any.
    void didFinishLaunching(const QVariantMap& options = {});

    void showMain(int tab);
    void closeTabs(); // each screen ends as if it were left: a lesson reports what was watched
    LXViewController* visibleScreen() const; // on top of the selected tab

    // What the service client asks for
    void addUserLoginStateObserver() override; // the sign-in gate
    void showUpdateView() override;
    void tell(const QString& words) override;
    void submitTokenInfo() override;
    QString token() const override { return token_; }

    // Push messages and opened addresses
    void didReceiveRemoteNotification(const QVariantMap& payload);
    void dealLaunchWithRemoteNotification();
    bool openUrl(const QString& url);

    // Shared by the features
    std::shared_ptr<LXTabbarController> tabBarController;
    std::shared_ptr<LXViewController> studyMainVC;
    QVariantMap launchOptions;                          // the push message that waits to be handled
    platform::Observable<DownloadInfo> downloadInfoDic; // tells each change of a download's status
    platform::Observable<float> downloadProgress;
    bool wwanDownloadingAllowed = false;
    bool showFinishTips = false;

    // The downloads and a payment go on when the screens that began them have gone.
    std::shared_ptr<VideoDownload> downloadQueue;
    std::shared_ptr<LXViewController> payViewController; // waits for a payment's result

    // When features have something to do
    platform::Signal<> startVideoDownload; // a student is let in, or her sign-in has ended
    platform::Signal<> startPostIAPData;   // at each activation and sign-in

private:
    void setupAll();
    void setupNavigationBar();
    void setupPartners();
    void setupPush();
    void observeLifecycle();
    void didBecomeActive();
    void sendStopHit();

    void enterAppAfterLaunchAnimation();
    void enterAppAfterSplash(const QString& link);
    void openTabs();
    void openSignIn();
    void openExamTarget();
    void letIn(const QString& uid);
    void initIntroduction();
    void finishClick();

    std::unique_ptr<LXLaunchAnimationManager> launchAnimation_;
    std::unique_ptr<LXSplashManager> splash_;
    ui::IntroductionView* intro_ = nullptr;
    QString owner_;        // the student whose screens are open; empty before the first sign-in
    bool isAway_ = false;  // that student's sign-in has ended
    QString token_;        // of this device for push messages; null until it is registered
    double startTime_ = 0; // of the last activation, Unix time
    platform::Weak<ui::View> linkQuestion_; // owns the last question about a link
};
