#pragma once

#include "kit/base/net/ITransport.h"

/// Gives a transport of the network thread to a user on another thread, who is called there. The
/// last release, on any thread, disconnects and ends all calls to the sink.
class CThreadProxyTransport final : public CReferenceControlT<ITransport> {
public:
    /// On the network thread. The type is the connector's.
    CThreadProxyTransport(int type, ITransport* transport, CThreadWrapper* userThread,
                          CThreadWrapper* networkThread);
    ~CThreadProxyTransport() override;

    /// Opens the transport on the network thread. Nothing is read before the user's Open.
    int OpenTransport();

    int Open(ITransportSink* sink) override;
    ITransportSink* GetSink() const override { return sink_; }

    /// RESULT_OK as soon as the data was accepted: it is sent later, in the order of the calls.
    int SendData(CDataPackage& package) override;
    int SendDataByUDP(CDataPackage& package, uint32_t mode, uint32_t value,
                      uint8_t byChannelID) override;

    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;
    int Disconnect(int reason) override;

private:
    class CNetworkEnd;

    void OnReferenceDestroy() override;

    const int type_;
    const CSmartPointerT<CNetworkEnd> end_;
    ITransportSink* sink_ = nullptr;
};
