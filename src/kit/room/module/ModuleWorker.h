#pragma once

#include <functional>

#include "kit/base/thread/CThreadWrapper.h"

/// A thread for a module's long work, started with the first piece of it. It ends with its owner,
/// which declares it last: the piece that runs is waited for, the others are dropped.
class ModuleWorker {
public:
    ~ModuleWorker();

    void Post(std::function<void()> work);
    uint32_t GetPendingCount() const;
    /// Asked by work that can stop early.
    bool IsEnding() const { return ending_; }

private:
    CSmartPointerT<CThreadWrapper> thread_;
    std::atomic<bool> ending_{false};
};
