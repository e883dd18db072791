#pragma once

#include <cstdint>

struct CQaQuestion;

/// What has happened to a question.
enum QaQuestionStatus : uint32_t {
    QA_ASKED,
    QA_ANSWERED,
    QA_PUBLISHED,
    QA_UNPUBLISHED,
    QA_PUSHED,
    QA_ASSIGNED,
    QA_AUDIO_TAG,
    QA_VOICE_REPLY,
    QA_REPLYING_BY_TEXT
};

/// Hears about questions and their answers.
class IQaEvent {
public:
    virtual ~IQaEvent() = default;

    virtual void OnQaJoinConfirm(bool /*ready*/) {}
    virtual void OnQaState(bool /*autoPush*/, bool /*autoPublish*/, bool /*enabled*/) {}
    virtual void OnQaQuestion(const CQaQuestion&, QaQuestionStatus) {}
};
