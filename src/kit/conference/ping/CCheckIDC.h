#pragma once

#include <string>
#include <vector>

#include "kit/base/http/IHttpClient.h"
#include "kit/base/thread/CTimerWrapper.h"

inline constexpr uint32_t IP_OWNER_EVERY_LINE = 128;

/// A data centre with the address at which it can be timed.
struct IdcInfo {
    std::string url{};
    std::string id{};
    uint16_t ipOwners = 0; // bits 0 to 2 each name a network line; or IP_OWNER_EVERY_LINE
};

class IIDCCheckResult {
public:
    virtual ~IIDCCheckResult() = default;
    /// Told once; the probe may be deleted in the call. A time of 0: nothing was measured.
    virtual void OnIDCResult(std::string idcId, uint32_t ipOwner, uint32_t bestTime) = 0;
};

/// Finds the data centre that answers fastest, in 15 s at most.
class CCheckIDC final : private IHttpClientSink, private CTimerWrapperSink {
public:
    /// A best time above the limit (ms) lets the main IDC win.
    CCheckIDC(IIDCCheckResult* sink, uint16_t timeLimit, uint16_t passes);
    ~CCheckIDC() override { CloseAll(); }

    /// The main IDC is the fallback and isn't probed. Where there is nothing to choose from, the
    /// sink is told before this returns.
    int CheckIDC(const std::vector<IdcInfo>& idcs, const std::string& mainIdc);

private:
    struct Probe {
        IdcInfo idc;
        CSmartPointerT<CHttpUrl> url;
        CSmartPointerT<IHttpClient> client; // none once it has failed in this pass
    };

    void StartPass();
    void Fail(ITransport* client);
    void EndPassIfAllFailed();
    void Answered(const IdcInfo& idc);
    void CloseAll();
    void Report(IdcInfo idc, uint32_t time);

    void OnConnect(int result, IHttpClient* client) override;
    void OnReceive(CDataPackage& data, ITransport* client) override;
    void OnSend(ITransport*) override {}
    void OnDisconnect(int reason, ITransport* client) override;
    void OnTimer(CTimerWrapper* timer) override;

    IIDCCheckResult* const sink_;
    const uint16_t timeLimit_;
    uint16_t passesLeft_;
    std::vector<Probe> probes_;
    IdcInfo fallback_;
    CTimeValueWrapper passStart_{};
    uint32_t bestTime_ = 0xFFFFFFFF; // ms
    IdcInfo best_;
    CTimerWrapper timer_;
};
