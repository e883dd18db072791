#include "kit/base/net/CThreadProxyTransport.h"

#include <atomic>
#include <deque>
#include <mutex>
#include <new>

#include "kit/base/net/CNetAddress.h"

namespace {

// What waits between the threads, in bytes, before sender or peer have to wait.
constexpr uint32_t mostWaiting = 4 << 20;

/// A burst of data takes memory on one thread, and the other frees it. The C library would return
/// its pages to the system each time, which costs more than a download itself. Once a block as
/// large as a burst was freed, it keeps them, unless the program has set such limits (mallopt).
void keepPagesOfBursts() {
    [[maybe_unused]] static const bool kept =
        (::operator delete(::operator new(mostWaiting)), true);
}

// The smallest message needs memory too.
uint32_t weightOf(const CDataPackage& package) { return package.GetPackageLength() + 256; }

constexpr uint32_t plainMode = 0;
constexpr uint32_t reliableMode = 3; // over UDP

struct Outgoing {
    CDataPackage package;
    uint32_t mode;
    uint32_t value;
    uint8_t channel;
    uint32_t weight = weightOf(package);

    bool IsReliable() const { return mode == reliableMode && value != 0; }
};

} // namespace

/// The network thread's end of the proxy.
class CThreadProxyTransport::CNetworkEnd final : public CReferenceControlT<>,
                                                 public ITransportSink {
public:
    CNetworkEnd(CThreadProxyTransport* user, ITransport* transport, CThreadWrapper* userThread,
                CThreadWrapper* networkThread)
        : user_(user),
          userThread_(userThread),
          networkThread_(networkThread),
          transport_(transport) {
        transport->GetOption(TP_OPT_TRANSPORT_PEER_ADDR, &peer_);
    }

    int Open();

    // On the user's thread.
    int Accept(const CDataPackage& package, uint32_t mode, uint32_t value, uint8_t channel);
    int SetOption(uint32_t option, void* argument);
    int GetOption(uint32_t option, void* argument);
    int Disconnect(int reason);
    void OnUserOpened() {
        RunOnNetwork([this] { return SetPause(notOpen, false); });
    }
    /// From the thread that let go of the user last.
    void DeleteUser();

private:
    enum Pause : uint8_t { notOpen = 1, byUser = 2, tooMuch = 4 };

    void OnReceive(CDataPackage& package, ITransport* transport) override;
    void OnSend(ITransport*) override { SendPending(); }
    void OnDisconnect(int reason, ITransport* transport) override;

    int Send(Outgoing outgoing);
    int SendPending();
    void Unblock();
    int SetPause(Pause reason, bool pause);
    void OnDelivered(uint32_t weight);
    CSmartPointerT<ITransport> TakeTransport();

    template <class Work>
    int RunOnNetwork(Work work);
    template <class Work>
    void RunOnUser(Work work);
    template <class Call>
    void TellUser(Call call);

    CThreadProxyTransport* const user_; // for the user's thread only, and not once stopped
    const CSmartPointerT<CThreadWrapper> userThread_;
    const CSmartPointerT<CThreadWrapper> networkThread_;

    CNetAddress peer_; // stays the same

    std::atomic<bool> stopped_{false};
    std::atomic<uint32_t> undelivered_{0}; // weight of what the user hasn't seen yet

    std::mutex lock_;
    CSmartPointerT<ITransport> transport_; // changes on the network thread, under the lock
    bool blocked_ = false;
    uint32_t waiting_ = 0; // weight of what the transport hasn't taken yet

    // On the network thread.
    bool isStream_ = false;
    std::deque<Outgoing> pending_;
    uint8_t pause_ = 0; // why nothing is read now
};

template <class Work>
int CThreadProxyTransport::CNetworkEnd::RunOnNetwork(Work work) {
    if (networkThread_->IsCurrent()) return work();
    return networkThread_->GetMsgQueue()->Post(
        [self = CSmartPointerT(this), work = std::move(work)]() mutable { return work(); });
}

template <class Work>
void CThreadProxyTransport::CNetworkEnd::RunOnUser(Work work) {
    userThread_->GetMsgQueue()->Post(
        [self = CSmartPointerT(this), work = std::move(work)]() mutable { work(); });
}

template <class Call>
void CThreadProxyTransport::CNetworkEnd::TellUser(Call call) {
    if (stopped_) return;
    const CSmartPointerT<CThreadProxyTransport> user(user_); // the sink may let go of it
    if (user->sink_) call(*user->sink_);
}

// The user's thread may be inside a call that needs the user, so he is deleted there, behind it.
void CThreadProxyTransport::CNetworkEnd::DeleteUser() {
    std::unique_ptr<CThreadProxyTransport> user(user_);
    Disconnect(0);
    if (!userThread_->IsCurrent()) RunOnUser([user = std::move(user)] {});
}

int CThreadProxyTransport::CNetworkEnd::Open() {
    uint32_t type = 0;
    transport_->GetOption(TP_OPT_TRANSPORT_TYPE, &type);
    isStream_ = type & 1;
    // A stream isn't read before the user's Open, or data would be lost. Datagrams that matter are
    // sent again.
    if (isStream_) SetPause(notOpen, true);
    return transport_->Open(this);
}

int CThreadProxyTransport::CNetworkEnd::Accept(const CDataPackage& package, uint32_t mode,
                                               uint32_t value, uint8_t channel) {
    Outgoing outgoing{package.DuplicatePackage(), mode, value, channel};
    {
        std::scoped_lock lock(lock_);
        if (stopped_ || !transport_) return RESULT_WRONG_STATE;
        if (blocked_ && (mode == plainMode || mode == reliableMode)) return RESULT_NO_ROOM;
        if (waiting_ > mostWaiting) return blocked_ = true, RESULT_NO_ROOM;
        waiting_ += outgoing.weight;
    }
    return RunOnNetwork(
        [this, outgoing = std::move(outgoing)]() mutable { return Send(std::move(outgoing)); });
}

// Whatever comes while earlier data waits goes behind it.
int CThreadProxyTransport::CNetworkEnd::Send(Outgoing outgoing) {
    if (stopped_ || !transport_) return RESULT_WRONG_STATE;
    pending_.push_back(std::move(outgoing));
    if (pending_.size() == 1) return SendPending();
    std::scoped_lock lock(lock_);
    blocked_ = true;
    return RESULT_OK;
}

int CThreadProxyTransport::CNetworkEnd::SendPending() {
    const CSmartPointerT<ITransport> transport = transport_; // a send may end the connection
    int result = RESULT_OK;
    while (transport_ && !stopped_ && !pending_.empty()) {
        Outgoing& next = pending_.front();
        result = next.mode == plainMode
                     ? transport->SendData(next.package)
                     : transport->SendDataByUDP(next.package, next.mode, next.value, next.channel);
        // Nobody tells when other datagrams find room again: they are lost.
        const bool waits = isStream_ || next.IsReliable();
        std::scoped_lock lock(lock_);
        if (result == RESULT_NO_ROOM && waits) return blocked_ = true, RESULT_OK;
        if (result != RESULT_OK)
            logError("CThreadProxyTransport::SendData, send data failed! rv=", result,
                     " transport=", transport.get(), " this=", user_);
        waiting_ -= next.weight;
        pending_.pop_front();
    }
    Unblock();
    return result;
}

void CThreadProxyTransport::CNetworkEnd::Unblock() {
    {
        std::scoped_lock lock(lock_);
        if (!blocked_ || waiting_ > mostWaiting / 2) return;
        blocked_ = false;
    }
    logInfo("CThreadProxyTransport::OnSend, can send now this=", user_);
    RunOnUser([this] { TellUser([this](ITransportSink& sink) { sink.OnSend(user_); }); });
}

void CThreadProxyTransport::CNetworkEnd::OnReceive(CDataPackage& package, ITransport*) {
    if ((undelivered_ += weightOf(package)) > mostWaiting) SetPause(tooMuch, true);
    RunOnUser([this, package = package.DuplicatePackage()]() mutable {
        OnDelivered(weightOf(package));
        TellUser([&](ITransportSink& sink) { sink.OnReceive(package, user_); });
    });
}

void CThreadProxyTransport::CNetworkEnd::OnDelivered(uint32_t weight) {
    const uint32_t left = undelivered_ -= weight;
    if (left <= mostWaiting / 2 && left + weight > mostWaiting / 2)
        RunOnNetwork([this] { return SetPause(tooMuch, false); });
}

int CThreadProxyTransport::CNetworkEnd::SetPause(Pause reason, bool pause) {
    const bool before = pause_;
    pause_ = pause ? pause_ | reason : pause_ & ~reason;
    uint8_t now = pause_ != 0;
    return transport_ && now != before ? transport_->SetOption(TP_OPT_TRANSPORT_PAUSE, &now)
                                       : RESULT_OK;
}

void CThreadProxyTransport::CNetworkEnd::OnDisconnect(int reason, ITransport*) {
    TakeTransport();
    RunOnUser([this, reason] {
        TellUser([&](ITransportSink& sink) {
            stopped_ = true;
            user_->sink_ = nullptr;
            sink.OnDisconnect(reason, user_);
        });
    });
}

CSmartPointerT<ITransport> CThreadProxyTransport::CNetworkEnd::TakeTransport() {
    std::scoped_lock lock(lock_);
    return std::move(transport_);
}

int CThreadProxyTransport::CNetworkEnd::Disconnect(int reason) {
    if (stopped_.exchange(true)) return RESULT_OK;
    logInfo("CThreadProxyTransport::Disconnect, reason=", reason, " this=", user_);
    const auto disconnect = [this, reason] {
        const CSmartPointerT<ITransport> ended = TakeTransport();
        return ended ? ended->Disconnect(reason) : RESULT_NULL_OBJECT;
    };
    const int result = RunOnNetwork(disconnect);
    // The network thread has ended, and nobody else uses the transport.
    return networkThread_->IsStopped() ? disconnect() : result;
}

int CThreadProxyTransport::CNetworkEnd::SetOption(uint32_t option, void* argument) {
    if (!argument && option != TP_OPT_TRANSPORT_FORCE_SEND)
        return assertFailed("inArg", RESULT_INVALID_ARGUMENT);
    if (option == TP_OPT_TRANSPORT_PAUSE)
        return RunOnNetwork([this, pause = *static_cast<uint8_t*>(argument) != 0] {
            return SetPause(byUser, pause);
        });
    std::scoped_lock lock(lock_);
    if (stopped_ || !transport_) return RESULT_WRONG_STATE;
    switch (option) {
        case TP_OPT_BIND_THREAD:
            return RESULT_INVALID_ARGUMENT;
        case TP_OPT_TRANSPORT_FORCE_SEND:
            if (std::exchange(blocked_, false))
                logInfo("CThreadProxyTransport::SetOption, force send this=", user_);
            return RESULT_OK;
        default:
            return transport_->SetOption(option, argument);
    }
}

int CThreadProxyTransport::CNetworkEnd::GetOption(uint32_t option, void* argument) {
    if (!argument) return assertFailed("outArg", RESULT_INVALID_ARGUMENT);
    std::scoped_lock lock(lock_);
    if (stopped_ || !transport_) return RESULT_WRONG_STATE;
    switch (option) {
        case TP_OPT_TRANSPORT_PEER_ADDR:
            *static_cast<CNetAddress*>(argument) = peer_;
            return RESULT_OK;
        case TP_OPT_TRANSPORT_INNER:
            *static_cast<ITransport**>(argument) = transport_.get();
            return RESULT_OK;
        case TP_OPT_BIND_THREAD:
            *static_cast<CThreadId*>(argument) = networkThread_->GetId();
            return RESULT_OK;
        default:
            return transport_->GetOption(option, argument);
    }
}

CThreadProxyTransport::CThreadProxyTransport(int type, ITransport* transport,
                                             CThreadWrapper* userThread,
                                             CThreadWrapper* networkThread)
    : type_(type), end_(new CNetworkEnd(this, transport, userThread, networkThread)) {
    keepPagesOfBursts();
}

CThreadProxyTransport::~CThreadProxyTransport() = default;

void CThreadProxyTransport::OnReferenceDestroy() { CSmartPointerT(end_)->DeleteUser(); }

int CThreadProxyTransport::OpenTransport() { return end_->Open(); }

int CThreadProxyTransport::Open(ITransportSink* sink) {
    sink_ = sink;
    end_->OnUserOpened();
    return RESULT_OK;
}

int CThreadProxyTransport::SendData(CDataPackage& package) {
    return end_->Accept(package, plainMode, 0, 0);
}

int CThreadProxyTransport::SendDataByUDP(CDataPackage& package, uint32_t mode, uint32_t value,
                                         uint8_t byChannelID) {
    const bool overTcp = type_ & 1;
    return end_->Accept(package, overTcp ? plainMode : mode, value, byChannelID);
}

int CThreadProxyTransport::SetOption(uint32_t option, void* argument) {
    return end_->SetOption(option, argument);
}

int CThreadProxyTransport::GetOption(uint32_t option, void* argument) {
    return end_->GetOption(option, argument);
}

int CThreadProxyTransport::Disconnect(int reason) {
    sink_ = nullptr;
    return end_->Disconnect(reason);
}
