/*
 * Keeps the single list of module types and uses it to make a module on first demand and to end
 * them all in a fixed order. The map in RoutineCore owns them by session type.
 */
#include "kit/room/audio/ModuleAudio.h"
#include "kit/room/broadcast/ModuleBC.h"
#include "kit/room/chat/ModuleChat.h"
#include "kit/room/desktop/ModuleAs.h"
#include "kit/room/doc/ModuleDoc.h"
#include "kit/room/files/ModuleFt.h"
#include "kit/room/lod/ModuleLod.h"
#include "kit/room/qa/ModuleQa.h"
#include "kit/room/routine/RoutineCore.h"
#include "kit/room/video/ModuleVideo.h"
#include "kit/room/vote/ModuleVote.h"

namespace {

template <class... Modules>
struct ModuleList {
    // The fold tests each listed type in turn; && makes only the matching module, and an unknown
    // type leaves null.
    static std::unique_ptr<ModuleBase> Make(uint16_t type, RoutineCore& routine) {
        std::unique_ptr<ModuleBase> made;
        ((Modules::sessionType == type && (made = std::make_unique<Modules>(routine))), ...);
        return made;
    }

    static constexpr SessionType types[] = {Modules::sessionType...};
};

/// In the order of their end: first those whose engines have threads.
using AllModules = ModuleList<ModuleVideo, ModuleAudio, ModuleDoc, ModuleChat, ModuleAs, ModuleVote,
                              ModuleLod, ModuleQa, ModuleFt, ModuleBC>;

} // namespace

ModuleBase* RoutineCore::GetModule(uint16_t sessionType) {
    assert(isMainThread());
    if (const auto found = modules_.find(sessionType); found != modules_.end())
        return found->second.get();
    auto made = AllModules::Make(sessionType, *this);
    // An unknown type is not entered in the map, so GetModules never meets a null.
    return made ? (modules_[sessionType] = std::move(made)).get() : nullptr;
}

std::vector<ModuleBase*> RoutineCore::GetModules() const {
    std::vector<ModuleBase*> modules;
    for (const auto& [type, module] : modules_) modules.push_back(module.get());
    return modules;
}

void RoutineCore::DestroyModules() {
    // Map order would be by number, hence the list. extract unlinks the node first, and the module
    // dies with the returned handle, so its destructor meets an intact map.
    for (const SessionType type : AllModules::types) modules_.extract(type);
}
