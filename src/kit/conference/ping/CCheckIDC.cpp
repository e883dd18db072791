#include "kit/conference/ping/CCheckIDC.h"

#include <algorithm>
#include <random>

#include "kit/base/http/CHttpFactory.h"
#include "kit/conference/net/Connections.h"

namespace {

uint32_t ipOwnerOf(const IdcInfo& idc) {
    if (idc.ipOwners == IP_OWNER_EVERY_LINE) return IP_OWNER_EVERY_LINE;
    for (const uint32_t line : {1, 2, 4})
        if (idc.ipOwners & line) return line;
    return 0;
}

// No cache on the way may answer in the data centre's place.
std::string unique(const std::string& url) {
    return url + '?' + std::to_string(std::random_device()()) + '.' +
           std::to_string(GetTickCount());
}

} // namespace

CCheckIDC::CCheckIDC(IIDCCheckResult* sink, uint16_t timeLimit, uint16_t passes)
    : sink_(sink),
      timeLimit_(timeLimit == 0 ? 400 : timeLimit),
      passesLeft_(std::clamp<uint16_t>(passes, 1, 5)) {}

int CCheckIDC::CheckIDC(const std::vector<IdcInfo>& idcs, const std::string& mainIdc) {
    if (idcs.empty()) return RESULT_INVALID_ARGUMENT;
    if (idcs.size() == 1) {
        Report(idcs.front(), 0);
        return RESULT_OK;
    }

    fallback_ = {.url = {}, .id = mainIdc, .ipOwners = IP_OWNER_EVERY_LINE};
    bool hasMainIdc = false;
    for (const IdcInfo& idc : idcs) {
        auto url = makeCounted<CHttpUrl>();
        if (!url->Initialize(unique(idc.url))) {
            logInfo(" CCheckIDC::CheckIDC, can't create the url,URL=", loggableUrl(idc.url),
                    ", idcid=", idc.id, " this=", this);
        } else if (idc.id == mainIdc) {
            fallback_ = idc;
            hasMainIdc = true;
        } else {
            probes_.push_back({idc, url, nullptr});
        }
    }

    if (probes_.size() > 1) {
        timer_.Schedule(this, 15s, 1);
        StartPass();
    } else {
        Report(hasMainIdc || probes_.empty() ? fallback_ : probes_.front().idc, 0);
    }
    return RESULT_OK;
}

void CCheckIDC::StartPass() {
    --passesLeft_;
    passStart_ = steadyNow();
    for (Probe& probe : probes_) {
        if (CHttpFactory::Instance().CreateHttpClient(probe.client, probe.url, 1) != RESULT_OK ||
            probe.client->AsyncOpen(this) != RESULT_OK)
            hangUp(probe.client);
        logInfo(" CCheckIDC::CheckIDC, URL=", loggableUrl(probe.idc.url),
                ", httpclient=", probe.client.get(), " this=", this);
    }
    EndPassIfAllFailed();
}

void CCheckIDC::OnConnect(int result, IHttpClient* client) {
    logInfo("CCheckIDC::OnConnect, inResult=", result, ", inHttpClient=", client, " this=", this);
    CDataPackage noBody;
    if (result != RESULT_OK || client->SendData(noBody) != RESULT_OK) Fail(client);
}

void CCheckIDC::OnReceive(CDataPackage& data, ITransport* client) {
    const auto probe = std::ranges::find_if(
        probes_, [&](const Probe& each) { return each.client.get() == client; });
    if (probe == probes_.end()) return;

    int status = 0;
    const bool ok = probe->client->GetResponseStatus(status) == RESULT_OK && status == 200;
    logInfo("CCheckIDC::OnReceive, bOK=", ok, ", data len=", data.GetPackageLength(),
            " this=", this);
    if (ok) return Answered(probe->idc);

    logWarn("CCheckIDC::OnReceive, wrong status=", status, ", url=", loggableUrl(probe->idc.url),
            " this=", this);
    Fail(client);
}

void CCheckIDC::OnDisconnect(int, ITransport* client) { Fail(client); }

void CCheckIDC::Fail(ITransport* client) {
    for (Probe& probe : probes_)
        if (probe.client.get() == client) hangUp(probe.client);
    EndPassIfAllFailed();
}

void CCheckIDC::EndPassIfAllFailed() {
    if (std::ranges::any_of(probes_, [](const Probe& probe) { return bool(probe.client); })) return;
    if (passesLeft_ > 0) return StartPass();
    Report(fallback_, 0);
}

// The first good answer ends the pass.
void CCheckIDC::Answered(const IdcInfo& idc) {
    CloseAll();
    if (const uint32_t elapsed = (steadyNow() - passStart_) / 1ms; elapsed < bestTime_) {
        bestTime_ = elapsed;
        best_ = idc;
    }
    if (passesLeft_ > 0) return StartPass();
    Report(!fallback_.id.empty() && timeLimit_ < bestTime_ ? fallback_ : best_, bestTime_);
}

void CCheckIDC::OnTimer(CTimerWrapper*) {
    logInfo("CCheckIDC::OnTimer this=", this);
    Report(fallback_, 0);
}

void CCheckIDC::CloseAll() {
    for (Probe& probe : probes_) hangUp(probe.client);
}

void CCheckIDC::Report(IdcInfo idc, uint32_t time) {
    timer_.Cancel();
    CloseAll();
    probes_.clear();
    const uint32_t ipOwner = ipOwnerOf(idc);
    sink_->OnIDCResult(std::move(idc.id), ipOwner, time);
}
