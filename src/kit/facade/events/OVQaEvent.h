/*
 * Forwards the room's question callbacks to the question delegate, with tell converting the
 * question itself.
 */
#pragma once

#include "kit/facade/events/EventSink.h"
#include "kit/room/events/IQaEvent.h"

class OVQaEvent final : public EventSink<IQaEvent, &OVBroadcastManager::qaDelegate> {
public:
    using EventSink::EventSink;

    void OnQaJoinConfirm(bool ready) override {
        tell(&Delegate::didReceiveQaModuleInitResult, ready);
    }
    void OnQaState(bool autoPush, bool autoPublish, bool enabled) override {
        /* The order differs from the callback's: enabled, then autoPush, then autoPublish. */
        tell(&Delegate::didSetQaEnabled, enabled, autoPush, autoPublish);
    }
    void OnQaQuestion(const CQaQuestion& question, QaQuestionStatus status) override {
        /* Statuses up to and including this one are passed on by number, so the two enumerations
           must agree that far. */
        if (status > QA_REPLYING_BY_TEXT) return;
        tell(&Delegate::questionUpdatesOnStatus, question, OVQuestionStatus(status));
    }
};
