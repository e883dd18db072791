#pragma once

#include "kit/base/thread/CThreadWrapper.h"

/// A thread that handles messages, and timers if it was made with them.
class CTaskWrapper final : public CThreadWrapper {
public:
    explicit CTaskWrapper(ThreadType type, bool withTimers = true);

    void OnHeartBeat() override;

private:
    void OnThreadRun() override;

    bool beating_ = false;
};
