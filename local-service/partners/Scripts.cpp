/*
 * Turns the id of a video into the script of a film: scenes with a heading, lines to show and
 * words to say. scriptOf looks at the first letter and hands the rest of the id to the explanation
 * of a question or to a lesson. Both look their data up in the service, name the teacher through
 * teacherOf and append the scenes in the order of the film. When the lookup finds nothing, they
 * return before the first scene, so the caller gets an empty script.
 */
#include "local-service/partners/Scripts.h"

#include <QRegularExpression>

#include "local-service/world/Lessons.h"
#include "local-service/world/QuestionBank.h"

namespace local {
namespace {

QString teacherOf(const Service& service, const QJsonObject& item) {
    const auto id = item["teacherid"].toVariant().toString();
    // Keeps what follows the last slash: "a/b/c.jpg" gives "c.jpg". An unknown teacher gives an
    // empty string.
    return find(service.rows("teachers"), id)["img"].toString().section('/', -1);
}

Script lessonScript(const Service& service, const Lesson& lesson) {
    if (lesson.name.isEmpty()) return {};
    const auto series = courseItem(service, lesson.series);
    const auto number = QString("第%1讲").arg(lesson.number);
    Script script{.teacher = teacherOf(service, series)};
    // The spoken name is the part of the picture's name before the first "|".
    script.scenes.append({lesson.name,
                          {series["name"].toString(), number},
                          "同学们好，我是" + script.teacher.section('|', 0, 0) + "。今天是" +
                              number + "：" + lesson.name + "。"});
    Scene chapter{.heading = lesson.chapter["name"].toString()};
    // Splitting takes the full stops away, so each sentence gets its own back. The one chapter
    // object is reused and its lines pile up: "A。B。" makes a scene that shows A and says A, then
    // one that shows A and B but says just B.
    for (const auto& sentence : lesson.chapter["text"].toString().split("。", Qt::SkipEmptyParts)) {
        chapter.said = sentence + "。";
        chapter.lines << chapter.said;
        script.scenes.append(chapter);
    }
    const auto points = texts(lesson.chapter["lessons"]);
    script.scenes.append({"本章考点", points, "本章的考点有：" + points.join("，") + "。"});
    // The last lesson has no next one: the string is then empty, and the farewell closes up
    // without a gap.
    const auto next = lesson.next.isEmpty() ? QString() : "下一讲：" + lesson.next + "。";
    script.scenes.append({"小结",
                          {"今天学习了" + lesson.name + "。", next},
                          "今天就讲到这里，课后请完成练习。" + next + "同学们再见。"});
    return script;
}

/// The text of a question, without its pictures.
QString textOf(const QJsonValue& items) {
    QString text;
    for (const auto& item : objects(items)) {
        if (item["type"] == "txt") text += item["value"].toString();
    }
    return text;
}

/// The id of a sub-question begins with the number of its subject, counted from 1000.
Script explanationScript(const Service& service, const QString& id) {
    // An id that begins with "1003" belongs to subject "3".
    const auto subject = QString::number(id.left(4).toInt() - 1000);
    const auto questions = QuestionBank(service, subject).questions(QStringList{id});
    // Has to come before first(), which needs a list that is not empty.
    if (questions.isEmpty()) return {};
    const auto part = partsOf(questions.first()).first();
    Script script;
    // The search goes on past items whose teacher has no picture, until one of the same subject
    // yields a name.
    for (const auto& item : objects(service.rows("items"))) {
        if (script.teacher.isEmpty() && item["sid"] == subject)
            script.teacher = teacherOf(service, item);
    }

    QStringList question{textOf(questions.first()["appcontent"]), textOf(part["appcontent"])};
    QStringList right;
    for (const auto& option : objects(part["answer"])) {
        const auto label = option["title"].toString();
        question << label + ". " + textOf(option["appcontent"]);
        if (option["state"] == 1) right << label;
    }
    // A question or part without text of its own would otherwise leave a blank line. Options stay,
    // as they hold at least their label.
    question.removeAll("");
    script.scenes.append(
        {"题目", question, "我们来看这道题。请先自己想一想，写下你的答案，再听讲解。"});

    // The voice knows neither formulas nor English.
    static const QRegularExpression unspeakable("[A-Za-z=]");
    const auto why = textOf(part["explain"].toObject()["appcontent"]);
    // Without an option marked as right there is no answer to announce, and the heading falls back
    // to the bare word for an explanation.
    const auto answer = right.isEmpty() ? QString("解析") : "答案：" + right.join("、");
    // The explanation is shown in full either way. If it contains something like "x=2", the voice
    // reads a fixed sentence in its place.
    script.scenes.append({answer,
                          {why},
                          answer + "。" +
                              (why.contains(unspeakable)
                                   ? "理由都写在这里，请一步一步对照自己的草稿。需要时可以暂停。"
                                   : why)});
    return script;
}

} // namespace

Script scriptOf(const Service& service, const QString& video) {
    const auto id = video.mid(1);
    if (video.startsWith('Q')) return explanationScript(service, id);
    return lessonScript(service, findLesson(service, id));
}

} // namespace local
