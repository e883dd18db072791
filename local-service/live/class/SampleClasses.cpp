#include "local-service/live/class/SampleClasses.h"

#include "local-service/live/LiveServer.h"
#include "local-service/live/class/Teacher.h"

namespace local {
namespace {

constexpr auto checkInterval = 1s;
constexpr auto longestWait = 300s; // a student whose connection was lost comes back

std::string settingsFor(const LiveServer& server) {
    return R"(<conf>
  <name>高等数学 · 求极限的方法</name>
  <audio enable="true" codec="0"/>
  <video enable="true" maxsize="20" maxfps=")" +
           std::to_string(live::Studio::frameRate) + R"("/>
  <doc enable="true"/>
  <as enable="true" maxfps="2"/>
  <chat enable="true"/>
  <qa enable="true"/>
  <vote enable="true"/>
  <ft enable="true" maxcount="10" maxsize="10485760"/>
  <broadcast enable="true"/>
  <hongbao enable="true"><api>)" +
           server.hongbaoUrl() + R"(</api></hongbao>
</conf>)";
}

} // namespace

SampleClasses::SampleClasses(LiveServer& server) : server_(server) {
    server_.setSettings(settingsFor(server_));
}

SampleClasses::~SampleClasses() = default;

void SampleClasses::open(const std::string& confId) {
    if (!lesson_) lesson_ = std::make_unique<live::Lesson>(live::Lesson::load());
    Class& held = classes_[confId];
    held.unattended = {};
    if (!held.teacher || held.teacher->hasLeft())
        held.teacher = std::make_unique<live::Teacher>(server_, confId, *lesson_);
    if (!isBusy()) timer_.Schedule(this, checkInterval);
}

void SampleClasses::skipTo(const std::string& confId, std::chrono::milliseconds time) {
    classes_.at(confId).teacher->skipTo(time);
}

// It ends one turn after the last class, whose connections close in the beats between.
void SampleClasses::OnTimer(CTimerWrapper*) {
    if (classes_.empty()) {
        timer_.Cancel();
        lesson_.reset();
    }
    for (auto place = classes_.begin(); place != classes_.end();) {
        auto& [confId, held] = *place;
        held.unattended = held.teacher->isAttended() ? 0s : held.unattended + checkInterval;
        const bool abandoned = held.unattended >= longestWait && !held.teacher->hasLeft();
        if (abandoned) server_.close(confId);
        place = abandoned || held.teacher->hasLeft() ? classes_.erase(place) : std::next(place);
    }
}

std::string launchText(const LiveServer& server, const std::string& confId, UserId user,
                       const std::string& name, uint32_t role) {
    const std::pair<const char*, std::string> entries[] = {
        {"ALBAddress", server.albUrl()},
        {"UploadCtrlServerUrl", server.uploadUrl()},
        {"NeedPing", "1"},
        {"OwnerSiteID", "1"},
        {"ConfID", confId},
        {"GlobalUserID", std::to_string(toNumber(user))},
        {"UserName", name},
        {"UserRole", std::to_string(role)}};
    std::string text;
    for (const auto& [key, value] : entries)
        text += std::string(key) + '=' + value.substr(0, value.find('\n')) + '\n';
    return text;
}

} // namespace local
