#include "kit/replay/ReplayCore.h"

#include <cassert>

#include "kit/base/thread/CThreadManager.h"
#include "kit/base/thread/MainThread.h"
#include "kit/replay/download/CRecordDownloadImp.h"
#include "kit/replay/net/ChatDownloadInfo.h"
#include "kit/replay/player/COfflinePlay.h"

namespace {

struct COffLinePlayInstantce {
    PlayEnvironment environment;
    CSmartPointerT<COfflinePlay> player;
    CSmartPointerT<CRecordDownloadImp> download;
};

// Never freed: when the process ends, the threads that a player would wait for may be gone.
COffLinePlayInstantce* s_instance = nullptr;

COffLinePlayInstantce& instance() {
    assert(isMainThread());
    CThreadManager::Instance(); // makes this the main thread of the kits
    if (!s_instance) s_instance = new COffLinePlayInstantce;
    return *s_instance;
}

int withoutInstance() {
    return assertFailed("COffLinePlayInstantce::s_instance", RESULT_NOT_INITIALIZED);
}

} // namespace

void SetOfflinePlayEnv(bool, int videoRawType, int, int audioOutputType, bool pageSource) {
    instance().environment = {videoRawType, audioOutputType, pageSource};
}

IOfflinePlayer* CreateOfflinePlayer(uint64_t siteId, uint64_t userId, const std::string& chatUrl) {
    return CreateOnlinePlayer(siteId, userId, {}, chatUrl);
}

IOfflinePlayer* CreateOnlinePlayer(uint64_t siteId, uint64_t userId,
                                   const std::string& cacheDirectory, const std::string& chatUrl) {
    auto& one = instance();
    if (!chatUrl.empty()) SetChatDownloadInfo(chatUrl, siteId, userId);
    if (one.player) return nullptr;
    one.player = makeCounted<COfflinePlay>(cacheDirectory, one.environment, !chatUrl.empty());
    return one.player.get();
}

int DestroyOfflinePlayer() {
    if (!s_instance) return withoutInstance();
    // A call of the sink that is under way keeps the stopped player until it has returned.
    if (const auto player = std::exchange(s_instance->player, nullptr)) player->Stop();
    return RESULT_OK;
}

IDownloadService* CreateRecordDownload(uint64_t siteId, uint64_t userId, const std::string&,
                                       const std::string& serviceAddress,
                                       const std::string& chatUrl) {
    if (!s_instance) {
        withoutInstance();
        return nullptr;
    }
    auto& one = instance();
    if (!chatUrl.empty()) SetChatDownloadInfo(chatUrl, siteId, userId);
    if (one.download) return nullptr;
    logInfo("CreateRecordDownload,m_strAlbAddress=", serviceAddress);
    one.download = makeCounted<CRecordDownloadImp>(one.environment.pageSource, !chatUrl.empty());
    return one.download.get();
}

int DestroyRecordDownload(IDownloadService*) {
    if (!s_instance) return withoutInstance();
    if (const auto download = std::exchange(s_instance->download, nullptr)) download->Stop();
    return RESULT_OK;
}

void OPHeartBeat() {
    static uint32_t lastBeat = GetTickCount();
    const uint32_t start = GetTickCount();
    if (start - lastBeat > 100) logInfo("CAUTION1: heart interval ", start, ", last=", lastBeat);
    if (auto* threads = CThreadManager::Instance()) threads->GetMainThread()->OnHeartBeat();
    lastBeat = GetTickCount();
    if (lastBeat - start > 500)
        logWarn("OPHeartBeat spend too many time:", start, ", now=", lastBeat);
}
