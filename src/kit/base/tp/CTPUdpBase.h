#pragma once

#include <array>

#include "kit/base/tp/CTPBase.h"
#include "kit/base/tp/CUdpRecvBuffer.h"
#include "kit/base/tp/CUdpRecvBufferRTT.h"
#include "kit/base/tp/CUdpSendBuffer.h"

/// TP in datagrams, each with one or more whole messages. Data travels plainly, in a reliable
/// ordered stream, or on numbered real-time channels.
class CTPUdpBase : public CTPBase {
public:
    ~CTPUdpBase() override;

    int SendData(CDataPackage& package) override; // plainly

    /// Mode 3 is the reliable stream; with any other mode but 0 the data goes on the channel.
    int SendDataByUDP(CDataPackage& package, uint32_t mode, uint32_t value,
                      uint8_t byChannelID) override;

    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;
    void OnReceive(CDataPackage& package, ITransport* transport) override;

protected:
    CTPUdpBase(const char* name, IAcceptorConnectorSink* connectorSink,
               IAcceptorConnectorId* connector, std::string connectionId);

    int SendPdu(CDataPackage&& pdu) override { return SendRaw(pdu); }
    int SendDisconn(int reason) override;
    void SendRTT() override;
    bool Expects(TPPduType type) const override;
    void HandlePdu(TPPduType type, CDataPackage& pdu) override;
    void OnRecvDisconn(int reason) override;
    void OnLossReport(uint32_t rtt, uint32_t peerReceived) override;
    void OnSilence() override;
    void OnClosed() override;

private:
    friend class CUdpSendBuffer;
    friend class CUdpRecvBuffer;
    friend class CUdpRecvBufferRTT;

    int SendReliable(CDataPackage& package);
    void SendPiece(CDataPackage&& piece, std::optional<uint32_t> total);
    int SendOnChannel(const CDataPackage& package, uint8_t channel);
    int SendRaw(CDataPackage& pdu); // leaves it as it is
    void SendAgainOnChannel(const CTPPduNACK& nack);
    void OnRecvNACK(CDataPackage& pdu);
    bool DeliverNumbered(CDataPackage& message); // false when the connection has ended
    void OnMalformed(std::string_view pdu);
    void OnProtocolError(); // tells the peer as well

    struct Sent {
        uint32_t number = 0;
        CDataPackage pdu;
    };

    std::atomic<uint16_t> maxPackSize_{1360};
    uint32_t reliableNumber_ = 0; // of the next message, as all of these
    std::array<uint32_t, 256> channelNumbers_{};
    bool blocked_ = false; // a reliable message was refused
    CTimeValueWrapper nextLossCount_;

    CUdpSendBuffer sendBuffer_{*this};
    CUdpRecvBuffer recvBuffer_{*this};
    std::array<Sent, 512> sent_; // of all channels, by number
    CUdpRecvBufferRTT unreliable_{*this};
};
