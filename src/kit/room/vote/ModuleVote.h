#pragma once

#include "kit/base/http/IHttpGetFile.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/vote/CAnswerCard.h"
#include "kit/room/vote/VoteMessages.h"
#include "kit/room/vote/VoteXml.h"

/// The votes and surveys of the class, and its answer card. An operation on a vote is reported to
/// the own sink too; one on a group that isn't there does nothing, and answers true.
class ModuleVote final : public ModuleBase, IHttpGetFileSink {
public:
    static constexpr SessionType sessionType = SESSION_VOTE;

    explicit ModuleVote(RoutineCore& routine) : ModuleBase(routine) {}
    ~ModuleVote() override;

    /// Adds the group, or replaces the one of that id. What has no id gets one.
    bool AddGroup(CVoteGroup group);
    bool DelGroup(const std::string& id);
    bool PublishGroup(const std::string& id, bool forceAnswer);
    bool PublishResultGroup(const std::string& id);
    bool DeadlineGroup(const std::string& id);
    /// My answers count, and are reported, when the server hands them on to all. After the deadline
    /// or the result it still does so, but nobody counts them.
    bool VoteSubmit(const std::string& id, const std::vector<CVoteResultItem>& answers);
    bool AddThirdURL(const std::string& url);
    bool VoteImport(const std::string& text);
    bool VoteExport(std::string& text) const;

    bool CardPublish(CardType type, const std::vector<CardItem>& items, int timeout);
    bool CardPublishResult(const std::vector<int>& correctItems);
    bool CardSubmit(const std::vector<int>& chosenItems);
    bool CardEnd();

    void SetFeature(const ConferenceSettings& settings) override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnNewClass() override;

private:
    using Event = void (IVoteEvent::*)(const CVoteGroup&, UserId);

    VoteAuthor GetAuthor() const;
    bool Begin(const char* operation, const std::string& id) const;
    CVoteGroup* FindGroup(const std::string& id);
    CVoteGroup& StoreGroup(CVoteGroup group);
    void RemoveGroup(const std::string& id, UserId by);
    bool Send(VoteCommand command, const std::string& id, std::string text = {},
              bool backToMe = false);
    bool SendGroup(const CVoteGroup& group);
    bool SendAndReport(VoteCommand command, const CVoteGroup& group, Event event,
                       std::string text = {});
    void Report(Event event, CVoteGroup group, UserId by);
    bool HasCard(const char* operation) const;

    void DownloadTemplate();
    void StopDownload();
    void OnDownloadResult(int result, IHttpGetFile* getter) override;
    void ImportFromUrl(const std::string& text);

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void HandleVoteCommand(const pdu_vote_command& message, UserId sender);
    void HandleCard(const pdu_vote_command& message, const xml::Element* module, UserId user = {});
    void HandleSubmission(const pdu_vote_command& message, UserId sender);

    std::vector<CVoteGroup> groups_;
    CAnswerCard card_;
    std::vector<std::string> templateUrls_;
    CSmartPointerT<IHttpGetFile> templates_; // there once they were asked for
};
