#pragma once

#include <cerrno>
#include <mutex>

#include "kit/base/core/ResultCodes.h"
#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/ITransport.h"
#include "kit/base/thread/CTimerWrapper.h"
#include "kit/base/thread/IEventHandler.h"

/// What the transports over a socket share. They live on their network thread; only options are
/// open to other threads.
class CTransportBase : public CReferenceControlTimerDeleteT<ITransport>,
                       public IEventHandler,
                       protected CTimerWrapperSink {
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
    void OnTimer(CTimerWrapper*) override { OnClose(GetHandle(), CLOSE_MASK); }

    /// After a failed send: the sink hears of the end once the sender has returned.
    void CloseSoon();
    /// Counts the transport as load of its thread. The name is the transport's, in the log.
    int BindThread(const CBindThreadArg& argument, const char* name);
    /// Takes back CloseSoon and BindThread, when the socket is given up.
    void LeaveThread();

    /// The result for what a call of the socket answered; a failure is logged with these words.
    template <class... Parts>
    int Checked(int answer, LogLevel level, const Parts&... what) const {
        if (answer != 0) writeLog(level, what..., " failed! err=", errno, " this=", this);
        return Checked(answer);
    }
    static int Checked(int answer) { return answer == 0 ? RESULT_OK : RESULT_SOCKET_FAILED; }
    int SetTos2Socket(CIPCSap& socket, int value) const;

    const CSmartPointerT<CThreadWrapper> thread_;
    ITransportSink* sink_ = nullptr;
    int closeReason_ = RESULT_SOCKET_FAILED;

private:
    CTimerWrapper errorTimer_;
    std::mutex loadLock_;
    bool loadCounted_ = false;
    int loadType_ = 0;
    std::string multicastId_;
};
