/*
 * Passes the state of questions and answers, and changes to single questions, on to their
 * delegate.
 */
#include "kit/facade/events/OVQaEvent.h"

#include "kit/facade/models/OVConverter.h"

using namespace OVConverter;
using Delegate = OVBroadcastQaDelegate;

void OVQaEvent::OnQaJoinConfirm(bool ready) {
    tell(&Delegate::didReceiveQaModuleInitResult, ready);
}

void OVQaEvent::OnQaState(bool autoPush, bool autoPublish, bool enabled) {
    // Enabled moves to the front for the delegate; with three bools the compiler wouldn't notice a
    // wrong order.
    tell(&Delegate::didSetQaEnabled, enabled, autoPush, autoPublish);
}

void OVQaEvent::OnQaQuestion(const CQaQuestion& question, QaQuestionStatus status) {
    // Goes by the order of the enumeration: a status after this one is dropped without telling.
    if (status > QA_REPLYING_BY_TEXT) return;
    tell(&Delegate::questionUpdatesOnStatus, convertFromQuestion(question),
         OVQuestionStatus(status));
}
