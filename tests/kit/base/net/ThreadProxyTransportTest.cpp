/*
 * Tests the transport that links a user on one thread with a lower transport on the network
 * thread. SmallTransport plays the lower end: room sets how many packages it takes, and paused
 * shows whether it was asked to stop. Packages sent by the user cross to its SendData(), while
 * receive() sends bytes the other way, to the user's sink. Since each crossing is a queued
 * message, the tests let the network thread catch up or beat the main thread before they check.
 */
#include "kit/base/net/CThreadProxyTransport.h"

#include "support/kit/KitTest.h"
#include "support/kit/Sinks.h"

namespace {

using testing::ElementsAre;

/// A transport of the network thread that takes as many packages as the test has room for.
struct SmallTransport : CReferenceControlT<ITransport> {
    int Open(ITransportSink* opener) override {
        sink = opener;
        return RESULT_OK;
    }
    ITransportSink* GetSink() const override { return sink; }
    int SendData(CDataPackage& package) override {
        // A refused package stays untouched, so that the proxy can offer it again.
        if (room == 0) return RESULT_NO_ROOM;
        --room;
        sent.push_back(package.FlattenPackage());
        return RESULT_OK;
    }
    int SetOption(uint32_t option, void* argument) override {
        if (option == TP_OPT_TRANSPORT_PAUSE) paused = *static_cast<uint8_t*>(argument);
        return RESULT_OK;
    }
    int GetOption(uint32_t option, void* argument) override {
        if (option == TP_OPT_TRANSPORT_TYPE) *static_cast<uint32_t*>(argument) = type;
        return RESULT_OK;
    }
    int Disconnect(int) override {
        sink = nullptr;
        return RESULT_OK;
    }

    // Call it on the network thread and only between Open and Disconnect, as sink is null outside
    // of that.
    void receive(std::string_view bytes) {
        CDataPackage package = CDataPackage::Copy(bytes);
        sink->OnReceive(package, this);
    }

    int type = 0;
    int room = 0;
    bool paused = false;
    std::vector<std::string> sent;
    ITransportSink* sink = nullptr;
};

class ThreadProxyTransportTest : public KitTest {
protected:
    // The lower end is opened on the network thread first, then the user's end on the user's own
    // thread. No room is given yet.
    void connect(int type, CThreadWrapper* userThread = mainThread()) {
        onNetwork([&] {
            lower_->type = type;
            proxy_ = new CThreadProxyTransport(type, lower_.get(), userThread, networkThread());
            proxy_->OpenTransport();
        });
        userThread->GetMsgQueue()->Send([&] { proxy_->Open(&user_); });
    }
    int send(std::string_view bytes, uint32_t mode = 0, uint32_t value = 0) {
        CDataPackage package = CDataPackage::Copy(bytes);
        return proxy_->SendDataByUDP(package, mode, value, 1);
    }
    // Behaves like a transport that can send again: room first, then OnSend, as the proxy sends
    // from inside that call. The beat then brings the user's notice, if there is one.
    void makeRoom(int packages) {
        onNetwork([&] {
            lower_->room = packages;
            lower_->sink->OnSend(lower_.get());
        });
        mainThread()->OnHeartBeat();
    }
    static void letTheNetworkCatchUp() {
        onNetwork([] {});
    }

    TransportSink user_;
    const CSmartPointerT<SmallTransport> lower_ = new SmallTransport;
    CSmartPointerT<CThreadProxyTransport> proxy_;
};

TEST_F(ThreadProxyTransportTest, WhatFindsNoRoomWaitsInOrderAndTheUserIsToldOnce) {
    connect(CONNECTION_TCP);
    EXPECT_EQ(send("a"), RESULT_OK);
    for (const char* forced : {"b", "c"}) {
        // Only when the network thread has met the lack of room does the next send get refused.
        letTheNetworkCatchUp();
        EXPECT_EQ(send("refused"), RESULT_NO_ROOM);
        int32_t any = 1;
        // The permission holds for one package: in the second round "refused" is turned down
        // again.
        proxy_->SetOption(TP_OPT_TRANSPORT_FORCE_SEND, &any);
        EXPECT_EQ(send(forced), RESULT_OK);
    }
    // Room for two takes "a" and "b" while "c" still waits, so the user is not told yet.
    makeRoom(2);
    EXPECT_EQ(user_.sends, 0);
    makeRoom(2);
    EXPECT_EQ(user_.sends, 1);
    EXPECT_THAT(lower_->sent, ElementsAre("a", "b", "c"));
}

TEST_F(ThreadProxyTransportTest, OnlyReliableDatagramsWaitForRoom) {
    connect(CONNECTION_TP_UDP);
    EXPECT_EQ(send("plain"), RESULT_OK);
    EXPECT_EQ(send("on a channel", 1, 1), RESULT_OK);
    // Mode 3 alone does not make a datagram reliable; with the value 0 it is dropped like the
    // plain ones.
    EXPECT_EQ(send("plain too, by its value", 3, 0), RESULT_OK);
    EXPECT_EQ(send("reliable", 3, 1), RESULT_OK);
    letTheNetworkCatchUp();
    EXPECT_EQ(send("refused", 3, 1), RESULT_NO_ROOM);
    // There is room for all four accepted packages, yet only the reliable one has waited for it.
    makeRoom(5);
    EXPECT_THAT(lower_->sent, ElementsAre("reliable"));
}

TEST_F(ThreadProxyTransportTest, FloodOfTinyMessagesIsHeldUpUntilTheUserHasSeenThem) {
    connect(CONNECTION_UDP);
    int waiting = 0;
    onNetwork([&] {
        // The messages are empty, so a limit on bytes would never be reached; their number has to
        // count. The bound ends the loop if no pause comes.
        for (; !lower_->paused && waiting < 100'000; ++waiting) lower_->receive("");
    });
    EXPECT_LT(waiting, 100'000);

    proxy_->Open(nullptr); // what nobody hears waits no longer either
    while (mainThread()->GetMsgQueue()->GetPendingCount() > 0) mainThread()->OnHeartBeat();
    onNetwork([&] { EXPECT_FALSE(lower_->paused); });
}

TEST_F(ThreadProxyTransportTest, AnotherThreadMayLetGoWhileTheUserIsCalled) {
    CSmartPointerT<CThreadWrapper> userThread;
    EXPECT_EQ(CThreadManager::Instance()->CreateTaskThread(userThread, true), RESULT_OK);
    // Repeated, because the release has to fall into a running call, which depends on timing.
    for (int round = 0; round < 50; ++round) {
        connect(CONNECTION_TCP, userThread.get());
        networkThread()->GetMsgQueue()->Post([&] {
            for (int i = 0; i < 100; ++i) lower_->receive("x");
        });
        // Drops the test's reference while the user's thread may be inside OnReceive; the proxy
        // has to live until that call is over.
        proxy_.reset();
        userThread->GetMsgQueue()->Send([] {});
        // A null sink shows that the lower transport was disconnected in the end, although nobody
        // called Disconnect on the proxy.
        onNetwork([&] { EXPECT_EQ(lower_->sink, nullptr); });
    }
    userThread->Destory(0);
}

} // namespace
