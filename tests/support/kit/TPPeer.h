/*
 * Drives a connection of CTPMgr from a test and spells out the bytes that belong on the wire.
 * TPUser is the sink of both the connector and the transport: connect() starts the attempt, the
 * indication stores the transport and opens it, and later reports land in the public lists. TPTest
 * holds the clock, so its tests move time with pass() and read the lists through told() or
 * awaited().
 */
#pragma once

#include <string>
#include <vector>

#include "kit/base/tp/CTPMgr.h"
#include "support/kit/KitTest.h"
#include "support/kit/TcpPeer.h"
#include "support/kit/UdpPeer.h"

/// Bytes as they stand on the wire: "02 1e270000"_hex.
inline std::string operator""_hex(const char* text, size_t length) {
    std::string bytes;
    for (size_t i = 0; i + 1 < length; i += 2) {
        // Skips one space before a pair: in "02 1e" the pairs are read at 0 and, past the space at
        // 2, at 3.
        if (text[i] == ' ') ++i;
        bytes += static_cast<char>(std::stoi(std::string(text + i, 2), nullptr, 16));
    }
    return bytes;
}

/// An integer of the protocol.
inline std::string number(uint32_t value, size_t width = 4) {
    std::string bytes;
    // The lowest byte goes first, so 0x271e becomes 1e 27 00 00. The width can be 4 at most, as a
    // shift by 32 bits is undefined.
    for (size_t i = 0; i < width; ++i) bytes += static_cast<char>(value >> 8 * i & 0xff);
    return bytes;
}

/// The user of a connection, on the main thread.
class TPUser : public IAcceptorConnectorSink, public ITransportSink {
public:
    ~TPUser() override {
        // Both may still hold this object as their sink, so they are told to stop before it goes.
        if (connector_) connector_->CancelConnect();
        if (transport) transport->Disconnect(RESULT_OK);
    }

    void connect(int type, const CNetAddress& address, const std::string& id = "id",
                 CTimeValueWrapper timeout = {}) {
        ASSERT_EQ(CTPMgr::Instance().CreateThreadProxyConnector(type, connector_), RESULT_OK);
        EXPECT_EQ(connector_->AsyncConnect(this, address, timeout, id), RESULT_OK);
    }
    void cancel() { connector_->CancelConnect(); }

    int send(std::string_view message) {
        CDataPackage package = CDataPackage::View(message.data(), message.size());
        return transport->SendData(package);
    }

    int sendReliably(std::string_view message) {
        CDataPackage package = CDataPackage::View(message.data(), message.size());
        return transport->SendDataByUDP(package, 3, 0xffffffff, 0);
    }

    template <class T>
    void set(uint32_t option, T value) {
        // Only an address is passed, without a size, so T has to be the type that the option
        // reads.
        EXPECT_EQ(transport->SetOption(option, &value), RESULT_OK) << option;
    }
    uint32_t get(uint32_t option) {
        uint32_t value = 0;
        EXPECT_EQ(transport->GetOption(option, &value), RESULT_OK) << option;
        return value;
    }

    CSmartPointerT<ITransport> transport;
    std::vector<int> results; // of the connect
    std::vector<std::string> received;
    std::vector<int> ends;
    int sendCalls = 0;

private:
    void OnConnectIndication(int result, ITransport* made, IAcceptorConnectorId*) override {
        results.push_back(result);
        transport = made;
        // A failed connect leaves its result and a null transport, on which send(), set() and
        // get() can't be called.
        if (!transport) return;
        EXPECT_EQ(transport->Open(this), RESULT_OK);
    }
    void OnReceive(CDataPackage& package, ITransport*) override {
        received.push_back(package.FlattenPackage());
    }
    void OnSend(ITransport*) override { ++sendCalls; }
    void OnDisconnect(int reason, ITransport*) override { ends.push_back(reason); }

    CSmartPointerT<IConnector> connector_;
};

/// Time passes only when a test lets it.
class TPTest : public KitTest {
protected:
    TPTest() { KitClock::hold(); }

    /// Returns when the network thread has run the timers that became due, and no others.
    static void pass(CTimeValueWrapper time) {
        // Work already under way ends at the old time first; the second call waits for what the
        // jump made due.
        KitClock::settle();
        KitClock::jump(time);
        KitClock::settle();
    }

    /// Everything that the connection has told by now.
    static const std::vector<int>& told(const std::vector<int>& reports) {
        KitClock::settle();
        return reports;
    }
    /// The same, once there is something.
    static const std::vector<int>& awaited(const std::vector<int>& reports) {
        EXPECT_TRUE(beatUntil([&] { return !reports.empty(); }));
        // Settles once more, so that reports which follow close behind the first are in the list
        // too.
        return told(reports);
    }
};
