// Session data from one client through the server to another, beside the bare TP connection over
// the same two hops; and the join of a room of 5,000 beside that of one of 500. Clients and server
// share this process, whose processor time counts. The two take turns, and the middle round counts.

#include <cstdio>

#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTPMgr.h"
#include "local-service/live/Connection.h"
#include "local-service/live/LiveServer.h"
#include "local-service/live/accept/CTPAcceptor.h"
#include "support/Figures.h"
#include "support/kit/Participant.h"

namespace {

using local::live::Connection;

// compare runs each of its two works this many times, 18 runs in all.
constexpr int rounds = 9;

// A sleep, so that waiting costs next to no processor time.
void beatUntil(const std::function<bool()>& condition) {
    const IMsgQueue* queue = CThreadManager::Instance()->GetMainThread()->GetMsgQueue();
    while (!condition()) {
        // Sleeps only when nothing waits in the main thread's queue. Pending messages go straight
        // to the next heartbeat, so a burst is not held up by 300 us at every pass.
        if (queue->GetPendingCount() == 0) std::this_thread::sleep_for(300us);
        MeetingHeartBeat();
    }
}

// Callers count on the work having ended when this returns: it holds their locals by reference,
// and measureData uses relay in its next statement.
void onNetwork(const std::function<void()>& work) {
    CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue()->Send(work);
}

/// Of both, in microseconds.
std::pair<double, double> compare(const std::function<void()>& first,
                                  const std::function<void()>& second) {
    std::vector<double> times[2];
    for (int i = 0; i < 2 * rounds; ++i) {
        // Even turns run the first work and odd ones the second, each with its own list of times.
        const double before = processorMilliseconds();
        (i % 2 ? second : first)();
        times[i % 2].push_back(1000 * (processorMilliseconds() - before));
    }
    return {median(times[0]), median(times[1])};
}

struct BareClient : IAcceptorConnectorSink, ITransportSink {
    explicit BareClient(const std::string& url) {
        CNetAddress address;
        address.Set(url);
        std::ignore = CTPMgr::Instance().CreateThreadProxyConnector(CONNECTION_TP_TCP, connector);
        std::ignore = connector->AsyncConnect(this, address);
        // Waits until OnConnectIndication has set transport, so a finished BareClient can send at
        // once.
        beatUntil([this] { return bool(transport); });
    }
    void OnConnectIndication(int, ITransport* made, IAcceptorConnectorId*) override {
        transport = made;
        std::ignore = transport->Open(this);
    }
    void OnReceive(CDataPackage&, ITransport*) override { ++received; }
    void OnSend(ITransport*) override {}
    void OnDisconnect(int, ITransport*) override {}

    CSmartPointerT<IConnector> connector;
    CSmartPointerT<ITransport> transport;
    int received = 0;
};

void measureData(const local::LiveServer& server) {
    std::optional<local::live::Listener<CTPAcceptor>> relay;
    Connection* last = nullptr;
    onNetwork([&] {
        // Whatever an accepted connection receives goes out on last, the one accepted most
        // recently.
        relay.emplace([&](Connection& each) {
            each.onReceive = [&](CDataPackage& message) { last->send(message); };
            last = &each;
        });
    });
    // The order matters: each constructor waits for its connection, so the receiver is accepted
    // second and stays last. The other way round, the messages would go back to the sender and
    // bareReceiver.received would stay 0.
    BareClient bareSender(relay->url("tcp")), bareReceiver(relay->url("tcp"));
    Participant sender(1, Participant::organizer, server.albUrl());
    Participant receiver(2, Participant::attendee, server.albUrl());
    sender.join();
    receiver.join();
    beatUntil([&] { return sender.isIn() && receiver.isIn(); });
    constexpr uint16_t broadcast = 16;
    int received = 0;
    receiver[broadcast].onData = [&] { ++received; };

    for (const size_t size : {1024, 16384}) {
        constexpr int bursts = 100, burst = 32;
        const std::string bytes(size, 'x');
        const auto stream = [](int& arrived, const std::function<int()>& send) {
            for (int i = 0; i < bursts; ++i) {
                arrived = 0;
                // A send that answers anything but RESULT_OK is tried again after a heartbeat, so
                // a burst has exactly 32 accepted messages.
                for (int sent = 0; sent < burst; ++sent)
                    beatUntil([&] { return send() == RESULT_OK; });
                beatUntil([&] { return arrived == burst; });
            }
        };
        const auto [bare, session] = compare(
            [&] {
                stream(bareReceiver.received, [&] {
                    CDataPackage package = CDataPackage::View(bytes.data(), bytes.size());
                    return bareSender.transport->SendData(package);
                });
            },
            [&] { stream(received, [&] { return sender[broadcast].sendToAll(bytes); }); });
        // A run is 100 bursts of 32, or 3,200 messages: 32,000 us for it print as 10.0 us a
        // message.
        std::printf(
            "%5zu bytes: bare TP %.1f us a message, session data %.1f us: %.2f times (goal 1.5)\n",
            size, bare / (bursts * burst), session / (bursts * burst), session / bare);
    }
    // Ends the relay on the thread that made it, and while last, which its handlers hold by
    // reference, still exists.
    onNetwork([&] { relay.reset(); });
}

void measureRoster() {
    local::LiveServer small, large;
    // Fills the server right away, outside the measured time, and answers the work to measure: a
    // new student joins, waits for the roster and leaves scope.
    const auto fill = [](local::LiveServer& server, size_t count) {
        std::vector<MeetingUserInfo> users;
        // The ids start above the student's own 1: 500 visitors get 100 to 599.
        for (uint64_t id = 100; users.size() < count; ++id)
            users.push_back({.userId = UserId{id}, .name = "考研的同学" + std::to_string(id)});
        server.addVisitors(Participant::confId, users);
        return [&server, count] {
            Participant student(1, Participant::attendee, server.albUrl());
            student.join();
            // The visitors alone are not enough: with 500 of them the wait ends at 501 entries.
            beatUntil([&] { return student.roster.size() > count; });
        };
    };
    const auto [few, many] = compare(fill(small, 500), fill(large, 5000));
    std::printf("join with a roster of 500: %.1f ms, of 5000: %.1f ms: %.1f times (goal 12)\n",
                few / 1000, many / 1000, many / few);
}

} // namespace

int main() {
    // The temporary server lasts until the end of this statement, so it is gone before the rosters
    // are measured.
    measureData(local::LiveServer());
    measureRoster();
    CThreadManager::Shutdown();
}
