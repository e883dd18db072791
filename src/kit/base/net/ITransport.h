#pragma once

#include <string>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/thread/CThreadWrapper.h"

class ITransport;

/// Hears about one connection, on the thread that opened it.
class ITransportSink {
public:
    virtual ~ITransportSink() = default;

    /// The bytes are there for the length of the call: keep a DuplicatePackage().
    virtual void OnReceive(CDataPackage& package, ITransport* transport) = 0;
    /// The transport takes data again after it had refused some.
    virtual void OnSend(ITransport* transport) = 0;
    /// The connection has ended, not by Disconnect. Told once.
    virtual void OnDisconnect(int reason, ITransport* transport) = 0;
};

/// One established connection.
class ITransport : public IReferenceControl {
public:
    /// Starts delivery to the sink; later calls only exchange it.
    [[gnu::warn_unused_result]] virtual int Open(ITransportSink* sink) = 0;
    virtual ITransportSink* GetSink() const = 0;

    /// RESULT_NO_ROOM: what wasn't taken is still in the package, and OnSend tells when to go on.
    [[gnu::warn_unused_result]] virtual int SendData(CDataPackage& package) = 0;
    /// Mode, value and channel mean something to the TP protocol over UDP only.
    [[gnu::warn_unused_result]] virtual int SendDataByUDP(CDataPackage& package, uint32_t /*mode*/,
                                                          uint32_t /*value*/,
                                                          uint8_t /*byChannelID*/) {
        return SendData(package);
    }

    /// The argument points to a value of the type that stands beside the option.
    virtual int SetOption(uint32_t option, void* argument) = 0;
    virtual int GetOption(uint32_t option, void* argument) = 0;

    /// Closes the connection from this side. The sink hears nothing more.
    virtual int Disconnect(int reason) = 0;
};

/// Sets an option that the transport works without, should it not know it.
template <class Value>
void tune(ITransport& transport, uint32_t option, Value value) {
    transport.SetOption(option, &value);
}

// The options of all transports. Each answers those it knows and hands the others to the transport
// beneath it; at the lowest an unknown one gives RESULT_INVALID_ARGUMENT.
inline constexpr uint32_t TP_OPT_TRANSPORT_FIO_NREAD = 1001;   // get int32_t: bytes waiting
inline constexpr uint32_t TP_OPT_TRANSPORT_HANDLE = 1003;      // int32_t; set: only -1, forgets it
inline constexpr uint32_t TP_OPT_TRANSPORT_LOCAL_ADDR = 1004;  // get CNetAddress
inline constexpr uint32_t TP_OPT_TRANSPORT_PEER_ADDR = 1005;   // CNetAddress
inline constexpr uint32_t TP_OPT_TRANSPORT_SOCK_ALIVE = 1006;  // get uint8_t
inline constexpr uint32_t TP_OPT_TRANSPORT_TYPE = 1007;        // get uint32_t: 1 TCP, 2 UDP, TP
inline constexpr uint32_t TP_OPT_TRANSPORT_KEEPALIVE = 1008;   // set int32_t
inline constexpr uint32_t TP_OPT_TRANSPORT_RCVBUF = 1009;      // int32_t
inline constexpr uint32_t TP_OPT_TRANSPORT_SNDBUF = 1010;      // int32_t
inline constexpr uint32_t TP_OPT_TRANSPORT_INNER = 1011;       // get ITransport*
inline constexpr uint32_t TP_OPT_TRANSPORT_TOS = 1012;         // set int32_t
inline constexpr uint32_t TP_OPT_BIND_THREAD = 1014;           // set CBindThreadArg; get CThreadId
inline constexpr uint32_t TP_OPT_KEEPALIVE_INTERVAL = 1015;    // uint16_t: seconds
inline constexpr uint32_t TP_OPT_MULTICAST_ID = 1017;          // get std::string
inline constexpr uint32_t TP_OPT_TRANSPORT_TCP_NODELAY = 1022; // set int32_t
inline constexpr uint32_t TP_OPT_CURRENT_RTT = 1023;           // get uint32_t: ms
inline constexpr uint32_t TP_OPT_TRANSPORT_FORCE_SEND = 1024;  // set: tries a full transport again
inline constexpr uint32_t TP_OPT_LOST_RATE = 1026;             // get uint32_t: percent
inline constexpr uint32_t TP_OPT_LOST_RATE_ENABLE = 1027;      // set uint8_t
inline constexpr uint32_t TP_OPT_LOST_RATE_INTERVAL = 1028;    // get uint32_t: percent
inline constexpr uint32_t TP_OPT_MAX_PACK_SIZE = 1030;         // set uint16_t
inline constexpr uint32_t TP_OPT_CHANNEL_MAX_WAIT = 1031;      // set uint16_t: ms
inline constexpr uint32_t TP_OPT_CHANNEL_ORDERED = 1032;       // set uint8_t
inline constexpr uint32_t TP_OPT_TRANSPORT_RCVLOWAT = 1033;    // set int32_t
inline constexpr uint32_t TP_OPT_TRANSPORT_PAUSE = 1034;       // set uint8_t: reads nothing

// Set uint8_t: when the peer ends the connection in order, the reason is RESULT_END_OF_DATA.
inline constexpr uint32_t TP_OPT_TRANSPORT_TELL_END = 1035;

/// Counts a transport as load of the network thread that it lives on.
struct CBindThreadArg {
    CThreadWrapper* thread = nullptr;
    int loadType = 0; // 2 counts the multicast id as well
    std::string multicastId;
};
