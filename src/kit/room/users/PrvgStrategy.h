#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "kit/room/users/UserInfo.h"

class PrvgStrategySink {
public:
    virtual ~PrvgStrategySink() = default;
    virtual void OnMyPrivilegeChanged(uint64_t bits) = 0;
};

/// Turns roles into privilege bits, by the table that the site has set for the class.
class PrvgStrategy {
public:
    explicit PrvgStrategy(PrvgStrategySink& sink) : sink_(sink) {}

    /// Replaces the table; what can't be read leaves an empty one. False for an empty text.
    bool Load(const std::string& xml);
    void UpdateMyRole(uint32_t role);
    uint64_t GetRoleBits(uint32_t role) const;

private:
    struct Privilege {
        bool granted = false;
        bool fixed = false;
        bool readOnly = false;
        uint32_t bit = 0;
    };
    struct Role {
        uint32_t mask = 0;
        std::map<std::string, Privilege> privileges; // by id
    };

    void ReadTable(const std::string& xml);
    Role& RoleSharing(uint32_t mask);

    PrvgStrategySink& sink_;
    std::vector<Role> roles_;
    uint32_t myRole_ = ROLE_ATTENDEE;
};
