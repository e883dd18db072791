/*
 * Turns a recorded history into works, each a sheet with the options picked on it, and answers
 * questions about them. The constructor makes up picks that fit the recorded mistakes and hands
 * each work to keep(), which holds one work per sheet id and collects the wrong answers of
 * finished ones. No verdict is stored: outcome() compares the picks with the right options anew
 * for each count. The works are sorted once, after loading; keep() only appends, so later calls
 * should bring later times.
 */
#include "local-service/world/Student.h"

namespace local {
namespace {

QList<QJsonObject> partsOfSheet(const QJsonObject& sheet) {
    QList<QJsonObject> parts;
    for (const auto& question : objects(sheet["qlist"])) parts += partsOf(question);
    return parts;
}

/// The picks of somebody who errs in some of the questions and leaves others out.
QStringList picksFor(const QList<QJsonObject>& parts, const QJsonArray& wrong,
                     const QJsonArray& open) {
    QStringList picks;
    for (const auto& part : parts) {
        const auto right = rightOptions(part);
        if (right.isEmpty() || open.contains(part["num"])) continue;
        if (!wrong.contains(part["num"])) {
            picks += right;
            continue;
        }
        // One option whose state isn't 1 is enough to err; when there is none, nothing is picked
        // and the sub-question counts as Open.
        for (const auto& option : objects(part["answer"])) {
            if (option["state"] == 1) continue;
            picks << option["id"].toString();
            break;
        }
    }
    return picks;
}

} // namespace

Student::Student(const Service& service, const QString& uid) {
    const auto history = service.content("practice/history")[uid].toObject();
    for (auto subject = history.begin(); subject != history.end(); ++subject) {
        const QuestionBank bank(service, subject.key());
        QMap<int, QList<QJsonObject>> lists;
        for (const auto& paper : papers(service, bank)) lists[paper["list"].toInt()] << paper;
        for (const auto& work : objects(*subject)) {
            // A paper is named by its list and its position there, counted from 0: "2/1" is the
            // second paper of list 2.
            const auto place = work["paper"].toString().split('/');
            const auto paper = lists[place[0].toInt()].value(place[1].toInt());
            const auto sheet = sheetOf(paper, bank);
            const auto parts = partsOfSheet(sheet);
            keep({sheet, picksFor(parts, work["wrong"].toArray(), work["open"].toArray()),
                  work["at"].toInteger(), !work["unfinished"].toBool()});
            // These numbers count from 1 through the whole sheet, so 3 means parts[2].
            for (const auto number : work["liked"].toArray())
                favourites << parts.value(number.toInt() - 1)["id"].toString();
        }
    }
    std::ranges::sort(works_, {}, &Work::time);
}

QList<Work> Student::works(const QString& subject) const {
    QList<Work> works;
    for (const auto& work : works_) {
        if (headerOf(work.sheet)["sid"] == subject) works.prepend(work);
    }
    return works;
}

// The pointer leads into works_ and holds only until the next keep().
const Work* Student::work(const QString& sheet) const {
    for (const auto& work : works_) {
        if (headerOf(work.sheet)["id"] == sheet) return &work;
    }
    return nullptr;
}

QStringList Student::done() const {
    QStringList ids;
    for (const auto& work : works_) {
        for (const auto& part : partsOfSheet(work.sheet)) {
            if (outcome(part, work.picks) != Open) ids << part["id"].toString();
        }
    }
    ids.removeDuplicates();
    return ids;
}

void Student::keep(const Work& work) {
    // The older entry goes before the new one is added, so the argument must not be a reference
    // into works_, such as what work() points to.
    works_.removeIf(
        [id = headerOf(work.sheet)["id"]](const Work& w) { return headerOf(w.sheet)["id"] == id; });
    works_.append(work);
    if (!work.isFinished) return;
    for (const auto& part : partsOfSheet(work.sheet)) {
        const auto id = part["id"].toString();
        // An id stays here even when a later work gets the sub-question right.
        if (outcome(part, work.picks) == Wrong && !wrong.contains(id)) wrong << id;
    }
}

int Work::count(Outcome wanted) const {
    return int(std::ranges::count_if(partsOfSheet(sheet), [&](const QJsonObject& part) {
        return outcome(part, picks) == wanted;
    }));
}

int Work::answerable() const {
    return int(std::ranges::count_if(partsOfSheet(sheet), [](const QJsonObject& part) {
        return !rightOptions(part).isEmpty();
    }));
}

Outcome outcome(const QJsonObject& part, const QStringList& picks) {
    QStringList picked;
    // Walking through the options puts the picks in the order of the options, whatever order they
    // were made in. With a and c right, the picks c, a become a, c and are Right, while a alone is
    // Wrong. This needs rightOptions() to keep the same order.
    for (const auto& option : objects(part["answer"])) {
        const auto id = option["id"].toString();
        if (picks.contains(id)) picked << id;
    }
    return picked.isEmpty() ? Open : picked == rightOptions(part) ? Right : Wrong;
}

int percentRight(const QList<Work>& works) {
    int right = 0, all = 0;
    for (const auto& work : works) {
        right += work.count(Right);
        all += work.answerable();
    }
    // Larger sheets weigh more: 1 of 2 and 9 of 10 make 10 of 12, which is 83 after rounding down,
    // not the mean of 70.
    return all ? 100 * right / all : 0;
}

} // namespace local
