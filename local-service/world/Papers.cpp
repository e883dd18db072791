/*
 * Makes the lists of papers of a subject and the sheets of questions behind them. Nothing is
 * stored: rows come from the clock, the content files and the question bank, and what looks random
 * is derived from the id of the paper. papers() gathers the rows, and sheetOf() later reads
 * "from", "as" and "countdown" in such a row to choose the questions. sheetWith() then numbers
 * them and puts header and questions together.
 */
#include "local-service/world/Papers.h"

#include <random>

namespace local {
namespace {

constexpr int daysOfPractice = 300;
constexpr int firstYear = 2010;

/// A number that belongs to the paper.
int chance(const QString& id, int below) { return int(qHash(id) % uint(below)); }

QJsonObject paper(int list, const QString& id, const QuestionBank& bank, const QString& title,
                  qint64 start) {
    // Before its start a paper shows 0 participants and "--". Afterwards the hash of the id gives
    // 600 to 9599 participants and a rate of 45% to 79%, the same whenever the row is made again.
    const bool hasBegun = start <= qint64(platform::Clock::unixTime());
    return {{"list", list},
            {"id", id},
            {"sid", bank.id()},
            {"title", title},
            {"typeid", list == 3 ? "3" : "0"},
            {"countdown", int(list == 3)},
            {"starttime", start},
            {"year", platform::Clock::date().toString("yyyy")},
            {"timers", bank.subject()["minutes"].toVariant().toString()},
            {"utotal", hasBegun ? 600 + chance(id, 9000) : 0},
            {"arpercent", hasBegun ? QString("%1%").arg(45 + chance(id, 35)) : "--"},
            {"allow", 1}};
}

/// Each day has a chapter, of those with questions that can be answered here.
void addDailyPractice(QList<QJsonObject>& papers, const QuestionBank& bank) {
    // Parts with at least one right option. The tree made from their ids leaves out chapters that
    // have none, so no day gets a chapter without something to answer.
    QStringList answerable;
    for (const auto& question : bank.questions()) {
        for (const auto& part : partsOf(question)) {
            if (!rightOptions(part).isEmpty()) answerable << part["id"].toString();
        }
    }
    QList<QJsonObject> chapters;
    for (const auto& book : objects(bank.tree(answerable, {}))) chapters += objects(book["sub"]);
    for (int day = 0; day < daysOfPractice; ++day) {
        const auto date = platform::Clock::date().date().addDays(-day);
        // Counting by the date and not by the loop keeps a day's chapter the same tomorrow, when
        // that day is one further down the list. With 7 chapters, Julian day 2460000 takes index 4
        // and the day after it index 5.
        const auto chapter = chapters[date.toJulianDay() % chapters.size()];
        auto row =
            paper(1, bank.id() + date.toString("yyyyMMdd"), bank,
                  "每日一练：" + chapter["name"].toString(), date.startOfDay().toSecsSinceEpoch());
        row["timers"] = "10";
        row["intro"] = "每天十分钟，弄懂一个考点。交卷后可以查看解析，做错的题会收进错题本。";
        // The id of the chapter makes sheetOf take the questions of that chapter instead of
        // putting an exam together.
        row["from"] = chapter["id"];
        papers.append(row);
    }
}

const QString pastPaperIntro =
    "建议在三小时内一次做完，中途不翻资料，再用同样长的时间对照解析订正。";

void addPastPapers(QList<QJsonObject>& papers, const QuestionBank& bank) {
    const int thisYear = platform::Clock::date().date().year();
    for (int year = thisYear; year >= firstYear; --year) {
        // A paper is named after the year that follows its exam: that of 2020 starts on 22
        // December 2019. This year's has therefore begun already.
        auto row = paper(2, bank.id() + QString::number(year), bank,
                         QString("%1年考研%2真题").arg(year).arg(bank.subject()["name"].toString()),
                         QDate(year - 1, 12, 22).startOfDay().toSecsSinceEpoch());
        row["year"] = QString::number(year);
        row["intro"] = pastPaperIntro;
        papers.append(row);
    }
}

void addMockExams(QList<QJsonObject>& papers, const Service& service, const QuestionBank& bank) {
    const auto mocks = service.rows("practice/mocks");
    // Goes backwards through the file, so its last entry comes first. The id holds the place in
    // the file, counted from 1, and also decides which questions are drawn; moving an entry
    // changes both.
    for (auto i = mocks.size(); i > 0; --i) {
        const auto mock = mocks[i - 1].toObject();
        const auto now = platform::Clock::unixTime();
        auto row = paper(3, bank.id() + "9" + QString::number(i), bank,
                         bank.subject()["name"].toString() + mock["name"].toString(),
                         mock["starttime"].toInteger());
        row["endtime"] = mock["endtime"];
        // 0 before the start, 1 while the exam runs, 2 from the very second of its end.
        row["mkstate"] = now < mock["starttime"].toDouble() ? 0
                         : now < mock["endtime"].toDouble() ? 1
                                                            : 2;
        row["intro"] =
            "全国统一命题、统一计时。开始后请一次答完，时间到将自动交卷；成绩按正确率排名。";
        row["allow"] = 0;
        papers.append(row);
    }
}

void addPapersOfCourses(QList<QJsonObject>& papers, const Service& service,
                        const QuestionBank& bank) {
    for (const auto& item : objects(service.rows("items"))) {
        // Of the items, those whose id starts with 5 are papers here, and the bank knows one
        // subject.
        if (!item["id"].toString().startsWith('5') || item["sid"] != bank.id()) continue;
        auto row = paper(0, item["id"].toString(), bank, item["name"].toString(),
                         item["starttime"].toInteger());
        // A countdown of 1 makes sheetOf add the sections of an exam.
        if (item["timed"].toBool()) row["countdown"] = row["typeid"] = 1;
        if (item.contains("from")) {
            // The item gives the name of a place in the books; sheetOf needs its id.
            row["from"] = bank.placeNamed(item["from"].toString());
            row["timers"] = "40";
        }
        row["mkstate"] = item["state"].toInt() - 1;
        row["intro"] =
            "本卷由任课老师命题，用来检查这一阶段的学习。做完后请认真阅读解析，不懂的题可以在答疑区"
            "提问。";
        if (item.contains("as")) { // a past paper, which is also among those of the subject
            row["as"] = item["as"];
            row["intro"] = pastPaperIntro;
        }
        papers.append(row);
    }
}

/// For each type of questions as many as an exam has.
QList<QJsonObject> examQuestions(const QString& paper, const QuestionBank& bank) {
    QList<QJsonObject> chosen;
    // The seed comes from the paper, so it gets the same questions again as long as the bank stays
    // as it is. One generator serves the types in turn, so a change to an earlier type can also
    // alter the choice in later ones.
    std::mt19937 random(uint(qHash(paper)));
    for (const auto& type : objects(bank.types())) {
        QList<QJsonObject> fitting;
        for (const auto& question : bank.questions()) {
            if (question["typeid"] == type["id"]) fitting.append(question);
        }
        std::ranges::shuffle(fitting, random);
        // Where the bank has fewer questions than the exam asks for, it takes what there is: 7
        // fitting for a count of 10 give 7.
        chosen += fitting.first(std::min<qsizetype>(fitting.size(), type["count"].toInt()));
    }
    return chosen;
}

/// The sections of an exam.
QJsonArray sections(const QList<QJsonObject>& questions, const QuestionBank& bank) {
    QJsonArray sections;
    for (const auto& type : objects(bank.types())) {
        int count = 0;
        for (const auto& question : questions) {
            // Counts parts, not questions, since parts are what is numbered and scored. Three
            // questions of two parts at 5 points each make "6" and "30".
            if (question["typeid"] == type["id"]) count += int(partsOf(question).size());
        }
        if (count == 0) continue;
        sections.append(QJsonObject{{"id", "1" + type["id"].toString()},
                                    {"sid", bank.id()},
                                    {"type", type["name"]},
                                    {"typename", type["name"]},
                                    {"typeid", type["id"]},
                                    {"intro", type["intro"]},
                                    {"qnums", QString::number(count)},
                                    {"score", QString::number(count * type["score"].toInt())}});
    }
    return sections;
}

} // namespace

QList<QJsonObject> papers(const Service& service, const QuestionBank& bank) {
    QList<QJsonObject> papers;
    // Without questions there would be no chapter to choose for a day.
    if (bank.questions().isEmpty()) return papers;
    addPapersOfCourses(papers, service, bank);
    addDailyPractice(papers, bank);
    addPastPapers(papers, bank);
    addMockExams(papers, service, bank);
    return papers;
}

// A place in "from" gives everything that stands below it. Otherwise an exam is drawn, with "as"
// in place of the paper's own id where there is one, so that a course's copy of a past paper has
// the same questions as the original.
QJsonObject sheetOf(const QJsonObject& paper, const QuestionBank& bank) {
    const auto place = paper["from"].toString();
    auto questions = place.isEmpty()
                         ? examQuestions(paper["as"].toString(paper["id"].toString()), bank)
                         : bank.questions(bank.parts(place));
    auto header = paper;
    if (paper["countdown"] == 1) {
        header["conf"] = sections(questions, bank);
        // Replaces the "0" from the bank with the type, which is also the "typeid" of the section
        // that the question belongs to.
        for (auto& question : questions) question["converge"] = question["typeid"];
    }
    return sheetWith(header, questions);
}

// Numbers run through the whole sheet by part: a question with one part and one with three get 1
// and 2 to 4, and the total is 4. The loops work on copies, so the caller's questions stay without
// numbers.
QJsonObject sheetWith(QJsonObject header, const QList<QJsonObject>& questions) {
    int number = 0;
    QJsonArray list;
    for (auto question : questions) {
        QJsonArray parts;
        for (auto part : partsOf(question)) {
            part["num"] = ++number;
            parts.append(part);
        }
        question["answerdata"] = parts;
        list.append(question);
    }
    header["total"] = number;
    header["rpercent"] = header["arpercent"];
    return {{"sheet", header}, {"qlist", list}};
}

} // namespace local
