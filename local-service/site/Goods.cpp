/*
 * Builds what the shop shows and sells: goods pages, joint offers, the home page of bought goods,
 * recommendations and two web pages. A goods lists item ids, whose first digit tells their kind;
 * courseItem() turns them into lessons, classes or papers. jointOffer() works out the state and
 * the summed price of an offer for one user, and the goods page, offer page and recommendations
 * rely on that result. goodsOfOffer() then splits the offer's price, so it must be given an offer
 * that came from jointOffer(). Nothing is cached here: rows are read from the service on each
 * request.
 */
#include "local-service/site/Goods.h"

#include "platform/core/Text.h"

namespace local {
namespace {

// These numbers go out as "type" in contents() and entry(), so the order and the start at 1 matter
// to the receiver.
enum Kind { Papers = 1, Live, Recorded };

// Only the first character counts: "3100" is recorded, "4100" is live, and anything else, even an
// empty id, counts as papers.
Kind kindOf(const QString& item) {
    return item.startsWith('3') ? Recorded : item.startsWith('4') ? Live : Papers;
}

/// The ids of the lessons, live classes and papers that a goods gives.
QStringList itemsOf(const QJsonObject& goods) {
    QStringList ids;
    for (const auto& tab : goods["tabs"].toArray()) ids += texts(tab.toObject()["items"]);
    // The tabs come before the extras. contents() takes its type from the first id and entriesOf()
    // its title from the first live class, so this order shows.
    return ids + texts(goods["with"]);
}

// Keeps the order of the full list, so the first id of a kind stays first.
QStringList itemsOf(const QJsonObject& goods, Kind kind) {
    QStringList ids;
    for (const auto& id : itemsOf(goods)) {
        if (kindOf(id) == kind) ids << id;
    }
    return ids;
}

/// The lessons and live classes of all these goods.
QStringList lessonsOf(const Service& service, const QStringList& goods) {
    const auto all = service.rows("goods");
    QStringList lessons;
    for (const auto& id : goods) {
        const auto entry = find(all, id);
        // Papers are left out, so having bought a paper that is also in a joint offer doesn't stop
        // the user from taking that offer.
        lessons += itemsOf(entry, Recorded) + itemsOf(entry, Live);
    }
    return lessons;
}

QJsonArray teachersOf(const Service& service, const QStringList& goods) {
    const auto all = service.rows("goods");
    QJsonArray teachers;
    QStringList seen;
    for (const auto& id : goods) {
        for (const auto& item : itemsOf(find(all, id))) {
            const auto teacher = courseItem(service, item)["teacherid"].toVariant().toString();
            // Items often share a teacher; each teacher is listed once, in the order in which the
            // items first name them.
            if (seen.contains(teacher)) continue;
            seen << teacher;
            teachers.append(find(service.rows("teachers"), teacher));
        }
    }
    return teachers;
}

/// Where the user chooses one subject of a group, the chosen one counts.
int subjectOf(const QJsonObject& goods, const QJsonObject* user) {
    static const QMap<int, QStringList> groups{{300, {"301", "302", "303"}},
                                               {400, {"401", "402", "303"}}};
    const int subject = goods["sid"].toInt();
    const auto chosen = user ? (*user)["subids"].toString().split(',') : QStringList();
    // A subject that isn't a group has no entry, so the loop is skipped and the goods' own subject
    // is returned. For a goods with sid 300 and a user with subids "101,302" the result is 302;
    // without a user it stays 300.
    for (const auto& id : groups.value(subject)) {
        if (chosen.contains(id)) return id.toInt();
    }
    return subject;
}

QJsonObject contents(const Service& service, const QJsonObject& goods, int subject,
                     const QJsonObject* user) {
    // Tab ids count from 1, because the size is read before the tab is appended.
    QJsonArray tabs;
    for (const auto& entry : objects(goods["tabs"])) {
        QJsonArray items;
        for (const auto& id : texts(entry["items"])) items.append(courseItem(service, id, user));
        tabs.append(QJsonObject{
            {"id", QString::number(tabs.size() + 1)}, {"name", entry["name"]}, {"list", items}});
    }

    QJsonArray privileges;
    const auto sid = QString::number(subject);
    // The question bank is looked up by the chosen subject, so one goods can offer practice to one
    // user and not to another.
    const bool hasQuestions = !service.content("practice/" + sid).isEmpty();
    // An empty value means that the goods has nothing to put in that place, which the loop below
    // takes as a reason to drop the privilege.
    const QMap<QString, QString> values{{"{id}", goods["id"].toString()},
                                        {"{sid}", sid},
                                        {"{practice}", hasQuestions ? sid : ""},
                                        {"{live}", itemsOf(goods, Live).join(',')},
                                        {"{papers}", itemsOf(goods, Papers).join(',')}};
    for (auto privilege : objects(service.rows("services"))) {
        auto url = privilege["url"].toString();
        bool isOffered = true;
        for (auto value = values.begin(); value != values.end(); ++value) {
            // This test has to come before the replacement, which removes the placeholder it looks
            // for. A link with {live} is dropped for a goods without live classes, while a link
            // without placeholders is kept for all goods.
            isOffered = isOffered && !(url.contains(value.key()) && value->isEmpty());
            url.replace(value.key(), *value);
        }
        if (!isOffered) continue;
        privilege["url"] = url;
        privilege["img"] = pictureLink("icon", privilege["name"].toString()) + "?w=120&h=120";
        privileges.append(privilege);
    }

    // value(0) gives an empty id for a goods without items, so the type falls back to papers
    // instead of reading past the end of the list.
    const auto kind = kindOf(itemsOf(goods).value(0));
    return {{"info", QJsonObject{{"title", "课程内容"}, {"type", kind}, {"tabs", tabs}}},
            {"servers", QJsonObject{{"title", "课程特权"}, {"list", privileges}}}};
}

QJsonObject introduction(const Service& service, const QJsonObject& goods) {
    const auto id = goods["id"].toString();
    // The name and the selling points travel in the picture link, joined by bars. The size in that
    // link, 750 by 900, is repeated in w and h below and must be changed together with them.
    const auto poster = goods["name"].toString() + "|" + texts(goods["points"]).join('|');
    return {
        {"tab", QJsonArray{"课程简介", "课程服务"}},
        {"attribute", QJsonObject{{"title", "课程特色"}, {"list", goods["points"]}}},
        {"teachers", QJsonObject{{"title", "授课老师"}, {"list", teachersOf(service, {id})}}},
        {"intro", QJsonObject{{"title", "课程介绍"},
                              {"list", goods["intro"]},
                              {"img", pictureLink("poster", poster) + "?w=750&h=900"},
                              {"w", 750},
                              {"h", 900},
                              {"h5url", QJsonObject{{"name", "查看图文详情"},
                                                    {"url", pageLink("/shop/about?id=" + id)}}}}}};
}

bool isRunning(const QJsonObject& offer) {
    // Both sides are Unix times in seconds. An offer without a numeric end time reads as 0 and so
    // counts as over.
    return offer["endtime"].toDouble() > platform::Clock::unixTime();
}

/// The running offers for a goods alone.
QJsonArray offersOf(const Service& service, const QString& goods) {
    QJsonArray offers;
    for (const auto& offer : objects(service.rows("offers"))) {
        // Comparing with a list of exactly one id leaves joint offers out, even if they contain
        // this goods.
        if (texts(offer["goods"]) == QStringList{goods} && isRunning(offer)) offers.append(offer);
    }
    return offers;
}

/// The joint offers that contain a goods and that the user can take.
QJsonArray jointOffersOf(const Service& service, const QString& goods, const QJsonObject* user) {
    QJsonArray offers;
    for (const auto& entry : objects(service.rows("offers"))) {
        const auto offer = jointOffer(service, entry["id"].toString(), user);
        // An offer for a single goods comes back from jointOffer() as an empty object, whose
        // missing state doesn't equal OnSale, so it drops out here without a test of its own.
        if (offer["state"] == OnSale && texts(offer["goods"]).contains(goods)) offers.append(offer);
    }
    return offers;
}

QJsonObject goodsPage(Service& service, const Request& request) {
    const auto id = request["id"];
    const auto goods = find(service.rows("goods"), id);
    if (goods.isEmpty()) return refusal("该商品不存在或已下架");
    const auto* user = service.user(request);
    const bool isBought = boughtGoods(user).contains(id);
    // The header and the privileges both use this one result, so that the page and its links agree
    // on the subject.
    const int subject = subjectOf(goods, user);

    // The header starts as the row that carts and offers use too; the fields below exist only on
    // this page.
    auto header = goodsRow(service, id);
    header["type"] = 1;
    header["isbuy"] = int(isBought);
    header["isjoint"] = goods["isjoint"].toInt();
    header["sid"] = subject;
    // Counted from the current date on each request, so the deadline moves along and stays a year
    // ahead.
    header["deadline"] = platform::Clock::date().addYears(1).toSecsSinceEpoch();
    header["h5url"] = consultation();
    return success(
        {}, {{"header", header},
             {"body", introduction(service, goods)},
             {"service", contents(service, goods, subject, user)},
             {"activitys", QJsonObject{{"goodsactivity", offersOf(service, id)},
                                       {"nohitlbactivity", jointOffersOf(service, id, user)}}},
             {"h5url", consultation()},
             {"cartcount", user ? int((*user)["cart"].toArray().size()) : 0}});
}

QJsonObject offerPage(Service& service, const Request& request) {
    // The user is passed on because the state in "info" depends on what they have bought already.
    const auto offer = jointOffer(service, request["id"], service.user(request));
    if (offer.isEmpty()) return refusal("活动不存在或已结束");
    return success(
        {}, {{"info", offer}, {"list", goodsOfOffer(service, offer)}, {"h5url", consultation()}});
}

QJsonObject entry(Kind kind, const QString& title, const QString& info, const QString& url) {
    // A new kind needs a name here as well, since looking up a missing key in this constant map
    // gives an empty string.
    static const QMap<Kind, QString> names{
        {Papers, "测评"}, {Live, "直播课"}, {Recorded, "录播课"}};
    return {{"type", kind}, {"tname", names[kind]}, {"title", title}, {"info", info}, {"url", url}};
}

/// The ways into a bought goods.
QJsonArray entriesOf(const Service& service, const QJsonObject& goods, const QJsonObject* user) {
    QJsonArray entries;
    for (const auto& id : itemsOf(goods, Recorded)) {
        // The user is needed here: courseItem() adds the rate only when it gets one.
        const auto item = courseItem(service, id, user);
        // recordedLessons() refuses a series in this state, so an entry for it would lead nowhere.
        if (item["state"] == 1) continue;
        entries.append(entry(
            Recorded, item["name"].toString(),
            QString("共%1课时 · 已学%2%")
                .arg(item["nums"].toString(), platform::format("%.0f", item["rate"].toDouble())),
            actionLink("video_topic&id=" + id)));
    }
    const auto subject = "&sid=" + QString::number(goods["sid"].toInt());
    // All live classes share one entry. The first one gives the title and the lesson on air, or
    // else the number of lessons, while the link carries the ids of them all.
    if (const auto live = itemsOf(goods, Live); !live.isEmpty()) {
        const auto item = courseItem(service, live[0]);
        const auto lesson = item["cname"].toString();
        entries.append(entry(
            Live, item["name"].toString(),
            lesson.isEmpty() ? "共" + item["nums"].toString() + "课时" : "正在直播：" + lesson,
            actionLink("live_list&ids=" + live.join(',') + subject)));
    }
    // Papers share one entry too, which only counts them: three ids give "共3套试卷".
    if (const auto papers = itemsOf(goods, Papers); !papers.isEmpty())
        entries.append(entry(Papers, "阶段测评", QString("共%1套试卷").arg(papers.size()),
                             actionLink("exam_list&ids=" + papers.join(',') + subject)));
    return entries;
}

QJsonObject studyHome(Service& service, const Request& request) {
    QJsonArray list;
    const auto* user = service.user(request);
    // The list keeps the order of boughtGoods(), which puts the latest purchase first.
    for (const auto& id : boughtGoods(user)) {
        const auto goods = find(service.rows("goods"), id);
        list.append(QJsonObject{{"id", id},
                                {"template", goods["template"]},
                                {"name", goods["name"]},
                                {"results", entriesOf(service, goods, user)}});
    }
    return success(
        {}, {{"list", list},
             {"total", list.size()},
             {"ads", service.rows("ads")},
             {"h5url", QJsonObject{{"name", "选课中心"}, {"url", pageLink("/shop/center")}}}});
}

// An empty joint offer means that the id names a single goods. That one test picks the title
// field, the type, the link and the goods whose teachers are shown.
QJsonObject recommendation(const Service& service, const QString& id, const QJsonObject& joint) {
    const auto offers = offersOf(service, id);
    const auto row = joint.isEmpty() ? goodsRow(service, id) : joint;
    // first() on an empty array gives an undefined value, which becomes an empty object, so a
    // goods without a running offer simply has no end time.
    const auto offer = joint.isEmpty() ? offers.first().toObject() : joint;
    const auto goods = joint.isEmpty() ? QStringList{id} : texts(joint["goods"]);
    return {{"name", row[joint.isEmpty() ? "name" : "title"]},
            {"price", row["price"]},
            {"type", joint.isEmpty() ? 1 : 2},
            {"isxs", !offers.isEmpty()},
            {"atime", offer["endtime"]},
            {"url", actionLink((joint.isEmpty() ? "good_topic&id=" : "activity_topic&id=") + id)},
            {"teachers", teachersOf(service, goods)}};
}

QJsonObject recommendations(Service& service, const Request& request) {
    const auto* user = service.user(request);
    QJsonArray sections;
    for (auto section : objects(service.rows("recommended"))) {
        QJsonArray cards;
        // take() reads the ids and also removes them from the section, which is sent out with the
        // finished cards instead.
        for (const auto& id : texts(section.take("goods"))) {
            const auto joint = jointOffer(service, id, user);
            // The ids may name goods or joint offers. An empty result stands for a goods and is
            // shown; a joint offer that is over or partly owned is left out.
            if (joint.isEmpty() || joint["state"] == OnSale)
                cards.append(recommendation(service, id, joint));
        }
        // A section whose cards were all dropped would be a bare heading.
        if (cards.isEmpty()) continue;
        section["list"] = cards;
        section["h5url"] = QJsonObject{{"name", "更多"}, {"url", pageLink("/shop/center")}};
        sections.append(section);
    }
    return success({}, {{"list", sections}, {"ads", service.rows("ads")}});
}

/// The lessons of a goods that anybody may watch.
QJsonObject trialLessons(const Service& service, const Request& request) {
    QJsonArray free;
    for (const auto& series : itemsOf(find(service.rows("goods"), request["gid"]), Recorded)) {
        Request lessons;
        // The lessons are asked for through the service itself, so that the rule for free ones
        // stays in recordedLessons(). The path must match the one registered in addLessons().
        lessons.path = "/course/video/get";
        lessons.fields["subjectid"] = series;
        for (const auto& chapter : objects(service.ask(lessons)["res"].toObject()["list"])) {
            for (const auto& lesson : chapter["sub"].toArray()) {
                // The flag is the number 0 or 1. QJsonValue::toBool() gives false for any number,
                // so the value has to go through QVariant first.
                if (lesson.toObject()["isfree"].toVariant().toBool()) free.append(lesson);
            }
        }
    }
    return success({}, {{"list", free}});
}

Answer aboutPage(const Service& service, const Request& request) {
    const auto goods = find(service.rows("goods"), request["id"]);
    if (goods.isEmpty()) return notFound();
    const auto name = goods["name"].toString();
    QString body = "<img src='/pictures/cover/" + name + "?w=750&h=400'>";
    // HTML allows the end tags of paragraphs and list items to be left out, so only the list
    // itself is closed.
    for (const auto& line : texts(goods["intro"])) body += "<p>" + line;
    body += "<ul>";
    for (const auto& line : texts(goods["points"])) body += "<li>" + line;
    return {.body = webPage(name, body + "</ul>")};
}

Answer centerPage(const Service& service) {
    QString body;
    for (const auto& entry : objects(service.rows("goods"))) {
        const auto row = goodsRow(service, entry["id"].toString());
        // The state comes from the row and not from the entry, because goodsRow() fills in 1 where
        // the file gives none. Goods marked isjoint are not listed on their own.
        if (row["state"] == 1 && entry["isjoint"] != 1)
            body += QString("<a href='%1'>%2<b>￥%3</b></a>")
                        .arg(actionLink("good_topic&id=" + row["id"].toString()),
                             row["name"].toString(), row["price"].toString());
    }
    return {.body = webPage("选课中心", body)};
}

/// The same wherever a goods is shown; some have none beside their own price.
QString marketPrice(const QJsonObject& goods) {
    const auto price = goods["oprice"].toString();
    // Takes the goods' own price when the field is missing or blank, so the sums and shares below
    // have a number to work with.
    return platform::isBlank(price) ? goods["price"].toString() : price;
}

} // namespace

QJsonObject goodsRow(const Service& service, const QString& id) {
    const auto goods = find(service.rows("goods"), id);
    if (goods.isEmpty()) return {};
    // On sale unless the file says otherwise: "state" is among the copied fields and replaces this
    // value.
    QJsonObject row{{"state", 1}};
    for (const auto field : {"id", "name", "template", "price", "oprice", "state"}) {
        // Without this check a missing state would overwrite the default above.
        if (goods.contains(field)) row[field] = goods[field];
    }
    return row;
}

QJsonObject jointOffer(const Service& service, const QString& id, const QJsonObject* user) {
    auto offer = find(service.rows("offers"), id);
    const auto goods = texts(offer["goods"]);
    // Covers an unknown id as well, since it has no goods, and an offer for one goods, which
    // offersOf() handles.
    if (goods.size() < 2) return {};
    double sum = 0;
    for (const auto& part : goods) sum += marketPrice(goodsRow(service, part)).toDouble();
    offer["oprice"] = sum;
    const auto owned = lessonsOf(service, boughtGoods(user));
    const bool isPartOwned = std::ranges::any_of(
        lessonsOf(service, goods), [&](const QString& lesson) { return owned.contains(lesson); });
    // Time is tested first, so an offer that has ended and is partly owned counts as over. One
    // shared lesson or live class is enough to make a running offer not for sale.
    offer["state"] = !isRunning(offer) ? Over : isPartOwned ? NotForSale : OnSale;
    return offer;
}

QStringList subjectsOf(const Service& service, const QString& goods) {
    QStringList subjects;
    for (const auto& id : itemsOf(find(service.rows("goods"), goods)))
        subjects << courseItem(service, id)["sid"].toString();
    // Several items may teach one subject; the first mention keeps its place.
    subjects.removeDuplicates();
    return subjects;
}

QJsonArray goodsOfOffer(const Service& service, const QJsonObject& offer) {
    const auto ids = texts(offer["goods"]);
    const int price = offer["price"].toString().toInt();
    // What is still to be shared out. The last goods takes the remainder, so rounding down loses
    // nothing: a price of 100 over three goods of equal value gives 33, 33 and 34.
    int left = price;
    QJsonArray list;
    for (const auto& id : ids) {
        auto goods = goodsRow(service, id);
        // Must be set before the price is replaced below, because marketPrice() may fall back to
        // that price.
        goods["oprice"] = marketPrice(goods);
        const double weight = marketPrice(goods).toDouble() / offer["oprice"].toDouble();
        const int share = id == ids.last() ? left : int(price * weight);
        left -= share;
        goods["price"] = QString::number(share);
        list.append(goods);
    }
    return list;
}

void addGoods(Service& service) {
    service.handle("/shop/goods/get", [&](const Request& r) { return goodsPage(service, r); });
    service.handle("/shop/goods/getserver", [&](const Request& r) {
        const auto page = goodsPage(service, r);
        // Builds the whole goods page and passes on just one part; a refusal goes through
        // unchanged.
        return page["state"] == 1 ? success({}, {{"service", page["res"]["service"]}}) : page;
    });
    service.handle("/shop/activity/get", [&](const Request& r) { return offerPage(service, r); });
    service.handle("/shop/goods/purchased",
                   [&](const Request& r) { return studyHome(service, r); });
    service.handle("/shop/goods/listindex",
                   [&](const Request& r) { return recommendations(service, r); });
    service.handle("/course/video/freelist",
                   [&](const Request& r) { return trialLessons(service, r); });
    service.handle("/course/teacher/get", [&](const Request& r) {
        const auto teacher = find(service.rows("teachers"), r["id"]);
        return teacher.isEmpty() ? refusal("没有找到这位老师") : success({}, teacher);
    });
    // Pages return a complete Answer with HTML, while the handlers above return JSON objects.
    service.page("/shop/about", [&](const Request& r) { return aboutPage(service, r); });
    service.page("/shop/center", [&](const Request&) { return centerPage(service); });
}

} // namespace local
