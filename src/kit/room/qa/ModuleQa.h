#pragma once

#include <list>
#include <unordered_map>

#include "kit/room/events/IQaEvent.h"
#include "kit/room/module/ModuleBase.h"
#include "kit/room/module/ModuleWorker.h"
#include "kit/room/qa/QaMessages.h"

class CWebServiceAccess;

/// The questions of the class with their answers. An operation changes none of them: its message
/// comes back like anybody's. They stay over a rejoin.
class ModuleQa final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_QA;

    explicit ModuleQa(RoutineCore& routine);
    ~ModuleQa() override;

    /// With 1, no routine of the process hears what was asked before it came.
    static void SetHistoryOff(int off);

    bool AddQuestion(const std::string& text);
    /// Also publishes the question.
    bool AddAnswer(const std::string& questionId, const std::string& text);
    bool Publish(const std::string& questionId, bool publish);
    bool Push2Panelist(const std::string& questionId);
    bool Assign2Panelist(const std::string& questionId, UserId user); // 0: to nobody
    bool SetReplyByVoice(const std::string& questionId, bool byVoice);
    bool NowReplyingByVoice(const std::string& questionId, bool replying);
    bool NowReplyingByText(const std::string& questionId, uint32_t duration);
    bool SetState(bool autoPush, bool autoPublish, bool enabled);

    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    void OnNewClass() override;

private:
    enum StateBits : uint32_t { AutoPush = 0x1, AutoPublish = 0x2, Enabled = 0x4 };

    CQaQuestion* QueryQuestionById(const std::string& id);
    CQaQuestion* QueryQuestionBySerialNumber(uint32_t serial);
    /// Null for an unknown question, and while the module isn't ready.
    const CQaQuestion* QuestionFor(const char* operation, const std::string& id);
    bool SendCommand(const CQaQuestion& question, QaCommand command, uint64_t number = 0,
                     std::string text = {});

    void Begin();
    void ReportState();
    void Report(CQaQuestion question, QaQuestionStatus status);

    /// Where a message comes from. It may wait on the worker until another class has begun.
    struct Origin {
        UserId sender;
        int classNumber;
    };

    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void UnpackHistory(std::string_view bytes, Origin origin); // on the worker
    void ProcessData(const QaPdu& pdu, Origin origin);
    bool CheckAuthor(UserId id, std::string& name, UserId sender) const;
    void HandleQuestion(pdu_qa_question message, UserId sender);
    void HandleAnswer(pdu_qa_answer message, UserId sender);
    void HandlePublish(const pdu_qa_publish& message, UserId sender);
    void HandleCommand(const pdu_qa_command& message);
    void HandleReplyingText(const pdu_qa_replying_text& message);

    int classNumber_ = 0;
    uint32_t state_ = AutoPush | Enabled;
    std::list<CQaQuestion> questions_; // as they came
    std::unordered_map<std::string, std::list<CQaQuestion>::iterator> byId_;
    std::unique_ptr<CWebServiceAccess> webAccess_;
    ModuleWorker worker_; // all messages pass through it, so that none overtakes a history
};
