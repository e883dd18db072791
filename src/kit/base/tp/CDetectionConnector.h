#pragma once

#include <vector>

#include "kit/base/net/IConnector.h"
#include "kit/base/thread/CTimerWrapper.h"

/// Connects to one destination over several routes, one after the other, and keeps the first that
/// connects. When none does, the sink hears the result of the last. Without routes it hears
/// nothing.
class CDetectionConnector final : public CReferenceControlT<IConnector>,
                                  public IAcceptorConnectorSink,
                                  public CTimerWrapperSink {
public:
    ~CDetectionConnector() override { CancelConnect(); }

    /// StartConnect uses the address, AsyncConnect has its own. The time-out is ignored.
    int AddConnection(int type, const CNetAddress& address, CTimeValueWrapper timeout = {});

    /// The routes get equal shares of the time.
    [[nodiscard]] int StartConnect(IAcceptorConnectorSink* sink, CTimeValueWrapper timeout,
                                   const std::string& text);
    /// StartConnect with all routes leading to one address.
    int AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                     CTimeValueWrapper timeout, const std::string& text,
                     const CNetAddress* local) override;
    int CancelConnect() override;

private:
    struct CConnectorItem {
        int type;
        CNetAddress address;
    };

    void StartNextItem();
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;
    void OnTimer(CTimerWrapper* timer) override;

    std::vector<CConnectorItem> items_;
    size_t next_ = 0;
    CSmartPointerT<IConnector> connector_; // of the route that is tried
    CTimerWrapper guardTimer_;             // ends a route that neither connects nor fails
    IAcceptorConnectorSink* sink_ = nullptr;
    CTimeValueWrapper itemTimeout_{};
    std::string text_;
};
