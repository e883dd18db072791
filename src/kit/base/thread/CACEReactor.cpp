#include "kit/base/thread/CACEReactor.h"

#include <sys/epoll.h>
#include <sys/eventfd.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/ResultCodes.h"

namespace {

constexpr uint32_t inputEvents = ACCEPT_MASK | READ_MASK;
constexpr uint32_t outputEvents = CONNECT_MASK | WRITE_MASK;

epoll_data_t eventData(int handle, uint32_t generation) {
    epoll_data_t data;
    data.u64 = uint64_t{generation} << 32 | static_cast<uint32_t>(handle);
    return data;
}

bool hasEvents(uint32_t mask, const char* operation) {
    if (mask & ALL_EVENTS_MASK) return true;
    logWarn("CACEReactor::", operation, ", NULL_MASK. inMask=", mask);
    return false;
}

bool isDone(int answer) { return answer == 0 || answer == -2; }

} // namespace

CACEReactor::~CACEReactor() {
    if (wake_ >= 0) close(wake_);
    if (epoll_ >= 0) close(epoll_);
}

int CACEReactor::Open() {
    epoll_ = epoll_create1(EPOLL_CLOEXEC);
    wake_ = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    epoll_event event{EPOLLIN, eventData(wake_, 0)};
    if (epoll_ >= 0 && wake_ >= 0 && epoll_ctl(epoll_, EPOLL_CTL_ADD, wake_, &event) == 0)
        return RESULT_OK;
    logError("CACEReactor::Open, failed! err=", errno, ", reason=", std::strerror(errno),
             " this=", this);
    return RESULT_FAILURE;
}

int CACEReactor::RegisterHandler(IEventHandler* handler, uint32_t mask) {
    if (!handler) return assertFailed("inEh", RESULT_INVALID_ARGUMENT);
    if (!hasEvents(mask, "RegisterHandler")) return RESULT_INVALID_ARGUMENT;
    mask &= ALL_EVENTS_MASK;
    const int handle = handler->GetHandle();
    const auto old = entries_.find(handle);
    const bool taken = old != entries_.end();
    const bool same = taken && old->second.handler == handler;
    const bool changes = taken && !(same && old->second.mask == mask);

    const Entry entry{handler, mask, same ? old->second.generation : ++generation_};
    const int result = Watch(handle, entry);
    if (result != RESULT_OK) return result;
    entries_[handle] = entry;
    return changes ? RESULT_ALREADY_EXISTS : RESULT_OK;
}

int CACEReactor::RemoveHandler(IEventHandler* handler, uint32_t mask) {
    if (!handler) return assertFailed("inEh", RESULT_INVALID_ARGUMENT);
    const int handle = handler->GetHandle();
    if (!hasEvents(mask, "RemoveHandler") || handle < 0) return RESULT_INVALID_ARGUMENT;
    const auto found = entries_.find(handle);
    if (found == entries_.end() || found->second.handler != handler) return RESULT_NOT_FOUND;

    Entry& entry = found->second;
    entry.mask &= ~mask;
    if (entry.mask != NULL_MASK) return Watch(handle, entry);
    Forget(handle);
    return RESULT_OK;
}

int CACEReactor::Watch(int handle, const Entry& entry) {
    epoll_event event{};
    if (entry.mask & (inputEvents | CONNECT_MASK)) event.events |= EPOLLIN;
    if (entry.mask & outputEvents) event.events |= EPOLLOUT;
    event.data = eventData(handle, entry.generation);
    // The system forgets a socket when it is closed, and its number may be in use again.
    if (epoll_ctl(epoll_, EPOLL_CTL_MOD, handle, &event) == 0) return RESULT_OK;
    if (errno == ENOENT && epoll_ctl(epoll_, EPOLL_CTL_ADD, handle, &event) == 0) return RESULT_OK;
    logWarn("CACEReactor::Watch, epoll_ctl() failed! fd=", handle, " err=", errno, " this=", this);
    return RESULT_INVALID_ARGUMENT;
}

void CACEReactor::Forget(int handle) {
    epoll_ctl(epoll_, EPOLL_CTL_DEL, handle, nullptr);
    entries_.erase(handle);
}

void CACEReactor::Wake() {
    const uint64_t one = 1;
    // A full counter wakes as well.
    [[maybe_unused]] const ssize_t written = write(wake_, &one, sizeof one);
}

void CACEReactor::HandleEvents(CTimeValueWrapper timeLimit) {
    epoll_event events[64];
    const auto wait = std::chrono::ceil<std::chrono::duration<int, std::milli>>(timeLimit);
    const int count = epoll_wait(epoll_, events, std::size(events), wait.count());
    if (count < 0 && errno != EINTR)
        logError("CACEReactor::HandleEvents, epoll_wait() failed! err=", errno,
                 ",reason=", std::strerror(errno), " this=", this);
    for (int i = 0; i < count; ++i) {
        const auto handle = static_cast<int>(events[i].data.u64 & 0xffffffff);
        if (handle == wake_) {
            uint64_t wakes;
            [[maybe_unused]] const ssize_t read = ::read(wake_, &wakes, sizeof wakes);
            continue;
        }
        ++eventCount_;
        uint32_t event = NULL_MASK;
        if (events[i].events & (EPOLLIN | EPOLLERR | EPOLLHUP)) event |= inputEvents | CONNECT_MASK;
        if (events[i].events & (EPOLLOUT | EPOLLERR | EPOLLHUP)) event |= outputEvents;
        ProcessHandleEvent(handle, events[i].data.u64 >> 32, event);
    }
}

void CACEReactor::ProcessHandleEvent(int handle, uint32_t generation, uint32_t event) {
    const auto start = steadyNow();
    // Every call may remove the handler, or register another one for a new socket.
    int answer = 0;
    if (ActiveEvents(handle, generation, event) & inputEvents)
        answer = entries_.at(handle).handler->OnInput(handle);
    if (isDone(answer) && ActiveEvents(handle, generation, event) & outputEvents)
        answer = entries_.at(handle).handler->OnOutput(handle);
    if (!isDone(answer) && ActiveEvents(handle, generation, ALL_EVENTS_MASK)) {
        const Entry failed = entries_.at(handle);
        Forget(handle);
        failed.handler->OnClose(handle, failed.mask);
    }
    if (const auto spent = steadyNow() - start; spent > 500ms)
        logWarn("CACEReactor::ProcessHandleEvent,process network event too slowly,network_spend=",
                spent / 1ms, ",inFd=", handle, ",inMask=", event, " this=", this);
}

uint32_t CACEReactor::ActiveEvents(int handle, uint32_t generation, uint32_t event) const {
    const auto entry = entries_.find(handle);
    if (entry == entries_.end() || entry->second.generation != generation) return NULL_MASK;
    return entry->second.mask & event;
}
