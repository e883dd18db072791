#pragma once

#include <mutex>

#include "kit/base/CIPCSap.h"
#include "kit/base/IEventHandler.h"
#include "kit/base/ITransport.h"
#include "kit/base/ResultCodes.h"

/// What the transports over a socket share. They live on their network thread; only options are
/// open to other threads.
class CTransportBase : public CReferenceControlTimerDeleteT<ITransport>, public IEventHandler {
public:
    int Open(ITransportSink* sink) override;
    ITransportSink* GetSink() const override { return sink_; }
    int Disconnect(int reason) override;

    /// Closes the transport and tells the sink that the connection has ended.
    int OnClose(int handle, uint32_t mask) override;

protected:
    explicit CTransportBase(CThreadWrapper* thread) : thread_(thread) {}

    virtual int Open_t() = 0;
    virtual int Close_t(int reason) = 0;

    void OnReferenceDestroy() override;

    /// Counts the transport as load of its thread.
    int BindThread(const CBindThreadArg& argument);
    void GiveLoadBack();

    static int SetTos2Socket(CIPCSap& socket, int value);

    const CSmartPointerT<CThreadWrapper> thread_;
    ITransportSink* sink_ = nullptr;
    int closeReason_ = RESULT_SOCKET_FAILED;

private:
    std::mutex loadLock_;
    bool loadCounted_ = false;
    int loadType_ = 0;
    std::string multicastId_;
};
