#pragma once

#include "kit/base/net/IConnector.h"

/// The ports that a proxy is likely to let through.
constexpr bool isWebPort(uint16_t port) { return port == 80 || port == 443 || port == 8080; }

inline int connectionTypeFor(const CNetAddress& address) {
    return isWebPort(address.GetPort()) ? CONNECTION_TP_DETECTION : CONNECTION_TP_TCP;
}

/// Ends the connection and lets go of it. Its sink hears nothing more.
template <class Transport>
void hangUp(CSmartPointerT<Transport>& transport) {
    if (const auto open = std::exchange(transport, nullptr)) open->Disconnect(RESULT_OK);
}

/// Ends a connection that may still be connecting.
inline void hangUp(CSmartPointerT<IConnector>& connector, CSmartPointerT<ITransport>& transport) {
    if (const auto connecting = std::exchange(connector, nullptr)) connecting->CancelConnect();
    hangUp(transport);
}
