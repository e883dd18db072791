#pragma once

#include <cstdint>
#include <string>

#include "kit/replay/interface/IDownloadService.h"
#include "kit/replay/interface/IOfflinePlayer.h"

// The way into the replay kit. All of it is called on the main thread.

/// The settings hold for players and downloads that are created afterwards.
///
/// videoRawType: 0 RGB in 24 bits, 1 RGB in 16 bits, 2 RGBA, 3 planar YUV, 4 YUYV, 5 NV12, 255
/// undecoded H.264. audioOutputType: 0 is 16 kHz mono, 1 to 3 are 32, 44 and 48 kHz mono, 4 to 7
/// the same four in stereo. pageSource: pages are the documents' own files, not pictures of them.
void SetOfflinePlayEnv(bool readerSetting, int videoRawType, int reserved, int audioOutputType,
                       bool pageSource);

/// There is one player at most: null while another exists. Without a chat address no chat history
/// is fetched.
IOfflinePlayer* CreateOfflinePlayer(uint64_t siteId, uint64_t userId, const std::string& chatUrl);
/// Creates a player that also plays from the service, and empties the cache directory.
IOfflinePlayer* CreateOnlinePlayer(uint64_t siteId, uint64_t userId,
                                   const std::string& cacheDirectory, const std::string& chatUrl);
int DestroyOfflinePlayer();

/// There is one download at most: null while another exists, and before SetOfflinePlayEnv.
IDownloadService* CreateRecordDownload(uint64_t siteId, uint64_t userId,
                                       const std::string& userName,
                                       const std::string& serviceAddress,
                                       const std::string& chatUrl);
int DestroyRecordDownload(IDownloadService* download);

/// Drives the player and the download. To be called every 10 ms.
void OPHeartBeat();
