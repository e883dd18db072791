#pragma once

#include <atomic>

#include "kit/base/net/CTransportBase.h"
#include "kit/base/net/CUdpPort.h"

/// Sends and receives the datagrams of one peer.
class CUdpTransport final : public CTransportBase {
public:
    CUdpTransport(CThreadWrapper* thread, CUdpPort* port, const CNetAddress& peer)
        : CTransportBase(thread), port_(port), peer_(peer) {}
    ~CUdpTransport() override { Close_t(0); }

    /// One datagram. RESULT_NO_ROOM: it wasn't sent, and no OnSend follows.
    int SendData(CDataPackage& package) override;
    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;

    void OnRecvData(CDataPackage& package);

private:
    int GetHandle() const override { return port_ ? port_->GetSocket().GetHandle() : -1; }
    int Open_t() override { return RESULT_OK; }
    int Close_t(int reason) override;

    // Other threads set and read options meanwhile: the port is dropped under the lock.
    std::mutex lock_;
    CSmartPointerT<CUdpPort> port_;
    const CNetAddress peer_;
    std::atomic<bool> paused_{false}; // datagrams are lost meanwhile
};
