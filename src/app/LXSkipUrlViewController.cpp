#include "app/LXSkipUrlViewController.h"

#include <QHash>

#include "api/client/UserDataCenter.h"
#include "app/AppDelegate.h"
#include "app/Links.h"
#include "app/Screens.h"
#include "platform/core/Text.h"
#include "platform/kits/Partners.h"
#include "platform/view/screens/Dialogs.h"

namespace {

const QString ownScheme = "velmar://?";
const QString sisterScheme = "kestrin://";

/// A link of the application, and the screen that it is followed from, if any.
struct Link {
    QString text;
    QMap<QString, QString> parameters;
    LXViewController* source;

    QString operator[](const QString& name) const { return parameters.value(name); }
    /// The number that the id opens with, as text.
    QString number() const { return QString::number(platform::intValue(parameters["id"])); }
};
using Action = std::function<void(const Link&)>;

void push(const Link& link, const QString& screen, const QVariantMap& fields = {}) {
    if (!link.source) return;
    const auto next = screens::make(screen, fields);
    next->hidesTabBarWhenPushed = true;
    link.source->pushView(next);
}

void count(const QString& event, const QVariantMap& attributes) {
    platform::Partners::shared().analytics->event(event, attributes);
}

void countPractice(const QString& name, const QString& subject) {
    count("lianxi", {{"action", name}, {"subject", name + "_" + subject}});
}

// What the table below is made of

Action tip(const QString& message) {
    return [=](const Link&) {
        ui::show(ui::Alert{.title = "提示", .message = message, .buttons = {"确定"}});
    };
}

Action tab(int index) {
    return [=](const Link&) {
        if (const auto& bar = AppDelegate::shared().tabBarController) bar->select(index);
    };
}

/// A screen that gets the link's id in one of its fields.
Action screen(const QString& name, const QString& idField = {}) {
    return [=](const Link& link) {
        push(link, name, idField.isNull() ? QVariantMap() : QVariantMap{{idField, link["id"]}});
    };
}

/// A list of the practice features for one subject.
Action practice(const QString& screen, const QString& name, const QVariantMap& fixed = {}) {
    return [=](const Link& link) {
        auto fields = fixed;
        fields["sid"] = link.number();
        push(link, screen, fields);
        countPractice(name, link.number());
    };
}

Action lessons(const QVariantMap& fixed) {
    return [=](const Link& link) {
        auto data = fixed;
        for (const auto key : {"ids", "sid"}) {
            if (link.parameters.contains(key)) data[key] = link[key];
        }
        push(link, "LXVideoLiveViewController", {{"dataDict", data}});
    };
}

void nothing(const Link&) {}

void openExamList(const Link& link) {
    static const QHash<int, QString> names{{1, "每日一练"}, {2, "历年真题"}, {3, "模考"}};
    const int type = platform::intValue(link["type"]);
    push(link, "LXExerciseListViewController", {{"myExerciseListType", type}, {"sid", link["id"]}});
    countPractice(names.value(type, ""), link["id"]);
}

void createPractice(const Link& link) {
    std::weak_ptr<LXViewController> source;
    if (link.source)
        source = std::static_pointer_cast<LXViewController>(link.source->shared_from_this());
    push(link, "LXPracticeViewController",
         {{"popToViewController", QVariant::fromValue(source)},
          {"isCreatePractice", true},
          {"collectionDic", QVariantMap{{"stype", "2"}, {"sid", link.number()}}}});
    countPractice("智能练习", link.number());
}

/// The page's address stands last in the link and keeps its own parameters.
void openPage(const Link& link) {
    push(link, "LXWebViewController",
         {{"urlString", percentDecoded(link.text.section("url=", 1, 1))}});
}

void openOutside(const Link& link) { platform::openOutside(percentDecoded(link["url"])); }

void scanCode(const Link& link) {
    push(link, "LXScanCodeViewController");
    count("find", {{"action", "扫一扫"}});
}

void call(const Link& link) {
    const auto number = link["tel"];
    ui::show(ui::Alert{.title = {},
                       .message = number,
                       .buttons = {"取消", "呼叫"},
                       .onButton = [number](int button) {
                           if (button == 1) platform::openOutside(telephoneAddress(number));
                       }});
}

void signIn(const Link& link) {
    if (UserDataCenter::defaultCenter().isLogined()) return ui::toast("您已经登录");
    if (!link.source || !link.source->navigation()) return;
    auto* stack = link.source->navigation();
    if (screens::is(stack->root(), "LXLoginViewController")) return stack->popToRoot();
    stack->popToRoot(false);
    if (auto* visible = AppDelegate::shared().visibleScreen())
        visible->present(
            std::make_shared<ui::NavigationStack>(screens::make("LXLoginViewController")));
}

/// By the link's "act".
const QHash<QString, Action> actions{
    {"", tip("敬请期待")},
    {"index", tab(0)},
    {"learn", tab(1)},
    {"find", tab(2)},
    {"learn_examlist", openExamList},
    {"learn_smarttiku", createPractice},
    {"learn_chapter",
     practice("LXSheetExamListViewController", "章节练习", {{"myExerciseListType", 0}})},
    {"learn_special", practice("LXEnglishExamListViewController", "专项练习")},
    {"learn_wrong",
     practice("LXSheetExamListViewController", "错题本", {{"myExerciseListType", 1}})},
    {"learn_coll",
     practice("LXSheetExamListViewController", "收藏夹", {{"myExerciseListType", 2}})},
    {"learn_record", practice("LXExerciseRecordListViewController", "练习记录")},
    {"good_topic", screen("LXStudyDetailViewController", "goodsID")},
    {"cart", screen("LXShoppingCartViewController")},
    {"order_my", screen("LXOrderListViewController")},
    {"order_topic", screen("LXOrderDetailViewController", "oid")},
    {"coupon", screen("LXCouponListViewController")},
    {"feedback", screen("LXCouponListViewController")},
    {"tel", call},
    {"share", nothing},
    {"ppt_list", nothing},
    {"h5", openPage},
    {"webh5", openOutside},
    {"qrcode", scanCode},
    {"activity_topic", screen("LXActivityDetailViewController", "activityID")},
    {"live_topic", screen("LXVideoLiveDetaiViewController", "lessonid")},
    {"live_list", lessons({{"type", "1"}, {"cellType", "2"}, {"isBuy", true}})},
    {"exam_list", lessons({{"type", "2"}, {"cellType", "1"}})},
    {"video_topic", screen("LXVideoStudyViewController", "subjectID")},
    {"ask_my", screen("LXMyAskListViewController", "selectSid")},
    {"login", signIn},
};

void openApplicationLink(const QString& url, LXViewController* source) {
    const auto query = url.section(ownScheme, 1, 1);
    const Link link{url, LXSkipUrlViewController::parametersWithSeparator("=", "&", query), source};
    if (platform::intValue(link["noclick"]) == 1) return ui::toast(link["msg"]);

    static const Action unknown = tip("请升级最新版本");
    const auto act = link.parameters.constFind("act");
    const auto action = act == link.parameters.constEnd() ? unknown : actions.value(*act, unknown);
    action(link);
}

} // namespace

LXSkipUrlViewController& LXSkipUrlViewController::defualtSkip() {
    static LXSkipUrlViewController router;
    return router;
}

void LXSkipUrlViewController::skipUrlWithUrl(const QString& url, LXViewController* viewController) {
    if (url.isEmpty()) return ui::toast("暂未开始");
    if (url.startsWith(ownScheme)) return openApplicationLink(url, viewController);
    if (url.startsWith(sisterScheme)) {
        platform::openOutside(url);
        return;
    }
    if (!viewController) return;
    const auto page = screens::make("LXWebViewController", {{"urlString", percentDecoded(url)}});
    page->hidesTabBarWhenPushed = !url.startsWith("https://");
    viewController->pushView(page);
}

QMap<QString, QString> LXSkipUrlViewController::parametersWithSeparator(const QString& separator,
                                                                        const QString& delimiter,
                                                                        const QString& url) {
    QMap<QString, QString> parameters;
    for (const auto& part : url.split(delimiter)) {
        const auto end = part.indexOf(separator);
        if (end >= 0) parameters[part.left(end)] = part.mid(end + separator.size());
    }
    return parameters;
}
