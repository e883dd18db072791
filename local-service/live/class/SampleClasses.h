#pragma once

#include <chrono>
#include <map>
#include <memory>
#include <string>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/conference/messages/Ids.h"

namespace local {

class LiveServer;

namespace live {
class Teacher;
struct Lesson;
} // namespace live

/// Puts the sample class on air in any conference of the server. A round has seven parts of 20 s:
/// the teacher speaks, is seen, and explains six slides; then she shares her desktop. A few
/// classmates chat, and she answers whoever else writes or asks.
///
/// It lives on the kits' main thread, which has to beat while isBusy. Otherwise it costs nothing.
class SampleClasses final : private CTimerWrapperSink {
public:
    static constexpr UserId teacher{900000}; // the classmates have the next ids

    /// Gives the server the settings of the class.
    explicit SampleClasses(LiveServer& server);
    ~SampleClasses() override;

    /// The lesson begins when the first student is in. When nobody has attended for five minutes,
    /// the conference is closed.
    void open(const std::string& confId);
    /// Forward to that time of the round. What lies between is caught up with in two seconds.
    void skipTo(const std::string& confId, std::chrono::milliseconds time);

    bool isBusy() const { return timer_.IsScheduled(); }

private:
    struct Class {
        std::unique_ptr<live::Teacher> teacher;
        std::chrono::seconds unattended{0};
    };

    void OnTimer(CTimerWrapper*) override;

    LiveServer& server_;
    std::unique_ptr<const live::Lesson> lesson_; // while there is a class
    std::map<std::string, Class> classes_;
    CTimerWrapper timer_;
};

/// What leads a routine into a conference of the server.
std::string launchText(const LiveServer& server, const std::string& confId, UserId user,
                       const std::string& name, uint32_t role);

} // namespace local
