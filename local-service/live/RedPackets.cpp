#include "local-service/live/RedPackets.h"

#include "kit/base/core/TextUtil.h"

namespace local::live {
namespace {

const WebAnswer refused{.status = 403};

WebAnswer objectWith(const std::string& key, uint64_t value) {
    return {"{\"" + key + "\":" + std::to_string(value) + "}"};
}

} // namespace

WebAnswer RedPackets::answer(std::string_view operation, const WebRequest& request) {
    if (operation == "getConfBalance") return objectWith("balance", purse(request));
    if (operation == "createHongbao") return create(request);
    if (operation == "grabHongbao") return grab(request);
    if (operation == "getHongbaoList" || operation.ends_with("GrabLog")) return list(request);
    return {.status = 404};
}

uint64_t& RedPackets::purse(const WebRequest& request) {
    return purses_.try_emplace(request.text("confid"), 100000).first->second;
}

WebAnswer RedPackets::create(const WebRequest& request) {
    const uint32_t seconds = request.number("timelimit");
    const Packet packet{request.text("confid"), request.number("sum"), request.number("count"),
                        request.number("touserid"),
                        seconds ? steadyNow() + std::chrono::seconds(seconds) : noTimeLimit};
    if (packet.sharesLeft == 0 || packet.left < packet.sharesLeft || packet.left > purse(request) ||
        !packets_.emplace(request.text("id"), packet).second)
        return refused;
    return objectWith("balance", purse(request) -= packet.left);
}

WebAnswer RedPackets::grab(const WebRequest& request) {
    const auto found = packets_.find(request.text("hongbaoid"));
    if (found == packets_.end()) return refused;
    Packet& packet = found->second;
    const uint64_t user = request.number("userid");
    if (packet.sharesLeft == 0 || steadyNow() > packet.end || packet.grabs.contains(user) ||
        (packet.toUser != 0 && packet.toUser != user))
        return refused;
    const uint64_t amount = packet.grabs[user] = packet.left / packet.sharesLeft--;
    packet.left -= amount;
    return objectWith("amount", amount);
}

// The packets of a conference, or the one that is named, each with what has been grabbed of it.
WebAnswer RedPackets::list(const WebRequest& request) const {
    const uint64_t onlyUser = request.number("userid");
    std::string rows;
    for (const auto& [id, packet] : packets_) {
        if (id != request.text("hongbaoid") && packet.confId != request.text("confid")) continue;
        std::string grabs;
        for (const auto& [user, amount] : packet.grabs)
            if (onlyUser == 0 || user == onlyUser)
                grabs += (grabs.empty() ? "" : ",") + objectWith(std::to_string(user), amount).body;
        rows += (rows.empty() ? "" : ",") +
                (R"({"id":")" + percentEncode(id, " ") + R"(","grabs":[)" + grabs + "]}");
    }
    return {"[" + rows + "]"};
}

} // namespace local::live
