/*
 * Plays the server end of a TP connection for a test, on the kit's default network thread.
 * Packages that arrive are decoded as Pdu and kept in received_; take hands them out by type and
 * notes their sender, and send answers that sender, so a test has to take a message before it can
 * send. Calls that touch this shared state from the test's side go through onNetwork.
 */
#pragma once

#include <deque>

#include "local-service/live/accept/CTPAcceptor.h"
#include "support/kit/KitTest.h"
#include "support/kit/WireSamples.h"

/// A TP server that says only what the test tells it to. Each call lets the kits settle.
template <class Pdu>
class ScriptedServer : private ITransportSink {
public:
    ScriptedServer() {
        onNetwork([&] {
            acceptor_ = std::make_unique<CTPAcceptor>([this](ITransport* transport) {
                EXPECT_EQ(transport->Open(this), RESULT_OK);
                connections_.emplace_back(transport);
            });
            EXPECT_EQ(acceptor_->StartListen(address_), RESULT_OK);
        });
    }
    ~ScriptedServer() override {
        // Listening stops first: a client that reconnects as soon as it is dropped could otherwise
        // be accepted again, with this dying object as its sink.
        refuseConnections();
        dropConnections();
    }

    std::string url() const { return "tcp://" + address_.ToString(); }

    /// The messages of the type that have come since it was last asked for.
    template <class Message>
    std::vector<const Message*> take() {
        KitClock::settle();
        std::vector<const Message*> messages;
        onNetwork([&] {
            for (auto& [pdu, from, taken] : received_) {
                // The type is tested first, so a message of another type is not marked as taken
                // and waits for its own take.
                if (!pdu.template As<Message>() || std::exchange(taken, true)) continue;
                messages.push_back(pdu.template As<Message>());
                lastSender_ = from;
            }
        });
        return messages;
    }
    template <class Message>
    const Message& takeOne() {
        const auto messages = take<Message>();
        if (messages.size() == 1) return *messages.front();
        throw std::runtime_error(std::to_string(messages.size()) + " of " + typeid(Message).name());
    }

    /// To whoever sent the message that was taken last.
    void send(const auto& message) { sendBytes(encoded<Pdu>(message)); }
    void sendBytes(const std::string& bytes) {
        onNetwork([&] {
            CDataPackage package = CDataPackage::Copy(bytes);
            std::ignore = lastSender_->SendData(package); // the client may have hung up
        });
        KitClock::settle();
    }

    void refuseConnections() {
        onNetwork([&] { acceptor_.reset(); });
    }
    void dropConnections() {
        onNetwork([&] {
            for (const auto& connection : connections_) connection->Disconnect(RESULT_OK);
            connections_.clear();
            received_.clear();
            lastSender_ = nullptr;
        });
        KitClock::settle();
    }

private:
    struct Received {
        Pdu pdu;
        CSmartPointerT<ITransport> from;
        bool taken = false;
    };

    static void onNetwork(auto work) {
        // The work captures its callers' locals by reference and they read them right afterwards,
        // so it has to be finished when Send returns.
        CThreadManager::Instance()->GetDefaultNetworkThread()->GetMsgQueue()->Send(work);
    }

    void OnReceive(CDataPackage& package, ITransport* from) override {
        received_.push_back({decoded<Pdu>(package.FlattenPackage()), from});
    }
    void OnSend(ITransport*) override {}
    void OnDisconnect(int, ITransport*) override {}

    CNetAddress address_{"127.0.0.2", 0};
    std::unique_ptr<CTPAcceptor> acceptor_;
    std::vector<CSmartPointerT<ITransport>> connections_;
    // Taken messages stay here, since take returns pointers into them. A deque does not move its
    // elements on push_back, so the pointers hold until dropConnections clears it.
    std::deque<Received> received_;
    CSmartPointerT<ITransport> lastSender_;
};
