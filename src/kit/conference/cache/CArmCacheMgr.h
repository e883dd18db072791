#pragma once

#include <deque>
#include <map>
#include <memory>

#include "kit/base/core/TimeValue.h"
#include "kit/conference/cache/CCacheRequestQueue.h"
#include "kit/conference/cache/CHttpDownload.h"

class CArmConf;

/// The blocks of the files that are shared in a conference. They go up one at a time, in paced
/// pieces, and come down through the session or over HTTP. It outlasts rejoins.
class CArmCacheMgr final : private CTimerWrapperSink {
public:
    /// The session in whose name a file is sent or fetched.
    struct Owner {
        NodeId node{};
        uint16_t sessionType = 0;
    };

    explicit CArmCacheMgr(CArmConf& conf);
    ~CArmCacheMgr() override;

    /// A block that is there already keeps its bytes.
    int SendCacheData(Owner owner, FileBlockId block, CDataPackage data);
    int HandleCacheDataSendConfirm(FileBlockId block);
    int CancelCacheData(uint32_t fileHandle);

    /// RESULT_OK: the block is there. RESULT_NO_ROOM: it is asked for, now or in its turn.
    int RequestCacheData(Owner owner, FileBlockId block, uint8_t priority, bool plainRequest);
    /// RESULT_OK: this piece has completed the block.
    int HandleCacheDataReveive(FileBlockId block, uint32_t totalLength, uint32_t position,
                               const CDataPackage& piece);
    /// The download is delivered to the destination as if the server had sent it.
    void HandleCacheURL(FileBlockId block, const std::string& url, uint32_t destination);
    int CancelRequestCacheData(uint32_t fileHandle);

    int SetFirstCacheData(FileBlockId block);
    const CDataPackage* GetCacheData(FileBlockId block) const; // none unless it is whole

    /// The connection is gone: the block on its way waits for a new owner.
    void Interrupt();
    /// With `resendAll` the server is taken to have none of the blocks.
    int ResetFileHandleOwner(uint32_t fileHandle, NodeId owner, bool sender, bool resendAll);
    void ResetSessionFileHandles(Owner owner, bool resendAll);
    /// Ends the downloads and all sending, for good.
    void Close();

private:
    struct File {
        Owner owner;
        bool sender = false;
    };
    struct Block {
        CDataPackage data; // in one piece
        uint32_t totalLength = 0;
        bool whole = false;
    };
    /// The block that has no confirmation yet.
    struct Upload {
        FileBlockId block;
        CDataPackage rest;
        uint32_t position = 0;
        uint32_t totalLength = 0;
        bool allSent = false;
        std::optional<CTimeValueWrapper> lastPieceAt{};
        CTimeValueWrapper waitingSince{}; // the last piece, or the last query
    };

    int SendCache();
    void SendWaitData();
    bool SendNextPiece();
    void QueryConfirmation();
    void Requeue(uint32_t fileHandle, bool sender, bool resendAll);
    void SendRequest(FileBlockId block, uint8_t priority);
    void OnGetData(FileBlockId block, uint32_t destination, CDataPackage body);
    std::optional<NodeId> CancelAllCacheData(uint32_t fileHandle);
    NodeId OwnerOf(uint32_t fileHandle) const;
    bool IsUploading(uint32_t fileHandle) const;
    void OnTimer(CTimerWrapper* timer) override;

    CArmConf& conf_;
    std::map<uint32_t, File> files_;
    std::map<FileBlockId, Block> blocks_;
    std::deque<FileBlockId> sendQueue_;
    std::optional<Upload> upload_;
    std::optional<FileBlockId> first_; // somebody waits for it, so that nothing pauses the upload
    CCacheRequestQueue requests_;
    bool plainRequest_ = false;
    std::map<FileBlockId, std::unique_ptr<CHttpDownload>> downloads_;
    CTimerWrapper timer_;
};
