#pragma once

#include "kit/room/module/ModuleBase.h"

class TiXmlElement;
struct UserInfo;

/// The chat: with one user, among the panelists, or with everybody. Nobody hears his own message.
class ModuleChat final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_CHAT;
    enum class Kind { Private, Public, Panelist, Kept };

    explicit ModuleChat(RoutineCore& routine) : ModuleBase(routine) {}

    /// The user counts for a private message only.
    bool SendChat(const std::string& text, const std::string& richText, UserId user, Kind kind);

    void SetFeature(const ConferenceSettings& settings) override;
    void OnRegisterConfirm(int result, const std::vector<MeetingResource>& resources,
                           IFileBlock* fileBlock) override;
    void OnUpdateResource(const std::vector<MeetingResourceUpdate>& updates) override;
    void OnSessionData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void OnUserData(SendFlags flags, UserId sender, uint32_t channel,
                    std::string_view bytes) override;

private:
    uint32_t GetPanelistChannel() const;
    void FollowResources();
    void OnLine(Kind kind, UserId sender, std::string_view text); // a live one
    UserInfo WriterNamedIn(const TiXmlElement& ems) const;        // who may have left
    void Report(Kind kind, UserInfo writer, const TiXmlElement& ems);
};
