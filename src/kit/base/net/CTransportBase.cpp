/*
 * Handles what transports have in common: the change of sinks, the end of a connection and the
 * load counted for a network thread. Open, Disconnect and OnClose manage sink_ around Open_t and
 * Close_t, and of these only OnClose tells the sink of an end. BindThread adds to the load and
 * LeaveThread takes it back, with loadLock_ held over the state they share.
 */
#include "kit/base/net/CTransportBase.h"

#include "kit/base/thread/CNetworkThreadManager.h"

int CTransportBase::Open(ITransportSink* sink) {
    if (!sink) return assertFailed("inSink", RESULT_INVALID_ARGUMENT);
    // A further Open only changes the sink, as the transport is open already.
    if (std::exchange(sink_, sink)) return RESULT_OK;
    const int result = Open_t();
    if (result != RESULT_OK) {
        Close_t(0);
        sink_ = nullptr;
    }
    return result;
}

int CTransportBase::Disconnect(int reason) {
    sink_ = nullptr;
    return Close_t(reason);
}

// The transport goes on until the next timer pass, but its sink hears nothing more.
void CTransportBase::OnReferenceDestroy() {
    sink_ = nullptr;
    CReferenceControlTimerDeleteT::OnReferenceDestroy();
}

int CTransportBase::OnClose(int handle, uint32_t) {
    logInfo("CTransportBase::OnClose, fd=", handle, ", m_sink=", sink_, " this=", this);
    Close_t(0);
    // Taken out before the call, so the sink hears of the end only once.
    if (ITransportSink* sink = std::exchange(sink_, nullptr))
        sink->OnDisconnect(closeReason_, this);
    return 0;
}

void CTransportBase::CloseSoon() {
    if (!errorTimer_.IsScheduled()) errorTimer_.Schedule(this, 0us, 1);
}

int CTransportBase::BindThread(const CBindThreadArg& argument, const char* name) {
    // Without a handle, or once CloseSoon has set the timer, no load is added.
    if (GetHandle() < 0 || errorTimer_.IsScheduled()) {
        logWarn(name, "::SetOption, TP_OPT_BIND_THREAD, invalid fd! this=", this);
        return RESULT_WRONG_STATE;
    }
    if (!argument.thread) return RESULT_INVALID_ARGUMENT;
    std::scoped_lock lock(loadLock_);
    // Binding to the same thread again must not count twice.
    if (loadCounted_ && thread_ == argument.thread) return RESULT_OK;
    // Only network threads take load, and there is no other one to move to.
    const int result = CNetworkThreadManager::Instance().IncreaseThreadLoad(
        argument.thread->GetId(), argument.loadType, argument.multicastId);
    if (result != RESULT_OK) {
        logError(name, "::SetOption, TP_OPT_BIND_THREAD, IncreaseThreadLoad failed! threadid=0x",
                 Hex{argument.thread->GetId()}, " this=", this);
        return result;
    }
    loadCounted_ = true;
    loadType_ = argument.loadType;
    multicastId_ = argument.multicastId;
    return RESULT_OK;
}

void CTransportBase::LeaveThread() {
    errorTimer_.Cancel();
    std::scoped_lock lock(loadLock_);
    // Cleared at once, so a second call takes nothing off. The type and id used below are the ones
    // BindThread counted.
    const bool wasCounted = std::exchange(loadCounted_, false);
    // The counts have gone with a thread that has ended.
    if (!wasCounted || thread_->IsStopped()) return;
    CNetworkThreadManager::Instance().DecreaseThreadLoad(thread_->GetId(), loadType_, multicastId_);
}

int CTransportBase::SetTos2Socket(CIPCSap& socket, int value) const {
    return Checked(socket.SetOption(IPPROTO_IP, IP_TOS, value), LEVEL_ERROR,
                   "CTransportBase::SetTos2Socket, SetOption(IP_TOS)");
}
