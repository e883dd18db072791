#pragma once

#include <string>

#include "kit/base/core/TimeValue.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/ITransport.h"

class IAcceptorConnectorId : public IReferenceControl {
public:
    virtual int GetType() const = 0; // connectors answer 1
};

class IAcceptorConnectorSink {
public:
    virtual ~IAcceptorConnectorSink() = default;

    /// The outcome of one AsyncConnect, told once on the thread that called it. The transport comes
    /// with RESULT_OK only; take a reference to keep it.
    virtual void OnConnectIndication(int result, ITransport* transport,
                                     IAcceptorConnectorId* connector) = 0;
};

/// Makes one outgoing connection.
class IConnector : public IAcceptorConnectorId {
public:
    int GetType() const override { return 1; }

    /// A time-out of 0 sets none. The text is handed down unchanged.
    [[gnu::warn_unused_result]] virtual int AsyncConnect(IAcceptorConnectorSink* sink,
                                                         const CNetAddress& remote,
                                                         CTimeValueWrapper timeout = {},
                                                         const std::string& text = {},
                                                         const CNetAddress* local = nullptr) = 0;

    /// The sink hears nothing more.
    virtual int CancelConnect() = 0;
};

/// The kinds of connection.
inline constexpr int CONNECTION_TCP = 1;
inline constexpr int CONNECTION_UDP = 2;
inline constexpr int CONNECTION_PROXY = 32;     // TCP through the configured proxy
inline constexpr int CONNECTION_DETECTION = 33; // through the proxy first, then direct

/// Connections that speak TP, the kits' own transport protocol.
inline constexpr int CONNECTION_TP_TCP = 0x10001;
inline constexpr int CONNECTION_TP_DETECTION = 0x10021;
inline constexpr int CONNECTION_TP_UDP = 0x40002;
