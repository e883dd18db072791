/*
 * Handles the user's account: signing in, registering, changing the profile, password and phone,
 * and serving avatars and school icons. Requests look a user up with findUser and change the
 * record in service.users() in place, so a later request sees the change. Each way in ends in
 * enter, which signs the user in and answers with the profile. A new password takes two steps:
 * checkCode gives out a ticket, and changePassword finds the user by it.
 */
#include <QJsonArray>
#include <QRandomGenerator>

#include "local-service/site/Pages.h"
#include "local-service/world/Pictures.h"

namespace local {
namespace {

/// Every text message carries this code.
const QString sentCode = "1234";

/// What the user is told about himself.
QJsonObject profile(const QJsonObject& user) {
    QJsonObject told{{"onpic", avatarLink(user["uname"].toString())}};
    // This list decides what leaves the service. The password and the "openid" are not in it, and
    // a new field of the record stays hidden until it is added here. Fields the record lacks are
    // left out rather than sent as null.
    for (const auto key :
         {"uid",     "uname",   "isavatar", "sex",     "year",     "proid",    "cityid",
          "subcity", "schid",   "schids",   "schname", "schnames", "preschid", "preschname",
          "speid",   "spename", "isdone",   "phone",   "subids",   "subnames"}) {
        if (user.contains(key)) told[key] = user[key];
    }
    return told;
}

// Returns the first user for whom one of the fields has the value, or null. The pointer leads into
// service.users(), so callers can change the record through it, but it must not be kept across an
// append such as the one in registerUser. An empty value matches nobody; otherwise it would match
// users who lack the field.
QJsonObject* findUser(Service& service, const QStringList& fields, const QString& value) {
    for (auto& user : service.users()) {
        for (const auto& field : fields) {
            if (!value.isEmpty() && user[field].toString() == value) return &user;
        }
    }
    return nullptr;
}

QJsonObject enter(Service& service, const QJsonObject& user, const QString& message) {
    service.signIn(user);
    return success(message, profile(user));
}

QJsonObject signIn(Service& service, const Request& request) {
    // The field "email" may hold a name, a phone number or an address.
    auto* user = findUser(service, {"uname", "phone", "email"}, request["email"]);
    if (!user || (*user)["passwd"].toString() != request["passwd"])
        return refusal("用户名或密码错误");
    // Remembers the outside account, so that signInElsewhere finds this user next time.
    if (request["isbind"] == "1") (*user)["openid"] = request["openid"];
    return enter(service, *user, "登录成功");
}

QJsonObject signInElsewhere(Service& service, const Request& request) {
    const auto* user = findUser(service, {"openid"}, request["openid"]);
    return user ? enter(service, *user, "登录成功") : refusal("该账号尚未绑定");
}

QJsonObject registerUser(Service& service, const Request& request) {
    const bool isLinked = request["isbind"] == "1"; // the other service has vouched for it
    if (!isLinked && request["code"] != sentCode) return refusal("验证码错误");
    // The name has to be free in both cases, while the phone is compared just for users who
    // register with a code.
    if (findUser(service, {"uname"}, request["uname"])) return refusal("用户名已被使用");
    if (!isLinked && findUser(service, {"phone"}, request["phone"]))
        return refusal("手机号已被注册");
    // Applications know those whom the service has forgotten in a restart: nobody gets their ids.
    const int uid = QRandomGenerator::global()->bounded(1'000'000, 1'000'000'000);
    QJsonObject user{{"uid", QString::number(uid)},
                     {"uname", request["uname"]},
                     {"phone", request["phone"]},
                     {"passwd", request["passwd"]},
                     {"isdone", 0}};
    if (isLinked) user["openid"] = request["openid"];
    service.users().append(user);
    return enter(service, user, "注册成功");
}

/// The display name that belongs to an id.
QString nameOf(const Service& service, const QString& list, const QString& id) {
    return find(service.rows(list), id)["name"].toString();
}

// Changes the fields that the request carries and leaves the others alone. The names that go with
// the ids are looked up again here, so that ids and names in the record agree.
QJsonObject changeProfile(Service& service, QJsonObject& user, const Request& request) {
    for (const auto field : {"proid", "cityid", "schids", "speid", "preschid", "year"}) {
        if (request.has(field)) user[field] = request[field];
    }
    if (request.has("schids")) {
        QStringList names;
        // For "12,7" the names of both schools are joined in that order, and the first, 12, also
        // becomes the single "schid" and "schname". An empty list gives an empty name, since
        // value(0) tolerates it.
        for (const auto& id : splitIds(request["schids"]))
            names << nameOf(service, "misc/school/list", id);
        user["schnames"] = names.join(',');
        user["schid"] = request["schids"].section(',', 0, 0);
        user["schname"] = names.value(0);
    }
    // The province's name comes from the request and not from the record, so "proid" has to be
    // sent along with "cityid".
    if (request.has("cityid"))
        user["subcity"] = nameOf(service, "misc/region/list", request["proid"]) + " " +
                          nameOf(service, "misc/region/list", request["cityid"]);
    if (request.has("speid"))
        user["spename"] = nameOf(service, "misc/major/list", request["speid"]);
    if (request.has("preschid"))
        user["preschname"] = nameOf(service, "misc/school/list", request["preschid"]);
    const auto filled = [&user](const char* field) {
        return !user.value(field).toString().isEmpty();
    };
    // Has to follow the school block, which sets "schid". The profile counts as done, 1, when
    // year, school and major are all there; emptying one of them sets it back to 0.
    user["isdone"] = int(filled("year") && filled("schid") && filled("speid"));
    // Filled in once: a later change of major keeps the subjects that are already there.
    if (filled("speid") && !filled("subids")) { // what most majors ask for
        user["subids"] = "1,2,3";
        user["subnames"] = "政治,英语一,数学一";
    }
    return success("修改成功");
}

QJsonObject checkCode(const Request& request) {
    if (request["code"] != sentCode) return refusal("验证码错误");
    // The ticket carries the phone number, which is how changePassword knows whose password to
    // set.
    return success("验证成功", {{"yaozi", "ticket-" + request["phone"]}, {"shenkui", "1"}});
}

QJsonObject changePassword(Service& service, const Request& request) {
    // Takes all that follows the first hyphen: "ticket-555" gives "555". A ticket without a hyphen
    // gives an empty string, which findUser matches to nobody.
    auto* user = findUser(service, {"phone"}, request["yaozi"].section('-', 1));
    if (!user) return refusal("验证已失效，请重新获取验证码");
    (*user)["passwd"] = request["passwd"];
    return success("密码修改成功");
}

QJsonObject bindPhone(Service& service, QJsonObject& user, const Request& request) {
    if (request["code"] != sentCode) return refusal("验证码错误");
    const auto* owner = findUser(service, {"phone"}, request["phone"]);
    // Users are compared by address, so a user may bind the number he already has only if `user`
    // is the element of service.users() itself.
    if (owner && owner != &user) return refusal("手机号已被注册");
    user["phone"] = request["phone"];
    // For type "1" the answer holds a ticket for the new number. The number is stored before that,
    // because changePassword looks the user up by it.
    return request["type"] == "1" ? checkCode(request) : success("绑定成功");
}

/// Everybody's picture keeps its address: the application loads that again after an upload.
void addAvatars(Service& service) {
    // Shared by the upload and the page below, and kept in memory; a second upload replaces the
    // first.
    const auto uploads = std::make_shared<QHash<QString, QByteArray>>(); // by name
    service.handleForUser("/user/avatar/add", [uploads](QJsonObject& user, const Request& r) {
        const auto jpeg = r.files.value("fileData");
        if (jpeg.isEmpty()) return refusal("上传失败");
        uploads->insert(user["uname"].toString(), jpeg);
        return success("上传成功");
    });
    service.page("/avatars", [&service, uploads](const Request& r) {
        // Takes the rest of the path from the third section on, so a name that contains a slash
        // stays whole: "/avatars/a/b" gives "a/b".
        const auto name = r.path.section('/', 2);
        // An uploaded picture comes first, then the portrait of a teacher with that name, and last
        // an avatar made for the name.
        if (uploads->contains(name))
            return Answer{.type = "image/jpeg", .body = uploads->value(name)};
        for (const auto& teacher : objects(service.rows("teachers"))) {
            if (teacher["name"] == name)
                return picture("portrait", teacher["img"].toString().section('/', -1));
        }
        return picture("avatar", name);
    });
}

} // namespace

void addAccount(Service& service) {
    service.handle("/user/login", [&](const Request& r) { return signIn(service, r); });
    service.handle("/user/login/open",
                   [&](const Request& r) { return signInElsewhere(service, r); });
    service.handle("/user/register", [&](const Request& r) { return registerUser(service, r); });
    service.handle("/user/logout", [&](const Request& r) {
        service.signOut(r);
        return success("已退出");
    });
    // Nothing is sent, as the code is the same for everybody.
    service.handle("/user/check/sendcode", [](const Request&) { return success("验证码已发送"); });
    service.handle("/user/check/iscode", [](const Request& r) { return checkCode(r); });
    service.handle("/user/check/user", [&](const Request& r) {
        const bool known = findUser(service, {"uname", "phone", "email"}, r["email"]);
        // Success means here that the account exists, and a refusal with an empty message that it
        // does not.
        return known ? success("手机号已被注册") : refusal("");
    });
    service.handle("/user/account/passwd",
                   [&](const Request& r) { return changePassword(service, r); });
    service.handleForUser("/user/account/phone", [&](QJsonObject& user, const Request& r) {
        return bindPhone(service, user, r);
    });
    service.handleForUser("/user/info/my", [](const QJsonObject& user, const Request&) {
        return success({}, profile(user));
    });
    service.handleForUser("/user/info/add", [&](QJsonObject& user, const Request& r) {
        return changeProfile(service, user, r);
    });
    addAvatars(service);
    service.page("/atth/sch", [&service](const Request& r) {
        // "/atth/sch/12.png" gives the id "12", and the icon is made from that school's name.
        const auto id = r.path.section('/', -1).section('.', 0, 0);
        return picture("icon", find(service.rows("misc/school/list"), id)["name"].toString());
    });
}

} // namespace local
