#pragma once

#include <deque>
#include <map>

#include "kit/base/core/TimeValue.h"
#include "kit/room/doc/KtDocument.h"
#include "kit/room/module/ModuleBase.h"

struct DocCommand;

/// The documents that are shown in the class: their pages, whose bytes travel as file blocks, the
/// page and step that is shown, and what is drawn over it.
class ModuleDoc final : public ModuleBase, IFileBlockSink {
public:
    static constexpr SessionType sessionType = SESSION_DOC;

    explicit ModuleDoc(RoutineCore& routine) : ModuleBase(routine, this) {}

    const KtDocument* OpenDoc(const std::string& path);
    bool DocTranslataData(uint32_t docId, const KtPage& converted);
    /// What can't be shown to the room now is shown after the next registration.
    bool DocTranslateEnd(uint32_t docId, bool success);
    bool OpenDocByName(const std::string& name, bool flag);
    /// The document stays until the command has come back.
    bool CloseDoc(uint32_t docId, bool flag);
    bool NofityDocSaveOnServer(uint32_t docId);

    bool GotoPage(uint32_t docId, uint32_t pageId, bool sync);
    bool GotoAnimation(uint32_t docId, uint32_t pageId, int step, bool sync);
    const KtDocument* GetCurrentDoc() const { return active_.get(); }

    // DocAnnotations.cpp. A removal shows when its message has come back.
    bool AddAnno(uint32_t docId, uint32_t pageId, KtAnnoBase& anno);
    bool RemoveAnno(uint32_t docId, uint32_t pageId, const KtAnnoBase& anno);
    bool RemoveAllAnno(uint32_t docId, uint32_t pageId);

    void SetFeature(const ConferenceSettings& settings) override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUnRegister(int reason) override;
    void OnNewClass() override;

private:
    using Document = std::shared_ptr<KtDocument>;

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void OnAllocFileHandle(uint32_t, uint32_t) override {}
    void OnSendCacheData(FileBlockId, int) override {}
    void OnRequestCacheData(FileBlockId block, const SharedBytes& bytes) override;

    Document FindDoc(uint32_t docId) const;
    KtPage* FindPage(uint32_t docId, uint32_t pageId) const;
    bool IsMine(const KtDocument& document) const;
    bool SendDocument(const KtDocument& document);
    void SendPage(uint32_t docId, KtPage& page);
    void RequestPage(uint32_t docId, const KtPage& page, uint8_t priority);
    void NotifyGotoPage(KtDocument& document);

    void ApplyFileHandles();
    void ProcessFailover();
    void ShowAgain(KtDocument& document);
    void PublishSavedDocs();

    void OnDocument(const Document& document);
    void OnCommand(const DocCommand& command);
    void OnStep(const DocCommand& command);

    // DocAnnotations.cpp
    void OnAnno(const std::shared_ptr<KtAnnoBase>& anno, UserId sender);
    bool MayDraw(const KtPage& page, const KtAnnoBase& anno, UserId sender) const;
    bool StartStroke(KtPage& page, KtAnnoFreepenEx& start);
    bool ContinueStroke(KtPage& page, KtAnnoFreepenEx& more);
    void SendUnsentPoints();
    void SendCleaner(uint32_t docId, uint32_t pageId, int64_t removedId);
    void doSendAnno(const KtAnnoBase& anno, bool backToMe = false);
    int64_t NewAnnoId();

    std::map<std::string, std::string> savedOnServer_;
    std::deque<uint32_t> fileHandles_; // ids for documents of my own
    std::vector<Document> documents_;
    Document active_;
    std::optional<uint32_t> lastActive_; // when the session went
    Document translating_;
    bool translateEndPending_ = false;

    std::optional<KtAnnoFreepenEx> unsent_; // the newest points of the stroke that I am drawing
    std::optional<CTimeValueWrapper> lastPointer_;
    std::optional<uint32_t> lastIdTick_;
};
