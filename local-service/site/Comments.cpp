/*
 * Keeps threads of comments with one level of replies, one thread for each pair of "ftype" and
 * "fid". A thread is made on first use, from the comments that first_ supplies, and stays in
 * memory with whatever add puts in front. Both the supplied and the new comments pass through
 * complete, which gives them an id and the fields the application expects. One counter numbers
 * them all, so ids are unique across the threads of a Comments object.
 */
#include "local-service/site/Comments.h"

#include "local-service/site/Pages.h"

namespace local {

// Gives the position and not the object, because add has to write the changed parent back; -1
// means that there is none.
static qsizetype indexOf(const QJsonArray& list, const QString& id) {
    for (qsizetype i = 0; i < list.size(); ++i) {
        if (list[i].toObject()["id"].toString() == id) return i;
    }
    return -1;
}

QJsonObject Comments::add(const QJsonObject& user, const Request& request) {
    if (request["content"].trimmed().isEmpty()) return refusal("请输入内容");
    auto& thread = this->thread(request);
    QJsonObject comment{{"uid", user["uid"]},
                        {"uname", user["uname"]},
                        {"content", request["content"]},
                        {"onpic", request["onpic"]},
                        {"ctime", platform::Clock::unixTime()}};
    const auto parent = indexOf(thread, request["pid"]);
    if (parent < 0) {
        // "0" asks for a new comment at the top. Any other id that is not found belongs to a
        // comment that is gone.
        if (request["pid"] != "0") return refusal("评论已被删除");
        thread.prepend(complete(comment, request));
    } else {
        // JSON objects and arrays are values here, so these are copies. The change takes effect
        // when the replies are put into the father and the father into the thread, below.
        auto father = thread[parent].toObject();
        auto replies = father["sub"].toArray();
        // "spid" names the reply that is being answered. If it is not among the replies, as with
        // "0", the new one is addressed to the author of the parent comment.
        const auto answered = find(replies, request["spid"]);
        const auto& person = answered.isEmpty() ? father : answered;
        comment["fuid"] = person["uid"];
        comment["funame"] = person["uname"];
        replies.prepend(complete(comment, request, request["pid"], request["spid"]));
        father["sub"] = replies;
        father["replays"] = QString::number(replies.size());
        thread[parent] = father;
    }
    auto answer = success("评论成功");
    // complete has just counted once for the new comment, which has no replies of its own, so
    // lastId_ is its id.
    answer["state"] = lastId_;
    return answer;
}

QJsonArray& Comments::thread(const Request& request) {
    // Type "1" and id "42" give the key "1/42"; the slash keeps it apart from type "14" and id
    // "2".
    const auto key = request["ftype"] + "/" + request["fid"];
    if (!threads_.contains(key)) {
        QJsonArray thread;
        // Runs once for each key. Completing the comments again would give them new ids, and the
        // application could no longer reply to those it has shown.
        for (const auto& entry : first_(request))
            thread.append(complete(entry.toObject(), request));
        threads_[key] = thread;
    }
    return threads_[key];
}

/// Adds what follows from the comment's place, and its replies with them.
QJsonObject Comments::complete(QJsonObject comment, const Request& request, const QString& pid,
                               const QString& spid) {
    // The counter starts at 5000, so the first id is 5001. A comment takes its number before its
    // replies do, as they need it for their "pid".
    const auto id = QString::number(++lastId_);
    const auto name = comment["uname"].toString();
    comment["id"] = id;
    comment["fid"] = request["fid"];
    comment["ftype"] = request["ftype"];
    comment["pid"] = pid;
    comment["spid"] = spid;
    // Sample comments have no user, so one is derived from the name: a number from 2000 to 6999,
    // the same for the same name while the service runs.
    if (!comment.contains("uid")) comment["uid"] = QString::number(2000 + qHash(name) % 5000);
    comment["head"] = avatarLink(name);
    // Replies end here, which keeps the depth at two levels: "sub" and the number of replies exist
    // just on comments at the top.
    if (pid != "0") return comment;
    QJsonArray replies;
    for (auto reply : objects(comment["sub"])) {
        // A sample reply that names nobody is addressed to the author of the comment above it.
        if (!reply.contains("funame")) reply["funame"] = name;
        replies.append(complete(reply, request, id));
    }
    comment["sub"] = replies;
    comment["replays"] = QString::number(replies.size());
    return comment;
}

void addComments(Service& service) {
    // Every lesson and every question starts with the same comments.
    const auto comments = std::make_shared<Comments>([&service](const Request& r) {
        return service.content("comments").object()[r["ftype"]].toArray();
    });
    // Listing a thread that nobody has opened yet creates it, so the ids shown here are the ones
    // that "add" will find later.
    service.handle("/course/comment/list", [comments](const Request& r) {
        return success({}, {{"list", comments->list(r)}});
    });
    service.handleForUser("/course/comment/add", [comments](QJsonObject& user, const Request& r) {
        return comments->add(user, r);
    });
}

} // namespace local
