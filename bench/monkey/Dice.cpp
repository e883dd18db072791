/*
 * Turns the draws of one random engine into points, texts, links and damaged JSON. The shape of a
 * value is picked first and its details after it, often by one method calling another: a link
 * takes its IDs from id(), which now and then falls back on text(). All draws share one sequence,
 * so a call added or left out changes everything that follows for the same seed.
 */
#include "bench/monkey/Dice.h"

#include <QJsonArray>
#include <QJsonObject>

#include "app/LXSkipUrlViewController.h"
#include "app/Links.h"

QPointF Dice::pointIn(const QRectF& area) {
    // Keeps 5% away from every edge: in a width of 320 the offset lies between 16 and 304.
    return {area.x() + area.width() * between(5, 95) / 100,
            area.y() + area.height() * between(5, 95) / 100};
}

QString Dice::text() {
    // Strains number parsing, format strings, markup and text direction. The last two hold half a
    // surrogate pair and a zero character.
    static const QStringList texts{"京华",
                                   "老师，这道题怎么做？",
                                   "7",
                                   "-1",
                                   "99999999999999999999",
                                   "   ",
                                   "\n\r\n\t",
                                   "%s%n%1%@%",
                                   "'; DROP TABLE x; --",
                                   "../../x",
                                   "<b><img src='x'></font>&amp;&#0;]]>",
                                   "[img]x[/img][/",
                                   "\"\\{}",
                                   "a=1&b=2#+",
                                   "😀👨‍👩‍👧",
                                   "\u202eمرحبا e\u0301\u0301\u200b\ufffc",
                                   QString(QChar(0xd83d)),
                                   QString(QChar(0)) + "\x01\x7f"};
    const auto text = oneOf(texts);
    // Long texts aim at 600 letters, or one time in eight at 20000: "7" is repeated 600 times, a
    // text of two letters 300 times. No entry may be empty, as its size is the divisor.
    return oneIn(10) ? text.repeated((oneIn(8) ? 20'000 : 600) / text.size()) : text;
}

QString Dice::fittingText(const QString& placeholder) {
    // The first match wins: a placeholder that names both the code and the phone gets "1234".
    if (placeholder.contains("验证码")) return "1234";
    if (placeholder.contains("密码")) return "123456";
    if (placeholder.contains("兑换码")) return "KAOYAN";
    if (placeholder.contains("关键词") || placeholder.contains("搜索")) return "京华";
    if (placeholder.contains("／用户名")) return oneIn(3) ? "新同学" : "小雨";
    // Both kinds have eleven digits, the second as seven fixed ones and four drawn.
    if (placeholder.contains("手机"))
        return oneIn(2) ? "13800138000" : QString::number(between(1000, 9999)).prepend("1370000");
    return QString("同学%1写的").arg(between(1, 999));
}

QString Dice::id(int least, int most) {
    return oneIn(15) ? text().left(40) : QString::number(between(least, most));
}

QString Dice::link(const QString& host) {
    // Of what the sample world has; the other actions take a subject.
    static const QHash<QString, std::pair<int, int>> ids{{"good_topic", {101, 123}},
                                                         {"order_topic", {7001, 7015}},
                                                         {"activity_topic", {611, 614}},
                                                         {"live_topic", {401, 407}},
                                                         {"video_topic", {301, 313}}};
    const auto action = oneOf(LXSkipUrlViewController::actions());
    // Actions without an entry get IDs from 1 to 3.
    const auto [least, most] = ids.value(action, {1, 3});
    const QString lessons = action == "exam_list" ? "501,502,504" : "401,402,403";
    const auto page = oneOf(QStringList{"/find/calendar", "/find/stories", "/service/chat",
                                        "/shop/center", "/user/look", "/nothing"});
    return ownScheme + "act=" + (oneIn(25) ? text().left(40) : action) + "&id=" + id(least, most) +
           "&type=" + id(1, 3) + "&sid=" + id(1, 3) + "&ids=" + lessons + "&tel=" + id(110, 120) +
           "&url=http://" + host + page;
}

QJsonValue Dice::spoilt(const QJsonValue& value) {
    // The chance applies anew at each level. A part replaced here is not entered any more.
    if (oneIn(12)) return oneOf(QJsonArray{QJsonValue(), QJsonArray(), "", "0", "-1", "9999"});
    if (value.isObject()) {
        auto object = value.toObject();
        // The loop variable is a reference object of Qt even without &, so the assignment writes
        // into the object. The array below works alike.
        for (auto member : object) member = spoilt(member);
        return object;
    }
    if (!value.isArray()) return value;
    auto array = value.toArray();
    for (auto element : array) element = spoilt(element);
    return array;
}
