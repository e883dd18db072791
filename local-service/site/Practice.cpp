#include "local-service/world/Student.h"

namespace local {
namespace {

constexpr int questionsOfAnExercise = 10;

QString percent(int value) { return QString::number(value) + "%"; }
qint64 now() { return qint64(platform::Clock::unixTime()); }

/// Students who do worse than somebody with this rate.
int behind(int rate) { return std::min(rate * rate / 100, 99); }

/// The book, chapter or section that a request names.
QString placeOf(const Request& request) {
    for (const auto field : {"nid", "cid", "bid"}) {
        if (request.has(field) && request[field] != "0") return request[field];
    }
    return {};
}

QJsonObject module(const QString& name, const QString& subtitle, const QString& link) {
    return {{"name", name},
            {"subtitle", subtitle},
            {"url", actionLink(link)},
            {"img", pictureLink("icon", name) + "?w=120&h=120"}};
}

QJsonObject homePage(const Student& student, const QuestionBank& bank, const QString& name) {
    auto works = student.works(bank.id());
    QStringList days;
    int questions = 0;
    for (const auto& work : works) {
        questions += work.count(Right) + work.count(Wrong);
        days << QDateTime::fromSecsSinceEpoch(work.time).toString("yyyyMMdd");
    }
    days.removeDuplicates();
    works.removeIf([](const Work& work) { return !work.isFinished; }); // nothing is wrong yet
    const int rate = percentRight(works);
    const auto id = "&id=" + bank.id();
    return {{"id", bank.id()},
            {"name", name},
            {"color", bank.subject()["color"].toString("8A94A6")},
            {"count", QJsonObject{{"sid", bank.id()},
                                  {"rightrate", percent(rate)},
                                  {"qtotals", questions},
                                  {"dodays", days.size()},
                                  {"orightrate", percent(behind(rate))}}},
            {"tmodule", QJsonArray{module("每日一练", "每天十分钟", "learn_examlist&type=1" + id),
                                   module("智能练习", "专补薄弱考点", "learn_smarttiku" + id)}},
            {"bmodule", QJsonArray{module("章节练习", "", "learn_chapter" + id),
                                   module("历年真题", "", "learn_examlist&type=2" + id),
                                   module("全国模考", "", "learn_examlist&type=3" + id),
                                   module("专项练习", "", "learn_special" + id),
                                   module("错题本", "", "learn_wrong" + id),
                                   module("收藏夹", "", "learn_coll" + id),
                                   module("练习记录", "", "learn_record" + id)}}};
}

QJsonObject home(const Service& service, const Student& student, const QJsonObject& user) {
    QJsonArray pages;
    const auto names = user["subnames"].toString().split(',');
    for (const auto& id : splitIds(user["subids"].toString()))
        pages.append(homePage(student, {service, id}, names.value(pages.size())));
    return success({}, {{"list", pages}});
}

QJsonObject paperList(const Service& service, const Student& student, const Request& request) {
    QJsonArray rows;
    for (auto row : papers(service, {service, request["sid"]})) {
        if (row["list"] != request["type"].toInt()) continue;
        if (const auto* work = student.work(row["id"].toString())) {
            row["state"] = work->isFinished ? 1 : 2;
            row["rpercent"] = percent(percentRight({*work}));
        }
        rows.append(row);
    }
    return success({}, {{"list", rows}});
}

/// The types of questions, as topics of their own.
QJsonObject topics(const QuestionBank& bank, const Student& student) {
    const auto done = student.done();
    QJsonArray topics;
    for (auto topic : objects(bank.types())) {
        int all = 0, finished = 0;
        for (const auto& question : bank.questions()) {
            if (question["typeid"] != topic["id"]) continue;
            for (const auto& part : partsOf(question)) {
                ++all;
                finished += done.contains(part["id"].toString());
            }
        }
        topic["qnum"] = all;
        topic["doneqnums"] = finished;
        topic["img"] = pictureLink("icon", topic["name"].toString());
        topics.append(topic);
    }
    return success({}, {{"list", topics}});
}

QJsonObject records(const Student& student, const Request& request) {
    QJsonArray rows;
    for (const auto& work : student.works(request["sid"])) {
        const auto header = headerOf(work.sheet);
        rows.append(QJsonObject{{"id", header["id"]},
                                {"title", header["title"]},
                                {"subtime", work.time},
                                {"rnums", work.count(Right)},
                                {"wnums", work.count(Wrong)},
                                {"qnums", work.answerable()},
                                {"typeid", header["typeid"]},
                                {"state", int(work.isFinished)}});
    }
    return success({}, {{"list", rows}});
}

/// A paper, or a sheet that was made for the student.
QJsonObject findSheet(const Service& service, const Student& student, const QString& id) {
    if (student.made.contains(id)) return student.made[id];
    for (const auto& group : objects(service.rows("course/subject/list"))) {
        for (const auto& subject : objects(group["sub"])) {
            const QuestionBank bank(service, subject["id"].toString());
            for (const auto& paper : papers(service, bank)) {
                if (paper["id"] == id) return sheetOf(paper, bank);
            }
        }
    }
    return {};
}

QJsonObject answer(const Student& student, QJsonObject sheet) {
    const auto* work = student.work(headerOf(sheet)["id"].toString());
    if (work && work->isFinished) sheet["answer"] = QJsonArray::fromStringList(work->picks);
    QJsonArray favourites;
    for (const auto& question : objects(sheet["qlist"])) {
        for (const auto& part : partsOf(question)) {
            if (student.favourites.contains(part["id"].toString())) favourites.append(part["id"]);
        }
    }
    sheet["collqid"] = favourites;
    return success({}, sheet);
}

QJsonObject openSheet(const Service& service, const Student& student, const QString& id) {
    const auto sheet = findSheet(service, student, id);
    if (sheet.isEmpty()) return refusal("试卷不存在或已下架");
    const auto state = headerOf(sheet)["mkstate"];
    if (state.isDouble() && state == 0) return refusal("考试尚未开始");
    return answer(student, sheet);
}

QJsonObject makeSheet(Student& student, const QuestionBank& bank, const QString& title,
                      const QList<QJsonObject>& questions) {
    if (questions.isEmpty()) return refusal("这里还没有题目");
    // The application still knows the sheets from before a restart, each by its id.
    const auto id = QString::number(now() + student.made.size());
    student.made[id] = sheetWith({{"id", id},
                                  {"sid", bank.id()},
                                  {"title", title},
                                  {"typeid", "0"},
                                  {"timers", QString::number(2 * questions.size())},
                                  {"allow", 1}},
                                 questions);
    return answer(student, student.made[id]);
}

/// The wrong questions or the favourites of a book, chapter or section.
QJsonObject collection(const Service& service, Student& student, const Request& request) {
    const QuestionBank bank(service, request["sid"]);
    const bool isWrong = request["type"] == "2";
    auto parts = isWrong ? student.wrong : student.favourites;
    parts.removeIf([&](const QString& part) { return !part.startsWith(placeOf(request)); });
    return makeSheet(student, bank, isWrong ? "错题本" : "收藏夹", bank.questions(parts));
}

/// The questions that were wrong first, then new ones, then the others.
QList<QJsonObject> mostUseful(QList<QJsonObject> questions, const Student& student) {
    const auto done = student.done();
    const auto rank = [&](const QJsonObject& question) {
        const auto id = partsOf(question).value(0)["id"].toString();
        return student.wrong.contains(id) ? 0 : done.contains(id) ? 2 : 1;
    };
    std::ranges::stable_sort(questions, {}, rank);
    return questions.first(std::min<qsizetype>(questions.size(), questionsOfAnExercise));
}

QJsonObject createSheet(const Service& service, Student& student, const Request& request) {
    const QuestionBank bank(service, request["sid"]);
    if (request["stype"] == "3") {
        const auto place = placeOf(request);
        return makeSheet(student, bank, bank.nameOf(place), bank.questions(bank.parts(place)));
    }
    if (request["stype"] != "1")
        return makeSheet(student, bank, "智能练习", mostUseful(bank.questions(), student));
    auto questions = bank.questions();
    questions.removeIf([&](auto& question) { return question["typeid"] != request["qtype"]; });
    const auto title = questions.value(0)["typename"].toString();
    return makeSheet(student, bank, title, mostUseful(questions, student));
}

/// Stopping or restarting the clock makes a sheet an unfinished one.
QJsonObject begin(const Service& service, Student& student, const Request& request) {
    const auto sheet = findSheet(service, student, request["id"]);
    if (sheet.isEmpty()) return refusal("试卷不存在或已下架");
    const auto* work = student.work(request["id"]);
    if (!work || !work->isFinished) student.keep({sheet, {}, now(), false});
    return success();
}

/// "11_101|A_1,12_202|B_2": the second number of each entry is that of a picked option.
QJsonObject submit(const Service& service, Student& student, const Request& request) {
    const auto sheet = findSheet(service, student, request["id"]);
    if (sheet.isEmpty()) return refusal("试卷不存在或已下架");
    QStringList picks;
    for (const auto& pick : splitIds(request["answers"]))
        picks << pick.section('|', 0, 0).section('_', 1);
    student.keep({sheet, picks, now(), true});
    return success("提交成功");
}

QJsonObject report(const Student& student, const Request& request) {
    const auto* work = student.work(request["id"]);
    if (!work || !work->isFinished) return refusal("还没有提交这份试卷");
    QJsonArray card, points;
    for (const auto& question : objects(work->sheet["qlist"])) {
        for (const auto& part : partsOf(question)) {
            card.append(QJsonObject{{"id", part["id"]},
                                    {"typeid", part["typeid"]},
                                    {"converge", question["converge"]},
                                    {"qnum", part["num"]},
                                    {"isright", outcome(part, work->picks)}});
            for (const auto& point : part["book"].toArray()) {
                if (!points.contains(point)) points.append(point);
            }
        }
    }
    auto info = headerOf(work->sheet);
    const int rate = percentRight({*work});
    info["rate"] = percent(rate);
    info["outride"] = percent(behind(rate));
    if (info["utotal"].toInt() > 0)
        info["rank"] = 1 + info["utotal"].toInt() * (100 - behind(rate)) / 100;
    return success({}, {{"info", info}, {"card", card}, {"book", points}});
}

Answer pointPage(const Service& service, const Request& request) {
    const auto id = request["id"];
    const auto subject = QString::number(id.left(4).toInt() - 1000);
    const auto point = QuestionBank(service, subject).point(id);
    if (point.isEmpty()) return notFound();
    return {.body = webPage(point["name"].toString(),
                            "<p>" + point["text"].toString().toHtmlEscaped())};
}

} // namespace

void addPractice(Service& service) {
    const auto students = std::make_shared<QHash<QString, Student>>();
    const auto handle = [&](const QString& path, auto handler) {
        service.handleForUser("/zode/" + path, [=, &service](QJsonObject& user, const Request& r) {
            const auto uid = user["uid"].toString();
            if (!students->contains(uid)) students->insert(uid, {service, uid});
            return handler(*students->find(uid), r, user);
        });
    };
    handle("index", [&](auto& student, auto&, auto& user) { return home(service, student, user); });
    handle("sheet/list",
           [&](auto& student, auto& r, auto&) { return paperList(service, student, r); });
    handle("sheet/examlist", [&](auto& student, auto& r, auto&) {
        const QuestionBank bank(service, r["sid"]);
        return success({}, {{"list", bank.tree(bank.parts({}), student.done())}});
    });
    handle("wrong/list", [&](auto& student, auto& r, auto&) {
        return success({}, {{"list", QuestionBank(service, r["sid"]).tree(student.wrong, {})}});
    });
    handle("coll/list", [&](auto& student, auto& r, auto&) {
        return success({},
                       {{"list", QuestionBank(service, r["sid"]).tree(student.favourites, {})}});
    });
    handle("sheet/special", [&](auto& student, auto& r, auto&) {
        return topics({service, r["sid"]}, student);
    });
    handle("record/list", [](auto& student, auto& r, auto&) { return records(student, r); });
    handle("dosheet/get", [&](auto& student, auto& r, auto&) {
        return r.has("type") ? collection(service, student, r)
                             : openSheet(service, student, r["id"]);
    });
    handle("create/get",
           [&](auto& student, auto& r, auto&) { return createSheet(service, student, r); });
    for (const auto path : {"action/pause", "action/continue"})
        handle(path, [&](auto& student, auto& r, auto&) { return begin(service, student, r); });
    handle("action/submit",
           [&](auto& student, auto& r, auto&) { return submit(service, student, r); });
    handle("report/get", [](auto& student, auto& r, auto&) { return report(student, r); });
    handle("coll/add", [](auto& student, auto& r, auto&) {
        if (!student.favourites.contains(r["fid"])) student.favourites << r["fid"];
        return success("收藏成功");
    });
    handle("coll/del", [](auto& student, auto& r, auto&) {
        student.favourites.removeAll(r["fid"]);
        return success("已取消收藏");
    });
    handle("wrong/del", [](auto& student, auto& r, auto&) {
        student.wrong.removeAll(r["fid"]);
        return success("已移出错题本");
    });
    service.page("/practice/point", [&](const Request& r) { return pointPage(service, r); });
}

} // namespace local
