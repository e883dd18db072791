/*
 * Keeps one ping attempt going at a time: each start closes the attempt before it, connects, and
 * sets the timer that starts the next one unless an answer ends the ping first.
 */
#include "kit/conference/ping/CPingTransport.h"

#include "kit/conference/ping/CArmPing.h"

int CPingTransport::Start() {
    Close();
    const int result = Connect();
    GiveUpAttemptAfter(result == RESULT_OK ? 30s : retryPause_);
    return result;
}

void CPingTransport::RetrySoon() {
    Close();
    GiveUpAttemptAfter(retryPause_);
}

void CPingTransport::HandleAnswer(PingResult answer, const std::string& otherServers) {
    if (answer.result != resultBusy) return ping_.HandleResponse(std::move(answer), otherServers);
    Close();
    GiveUpAttemptAfter(backOff_);
    // Busy answers in a row wait 500 ms, 1 s, 2 s and so on.
    backOff_ *= 2;
}

void CPingTransport::OnTimer(CTimerWrapper*) {
    if (const int result = Start(); result != RESULT_OK)
        logWarn("CPingTransport::OnTimer, can't start, rv=", result, " this=", this);
}
