/*
 * Sends packages to one peer through its transport, straight away or, once that reports no room,
 * from a queue that OnSend empties in order. A failed open or an overfull queue schedules the
 * timer. The timer, a disconnect and outside callers all end the connection through close().
 */
#include "local-service/live/Connection.h"

#include "kit/base/net/IConnector.h"

namespace local::live {

static constexpr size_t mostWaitingBytes = 64 << 20;

Connection::Connection(ITransport* transport, Registry& registry)
    : transport_(transport), registry_(registry) {
    AddReference();
    registry_.insert(this);
    uint32_t type = 0;
    transport->GetOption(TP_OPT_TRANSPORT_TYPE, &type);
    udp_ = type == CONNECTION_TP_UDP;
    // Ending by timer leaves whoever creates the object time to set its handlers first.
    if (transport->Open(this) != RESULT_OK) ending_.Schedule(this, 0s, 1);
}

void Connection::send(const CDataPackage& package) {
    if (!transport_ || ending_.IsScheduled()) return;
    CDataPackage own = package.DuplicatePackage();
    // With older packages waiting, a direct offer would overtake them.
    if (waiting_.empty() && offer(own)) return;
    const uint32_t length = own.GetPackageLength();
    waiting_.emplace_back(std::move(own), length);
    waitingBytes_ += length;
    if (waitingBytes_ > mostWaitingBytes) ending_.Schedule(this, 0s, 1);
}

// A transport that has failed says so itself.
bool Connection::offer(CDataPackage& package) {
    constexpr uint32_t reliable = 3;
    const int result = udp_ ? transport_->SendDataByUDP(package, reliable, UINT32_MAX, 0)
                            : transport_->SendData(package);
    return result != RESULT_NO_ROOM;
}

void Connection::OnSend(ITransport*) {
    while (!waiting_.empty() && offer(waiting_.front().first)) {
        waitingBytes_ -= waiting_.front().second;
        waiting_.pop_front();
    }
    if (hasRoom() && onRoom) onRoom();
}

void Connection::close() {
    // Taking the pointer out first makes a second or nested call return at the next line.
    const auto transport = std::move(transport_);
    if (!transport) return;
    transport->Disconnect(RESULT_SOCKET_FAILED);
    ending_.Cancel();
    waiting_.clear();
    registry_.erase(this);
    if (onEnd) onEnd();
    // Gives back the reference taken in the constructor, so it has to stay the last step.
    ReleaseReference();
}

} // namespace local::live
