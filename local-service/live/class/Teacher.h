#pragma once

#include <deque>
#include <functional>

#include "kit/base/thread/CTimerWrapper.h"
#include "kit/room/Routine.h"
#include "kit/room/events/IAudioEvent.h"
#include "kit/room/events/IChatEvent.h"
#include "kit/room/events/IDocEvent.h"
#include "kit/room/events/IQaEvent.h"
#include "local-service/live/class/Studio.h"

namespace local {
class LiveServer;
}

namespace local::live {

/// Gives the lesson in one conference, round after round, as a client like any other. The lesson
/// stands still while nobody attends.
class Teacher final : private Studio,
                      private IRoomEvent,
                      private IAudioEvent,
                      private IDocEvent,
                      private IChatEvent,
                      private IQaEvent,
                      private CTimerWrapperSink {
public:
    Teacher(LiveServer& server, std::string confId, const Lesson& lesson);

    bool isAttended() const;
    bool hasLeft() const { return left_; } // she was refused or ejected, or the class was closed
    void skipTo(std::chrono::milliseconds time);

private:
    struct Reply {
        std::chrono::milliseconds due;
        std::function<void()> give;
    };

    void OnTimer(CTimerWrapper*) override;
    bool showSlides();
    void followScript();
    void perform(const Lesson::Cue& cue);
    void turnTo(uint32_t page);
    void drawShape(uint32_t page, const std::string& description);
    void drawStroke(uint32_t page, const std::string& points);
    void letClassmateChat(const std::string& nameAndText);
    void share(bool on);
    void replySoon(std::function<void()> give);

    void OnRoomJoin(int result, UserId, bool) override;
    void OnRoomLeave(RoomLeaveReason) override { left_ = true; }
    void OnRoomReconnecting() override { ready_ = false; }
    void OnDocJoinConfirm(bool ready) override { ready_ = ready; }
    void OnAudioJoinConfirm(bool ready) override;
    void OnVideoJoinConfirm(bool ready) override;
    void OnVideoUserJoin(const UserInfo& user) override;
    void OnAsJoinConfirm(bool ready) override;
    void OnChatPublic(const UserInfo& from, const std::string& text, const std::string&) override;
    void OnChatPrivate(const UserInfo& from, const std::string& text, const std::string&) override;
    void OnChatKept(const UserInfo&, const std::string&, const std::string&) override {} // answered
    void OnQaQuestion(const CQaQuestion& question, QaQuestionStatus status) override;

    LiveServer& server_;
    const std::string confId_;
    const Lesson& lesson_;

    bool ready_ = false;
    bool left_ = false;
    bool sharing_ = false;
    uint32_t slides_ = 0; // the id of the document, once it is shown

    std::chrono::milliseconds time_{0}; // in the lesson, all rounds together
    size_t cuesDone_ = 0;               // likewise
    uint32_t lastTick_ = GetTickCount();
    std::deque<Reply> replies_;
    CTimerWrapper timer_;
    const RoutinePtr routine_; // last: it calls the sinks as it goes
};

} // namespace local::live
