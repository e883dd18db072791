/*
 * Carries lottery steps as binary PDUs and takes in public messages as XML. OnData drops whatever
 * comes from a sender who has no say, then picks the parser by the flags. Messages end at the
 * room's event sink, lottery steps at the routine.
 */
#include "kit/room/broadcast/ModuleBC.h"

#include "kit/base/core/Xml.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/users/UserMgr.h"

bool ModuleBC::SendLottery(LotteryCommand command, const std::string& winners) {
    return SendToAll(pdu_bc_lottery{command, command == LotteryCommand::End ? winners : ""});
}

void ModuleBC::OnData(SendFlags flags, UserId sender, std::string_view bytes) {
    if (!routine_.GetUserTable().HasSay(sender)) return;
    if (hasAny(flags, SendFlags::Xml)) return ReceiveXml(bytes);
    if (moduleTypeOf(bytes) == pdu_bc_lottery::type) ReceiveLottery(bytes);
}

// Text that does not parse, or has another root than ems, is ignored.
void ModuleBC::ReceiveXml(std::string_view text) {
    const auto ems = xml::parse(text);
    if (!ems || ems->ValueStr() != "ems") return;
    const std::string type = xml::attribute(ems.get(), "type");
    if (type == "feedback")
        logWarn("ModuleBC::ReceiveData: ", type, ", value=", xml::number(ems.get(), "value"),
                "   ---------  deprecated  ----------");
    if (type == "publicMsg") routine_.Sink<IRoomEvent>()->OnBroadcastMessage(xml::text(ems.get()));
}

void ModuleBC::ReceiveLottery(std::string_view bytes) {
    pdu_bc_lottery lottery;
    const bool whole = fromBytes(bytes, lottery); // the command counts also without its text
    if (!whole || lottery.cmd != LotteryCommand::End) lottery.data.clear();
    logInfo("ModuleBC::ReceiveData: PDU_TYPE_BC_LOTTERY, cmd=", lottery.cmd,
            ", data=", lottery.data, "  -------- (for compatible) deprecated ---------");
    // The command is filled from received bytes, so it can hold a number outside 1 to 3, such as
    // 7. That one is logged and goes no further.
    if (lottery.cmd >= LotteryCommand::Begin && lottery.cmd <= LotteryCommand::Cancel)
        routine_.Lottery(static_cast<int>(lottery.cmd), lottery.data);
}
