#pragma once

#include "kit/base/core/TimeValue.h"
#include "kit/base/tp/CTPBase.h"

/// TP over the byte stream of a TCP transport.
class CTcpTPClient final : public CTPBase {
public:
    CTcpTPClient(IAcceptorConnectorSink* connectorSink, IAcceptorConnectorId* connector,
                 std::string connectionId)
        : CTPBase({CONNECTION_TP_TCP, "CTcpTPClient", "CTPBase"}, connectorSink, connector,
                  std::move(connectionId)) {}

    int SendData(CDataPackage& package) override;
    int SendDataByUDP(CDataPackage&, uint32_t, uint32_t, uint8_t) override {
        return RESULT_NOT_SUPPORTED;
    }

    void OnReceive(CDataPackage& package, ITransport* transport) override;
    void OnSend(ITransport* transport) override;

private:
    int SendConnReq() override;
    int SendPdu(CDataPackage&& pdu) override;
    int SendDisconn(int reason) override;
    bool HasPendingData() const override { return sendData_.GetPackageLength() > 0; }
    void OnRecvConnResp() override;
    void OnRecvDisconn(int reason) override;
    void OnLossReport(uint32_t rtt, uint32_t peerReceived) override;

    int SendData_i(); // offers the lower transport what is pending

    /// Handles whole messages where they lie and keeps only one that is cut off.
    void ReadPdus(std::string_view bytes);
    /// The length of the message that starts so. One that has no place here ends the connection.
    std::optional<uint64_t> LengthOfPdu(std::string_view start);
    void LogCutHeader() const;

    CDataPackage sendData_; // accepted, but not yet taken by the lower transport
    int unsentPdus_ = 0;    // in it, besides the caller's message
    std::string cutPdu_;    // the start of a message whose end hasn't come yet
    CTimeValueWrapper requestTime_{};
};
