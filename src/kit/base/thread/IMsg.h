#pragma once

#include <concepts>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "kit/base/core/ResultCodes.h"

/// Work for another thread. Only messages cross threads; each is deleted once it was handled, or
/// unhandled when its thread takes no more.
class IMsg {
public:
    virtual ~IMsg() = default;
    virtual int OnMsgHandled() = 0;
};

/// A message that calls a function, which may return a result code.
template <std::invocable Work>
class CWorkMsg final : public IMsg {
public:
    explicit CWorkMsg(Work work) : work_(std::move(work)) {}
    int OnMsgHandled() override {
        if constexpr (std::is_void_v<std::invoke_result_t<Work&>>) {
            work_();
            return RESULT_OK;
        } else {
            return work_();
        }
    }

private:
    Work work_;
};

/// thread->GetMsgQueue()->Post([self = CSmartPointerT(this)] { self->Continue(); });
class IMsgQueue {
public:
    virtual ~IMsgQueue() = default;

    /// Callable from any thread. RESULT_NOT_AVAILABLE when the thread takes no more.
    virtual int Post(std::unique_ptr<IMsg> msg) = 0;

    /// Waits until the message was handled and answers its result; runs it at once on the queue's
    /// own thread. Two threads that send to each other at the same time wait for ever.
    virtual int Send(std::unique_ptr<IMsg> msg) = 0;

    virtual uint32_t GetPendingCount() const = 0;
    virtual uint32_t GetPostedCount() const = 0; // of all so far

    template <std::invocable Work>
    int Post(Work work) {
        return Post(std::unique_ptr<IMsg>(new CWorkMsg<Work>(std::move(work))));
    }
    template <std::invocable Work>
    int Send(Work work) {
        return Send(std::unique_ptr<IMsg>(new CWorkMsg<Work>(std::move(work))));
    }
};
