#pragma once

#include "kit/base/core/TimeValue.h"
#include "kit/base/http/CHttpHeaderMgr.h"
#include "kit/base/http/CHttpParserT.h"
#include "kit/base/http/IHttpClient.h"

/// The connection under an HTTP client: what is sent waits here until the transport takes it, and
/// what arrives is taken apart into replies.
class CHttpBase : public CReferenceControlTimerDeleteT<IHttpClient>, public ITransportSink {
public:
    IHttpClientSink* GetSink() const override { return sink_; }
    int SetOption(uint32_t option, void* argument) override;
    int GetOption(uint32_t option, void* argument) override;

protected:
    /// Takes what belongs to the current reply from the front of `data` and acts on it.
    /// RESULT_NO_ROOM: the reply goes on, or another connection has taken over.
    virtual int ParserHttpProtocol_t(std::string_view& data) = 0;
    /// Ends the connection and forgets the sink.
    virtual int Disconnect_i(int reason);

    int SendData_i(CDataPackage& package);
    int UseTransport(ITransport* transport);
    void DropTransport(int reason);
    /// Hands the body over, or what came of it.
    void Deliver();
    /// Ends the connection and tells the sink.
    void Fail(int reason, int told);
    /// The connection may carry another request once the present reply is complete.
    bool IsKeptAlive() const;

    void OnReceive(CDataPackage& package, ITransport* transport) override;
    void OnSend(ITransport* transport) override;
    void OnDisconnect(int reason, ITransport* transport) override;

    CHttpRequestHeaderMgr request_;
    CHttpResponseHeaderMgr response_;
    CHttpParserT<CHttpResponseHeaderMgr> parser_{response_};
    bool resetParser_ = false; // the next data starts a new reply
    bool surplus_ = false;     // the peer sent more than it had announced
    bool answered_ = false;    // bytes came since the sink's last request
    IHttpClientSink* sink_ = nullptr;
    CSmartPointerT<ITransport> transport_;
    bool headPending_ = true; // the next send starts a new request
    bool noContentLength_ = false;
    bool bodyInParts_ = false;

private:
    void ReceiveBlock(std::string_view data);

    CDataPackage pending_; // not taken by the transport yet
    uint32_t pendingLimit_ = 0x100000;
    bool blocked_ = false;
    CTimeValueWrapper lastReceived_{};
};
