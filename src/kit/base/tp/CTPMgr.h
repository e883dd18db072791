#pragma once

#include "kit/base/net/IConnector.h"

class CDetectionConnector;

/// Makes the connectors of the kits, by connection type. Any thread may ask.
class CTPMgr {
public:
    static CTPMgr& Instance();

    /// For a user on a thread of the kits, who is called back there; the connection itself is made
    /// and served on a network thread. With the flag the user is called there too.
    [[nodiscard]] int CreateThreadProxyConnector(int type, CSmartPointerT<IConnector>& connector,
                                                 bool directDelivery = false);

    /// The connector has no routes yet.
    int CreateDetectionConnector(CSmartPointerT<CDetectionConnector>& connector);

    // For use on a network thread.
    int CreateBaseConnector(int type, CSmartPointerT<IConnector>& connector);
    int CreateTPConnector(int type, CSmartPointerT<IConnector>& connector);

    bool IsProxyUsed() const;
};
