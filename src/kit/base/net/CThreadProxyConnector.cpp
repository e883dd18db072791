/*
 * Runs a connector on the network thread for a user who may live on another, and brings the result
 * back. AsyncConnect makes a CAttempt and starts it there, directly or by message;
 * OnConnectIndication puts a proxy around the transport when the threads differ, and TellUser
 * reports on the user's thread. TellUser and CancelConnect both swap sink_ for null, and whoever
 * comes first decides whether the user hears of the result. On the network thread, a null
 * connector_ marks an attempt that is finished or cancelled.
 */
#include "kit/base/net/CThreadProxyConnector.h"

#include <atomic>
#include <optional>

#include "kit/base/net/CThreadProxyTransport.h"
#include "kit/base/thread/CThreadManager.h"
#include "kit/base/thread/CTimerWrapper.h"

/// One AsyncConnect.
class CThreadProxyConnector::CAttempt final : public CReferenceControlT<>,
                                              public IAcceptorConnectorSink,
                                              public CTimerWrapperSink {
public:
    CAttempt(CThreadProxyConnector& user, IAcceptorConnectorSink* sink, CThreadWrapper* userThread)
        : type_(user.type_),
          userThread_(userThread),
          networkThread_(user.networkThread_),
          user_(&user),
          sink_(sink),
          connector_(user.connector_) {}

    // On the network thread.
    int Connect(const CNetAddress& remote, CTimeValueWrapper timeout, const std::string& text,
                const CNetAddress* local);
    void OnConnectIndication(int result, ITransport* transport,
                             IAcceptorConnectorId* connector) override;
    void Cancel();

    // On either thread. Answers whether the user was still waiting.
    bool ForgetUser() { return sink_.exchange(nullptr); }

private:
    void OnTimer(CTimerWrapper* timer) override;
    int OpenTransport(CSmartPointerT<ITransport>& transport);
    void TellUser(int result, ITransport* transport);

    const int type_;
    const CSmartPointerT<CThreadWrapper> userThread_;
    const CSmartPointerT<CThreadWrapper> networkThread_;

    // Not owned. It reaches the sink only while sink_ is set, and the destructor of the user
    // clears sink_ through CancelConnect.
    CThreadProxyConnector* const user_;
    std::atomic<IAcceptorConnectorSink*> sink_; // until it was told or cancelled

    CSmartPointerT<IConnector> connector_; // while it is connecting
    CTimerWrapper timer_;
};

int CThreadProxyConnector::CAttempt::Connect(const CNetAddress& remote, CTimeValueWrapper timeout,
                                             const std::string& text, const CNetAddress* local) {
    // The copy keeps the connector alive if it answers from within AsyncConnect, as
    // OnConnectIndication resets connector_.
    const CSmartPointerT<IConnector> connector = connector_;
    if (!connector) return RESULT_OK; // cancelled on its way here
    // A timeout of 0 starts no timer here.
    if (timeout > 0us) timer_.Schedule(this, timeout, 1);
    return connector->AsyncConnect(this, remote, timeout, text, local);
}

void CThreadProxyConnector::CAttempt::OnTimer(CTimerWrapper*) {
    // Still set, as whatever resets connector_ cancels the timer first. The connector is stopped
    // before the timeout is reported, and the copy holds it meanwhile.
    const CSmartPointerT<IConnector> connector = connector_;
    connector->CancelConnect();
    OnConnectIndication(RESULT_CONNECT_TIMEOUT, nullptr, nullptr);
}

void CThreadProxyConnector::CAttempt::OnConnectIndication(int result, ITransport* transport,
                                                          IAcceptorConnectorId*) {
    // The sink may start another connect or cancel, which drops the user's reference to this
    // attempt.
    const CSmartPointerT<CAttempt> self(this);
    // A second result, or one after Cancel, ends here.
    if (!connector_) return;
    timer_.Cancel();
    connector_.reset();
    // Holds the transport until the user's thread has seen it.
    CSmartPointerT<ITransport> connected = result == RESULT_OK ? transport : nullptr;
    if (connected) result = OpenTransport(connected);
    if (userThread_ == networkThread_) return TellUser(result, connected.get());
    userThread_->GetMsgQueue()->Post([self, result, connected = std::move(connected)] {
        self->TellUser(result, connected.get());
    });
}

/// Replaces the transport by one for the user's thread.
int CThreadProxyConnector::CAttempt::OpenTransport(CSmartPointerT<ITransport>& transport) {
    // Kept apart, as the parameter may be replaced by the proxy below while the binding goes to
    // the inner transport.
    const CSmartPointerT<ITransport> inner = transport;
    // With a single thread the user gets the inner transport itself.
    if (userThread_ != networkThread_) {
        const auto proxy = makeCounted<CThreadProxyTransport>(type_, inner.get(), userThread_.get(),
                                                              networkThread_.get());
        const int result = proxy->OpenTransport();
        // On failure the user gets the error and no transport.
        transport = result == RESULT_OK ? proxy : nullptr;
        if (result != RESULT_OK) return result;
    }
    CBindThreadArg binding;
    binding.thread = networkThread_.get();
    inner->SetOption(TP_OPT_BIND_THREAD, &binding);
    return RESULT_OK;
}

void CThreadProxyConnector::CAttempt::TellUser(int result, ITransport* transport) {
    // Reads and clears in one step, so a CancelConnect on another thread can't have the same sink
    // at the same time.
    if (IAcceptorConnectorSink* sink = sink_.exchange(nullptr))
        return sink->OnConnectIndication(result, transport, user_);
    logWarn("COnConnectIndicationMsgT::OnEventFire, stopped. m_threadProxy=", user_);
    // Nobody waits for this transport any more, so it is disconnected here.
    if (transport) transport->Disconnect(RESULT_NOT_AVAILABLE);
}

void CThreadProxyConnector::CAttempt::Cancel() {
    timer_.Cancel();
    // connector_ is cleared before the call, so a result that comes from within CancelConnect is
    // ignored.
    if (const auto connector = std::exchange(connector_, nullptr)) connector->CancelConnect();
}

CThreadProxyConnector::CThreadProxyConnector(int type, bool directDelivery,
                                             CSmartPointerT<IConnector> connector)
    : type_(type),
      directDelivery_(directDelivery),
      networkThread_(CThreadManager::Instance()->GetDefaultNetworkThread()),
      connector_(std::move(connector)) {}

CThreadProxyConnector::~CThreadProxyConnector() {
    CancelConnect();
    // The message does nothing but carry the reference, so that the connector is let go by way of
    // the network thread, where it worked.
    networkThread_->GetMsgQueue()->Post([connector = std::move(connector_)] {});
}

int CThreadProxyConnector::AsyncConnect(IAcceptorConnectorSink* sink, const CNetAddress& remote,
                                        CTimeValueWrapper timeout, const std::string& text,
                                        const CNetAddress* local) {
    // A new connect replaces one that is still running, whose sink then isn't told.
    CancelConnect();
    // With direct delivery the network thread counts as the user's: no proxy is made, and the sink
    // is called there.
    CThreadWrapper* userThread =
        directDelivery_ ? networkThread_.get() : CThreadManager::GetCurrentThread();
    // The result is delivered through the queue of this thread, so a caller without one is
    // refused.
    if (!userThread) return assertFailed("m_userThread", RESULT_NO_MSG_QUEUE);
    attempt_ = new CAttempt(*this, sink, userThread);
    if (networkThread_->IsCurrent()) {
        const CSmartPointerT<CAttempt> attempt = attempt_; // the sink may start the next
        const int result = attempt->Connect(remote, timeout, text, local);
        // The error goes back as the return value, so the attempt is cancelled and the sink not
        // told as well. The comparison spares a newer attempt that the sink may have started
        // during Connect.
        if (result != RESULT_OK && attempt_ == attempt) CancelConnect();
        return result;
    }
    // The message takes copies, of local too, since the caller's objects may be gone when it runs.
    // The return value tells of the posting alone; a connect that fails later reaches the sink.
    return networkThread_->GetMsgQueue()->Post(
        [attempt = attempt_, remote, timeout, text,
         local = local ? std::optional(*local) : std::nullopt] {
            const int result = attempt->Connect(remote, timeout, text, local ? &*local : nullptr);
            if (result != RESULT_OK) attempt->OnConnectIndication(result, nullptr, nullptr);
        });
}

int CThreadProxyConnector::CancelConnect() {
    const CSmartPointerT<CAttempt> attempt = std::exchange(attempt_, nullptr);
    if (!attempt) return RESULT_OK;
    // The sink is cleared at once on the calling thread, so a TellUser still in the queue finds
    // null. True here means that the user had been told before.
    const bool stopped = !attempt->ForgetUser();
    logInfo("CThreadProxyConnector::CancelConnect, m_stoppedflag=", stopped, " this=", this);
    // Timer and connector belong to the network thread, so their part follows by message, which
    // keeps the attempt alive until then.
    if (!networkThread_->IsCurrent())
        return networkThread_->GetMsgQueue()->Post([attempt] { attempt->Cancel(); });
    attempt->Cancel();
    return RESULT_OK;
}
