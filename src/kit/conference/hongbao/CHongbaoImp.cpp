/*
 * Turns each call into an HTTP GET whose query string carries all the arguments, and turns the
 * JSON that comes back into a sink call. Ask sends the query and notes in pending_ what was asked;
 * OnRequestEnd uses that note to pick the parser and the callback. id_ travels beside it, because
 * the packet's id is taken from the question and not from the answer. Text that can't be parsed
 * gives 0 or an empty list, not an error.
 */
#include "kit/conference/hongbao/CHongbaoImp.h"

#include "kit/base/core/CJasonDecoder.h"
#include "kit/base/core/TextUtil.h"
#include "kit/base/files/Paths.h"
#include "kit/base/http/CNetHttpRequest.h"
#include "kit/conference/common/Addresses.h"

namespace {

using std::to_string;

// Lets the query builders write user ids like plain numbers. The using declaration above is needed
// with it: without it this overload would hide the std ones from the call inside.
std::string to_string(UserId user) { return to_string(toNumber(user)); }

// Gives 0 for an empty answer, for text that doesn't parse and for a missing key alike, so a
// caller can't tell these from a real 0.
uint32_t numberIn(const CDataPackage& json, const std::string& key) {
    CJasonDecoder decoder;
    uint32_t number = 0;
    const std::string text = json.FlattenPackage();
    if (text.empty() || decoder.Parse(text) != RESULT_OK) return 0;
    return decoder.GetUInt32(key, number) == RESULT_OK ? number : 0;
}

using Row = std::map<std::string, std::string>;

// The row is taken by value because operator[] adds an empty string for a key that is absent,
// which a const map wouldn't allow. A missing field thus reads as empty text.
HongbaoInfo packetOf(Row row) {
    return {.id = row["id"],
            .type = static_cast<int>(leadingNumber(row["type"])),
            .userId = UserId{leadingUnsigned(row["userid"])},
            .userName = row["username"],
            .toUserId = UserId{leadingUnsigned(row["touserid"])},
            .toUserName = row["tousername"],
            .comment = row["comment"]};
}

HongbaoGrabInfo grabOf(Row row) {
    return {UserId{leadingUnsigned(row["userid"])}, row["username"]};
}

/// A list is an array of objects, whose keys are the field names of the requests.
template <class Record>
std::vector<Record> listIn(const CDataPackage& json, Record (*recordOf)(Row)) {
    std::vector<Record> records;
    CJasonDecoder list;
    if (list.ParseArray(json.FlattenPackage()) != RESULT_OK) return records;
    // The elements come as text and are parsed one by one, so a broken one is left out while the
    // others keep their order.
    for (const std::string& element : list.elements())
        if (CJasonDecoder row; row.Parse(element) == RESULT_OK)
            records.push_back(recordOf(row.values()));
    return records;
}

} // namespace

// The request names are appended straight to the base, hence withSlash.
CHongbaoImp::CHongbaoImp(std::string baseUrl, HongbaoIdentity identity, IHongBaoSink* sink)
    : baseUrl_(withSlash(std::move(baseUrl))), me_(std::move(identity)), sink_(sink) {}

int CHongbaoImp::QueryBalance() { return Ask(Request::Balance, "getConfBalance?" + ConfFields()); }

int CHongbaoImp::CreateHongbao(uint32_t sum, uint32_t count, uint32_t timeLimit, bool type,
                               const std::string& comment, std::string& id) {
    // The flag becomes type 1 or 0. With a sum of 500, a count of 5, type true and a limit of 60,
    // the terms are "&sum=500&count=5&type=1&timelimit=60".
    return Create("&sum=" + to_string(sum) + "&count=" + to_string(count) +
                      "&type=" + (type ? "1" : "0") + "&timelimit=" + to_string(timeLimit),
                  comment, id);
}

int CHongbaoImp::CreateHongbaoToUser(uint32_t sum, uint32_t timeLimit, UserId toUser,
                                     const std::string& toUserName, const std::string& comment,
                                     std::string& id) {
    // A packet for one user has a fixed count of 1 and type 2, which the flag of CreateHongbao
    // can't produce. An empty name is sent as "any".
    return Create("&sum=" + to_string(sum) + "&count=1&type=2&timelimit=" + to_string(timeLimit) +
                      "&touserid=" + to_string(toUser) +
                      "&tousername=" + (toUserName.empty() ? "any" : UrlEncode(toUserName)),
                  comment, id);
}

int CHongbaoImp::Create(const std::string& terms, const std::string& comment, std::string& id) {
    // The id is made up here and not by the service. Tick count 5000, site 12 and user 7 give
    // "500012 7"; the space keeps the user id apart.
    const std::string newId =
        to_string(GetTickCount()) + to_string(me_.siteId) + ' ' + to_string(me_.userId);
    std::string query = "createHongbao?id=" + queryValue(newId) + '&' + ConfFields() +
                        "&servicetype=" + to_string(me_.serviceType) +
                        "&alb=" + queryValue(me_.albAddress) + UserFields() + terms;
    if (!comment.empty()) query += "&comment=" + UrlEncode(comment);
    const int result = Ask(Request::Create, query, newId);
    // The caller's id is written only once the request is under way; OnCreateHongbaoResult later
    // brings the same id with the outcome.
    if (result == RESULT_OK) id = newId;
    return result;
}

int CHongbaoImp::GrabHongbao(const std::string& id) {
    if (id.empty()) return assertFailed("!strHongbaoID.empty()", RESULT_INVALID_ARGUMENT);
    return Ask(Request::Grab, "grabHongbao?hongbaoid=" + queryValue(id) + UserFields(), id);
}

int CHongbaoImp::QueryHongbaoGrabLog(const std::string& id) {
    if (id.empty()) return assertFailed("!strHongbaoID.empty()", RESULT_INVALID_ARGUMENT);
    return Ask(Request::GrabLog, "getHongbaoGrabLog?hongbaoid=" + queryValue(id), id);
}

int CHongbaoImp::QueryHongbaoList() { return Ask(Request::List, "getHongbaoList?" + ConfFields()); }

int CHongbaoImp::QuerySelfGrabList() {
    return Ask(Request::OwnGrabs,
               "getUserGrabLog?userid=" + to_string(me_.userId) + '&' + ConfFields());
}

// Begins without '&' so that it can follow a '?' directly, whereas UserFields brings its own '&'
// and can only follow another field.
std::string CHongbaoImp::ConfFields() const {
    return "siteid=" + to_string(me_.siteId) + "&confid=" + queryValue(me_.confId);
}

std::string CHongbaoImp::UserFields() const {
    return "&userid=" + to_string(me_.userId) + "&username=" + UrlEncode(me_.userName);
}

int CHongbaoImp::Ask(Request request, const std::string& query, const std::string& id) {
    if (pending_ != Request::None)
        return assertFailed("m_nRequestType == 0", RESULT_NOT_INITIALIZED);
    request_ = CNetHttpRequest::Create();
    const int result = request_->Get(baseUrl_ + query, this, 100);
    if (result != RESULT_OK) return result;
    // Set after Get has accepted the request, so a failed start leaves the object free for the
    // next one.
    pending_ = request;
    id_ = id;
    return RESULT_OK;
}

void CHongbaoImp::OnRequestEnd(int result, IHttpRequest*, CDataPackage& data) {
    // Both are taken out before the sink is called. The sink may then ask again from inside its
    // callback, and the id_ that this overwrites isn't the one it was handed.
    const Request request = std::exchange(pending_, Request::None);
    const std::string id = std::move(id_);
    if (!sink_) return;

    const bool ok = result == RESULT_OK;
    // Whatever code the request failed with, the sink sees RESULT_FAILURE, with 0 for a balance or
    // an amount.
    const int outcome = ok ? RESULT_OK : RESULT_FAILURE;
    switch (request) {
        case Request::Balance:
            return sink_->OnQueryBalance(outcome, ok ? numberIn(data, "balance") : 0);
        case Request::Create:
            return sink_->OnCreateHongbaoResult(outcome, id);
        case Request::Grab:
            return sink_->OnGrabHongbao(outcome, id, ok ? numberIn(data, "amount") : 0);
        case Request::GrabLog:
            if (ok) sink_->OnQueryHongbaoGrabLog(id, listIn(data, grabOf));
            return;
        case Request::List:
            if (ok) sink_->OnQueryHongbaoList(listIn(data, packetOf));
            return;
        case Request::OwnGrabs:
            if (ok) sink_->OnQuerySelfGrabList(listIn(data, grabOf));
            return;
        case Request::None:
            return;
    }
}
