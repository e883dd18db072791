#include "account/zone/LXSettingViewController.h"

#include <QDir>

#include "account/AccountLook.h"
#include "account/RowTable.h"
#include "account/help/LXHelpViewController.h"
#include "account/zone/LXAboutViewController.h"
#include "api/account/LXLogoutCommand.h"
#include "api/client/LXSettings.h"
#include "app/AppDelegate.h"
#include "app/Failure.h"
#include "app/Usage.h"
#include "app/Waiting.h"
#include "platform/core/Addresses.h"
#include "platform/core/Device.h"
#include "platform/core/Files.h"
#include "platform/core/Settings.h"
#include "platform/view/screens/Dialogs.h"
#include "platform/view/web/WebView.h"

using namespace account;
using ui::rgb;

class SettingCell : public ui::TableCell {
public:
    enum Type { Status, Size, Link, Action };
    struct Row {
        QString title;
        Type type;
        std::function<void()> open;
        QString describe{};
        double height = 45; // more for a status with its hint
    };

    void cellForDic(const Row& row) {
        const bool hasHint = row.height > 45;
        const double width = ui::screenWidth();
        const double top = row.height / 2 - (hasHint ? 17 : 11);
        content()->removeAllSubviews();
        setAccessory(row.type == Link ? Accessory::Arrow : Accessory::None);
        setHighlightColor(row.type == Status ? Qt::transparent : rgb(217, 217, 217));
        if (row.type == Action) {
            addText(content(), {0, top, width, 22}, row.title, 15, rgb(0, 119, 215),
                    ui::Alignment::Center);
            return;
        }
        addText(content(), {10, top, 150, 22}, row.title, 15, rgb(75, 75, 75));
        addText(content(), {width - 90, top, 80, 22}, row.describe, 14,
                row.type == Size ? Qt::red : artwork::noteGray, ui::Alignment::Right);
        if (hasHint)
            addText(content(), {10, 47, 300, 20}, R"(请在iPhone的"设置"－"通知"进行更改。)", 13,
                    artwork::noteGray);
    }
};

class LXSettingTableView : public RowTable<SettingCell> {
public:
    explicit LXSettingTableView(const QRectF& frame) : RowTable(frame) {
        setShowsIndicators(false);
        setSeparators(true, 0, artwork::pageGray);
    }

private:
    double heightForHeader(TableView&, int section) override { return section == 1 ? 1 : 8; }
    double heightForFooter(TableView&, int section) override { return section == 2 ? 70 : 0; }
};

void LXSettingViewController::viewDidLoad() {
    setTitle("设置");
    view()->setBackgroundColor(rgb(240, 240, 240));
    table_ = addFilling<LXSettingTableView>(view());
    showRows({});
    measureCache();
}

void LXSettingViewController::showRows(const QString& cacheSize) {
    using enum SettingCell::Type;
    const bool isOpen = platform::Device::current().allowsNotifications;
    const auto appStoreFeedback = [] {
        platform::openOutside(platform::setting("storePage"));
        countEvent("ucenter", "action", "支持我们");
    };
    table_->setRows({
        {{"接收新消息通知", Status, {}, isOpen ? "已开启" : "未开启", isOpen ? 45.0 : 80.0},
         {"清除缓存", Size, [this] { clearCache(); }, cacheSize}},
        {{"帮助与反馈", Link,
          [this] { open(std::make_shared<LXHelpViewController>(), "帮助与反馈"); }},
         {"关于Corvina", Link,
          [this] { open(std::make_shared<LXAboutViewController>(), "关于Corvina"); }},
         {"来支持我们", Link, appStoreFeedback}},
        {{"退出登录", Action, [this] { askToSignOut(); }}},
    });
}

void LXSettingViewController::measureCache(const std::function<void()>& first) {
    const auto size = std::make_shared<QString>();
    platform::inBackground(
        [size, first, folder = platform::cachesFolder()] {
            if (first) first();
            *size = getCacheSize(folder);
        },
        weakly(this, [this, size] { showRows(*size); }));
}

/// The cache can be removed while it is in use: pictures and stored answers are written whole, on
/// the queue that removes them. Only a running web engine keeps files open, and clears them itself.
void LXSettingViewController::clearCache() {
    countEvent("ucenter", "action", "清除缓存");
    measureCache([folder = QDir(platform::cachesFolder()), inUse = ui::WebView::clearCache()] {
        for (const auto& name : folder.entryList(QDir::AllEntries | QDir::Hidden | QDir::System |
                                                 QDir::NoDotAndDotDot)) {
            if (folder.filePath(name) != inUse) clearCacheFile(folder.filePath(name));
        }
    });
}

void LXSettingViewController::open(const ui::ScreenRef& screen, const QString& action) {
    pushView(screen);
    countEvent("ucenter", "action", action);
}

void LXSettingViewController::askToSignOut() {
    ui::show(this, ui::Alert{"", "确定要退出吗？", {"取消", "确定"}, 1000, [this](int button) {
                                 if (button == 1) signOut();
                             }});
}

/// The session has ended with the answer, so the gate runs whether or not the screen is still
/// there.
void LXSettingViewController::signOut() {
    const auto answered = [leave = weakly(this, [this] { popViewWithoutAnimation(); })](
                              auto* output, bool failed) mutable {
        toastAnswer(output, failed);
        if (!output || output->state != 1) return;
        leave();
        AppDelegate::shared().addUserLoginStateObserver();
    };
    LXLogoutCommand().requestWithComplete({answered, busy(this)});
}
