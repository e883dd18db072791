#pragma once

#include <atomic>
#include <span>

#include "kit/base/net/CIPCSap.h"
#include "kit/base/net/CNetAddress.h"
#include "kit/base/net/CTransportBase.h"
#include "kit/base/thread/CTimerWrapper.h"

/// An established TCP connection. Nothing is read before Open.
class CTcpTransport final : public CTransportBase {
public:
    /// Made on the network thread, of a connected socket that doesn't block.
    CTcpTransport(CThreadWrapper* thread, CIPCSap socket);
    ~CTcpTransport() override;

    int SendData(CDataPackage& package) override;
    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;

    int GetHandle() const override { return socket_.GetHandle(); }
    int OnInput(int handle) override;
    int OnOutput(int handle) override;

private:
    int Open_t() override;
    int Close_t(int reason) override;
    void OnTimer(CTimerWrapper* timer) override;

    bool IsReading() const { return sink_ && !paused_; }
    int Watch();
    void Unwatch();
    ssize_t SendFrom(const CDataPackage& package, uint32_t offset);
    int OnSendStopped(CDataPackage& package, uint32_t sent);
    CIPCSap TakeSocket();
    void SetLowWaterMark(int32_t bytes);
    int SetSocketOption(uint32_t option, void* argument);
    int GetAddress(uint32_t option, CNetAddress& address) const;
    template <class Work>
    int RunOnThread(Work work);

    // Other threads set and read options meanwhile: the socket changes under the lock.
    std::mutex lock_;
    CIPCSap socket_;
    CNetAddress peer_; // as set by option; the socket knows it otherwise

    const std::span<uint8_t> receiveBuffer_; // shared by all transports of the thread
    CTimerWrapper pollTimer_;                // fetches what stays below a low-water mark
    bool blocked_ = false;
    bool paused_ = false;
    std::atomic<bool> tellEnd_{false};
};
