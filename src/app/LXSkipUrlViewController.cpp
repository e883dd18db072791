/*
 * Decides by the beginning of a link where it goes. The application's own links are split into
 * parameters, and their "act" picks a function from a table; the sister application's go to the
 * system, and the rest open as web pages. The table is built once from small factories such as
 * tab() and practice(), whose functions receive the link and its source screen only when it is
 * followed. What needs a screen to push from does nothing without one.
 */
#include "app/LXSkipUrlViewController.h"

#include <QHash>

#include "api/client/UserDataCenter.h"
#include "app/AppDelegate.h"
#include "app/Links.h"
#include "app/Usage.h"
#include "app/routes/AccountRoutes.h"
#include "app/routes/AppRoutes.h"
#include "app/routes/CourseRoutes.h"
#include "app/routes/LiveRoutes.h"
#include "app/routes/PracticeRoutes.h"
#include "app/routes/ShopRoutes.h"
#include "app/routes/VideoRoutes.h"
#include "platform/core/Addresses.h"
#include "platform/core/Text.h"
#include "platform/view/base/Window.h"
#include "platform/view/screens/Dialogs.h"

namespace {

/// A link of the application, and the screen that it is followed from, if any.
struct Link {
    // Kept whole beside the parameters, because openPage() cuts the page's address out of it.
    QString text;
    QMap<QString, QString> parameters;
    LXViewController* source;

    // A missing parameter reads as an empty text, so the actions needn't check for it.
    QString operator[](const QString& name) const { return parameters.value(name); }
    /// The number that the id opens with, as text.
    QString number() const { return QString::number(platform::intValue(parameters["id"])); }
};
using Action = std::function<void(const Link&)>;

void push(const Link& link, const auto& route) {
    // The source must also still be on its navigation stack; otherwise pushView() ignores the
    // screen.
    if (link.source) link.source->pushWithoutTabBar(screens::make(route));
}

void countPractice(const QString& name, const QString& subject) {
    // The subject carries the feature's name too: "专项练习" with subject 12 is counted as "专项练习_12".
    countEvent("lianxi", {{"action", name}, {"subject", name + "_" + subject}});
}

// What the table below is made of

/// Shows the alert over the screen in front, which may lie over the tabs.
void ask(const ui::Alert& alert) { ui::show(ui::Window::shared().topScreen(), alert); }

Action tip(const QString& message) {
    return [=](const Link&) { ask({.title = "提示", .message = message, .buttons = {"确定"}}); };
}

Action tab(int index) {
    // The index is captured, but the tab bar is looked up when the link is followed, since the
    // table is built before any main screen exists.
    return [=](const Link&) {
        if (const auto& bar = AppDelegate::shared().tabBarController) bar->select(index);
    };
}

template <class Route>
void openPlain(const Link& link) {
    push(link, Route{});
}

/// Opens a screen whose route begins with an id: the link's.
template <class Route>
void openWithId(const Link& link) {
    push(link, Route{link["id"]});
}

/// A list of the practice features for one subject.
template <class Route>
Action practice(const QString& name, const Route& fixed = {}) {
    // Captured by value, as the function stays in the table long after this call. Each link fills
    // a copy of the route, so nothing is left over for the next one.
    return [=](const Link& link) {
        auto route = fixed;
        route.sid = link.number();
        push(link, route);
        countPractice(name, route.sid);
    };
}

Action tree(const QString& name, routes::QuestionTree::Type type) {
    return practice(name, routes::QuestionTree{type, {}});
}

Action lessons(const routes::LiveList& fixed) {
    return [=](const Link& link) {
        // The fixed part tells the lists apart; "ids" and "sid" are passed on as they stand in the
        // link, without number().
        auto route = fixed;
        route.ids = link["ids"];
        route.sid = link["sid"];
        push(link, route);
    };
}

// For acts that are known but have no effect here. Left out of the table, they would show the
// upgrade message instead.
void nothing(const Link&) {}

void openExamList(const Link& link) {
    static const QHash<int, QString> names{{1, "每日一练"}, {2, "历年真题"}, {3, "模考"}};
    const int type = platform::intValue(link["type"]);
    // The list opens for other types as well; they are only counted under an empty name.
    push(link, routes::PaperList{type, link["id"]});
    countPractice(names.value(type, ""), link["id"]);
}

void createPractice(const Link& link) {
    // The source goes along as the screen to return to, and may be null; push() then drops the
    // route.
    push(link, routes::Practice{.isCreatePractice = true,
                                .collectionDic = {.stype = "2", .sid = link.number()},
                                .popToViewController = link.source});
    countPractice("智能练习", link.number());
}

/// The page's address stands last in the link and keeps its own parameters.
void openPage(const Link& link) {
    // Taken from the whole text, because the parameters are split at every "&". From
    // "act=h5&url=page?a=1&b=2" this gets "page?a=1&b=2", while link["url"] would end at "a=1".
    push(link, routes::WebPage{percentDecoded(link.text.section("url=", 1, 1))});
}

// Decoded only after the split, so an "&" inside the address has to be written as "%26".
void openOutside(const Link& link) { platform::openOutside(percentDecoded(link["url"])); }

void scanCode(const Link& link) {
    push(link, routes::Scanner{});
    countEvent("find", "action", "扫一扫");
}

void call(const Link& link) {
    const auto number = link["tel"];
    ask({.title = {},
         .message = number,
         .buttons = {"取消", "呼叫"},
         .onButton = [number](int button) {
             // Buttons count from 0, so 1 is "呼叫"; cancelling does nothing.
             if (button == 1) platform::openOutside(telephoneAddress(number));
         }});
}

void signIn(const Link& link) {
    if (UserDataCenter::defaultCenter().isLogined()) return ui::toast("您已经登录");
    if (!link.source || !link.source->navigation()) return;
    // Fetched once: popping to the root can take the source off the stack, so nothing below uses
    // it again.
    auto* stack = link.source->navigation();
    // A stack that already has the sign-in at its root only goes back to it, rather than
    // presenting a second one.
    if (screens::is<routes::SignIn>(stack->root())) return stack->popToRoot();
    stack->popToRoot(false);
    if (auto* visible = AppDelegate::shared().visibleScreen())
        visible->present(std::make_shared<ui::NavigationStack>(screens::make(routes::SignIn{})));
}

/// What a link does, by its "act".
const QMap<QString, Action> actionsByName{
    {"", tip("敬请期待")},
    {"index", tab(0)},
    {"learn", tab(1)},
    {"find", tab(2)},
    {"learn_examlist", openExamList},
    {"learn_smarttiku", createPractice},
    {"learn_chapter", tree("章节练习", routes::QuestionTree::Chapters)},
    {"learn_special", practice<routes::SpecialTopics>("专项练习")},
    {"learn_wrong", tree("错题本", routes::QuestionTree::WrongQuestions)},
    {"learn_coll", tree("收藏夹", routes::QuestionTree::Favourites)},
    {"learn_record", practice<routes::PracticeRecords>("练习记录")},
    {"good_topic", openWithId<routes::CourseDetail>},
    {"cart", openPlain<routes::Cart>},
    {"order_my", openPlain<routes::Orders>},
    {"order_topic", openWithId<routes::OrderDetail>},
    {"coupon", openPlain<routes::Coupons>},
    {"feedback", openPlain<routes::Coupons>},
    {"tel", call},
    {"share", nothing},
    {"ppt_list", nothing},
    {"h5", openPage},
    {"webh5", openOutside},
    {"qrcode", scanCode},
    {"activity_topic", openWithId<routes::JointOffer>},
    {"live_topic", openWithId<routes::LiveCourse>},
    {"live_list", lessons({.type = "1", .cellType = "2", .isBuy = true})},
    {"exam_list", lessons({.type = "2", .cellType = "1"})},
    {"video_topic", openWithId<routes::VideoStudy>},
    {"ask_my", openWithId<routes::MyQuestions>},
    {"login", signIn},
};

void openApplicationLink(const QString& url, LXViewController* source) {
    const auto query = url.section(ownScheme, 1, 1);
    const Link link{url, LXSkipUrlViewController::parametersWithSeparator("=", "&", query), source};
    // Comes before the act: such a link shows its message and opens nothing, whatever else it
    // says.
    if (platform::intValue(link["noclick"]) == 1) return ui::toast(link["msg"]);

    static const Action unknown = tip("请升级最新版本");
    const auto act = link.parameters.constFind("act");
    // No "act" at all, or one that isn't in the table, asks for an upgrade. An empty one, as in
    // "act=&id=3", is in the table and says "敬请期待".
    const auto action =
        act == link.parameters.constEnd() ? unknown : actionsByName.value(*act, unknown);
    action(link);
}

} // namespace

LXSkipUrlViewController& LXSkipUrlViewController::defualtSkip() {
    static LXSkipUrlViewController router;
    return router;
}

void LXSkipUrlViewController::skipUrlWithUrl(const QString& url, LXViewController* viewController) {
    // An empty address stands for something that hasn't begun, so it gets a message even without a
    // screen.
    if (url.isEmpty()) return ui::toast("暂未开始");
    if (url.startsWith(ownScheme)) return openApplicationLink(url, viewController);
    if (url.startsWith(sisterScheme())) {
        platform::openOutside(url);
        return;
    }
    if (!viewController) return;
    const auto page = screens::make(routes::WebPage{percentDecoded(url)});
    // Pages under https keep the tab bar, others hide it. Pages opened by "h5" go through push()
    // and hide it in either case.
    page->hidesTabBarWhenPushed = !url.startsWith("https://");
    viewController->pushView(page);
}

// In ascending order, as the map sorts its keys; the empty act comes first.
QStringList LXSkipUrlViewController::actions() { return actionsByName.keys(); }

QMap<QString, QString> LXSkipUrlViewController::parametersWithSeparator(const QString& separator,
                                                                        const QString& delimiter,
                                                                        const QString& url) {
    QMap<QString, QString> parameters;
    for (const auto& part : url.split(delimiter)) {
        // Only the first separator counts, so "a=b=c" gives "b=c" for "a". A part without one,
        // such as "act" alone, is left out, while "act=" gives an empty value.
        const auto end = part.indexOf(separator);
        if (end >= 0) parameters[part.left(end)] = part.mid(end + separator.size());
    }
    return parameters;
}
