/*
 * Lets users put questions to the teachers, in the subjects they have bought, and collects the
 * answers and the uploaded pictures. Asks keeps its own copy of the sample questions, while a
 * Comments object holds the answers as one thread for each question. Listing, reading and
 * answering all reach that thread through about(), so they see the same answers. What is added
 * lives in memory and does not go back into the service's rows.
 */
#include "local-service/site/Comments.h"
#include "local-service/site/Goods.h"

namespace local {
namespace {

/// Where the user may ask: the subjects of what was bought.
QJsonArray subjectsOf(const Service& service, const QJsonObject& user) {
    QStringList bought;
    // The same subject may come from several purchases. That does no harm, since the loops below
    // go through the subject list and just ask whether it was bought.
    for (const auto& goods : boughtGoods(&user)) bought += subjectsOf(service, goods);
    QJsonArray subjects;
    for (const auto& group : objects(service.rows("course/subject/list"))) {
        for (const auto& subject : objects(group["sub"])) {
            if (bought.contains(subject["id"].toString()))
                subjects.append(QJsonObject{{"id", subject["id"]}, {"name", subject["name"]}});
        }
    }
    return subjects;
}

/// Questions to the teachers.
class Asks {
public:
    // The function for the first answers reads asks_ through `this`, so the object must stay where
    // it was built; addAsks keeps it behind a shared pointer. It runs when a thread is first
    // opened, not during construction.
    explicit Asks(const Service& service)
        : service_(service), asks_(service.rows("asks")), answers_([this](const Request& request) {
              return find(asks_, request["fid"])["answers"].toArray();
          }) {}

    QJsonObject list(const QJsonObject& user, const Request& request) {
        const auto subject = request["sid"];
        QJsonArray rows;
        for (auto ask : objects(asks_)) {
            // An empty subject and "0" both stand for all subjects.
            const bool isWanted = subject.isEmpty() || subject == "0" || ask["sid"] == subject;
            if (ask["uid"] != user["uid"] || !isWanted) continue;
            // Counts the answers given directly to the question; replies to an answer are not
            // included.
            ask["replays"] = answers_.list(about(ask["id"].toString())).size();
            ask["uname"] = user["uname"];
            ask["head"] = avatarLink(user["uname"].toString());
            // These are the raw sample answers. The application gets the ones from answers_, which
            // have ids and include what was added since.
            ask.remove("answers");
            rows.append(ask);
        }
        return success({}, {{"list", rows}, {"subject", subjectsOf(service_, user)}});
    }

    QJsonObject get(const Request& request) {
        auto ask = find(asks_, request["id"]);
        if (ask.isEmpty()) return refusal("该提问已被删除");
        ask.remove("answers");
        return success({}, {{"info", ask}, {"list", answers_.list(about(request["id"]))}});
    }

    QJsonObject add(const QJsonObject& user, const Request& request) {
        // Looks in the bought subjects only, so one that exists but was not bought is refused as
        // well.
        const auto subject = find(subjectsOf(service_, user), request["sid"]);
        if (subject.isEmpty()) return refusal("未购买课程，无法使用答疑特权");
        if (request["title"].trimmed().isEmpty()) return refusal("请输入标题");
        // The new question goes to the front to keep the latest first. With 3 questions the next
        // id is "4", which stays unique as long as the sample ids run from 1 without gaps and
        // nothing is removed.
        asks_.prepend(QJsonObject{{"id", QString::number(asks_.size() + 1)},
                                  {"uid", user["uid"]},
                                  {"sid", request["sid"]},
                                  {"subname", subject["name"]},
                                  {"title", request["title"]},
                                  {"content", request["content"]},
                                  {"onpic", request["onpic"]},
                                  {"state", "0"},
                                  {"ctime", platform::Clock::unixTime()}});
        return success("提问成功");
    }

    QJsonObject answer(const QJsonObject& user, const Request& request) {
        if (find(asks_, request["aid"]).isEmpty()) return refusal("该提问已被删除");
        // Translates the request into the one Comments::add expects: "aid" becomes "fid" and "pic"
        // becomes "onpic". Comments::add checks the text and the parent.
        auto comment = about(request["aid"]);
        for (const auto field : {"pid", "spid", "content"}) comment.fields[field] = request[field];
        comment.fields["onpic"] = request["pic"];
        return answers_.add(user, comment);
    }

private:
    // Leaves "ftype" unset. A caller that set it would open a different thread for the same
    // question.
    static Request about(const QString& ask) {
        Request request;
        request.fields["fid"] = ask;
        return request;
    }

    const Service& service_;
    // Declared before answers_, whose function reads it, and so built before it and destroyed
    // after it.
    QJsonArray asks_; // the latest first
    Comments answers_;
};

} // namespace

void addAsks(Service& service) {
    const auto asks = std::make_shared<Asks>(service);
    const auto handle = [&](const QString& path, auto method) {
        // Copies the shared pointer and the method, because the handler runs long after addAsks
        // has returned.
        service.handleForUser(path, [=](QJsonObject& user, const Request& request) {
            return ((*asks).*method)(user, request);
        });
    };
    handle("/course/ask/list", &Asks::list);
    handle("/course/ask/add", &Asks::add);
    handle("/course/ask/addAnswer", &Asks::answer);
    service.handle("/course/ask/get", [asks](const Request& r) { return asks->get(r); });

    // Checks the text and confirms it, but stores nothing.
    service.handleForUser("/course/debug/add", [](QJsonObject&, const Request& r) {
        return r["content"].trimmed().isEmpty() ? refusal("请输入内容") : success("添加成功");
    });
    const auto pictures = std::make_shared<QList<QByteArray>>();
    service.handleForUser("/img/up/add", [pictures](QJsonObject&, const Request& r) {
        const auto picture = r.files.value("fileData");
        if (picture.isEmpty()) return refusal("上传失败");
        pictures->append(picture);
        // The number is the picture's index: the first upload gets "/uploads/0". Links stay right
        // only while pictures are appended and none is removed.
        const auto number = QString::number(pictures->size() - 1);
        return success("上传成功", {{"url", "http://{host}/uploads/" + number}});
    });
    service.page("/uploads", [pictures](const Request& r) {
        // value() returns an empty array for an index out of range, which becomes "not found".
        const auto picture = pictures->value(r.path.section('/', -1).toInt());
        return picture.isEmpty() ? notFound() : Answer{.type = "image/jpeg", .body = picture};
    });
}

} // namespace local
