/*
 * Runs the listeners for class connections, pings, web requests and uploads, and leads what
 * arrives to conferences by their id. Their common state is in Servers, which belongs to the kits'
 * network thread. The methods of LiveServer reach it through there(), which runs a piece of work
 * on that thread and waits for its result. A class connection starts with an empty Seat. A
 * successful join or bind fills it, and from then on its messages go to that conference until the
 * conference is gone.
 */
#include "local-service/live/LiveServer.h"

#include "kit/base/thread/CThreadManager.h"
#include "kit/conference/messages/AlbMessages.h"
#include "kit/room/chat/ChatMessages.h"
#include "local-service/live/Conference.h"
#include "local-service/live/RedPackets.h"
#include "local-service/live/UploadNode.h"

namespace local {

using namespace live;

class LiveServer::Servers {
public:
    // The body runs once the other members are in place, so the first server is set up just like
    // each later one.
    Servers() { failOver(); }

    void failOver() {
        // The new port is taken while the old one still is.
        server = std::make_unique<Listener<CTPAcceptor>>(
            [this](Connection& each) { serveClient(each); });
        // Comes after the old listener is destroyed. That closes its connections, whose onEnd
        // handlers still report to their conferences.
        conferences.clear();
    }

    // Creates the conference when the id is new, whereas find() returns null and leaves the map as
    // it is.
    std::shared_ptr<Conference> open(const std::string& id) {
        auto& conference = conferences[id];
        if (!conference) conference = std::make_shared<Conference>(id, premises);
        return conference;
    }
    Conference* find(const std::string& id) const {
        const auto found = conferences.find(id);
        return found == conferences.end() ? nullptr : found->second.get();
    }

    // The order of these members matters. The conferences and the upload node are given parts of
    // the premises, and the listeners come last, so they are destroyed first and their closing
    // connections still find the conferences.
    Premises premises;
    std::string settings;
    std::map<std::string, std::shared_ptr<Conference>> conferences;
    RedPackets redPackets;
    UploadNode uploads{premises.troubles};
    std::unique_ptr<Listener<CTPAcceptor>> server;
    Listener<CTPAcceptor> balancer{[this](Connection& each) { servePings(each); }};
    Listener<CTcpAcceptor> web{[this](Connection& each) {
        serveWeb(each, [this](const WebRequest& request) { return answer(request); });
    }};

private:
    /// Whose connection it is, once he has joined or bound it.
    struct Seat {
        std::string confId;
        // Weak, so that the handlers of a connection that stays open don't keep a conference alive
        // after it has left the map.
        std::weak_ptr<Conference> conference;
        NodeId node{};
    };

    void serveClient(Connection& connection);
    void takeSeat(Seat& seat, Connection& connection, const CVmPduBase& pdu);
    void servePings(Connection& connection);
    std::optional<WebAnswer> answer(const WebRequest& request);
    std::optional<WebAnswer> answerPing() const;
    WebAnswer answerBlock(const WebRequest& request) const;

    static constexpr const char *idcId = "local", *hostId = "1";
};

void LiveServer::Servers::serveClient(Connection& connection) {
    // The three handlers share this one seat, so what takeSeat() fills in also holds for onRoom
    // and onEnd.
    const auto seat = std::make_shared<Seat>();
    connection.onReceive = [this, &connection, seat](CDataPackage& package) {
        CVmPduBase pdu;
        if (CVmPduBase::DecodePdu(package, pdu) != RESULT_OK) return;
        const auto conference = seat->conference.lock();
        // Also reached after the conference has ended: the same connection can then join another.
        if (!conference) return takeSeat(*seat, connection, pdu);
        // Once the conference no longer connects this node with this connection, its messages are
        // dropped.
        if (conference->seats(seat->node, connection)) conference->handle(seat->node, pdu);
        // The message just handled may have closed the conference. The local pointer keeps it
        // alive until this handler returns, even when the map lets go of it here.
        if (conference->isClosed()) conferences.erase(seat->confId);
    };
    // Makes a handler that calls the given method of the conference with this node. Before a join,
    // or after the conference is gone, it does nothing.
    const auto tell = [seat, &connection](auto what) {
        return [seat, &connection, what] {
            const auto conference = seat->conference.lock();
            if (conference && conference->seats(seat->node, connection))
                std::invoke(what, *conference, seat->node);
        };
    };
    connection.onRoom = tell(&Conference::serve);
    connection.onEnd = tell(&Conference::lose);
}

void LiveServer::Servers::takeSeat(Seat& seat, Connection& connection, const CVmPduBase& pdu) {
    // Other messages match neither handler, so they leave the seat empty.
    pdu.Dispatch(
        [&](const CVmSvrJoinConfRqst& request) {
            // The conference is opened before it is asked, so it stays in the map even if this
            // join is turned down.
            const auto conference = open(request.confId);
            if (const auto node = conference->join(request, connection))
                seat = {request.confId, conference, *node};
        },
        [&](const CVmSvrBindDataChannRqst& request) {
            // Binding never opens a conference. With an unknown id the connection is closed, while
            // a bind the conference turns down leaves it open without a seat.
            Conference* conference = find(request.confId);
            if (!conference) connection.close();
            else if (conference->bind(request.nodeId, connection))
                seat = {request.confId, open(request.confId), request.nodeId};
        });
}

void LiveServer::Servers::servePings(Connection& connection) {
    connection.onReceive = [this, &connection](CDataPackage& package) {
        CAlbPingBase pdu;
        // stall() sets an empty result, which means that no answer is sent at all. A number is
        // passed on to the client.
        const auto result = premises.troubles.resultOf(Step::Ping);
        if (!result || CAlbPingBase::DecodePdu(package, pdu) != RESULT_OK) return;
        // Asked for with each ping, so that clients are led to the new port after failOver().
        const std::string address = server->url("tcp");
        connection.send<CAlbPingBase>(
            CAlbPingResponseEx{{*result, address, address}, 13578, 1, idcId, settings, hostId});
    };
}

std::optional<WebAnswer> LiveServer::Servers::answer(const WebRequest& request) {
    constexpr std::string_view hongbao = "/hongbao/";
    if (request.path == "/albcmd/createping") return answerPing();
    if (request.path == "/block") return answerBlock(request);
    if (request.path == "/nodes/pick")
        return WebAnswer{R"({"upload_url":")" + uploads.listener.url("tcp") + R"("})"};
    // The rest of the path says what is wanted: "/hongbao/abc" is passed on as "abc".
    if (request.path.starts_with(hongbao))
        return redPackets.answer(request.path.substr(hongbao.size()), request);
    return WebAnswer{"ok"};
}

std::optional<WebAnswer> LiveServer::Servers::answerPing() const {
    const auto result = premises.troubles.resultOf(Step::Ping);
    // As with pings by TP, an empty result is no answer. Any number but 0 is given as the reason
    // of a failure.
    if (!result) return std::nullopt;
    if (*result != 0)
        return WebAnswer{R"(<PingResult result="failed" reason=")" + std::to_string(*result) +
                         R"("/>)"};
    const std::string address = server->url("tcp");
    return WebAnswer{R"(<PingResult result="succeeded" connectsvr=")" + address + R"(" topsvr=")" +
                     address + R"(" ipowner="1" idcid=")" + idcId + R"(" hostid=")" + hostId +
                     R"(">)" + settings + "</PingResult>"};
}

// An unknown conference, an unknown block and one that isn't whole yet all give 404.
WebAnswer LiveServer::Servers::answerBlock(const WebRequest& request) const {
    const Conference* conference = find(request.text("confid"));
    const std::string* bytes =
        conference ? conference->blocks().find({request.number("session"), request.number("file"),
                                                request.number("block")})
                   : nullptr;
    return bytes ? WebAnswer{*bytes} : WebAnswer{.status = 404};
}

// Once the kits have been shut down, nobody else touches the servers.
template <class Work>
auto LiveServer::there(Work work) const {
    // The task carries the result, or an exception, back to the caller. It lives on this stack and
    // is passed by reference, so the wait in the last line also makes sure that it has run before
    // it goes away.
    std::packaged_task<decltype(work())()> task(work);
    // When the thread has stopped or the message can't be sent, the work runs on the caller's
    // thread instead.
    if (thread_->IsStopped() || thread_->GetMsgQueue()->Send([&] { task(); }) != RESULT_OK) task();
    return task.get_future().get();
}

LiveServer::LiveServer() : thread_(CThreadManager::Instance()->GetDefaultNetworkThread()) {
    there([this] { servers_ = std::make_unique<Servers>(); });
}

LiveServer::~LiveServer() {
    // Destroying the servers closes their connections and calls handlers, which belongs on the
    // network thread.
    there([this] { servers_.reset(); });
}

bool LiveServer::isListening() const {
    return there([this] {
        return servers_->server->isListening() && servers_->balancer.isListening() &&
               servers_->web.isListening() && servers_->uploads.listener.isListening();
    });
}

// The web listener and the balancer stay the same until the end, so their addresses are read
// directly. serverAddress() has to go through there(), because failOver() replaces that server.
std::string LiveServer::albUrl() const { return servers_->web.url("http"); }
std::string LiveServer::albAddress() const { return servers_->balancer.url("tcp"); }
std::string LiveServer::uploadUrl() const { return albUrl(); }
std::string LiveServer::hongbaoUrl() const { return albUrl() + "/hongbao"; }

std::string LiveServer::serverAddress() const {
    return there([this] { return servers_->server->url("tcp"); });
}

void LiveServer::setSettings(const std::string& xml) {
    there([&] {
        // The text is handed out in pings just as it is, and the rights are read from the same
        // text, so both have to be set together.
        servers_->settings = xml;
        servers_->premises.rights.read(xml);
    });
}

void LiveServer::addVisitors(const std::string& confId, const std::vector<MeetingUserInfo>& users) {
    there([&] {
        // Opens the conference if need be, so visitors can be there before anybody joins.
        const auto conference = servers_->open(confId);
        for (const MeetingUserInfo& user : users) conference->addVisitor(user);
    });
}

void LiveServer::chatAs(const std::string& confId, UserId user, const std::string& xml) {
    there([&] {
        // Unlike addVisitors(), this does nothing when there is no such conference.
        if (Conference* conference = servers_->find(confId))
            conference->broadcastAs(user, chatSession, CHAT_SEND_FLAGS, xml);
    });
}

void LiveServer::close(const std::string& confId) {
    there([&] {
        // Taken out of the map before it is closed, so a join with this id from then on opens a
        // new conference. The extracted handle keeps the old one alive until close() is done.
        if (const auto closed = servers_->conferences.extract(confId)) closed.mapped()->close();
    });
}

void LiveServer::refuse(Step step, int result) {
    there([&] { servers_->premises.troubles.set(step, result); });
}

void LiveServer::stall(Step step) {
    // No value means silence, where refuse() sets a number to answer with.
    there([&] { servers_->premises.troubles.set(step, std::nullopt); });
}

void LiveServer::recover() {
    there([this] { servers_->premises.troubles.clear(); });
}

void LiveServer::drop(UserId user) {
    there([&] {
        for (const auto& [id, conference] : servers_->conferences) conference->disconnect(user);
    });
}

void LiveServer::dropAll() {
    there([this] {
        // The balancer and the web listener are left alone, so clients can ask for an address
        // again.
        servers_->server->closeAll();
        servers_->uploads.listener.closeAll();
    });
}

void LiveServer::failOver() {
    // The count of accepted connections starts again at 0, since it belongs to the listener that
    // is replaced.
    there([this] { servers_->failOver(); });
}

void LiveServer::serveBlocksByHttp() {
    // The path has to be the one that answer() tests for.
    there([this] { servers_->premises.blockUrl = albUrl() + "/block"; });
}

void LiveServer::imitate(Manner manner) {
    there([&] { servers_->premises.manner = manner; });
}

std::vector<MeetingUserInfo> LiveServer::roster(const std::string& confId) const {
    return there([&] {
        const Conference* conference = servers_->find(confId);
        return conference ? conference->roster() : std::vector<MeetingUserInfo>();
    });
}

int LiveServer::acceptedConnections() const {
    return there([this] { return servers_->server->accepted(); });
}

std::string LiveServer::uploaded(const std::string& name) const {
    return there([&] {
        const auto found = servers_->uploads.files.find(name);
        return found == servers_->uploads.files.end() ? "" : found->second;
    });
}

} // namespace local
