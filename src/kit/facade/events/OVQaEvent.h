#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IQaEvent.h"

class OVQaEvent final : public EventSink<IQaEvent, &OVBroadcastManager::qaDelegate> {
public:
    using EventSink::EventSink;

    void OnQaJoinConfirm(bool ready) override;
    void OnQaState(bool autoPush, bool autoPublish, bool enabled) override;
    void OnQaQuestion(const CQaQuestion& question, QaQuestionStatus status) override;
};
