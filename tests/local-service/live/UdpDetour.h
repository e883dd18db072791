/*
 * Relays messages between TCP clients and a UDP server, and drops some of them on the way. Each
 * accepted client gets a Leg, which connects over UDP to the relay's own port instead of the
 * server. When that port reports a stranger, openPath sets up a pair of connections, one back to
 * the peer and one on to the server, and each passes on what it receives to the other unless
 * chance drops it. The UDP connections share one registry, by which the relay tells whether a
 * partner still exists and closes what is left at the end.
 */
#pragma once

#include <gtest/gtest.h>

#include <atomic>
#include <list>
#include <random>

#include "kit/base/net/CUdpPortManager.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/base/tp/CTPMgr.h"
#include "local-service/live/Connection.h"
#include "local-service/live/accept/CTPAcceptor.h"

/// Takes a client's connections over TCP, as a meeting makes them, and leads each on to the server
/// over UDP, on a path that loses 5 % of the datagrams both ways. Lives on the network thread.
class UdpDetour {
public:
    using Connection = local::live::Connection;

    explicit UdpDetour(const std::string& server) {
        server_.Set(server);
        CNetAddress local("127.0.0.2", 0);
        EXPECT_TRUE(takeDottedHost(server_) && takeDottedHost(local));
        EXPECT_EQ(path_->Open(&local, {}), RESULT_OK);
        path_->onStranger = [this](const CNetAddress& peer, auto) { openPath(peer); };
    }
    ~UdpDetour() {
        // Goes first, so that a late datagram cannot open a new path while the connections are
        // being closed.
        path_->onStranger = nullptr;
        entry.closeAll();
        while (!others_.empty()) (*others_.begin())->close();
    }

    // The callback fills legs_, which is declared further down, so it must not run before
    // construction is complete.
    local::live::Listener<CTPAcceptor> entry{
        [this](Connection& client) { legs_.emplace_back(*this, client); }};
    std::atomic<int> lost{0};

private:
    struct Leg : IAcceptorConnectorSink {
        Leg(UdpDetour& detour, Connection& client) : detour(detour), client(&client) {
            // Until the UDP side is connected, messages wait in early; OnConnectIndication then
            // replaces this handler.
            client.onReceive = [this](CDataPackage& message) {
                early.push_back(message.DuplicatePackage());
            };
            EXPECT_EQ(CTPMgr::Instance().CreateTPConnector(CONNECTION_TP_UDP, connector),
                      RESULT_OK);
            EXPECT_EQ(connector->AsyncConnect(this, detour.path_->GetLocalAddr()), RESULT_OK);
        }
        void OnConnectIndication(int result, ITransport* transport,
                                 IAcceptorConnectorId*) override {
            ASSERT_EQ(result, RESULT_OK);
            const auto server = makeCounted<Connection>(transport, detour.others_);
            // Sent before the client's handler is replaced, so the waiting messages keep their
            // place ahead of newer ones.
            for (const CDataPackage& message : early) server->send(message);
            client->onReceive = [server](CDataPackage& message) { server->send(message); };
            client->onEnd = [server] { server->close(); };
            server->onReceive = [this](CDataPackage& message) { client->send(message); };
            server->onEnd = [this] { client->close(); };
        }

        UdpDetour& detour;
        CSmartPointerT<Connection> client;
        CSmartPointerT<IConnector> connector;
        std::vector<CDataPackage> early;
    };

    void openPath(const CNetAddress& peer) {
        CSmartPointerT<ITransport> near, far;
        ASSERT_EQ(path_->Connect(peer, near), RESULT_OK);
        ASSERT_EQ(CUdpPortManager::Instance().CreateTransport(server_, nullptr, far), RESULT_OK);
        Connection* ends[] = {new Connection(near.get(), others_),
                              new Connection(far.get(), others_)};
        for (const int end : {0, 1})
            ends[end]->onReceive = [this, other = ends[1 - end]](CDataPackage& datagram) {
                // Remainders 0 to 4 out of 0 to 99 are dropped and counted. The partner is a raw
                // pointer, so the registry is asked before it is used.
                if (random_() % 100 < 5) ++lost;
                else if (others_.contains(other)) other->send(datagram);
            };
    }

    CNetAddress server_;
    CSmartPointerT<CUdpPort> path_ = new CUdpPort(CThreadManager::GetCurrentThread());
    Connection::Registry others_;
    // A list, because the handlers hold the address of their Leg, which must not move when more
    // are added.
    std::list<Leg> legs_;
    std::mt19937 random_;
};
