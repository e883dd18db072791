#pragma once

#include "kit/room/users/PrvgStrategy.h"
#include "local-service/live/Module.h"

namespace local::live {

/// Says what a member may do. The staff leads the class, and so does whom it has given more rights
/// than go with his role. Everybody else speaks for himself, adds what the modules miss, and
/// changes what is his.
class Rights final : PrvgStrategySink {
public:
    /// The settings of the class hold the table of the rights that go with each role.
    void read(const std::string& settings);
    uint64_t ofRole(uint32_t role) const { return table_.GetRoleBits(role); }

    bool leads(const Member& member) const;
    /// For data of the module's, to all or to the server.
    bool mayTell(const Member& member, const Module& module, const std::string& bytes) const;
    /// For all requests but those about resources.
    bool mayAsk(const Member& member, const CVmPduBase& request) const;
    /// `held` is the resource as it stands, if it does.
    bool mayChange(const Member& member, ScopeId scope, const ResourceItem* held,
                   const ResourceItem& wanted) const;

private:
    void OnMyPrivilegeChanged(uint64_t) override {}

    PrvgStrategy table_{*this};
};

} // namespace local::live
