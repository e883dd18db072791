#include "kit/base/http/CHttpBase.h"

#include "kit/base/core/TextUtil.h"

int CHttpBase::SetOption(uint32_t option, void* argument) {
    if (!argument) return RESULT_INVALID_ARGUMENT;
    const auto flag = [argument] { return *static_cast<uint8_t*>(argument) != 0; };
    switch (option) {
        case HTTP_OPT_NO_CONTENT_LENGTH:
            noContentLength_ = flag();
            return RESULT_OK;
        case HTTP_OPT_NO_RESPONSE_BODY:
            parser_.m_noBody = flag();
            return RESULT_OK;
        case HTTP_OPT_BODY_IN_PARTS:
            bodyInParts_ = flag();
            headPending_ = true;
            return RESULT_OK;
        case HTTP_OPT_RESPONSE_IN_PARTS:
            parser_.m_bPartCallback = flag();
            return RESULT_OK;
        case TP_OPT_TRANSPORT_SNDBUF:
            pendingLimit_ = *static_cast<int32_t*>(argument);
            return RESULT_OK;
        default:
            return transport_ ? transport_->SetOption(option, argument) : RESULT_NULL_OBJECT;
    }
}

int CHttpBase::GetOption(uint32_t option, void* argument) {
    if (!argument) return RESULT_INVALID_ARGUMENT;
    const auto answer = [argument]<class T>(T value) {
        *static_cast<T*>(argument) = value;
        return RESULT_OK;
    };
    switch (option) {
        case HTTP_OPT_NO_CONTENT_LENGTH:
            return answer(uint8_t{noContentLength_});
        case HTTP_OPT_NO_RESPONSE_BODY:
            return answer(uint8_t{parser_.m_noBody});
        case HTTP_OPT_BODY_IN_PARTS:
            return answer(uint8_t{bodyInParts_});
        case HTTP_OPT_KEEP_ALIVE:
            return answer(uint8_t{IsKeptAlive()});
        case HTTP_OPT_RESPONSE_ENDED:
            return answer(uint8_t{parser_.IsFinished()});
        case HTTP_OPT_ANSWERED:
            return answer(uint8_t{answered_});
        case HTTP_OPT_LAST_RECEIVED:
            return answer(GetTickCount() -
                          static_cast<uint32_t>((steadyNow() - lastReceived_) / 1ms));
        case HTTP_OPT_RECEIVED_AT:
            return answer(lastReceived_);
        case TP_OPT_TRANSPORT_TYPE:
            return answer(int32_t{4});
        case TP_OPT_TRANSPORT_SNDBUF:
            return answer(static_cast<int32_t>(pendingLimit_));
        default:
            return transport_ ? transport_->GetOption(option, argument) : RESULT_NULL_OBJECT;
    }
}

int CHttpBase::SendData_i(CDataPackage& package) {
    if (!transport_) return assertFailed("m_transport", RESULT_NOT_AVAILABLE);
    if (blocked_) return RESULT_NO_ROOM;
    if (const uint32_t waiting = pending_.GetPackageLength(); waiting > 0) {
        blocked_ = waiting >= pendingLimit_;
        if (blocked_) return RESULT_NO_ROOM;
        pending_.Append(package.DuplicatePackage());
        return RESULT_OK;
    }
    const int result = transport_->SendData(package);
    if (result != RESULT_NO_ROOM) return result;
    pending_ = package.DuplicatePackage();
    logInfo("CHttpBase::SendData_i, part data, len=", pending_.GetPackageLength(), " this=", this);
    return RESULT_OK;
}

void CHttpBase::OnSend(ITransport*) {
    if (pending_.GetPackageLength() > 0) {
        const int result = transport_->SendData(pending_);
        if (result == RESULT_OK) pending_ = {};
        pending_.DestroyReadBlocks();
        logInfo("CHttpBase::OnSend, rv=", result, ", leave len=", pending_.GetPackageLength(),
                " this=", this);
    }
    if (!blocked_ || pending_.GetPackageLength() >= pendingLimit_) return;
    blocked_ = false;
    if (sink_) sink_->OnSend(this);
}

int CHttpBase::UseTransport(ITransport* transport) {
    const int result = transport->Open(this);
    if (result != RESULT_OK) return result;
    transport_ = transport;
    tune<uint8_t>(*transport, TP_OPT_TRANSPORT_TELL_END, true);
    lastReceived_ = steadyNow();
    return RESULT_OK;
}

void CHttpBase::DropTransport(int reason) {
    pending_ = {};
    blocked_ = surplus_ = false;
    resetParser_ = true;
    if (const auto transport = std::exchange(transport_, nullptr)) transport->Disconnect(reason);
}

int CHttpBase::Disconnect_i(int reason) {
    DropTransport(reason);
    sink_ = nullptr;
    return RESULT_OK;
}

bool CHttpBase::IsKeptAlive() const {
    static const auto connection = httpAtom("Connection");
    const auto* value = response_.GetHeader(connection);
    return !surplus_ && !parser_.IsUntilClose() && !(value && equalWithoutCase(*value, "close"));
}

void CHttpBase::OnReceive(CDataPackage& package, ITransport* transport) {
    // The sink may let go of this object, and open, close or send in every call.
    const CSmartPointerT<CHttpBase> self(this);
    package.VisitUnread([&](std::string_view piece) {
        if (transport_ == transport) ReceiveBlock(piece);
    });
}

void CHttpBase::ReceiveBlock(std::string_view data) {
    const auto transport = transport_;
    lastReceived_ = steadyNow();
    answered_ = true;
    if (std::exchange(resetParser_, false)) parser_.Reset();

    const int result = ParserHttpProtocol_t(data);
    if (result == RESULT_NO_ROOM) return;
    if (result != RESULT_OK) return Fail(result, RESULT_END_OF_DATA);
    if (data.empty() || transport_ != transport || !sink_) return;
    auto rest = CDataPackage::View(data.data(), data.size());
    sink_->OnReceive(rest, this);
}

void CHttpBase::Deliver() {
    std::string keeper;
    const auto body = parser_.TakeBody(keeper);
    resetParser_ = parser_.IsFinished();
    auto package = CDataPackage::View(body.data(), body.size());
    if (sink_) sink_->OnReceive(package, this);
}

void CHttpBase::OnDisconnect(int reason, ITransport* transport) {
    const CSmartPointerT<CHttpBase> self(this);
    if (reason == RESULT_END_OF_DATA) {
        // An orderly end is what a body without a length is waiting for.
        if (!resetParser_ && parser_.End()) Deliver();
        if (transport_ != transport) return;
        reason = RESULT_SOCKET_FAILED;
    }
    Fail(reason, reason);
}

void CHttpBase::Fail(int reason, int told) {
    auto* const sink = sink_;
    Disconnect_i(reason);
    if (sink) sink->OnDisconnect(told, this);
}
