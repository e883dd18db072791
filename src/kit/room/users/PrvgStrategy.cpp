/*
 * Reads an XML table of privileges into role entries and folds those that match a role into a
 * 64-bit mask. Load replaces the entries first and reports my bits afterwards, so the sink hears
 * the result of the new table; UpdateMyRole reports again when my role changes. Other callers ask
 * GetRoleBits for a role at any time.
 */
#include "kit/room/users/PrvgStrategy.h"

#include "kit/base/core/CLogWrapper.h"
#include "kit/base/core/Xml.h"

bool PrvgStrategy::Load(const std::string& text) {
    logInfo("PrvgStrategy::Load() xml size = ", text.size(), " this=", this);
    roles_.clear();
    if (text.empty()) {
        logInfo("PrvgStrategy  Init Error (table not init) this=", this);
    } else {
        ReadTable(text);
    }
    // Reported after a failed read too: roles_ is then empty, so the bits are 0 and the rights of
    // the earlier table lapse.
    sink_.OnMyPrivilegeChanged(GetRoleBits(myRole_));
    return !text.empty();
}

void PrvgStrategy::UpdateMyRole(uint32_t role) {
    logInfo("PrvgStrategy::UpdateMyRole() this=", this);
    if (role == myRole_) return;
    myRole_ = role;
    sink_.OnMyPrivilegeChanged(GetRoleBits(role));
}

uint64_t PrvgStrategy::GetRoleBits(uint32_t role) const {
    uint64_t bits = 0;
    for (const Role& entry : roles_) {
        if (!(entry.mask & role)) continue;
        // One grant in any matching entry is enough; a refusal elsewhere doesn't take it back. The
        // modulo keeps the shift below 64: bit 3 gives 0x8, and so does bit 67.
        for (const auto& [id, privilege] : entry.privileges)
            if (privilege.granted) bits |= uint64_t{1} << (privilege.bit % 64);
    }
    return bits;
}

void PrvgStrategy::ReadTable(const std::string& text) {
    const auto table = xml::parse(text);
    if (!table || table->ValueStr() != "globalpriviledge")
        return logInfo("PrvgStrategy::Load Error : not find (globalpriviledge) this=", this);
    const auto privileges = xml::children(table.get(), "priviledge");
    if (privileges.empty())
        return logInfo("PrvgStrategy::Load Error : not find node (priviledge) this=", this);

    for (const xml::Element* privilege : privileges) {
        const std::string id = xml::attribute(privilege, "id");
        for (const xml::Element* role : xml::children(privilege, "role"))
            RoleSharing(xml::number<uint32_t>(role, "type")).privileges[id] = {
                .granted = xml::attribute(role, "granted") == "true",
                .fixed = xml::attribute(privilege, "fixed") == "true",
                .readOnly = xml::attribute(role, "readonly") == "true",
                .bit = xml::number<uint32_t>(privilege, "bit")};
    }
}

// Finds the first entry with a bit in common, or appends one. The reference holds until the next
// append, which may move the vector.
PrvgStrategy::Role& PrvgStrategy::RoleSharing(uint32_t mask) {
    for (Role& role : roles_)
        if (role.mask & mask) return role;
    return roles_.emplace_back(Role{mask, {}});
}
