/*
 * Runs the money of the conferences from two maps in memory, purses by conference and packets by
 * id. Creating a packet moves its sum out of the purse, and each grab moves one share out of the
 * packet. The requests behind packets and grabs are stored whole, and the listings are built by
 * repeating fields of them. Whatever breaks a rule gets the same 403 answer and changes no
 * balance.
 */
#include "local-service/live/RedPackets.h"

#include <cstring>

namespace local::live {
namespace {

const WebAnswer refused{.status = 403};

WebAnswer objectWith(const std::string& key, uint64_t value) {
    return {"{\"" + key + "\":" + std::to_string(value) + "}"};
}

/// Repeats those fields of a request, without what would end a text or an object for the kit's
/// reader.
void addRow(std::string& rows, const WebRequest& request,
            std::initializer_list<std::string> names) {
    rows += rows.empty() ? "{" : ",{";
    for (const std::string& name : names) {
        std::string value = request.text(name);
        // The control characters go first, which also keeps the zero byte from strchr, since that
        // would find it at the end of its list. Being unsigned, bytes from 128 up pass, so UTF-8
        // text stays whole.
        std::erase_if(value, [](unsigned char c) { return c < ' ' || std::strchr("\"\\{}", c); });
        rows += '"' + name + "\":\"" + value + "\",";
    }
    // Turns the comma after the last field into the closing brace. This needs at least one name,
    // or the opening brace would be overwritten.
    rows.back() = '}';
}

} // namespace

WebAnswer RedPackets::answer(std::string_view operation, const WebRequest& request) {
    if (operation == "getConfBalance") return objectWith("balance", purse(request));
    if (operation == "createHongbao") return create(request);
    if (operation == "grabHongbao") return grab(request);
    if (operation == "getHongbaoList") return list(request);
    if (operation == "getHongbaoGrabLog" || operation == "getUserGrabLog") return grabLog(request);
    return {.status = 404};
}

uint64_t& RedPackets::purse(const WebRequest& request) {
    // An existing purse is left as it is, so the starting sum is set only at the first mention of
    // a conference.
    return purses_.try_emplace(request.text("confid"), 100000).first->second;
}

WebAnswer RedPackets::create(const WebRequest& request) {
    const uint32_t seconds = request.number("timelimit");
    const Packet packet{request.text("confid"),
                        request.number("sum"),
                        request.number("count"),
                        request.number("touserid"),
                        seconds ? steadyNow() + std::chrono::seconds(seconds) : noTimeLimit,
                        request};
    // Every share must be worth at least 1, so a sum of 5 in 6 shares is refused. The emplace
    // stands last because it both stores the packet and detects an id already in use.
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
    // No shares left has to be refused here, since the division below would otherwise be by zero.
    if (packet.sharesLeft == 0 || steadyNow() > packet.end || packet.grabs.contains(user) ||
        (packet.toUser != 0 && packet.toUser != user))
        return refused;
    packet.grabs[user] = request;
    // Dividing what is left by the shares left gives the rounding to the last one: 10 in 3 shares
    // pays 3, then 7 / 2 = 3, then 4 / 1 = 4, and the packet ends at exactly 0.
    const uint64_t amount = packet.left / packet.sharesLeft--;
    packet.left -= amount;
    return objectWith("amount", amount);
}

WebAnswer RedPackets::list(const WebRequest& request) const {
    std::string rows;
    for (const auto& [id, packet] : packets_)
        if (packet.confId == request.text("confid"))
            addRow(rows, packet.terms,
                   {"id", "type", "userid", "username", "touserid", "tousername", "comment"});
    return {"[" + rows + "]"};
}

// The grabs of the packet that is named, or those of one user in a conference.
WebAnswer RedPackets::grabLog(const WebRequest& request) const {
    std::string rows;
    for (const auto& [id, packet] : packets_) {
        for (const auto& [user, grab] : packet.grabs) {
            const bool own =
                packet.confId == request.text("confid") && user == request.number("userid");
            if (own || id == request.text("hongbaoid")) addRow(rows, grab, {"userid", "username"});
        }
    }
    return {"[" + rows + "]"};
}

} // namespace local::live
