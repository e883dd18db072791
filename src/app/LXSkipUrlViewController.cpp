#include "app/LXSkipUrlViewController.h"

#include <QHash>
#include <QUrl>

#include "api/UserDataCenter.h"
#include "app/AppDelegate.h"
#include "app/Links.h"
#include "app/Screens.h"
#include "platform/core/Text.h"
#include "platform/kits/Partners.h"
#include "platform/view/Dialogs.h"

using platform::intValue;

namespace {

const QString ownScheme = "velmar://?";
const QString sisterScheme = "kestrin://";

/// The number that the id opens with, as text.
QString numberIn(const QString& id) { return QString::number(intValue(id)); }

void tip(const QString& message) {
    ui::show(ui::Alert{.title = "提示", .message = message, .buttons = {"确定"}});
}

} // namespace

/// A link's action: the screen it opens, what the screen is told, and the event that is counted.
struct LXSkipUrlViewController::Action {
    QString screen;
    std::function<QVariantMap(const Parameters&)> fields = [](const auto&) {
        return QVariantMap();
    };
    std::function<QVariantMap(const Parameters&)> event = nullptr;
    QString eventName = "lianxi";
};

const QHash<QString, LXSkipUrlViewController::Action>& LXSkipUrlViewController::actions() {
    const auto id = [](const char* field) {
        return [field](const Parameters& link) { return QVariantMap{{field, link["id"]}}; };
    };
    /// A list of the practice features for one subject, counted by its name.
    const auto practice = [](const char* screen, const QString& name,
                             const QVariantMap& fixed = {}) {
        return Action{screen,
                      [fixed](const Parameters& link) {
                          auto fields = fixed;
                          fields["sid"] = numberIn(link["id"]);
                          return fields;
                      },
                      [name](const Parameters& link) {
                          return QVariantMap{{"action", name},
                                             {"subject", name + "_" + numberIn(link["id"])}};
                      }};
    };
    const auto lessons = [](const char* type, const char* cellType, bool buys) {
        return [=](const Parameters& link) {
            QVariantMap data{{"type", type}, {"cellType", cellType}};
            if (buys) data["isBuy"] = true;
            for (const auto key : {"ids", "sid"}) {
                if (link.contains(key)) data[key] = link[key];
            }
            return QVariantMap{{"dataDict", data}};
        };
    };
    const auto listName = [](const Parameters& link) {
        static const QHash<int, QString> names{{1, "每日一练"}, {2, "历年真题"}, {3, "模考"}};
        return names.value(intValue(link["type"]), "");
    };
    using Link = const Parameters&;

    static const QHash<QString, Action> all{
        {"learn_examlist",
         {"LXExerciseListViewController",
          [](Link link) {
              return QVariantMap{{"myExerciseListType", intValue(link["type"])},
                                 {"sid", link["id"]}};
          },
          [listName](Link link) {
              return QVariantMap{{"action", listName(link)},
                                 {"subject", listName(link) + "_" + link["id"]}};
          }}},
        {"learn_smarttiku",
         {"LXPracticeViewController",
          [](Link link) {
              return QVariantMap{
                  {"isCreatePractice", true},
                  {"collectionDic", QVariantMap{{"stype", "2"}, {"sid", numberIn(link["id"])}}}};
          },
          practice("", "智能练习").event}},
        {"learn_chapter",
         practice("LXSheetExamListViewController", "章节练习", {{"myExerciseListType", 0}})},
        {"learn_special", practice("LXEnglishExamListViewController", "专项练习")},
        {"learn_wrong",
         practice("LXSheetExamListViewController", "错题本", {{"myExerciseListType", 1}})},
        {"learn_coll",
         practice("LXSheetExamListViewController", "收藏夹", {{"myExerciseListType", 2}})},
        {"learn_record", practice("LXExerciseRecordListViewController", "练习记录")},
        {"good_topic", {"LXStudyDetailViewController", id("goodsID")}},
        {"cart", {"LXShoppingCartViewController"}},
        {"order_my", {"LXOrderListViewController"}},
        {"order_topic", {"LXOrderDetailViewController", id("oid")}},
        {"coupon", {"LXCouponListViewController"}},
        {"feedback", {"LXCouponListViewController"}},
        {"h5",
         {"LXWebViewController",
          [](Link link) {
              return QVariantMap{{"urlString", link["url"]}};
          }}},
        {"qrcode",
         {"LXScanCodeViewController", id("id"),
          [](Link) {
              return QVariantMap{{"action", "扫一扫"}};
          },
          "find"}},
        {"activity_topic", {"LXActivityDetailViewController", id("activityID")}},
        {"live_topic", {"LXVideoLiveDetaiViewController", id("lessonid")}},
        {"live_list", {"LXVideoLiveViewController", lessons("1", "2", true)}},
        {"exam_list", {"LXVideoLiveViewController", lessons("2", "1", false)}},
        {"video_topic", {"LXVideoStudyViewController", id("subjectID")}},
        {"ask_my", {"LXMyAskListViewController", id("selectSid")}},
    };
    return all;
}

LXSkipUrlViewController& LXSkipUrlViewController::defualtSkip() {
    static LXSkipUrlViewController router;
    return router;
}

void LXSkipUrlViewController::skipUrlWithUrl(const QString& url, LXViewController* viewController) {
    source_.reset();
    if (viewController)
        source_ = std::static_pointer_cast<LXViewController>(viewController->shared_from_this());

    if (url.isEmpty()) return ui::toast("暂未开始");
    if (url.startsWith(ownScheme)) return openApplicationLink(url);
    if (url.startsWith(sisterScheme)) {
        platform::openOutside(url);
        return;
    }
    openPage(percentDecoded(url), !url.startsWith("https://"));
}

QMap<QString, QString> LXSkipUrlViewController::parameters(const QString& separator,
                                                           const QString& delimiter,
                                                           const QString& text) {
    Parameters found;
    for (const auto& part : text.split(delimiter)) {
        const auto end = part.indexOf(separator);
        if (end >= 0) found[part.left(end)] = part.mid(end + separator.size());
    }
    return found;
}

void LXSkipUrlViewController::openApplicationLink(const QString& url) {
    auto link = parameters("=", "&", url.section(ownScheme, 1, 1));
    if (intValue(link["noclick"]) == 1) return ui::toast(link["msg"]);

    // A page's address stands last in the link and keeps its own parameters.
    const auto act = link.value("act");
    if (act == "h5") link["url"] = percentDecoded(url.section("url=", 1, 1));

    static const QHash<QString, int> tabs{{"index", 0}, {"learn", 1}, {"find", 2}};
    if (!act.isNull() && act.isEmpty()) return tip("敬请期待");
    if (tabs.contains(act)) {
        if (const auto& bar = AppDelegate::shared().tabBarController) bar->select(tabs[act]);
        return;
    }
    if (act == "share" || act == "ppt_list") return;
    if (act == "tel") return call(link["tel"]);
    if (act == "webh5") {
        platform::openOutside(percentDecoded(link["url"]));
        return;
    }
    if (act == "login") return signIn();
    if (const auto action = actions().constFind(act); action != actions().constEnd())
        return openScreen(*action, link);
    tip("请升级最新版本");
}

void LXSkipUrlViewController::openScreen(const Action& action, const Parameters& parameters) {
    const auto source = source_.lock();
    if (!source) return;
    auto fields = action.fields(parameters);
    if (fields.contains("isCreatePractice"))
        fields["popToViewController"] =
            QVariant::fromValue(std::weak_ptr<LXViewController>(source));
    const auto screen = screens::make(action.screen, fields);
    screen->hidesTabBarWhenPushed = true;
    source->pushView(screen);
    if (action.event)
        platform::Partners::shared().analytics->event(action.eventName, action.event(parameters));
}

void LXSkipUrlViewController::openPage(const QString& address, bool hidesTabBar) {
    const auto source = source_.lock();
    if (!source) return;
    const auto page = screens::make("LXWebViewController", {{"urlString", address}});
    page->hidesTabBarWhenPushed = hidesTabBar;
    source->pushView(page);
}

void LXSkipUrlViewController::signIn() {
    if (UserDataCenter::defaultCenter().isLogined()) return ui::toast("您已经登录");
    const auto source = source_.lock();
    if (!source || !source->navigation()) return;
    auto* stack = source->navigation();
    if (screens::is(stack->root(), "LXLoginViewController")) return stack->popToRoot();
    stack->popToRoot(false);
    if (auto* visible = AppDelegate::shared().visibleScreen())
        visible->present(
            std::make_shared<ui::NavigationStack>(screens::make("LXLoginViewController")));
}

void LXSkipUrlViewController::call(const QString& number) {
    ui::show(ui::Alert{.title = {},
                       .message = number,
                       .buttons = {"取消", "呼叫"},
                       .onButton = [number](int button) {
                           if (button == 1) platform::openOutside(telephoneAddress(number));
                       }});
}
