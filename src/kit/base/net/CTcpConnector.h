/*
 * Holds the state of one connect: addresses_ has what is left to try, attempts_ the sockets under
 * way, and silenceTimer_ starts another attempt when those stay quiet. A CAttempt reports through
 * OnConnected or OnFailed, and both destroy it.
 */
#pragma once

#include "kit/base/net/CDnsManager.h"
#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/IInternalConnector.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/thread/IEventHandler.h"

/// Connects to the first address of the host that answers. Beside one that stays silent, the next
/// is tried too.
class CTcpConnector final : public IInternalConnector,
                            private IObserver,
                            private CTimerWrapperSink {
public:
    explicit CTcpConnector(IInternalConnectorOwner& owner) : owner_(owner) {}
    // Also withdraws the DNS observer, which would otherwise point to a dead object.
    ~CTcpConnector() override { Close(); }

    int Connect(const CNetAddress& remote, const CNetAddress* local) override;
    void Close() override;

private:
    /// One address.
    class CAttempt final : public IEventHandler {
    public:
        explicit CAttempt(CTcpConnector& connector) : connector_(connector) {}
        ~CAttempt() override;
        int Connect(sockaddr_storage address);

    private:
        int GetHandle() const override { return socket_.GetHandle(); }
        int OnOutput(int handle) override;
        int GetConnectError() const;

        CTcpConnector& connector_;
        CIPCSap socket_;
    };

    int ConnectNext();
    void OnConnected(CIPCSap socket);
    void OnFailed(const CAttempt& attempt);
    void OnObserve(const std::string& topic, int result, const std::string& text) override;
    // The result can be dropped: with attempts open it is 0, and when the last one fails, OnFailed
    // tells the owner.
    void OnTimer(CTimerWrapper*) override { std::ignore = ConnectNext(); }

    IInternalConnectorOwner& owner_;
    // Set by Connect before the first attempt exists, as attempts reach the reactor through it
    // even in their destructor.
    CSmartPointerT<CThreadWrapper> thread_;
    CNetAddress remote_;
    HostAddresses addresses_; // not tried yet
    std::vector<std::unique_ptr<CAttempt>> attempts_;
    CTimerWrapper silenceTimer_;
    bool waitingForDns_ = false;
};
