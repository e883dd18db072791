/*
 * Tests the acceptor with real clients over TCP and UDP. It lives on the network thread, so the
 * fixture creates it, fills it and takes it down there. A client that has been let in is handed
 * over as a transport, which the fixture keeps and opens with the shared sink_; one that breaks
 * the rules is dropped without being handed over.
 */
#include "local-service/live/accept/CTPAcceptor.h"
#include "support/kit/Sinks.h"
#include "support/kit/TPPeer.h"

namespace {

using testing::ElementsAre;

class TPAcceptorTest : public TPTest {
protected:
    TPAcceptorTest() {
        onNetwork([this] {
            acceptor_.emplace([this](ITransport* transport) {
                // Stored in a counted pointer before anything else, which keeps the transport
                // alive after the callback.
                accepted_.emplace_back(transport);
                EXPECT_EQ(transport->Open(&sink_), RESULT_OK);
            });
            // The address has port 0, and the clients connect to this same address_ afterwards, so
            // StartListen writes the chosen port into it.
            EXPECT_EQ(acceptor_->StartListen(address_), RESULT_OK);
        });
    }
    ~TPAcceptorTest() override {
        onNetwork([this] {
            accepted_.clear();
            acceptor_.reset();
        });
    }

    CNetAddress address_{"127.0.0.2", 0};
    std::optional<CTPAcceptor> acceptor_;
    std::vector<CSmartPointerT<ITransport>> accepted_;
    TransportSink sink_;
};

TEST_F(TPAcceptorTest, LetsClientsInAndKeepsThemWhileTheyAreIdle) {
    for (const int type : {CONNECTION_TP_TCP, CONNECTION_TP_UDP}) {
        SCOPED_TRACE(type);
        sink_ = {};
        TPUser user;
        user.connect(type, address_, "name");
        ASSERT_THAT(told(user.results), ElementsAre(RESULT_OK));
        std::string id;
        // The name that the client gave when it connected.
        accepted_.back()->GetOption(TP_OPT_MULTICAST_ID, &id);
        EXPECT_EQ(id, "name");

        KitClock::pass(150s); // longer than silence is borne
        const std::string large(20000, 'x');
        EXPECT_EQ(user.sendReliably(large), RESULT_OK);
        onNetwork([this] {
            CDataPackage answer = CDataPackage::Copy("hello");
            EXPECT_EQ(accepted_.back()->SendData(answer), RESULT_OK);
        });
        KitClock::settle();
        EXPECT_EQ(sink_.received, large);
        EXPECT_THAT(user.received, ElementsAre("hello"));

        user.transport->Disconnect(7);
        // The reason given by the client arrives at the server's end.
        EXPECT_THAT(told(sink_.ends), ElementsAre(7));
    }
}

TEST_F(TPAcceptorTest, DropsWhoDoesNotAskToBeLetIn) {
    TPUser silent, rude;
    silent.connect(CONNECTION_TCP, address_);
    rude.connect(CONNECTION_TCP, address_);
    KitClock::settle();
    // A message with data before the request to be let in ends the connection at once, whereas
    // saying nothing is borne for a while, but not for 10 s.
    rude.send("04 01 61"_hex);
    EXPECT_EQ(told(rude.ends).size(), 1u);
    KitClock::pass(10s);
    EXPECT_EQ(silent.ends.size(), 1u);
    EXPECT_TRUE(accepted_.empty());
}

} // namespace
