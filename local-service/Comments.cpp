/*
 * Answers comment lists and takes in new comments, keeping threads in memory per ftype and fid. A
 * thread is filled from the stored comments on its first use, by a list or an add alike, and later
 * requests work on that same array. complete() gives both stored and new comments their ids and
 * place, drawing on one counter. Both handlers share one Comments object, so a list shows what was
 * added before.
 */
#include "Service.h"

namespace local {
namespace {

/// What students wrote about lessons and questions. Every item starts with the same comments.
class Comments {
public:
    explicit Comments(const Service& service) : service_(service) {}

    QJsonObject list(const Request& request) {
        const auto& thread = this->thread(request);
        return {{"res", QJsonObject{{"list", thread}}}};
    }

    QJsonObject add(const QJsonObject& user, const Request& request) {
        if (request["content"].trimmed().isEmpty()) return refusal("请输入内容");
        auto& thread = this->thread(request);
        QJsonObject comment{{"uid", user["uid"]},        {"uname", user["uname"]},
                            {"head", user["onpic"]},     {"content", request["content"]},
                            {"onpic", request["onpic"]}, {"ctime", platform::Clock::unixTime()}};
        const auto parent = indexOf(thread, request["pid"]);
        // Ids start at 5001, so a pid of "0" never matches and starts a new top-level comment;
        // another pid without a match names a comment that isn't there.
        if (parent < 0) {
            if (request["pid"] != "0") return refusal("评论已被删除");
            thread.prepend(complete(comment, request));
        } else {
            auto father = thread[parent].toObject();
            auto replies = father["sub"].toArray();
            const auto answered = find(replies, request["spid"]);
            // The reply addresses the sub-comment named by spid, or the top-level comment when
            // spid matches none of its replies.
            const auto& person = answered.isEmpty() ? father : answered;
            comment["fuid"] = person["uid"];
            comment["funame"] = person["uname"];
            replies.prepend(complete(comment, request, request["pid"], request["spid"]));
            father["sub"] = replies;
            father["replays"] = QString::number(replies.size());
            // The objects and arrays taken out above are copies, so the replies go back into
            // father and father back into the thread; otherwise the reply is lost.
            thread[parent] = father;
        }
        auto answer = success("评论成功");
        // complete() ran last for the new comment, so the counter still holds its id.
        answer["state"] = lastId_;
        return answer;
    }

private:
    static qsizetype indexOf(const QJsonArray& list, const QString& id) {
        for (qsizetype i = 0; i < list.size(); ++i) {
            if (list[i].toObject()["id"].toString() == id) return i;
        }
        return -1;
    }

    QJsonArray& thread(const Request& request) {
        const auto key = request["ftype"] + "/" + request["fid"];
        if (!threads_.contains(key)) {
            auto& thread = threads_[key];
            for (const auto& entry :
                 service_.content("comments").object()[request["ftype"]].toArray())
                thread.append(complete(entry.toObject(), request));
        }
        return threads_[key];
    }

    /// Adds what follows from the comment's place, and its replies with them.
    QJsonObject complete(QJsonObject comment, const Request& request, const QString& pid = "0",
                         const QString& spid = "0") {
        // A parent takes its number before its replies: if the first comment completed has two
        // replies, it gets 5001 and they get 5002 and 5003.
        const auto id = QString::number(++lastId_);
        const auto name = comment["uname"].toString();
        comment["id"] = id;
        comment["fid"] = request["fid"];
        comment["ftype"] = request["ftype"];
        comment["pid"] = pid;
        comment["spid"] = spid;
        if (!comment.contains("uid"))
            comment["uid"] = QString::number(2000 + qHash(name, 1) % 5000);
        if (!comment.contains("head"))
            comment["head"] = "http://{host}/pictures/avatar/" + name.left(1);
        // Replies stay one level deep. Returning here also ends the recursion, since stored
        // replies come in with their parent's id as pid.
        if (pid != "0") return comment;
        QJsonArray replies;
        for (const auto& entry : comment["sub"].toArray()) {
            auto reply = entry.toObject();
            if (!reply.contains("funame")) reply["funame"] = name;
            replies.append(complete(reply, request, id));
        }
        comment["sub"] = replies;
        comment["replays"] = QString::number(replies.size());
        return comment;
    }

    const Service& service_;
    QHash<QString, QJsonArray> threads_; // by item
    int lastId_ = 5000;
};

} // namespace

void addComments(Service& service) {
    const auto comments = std::make_shared<Comments>(service);
    service.handle("/course/comment/list",
                   [comments](const Request& r) { return comments->list(r); });
    service.handleForUser("/course/comment/add", [comments](QJsonObject& user, const Request& r) {
        return comments->add(user, r);
    });
}

} // namespace local
