/*
 * Tries routes in the order in which they were added until one connects. StartNextItem starts one
 * attempt under a guard timer; a failure, an expired guard or a route that can't start all end in
 * OnConnectIndication, which moves on to the next route or tells the sink.
 */
#include "kit/base/tp/CDetectionConnector.h"

#include "kit/base/tp/CTPMgr.h"

int CDetectionConnector::AddConnection(int type, const CNetAddress& address, CTimeValueWrapper) {
    items_.push_back({type, address});
    return RESULT_OK;
}

int CDetectionConnector::AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                                      CTimeValueWrapper timeout, const std::string& text,
                                      const CNetAddress*) {
    for (CConnectorItem& item : items_) item.address = remote;
    return StartConnect(sink, timeout, text);
}

int CDetectionConnector::StartConnect(IAcceptorConnectorSink* sink, CTimeValueWrapper timeout,
                                      const std::string& text) {
    CancelConnect();
    if (items_.empty()) return RESULT_OK;
    sink_ = sink;
    // 30 s for three routes give each 10 s. The check for no routes above keeps this from dividing
    // by zero.
    itemTimeout_ = timeout / items_.size();
    text_ = text;
    StartNextItem();
    return RESULT_OK;
}

void CDetectionConnector::StartNextItem() {
    const CConnectorItem& item = items_[next_++];
    guardTimer_.Schedule(this, 10s, 1);
    connector_.reset();
    int result = CTPMgr::Instance().CreateThreadProxyConnector(item.type, connector_);
    if (result == RESULT_OK)
        result = connector_->AsyncConnect(this, item.address, itemTimeout_, text_, nullptr);
    // The sink isn't called before AsyncConnect has returned.
    if (result != RESULT_OK) guardTimer_.Schedule(this, 0us, 1);
}

void CDetectionConnector::OnTimer(CTimerWrapper*) {
    logWarn("CDetectionConnector::CConnectorItem::OnTimer, connect timeout,address=",
            items_[next_ - 1].address.ToString(), " this=", this);
    // There is no connector when the route's creation failed.
    if (connector_) connector_->CancelConnect();
    OnConnectIndication(RESULT_FAILURE, nullptr, nullptr);
}

void CDetectionConnector::OnConnectIndication(int result, ITransport* transport,
                                              IAcceptorConnectorId*) {
    guardTimer_.Cancel();
    // next_ is already one past the route that is tried: with three routes, a failure at next_ 3
    // is the last and goes to the sink.
    if (result != RESULT_OK && next_ < items_.size()) return StartNextItem();
    // Cleared before the call, so the sink hears one result and may start a new connect from
    // inside it.
    if (IAcceptorConnectorSink* sink = std::exchange(sink_, nullptr))
        sink->OnConnectIndication(result, transport, this);
}

int CDetectionConnector::CancelConnect() {
    sink_ = nullptr;
    next_ = 0;
    guardTimer_.Cancel();
    connector_.reset();
    return RESULT_OK;
}
