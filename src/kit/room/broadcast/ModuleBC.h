#pragma once

#include "kit/room/module/ModuleBase.h"

enum class LotteryCommand : uint8_t { Begin = 1, End, Cancel };

struct pdu_bc_lottery {
    static constexpr uint16_t type = 0x0A06;
    LotteryCommand cmd{};
    std::string data{}; // the winners, at the end
};

using BcPdu = ModulePdu<pdu_bc_lottery>;

/// What the presenter says to the whole room: public messages, and the steps of a lottery.
class ModuleBC final : public ModuleBase {
public:
    static constexpr SessionType sessionType = SESSION_BROADCAST;

    explicit ModuleBC(RoutineCore& routine) : ModuleBase(routine) {}

    bool SendLottery(LotteryCommand command, const std::string& winners = {});

private:
    void OnData(SendFlags flags, UserId sender, std::string_view bytes) override;
    void ReceiveXml(std::string_view text);
    void ReceiveLottery(std::string_view bytes);
};
