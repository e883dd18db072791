#pragma once

#include <array>

#include "kit/conference/ping/CPingTransport.h"

/// The ping as an HTTP GET, to the main and the backup address at once.
class CHttpPingTransport final : public CPingTransport, private IHttpClientSink {
public:
    CHttpPingTransport(CArmPing& ping, const PingRequest& request, const std::string& address,
                       const std::string& backupAddress);
    ~CHttpPingTransport() override { Close(); }

private:
    struct Route {
        CSmartPointerT<CHttpUrl> url;
        CSmartPointerT<IHttpClient> client;
    };

    int Connect() override;
    void Close() override;
    int Open(Route& route);
    void Drop(ITransport* client);

    void OnConnect(int result, IHttpClient* client) override;
    void OnReceive(CDataPackage& data, ITransport* client) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport* client) override;

    std::array<Route, 2> routes_; // main, backup
};
