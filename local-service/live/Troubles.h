#pragma once

#include <map>
#include <optional>

namespace local::live {

/// What a client asks on its way into a class, and the start of an upload.
enum class Step { Ping, Join, Bind, Register, Session, Upload };

/// How a server signs what it says itself. Ours does it with the id that it has announced. The
/// others use one that they haven't, or, for what somebody has asked, his own; and they give ids
/// again.
enum class Manner { Ours, Unannounced, Askers };

/// What a test wants to go wrong.
class Troubles {
public:
    void set(Step step, std::optional<int> result) { results_[step] = result; }
    void clear() { results_.clear(); }

    /// What the step is to be answered with; nothing when it is to stay without an answer.
    std::optional<int> resultOf(Step step) const {
        const auto found = results_.find(step);
        return found == results_.end() ? 0 : found->second;
    }

private:
    std::map<Step, std::optional<int>> results_;
};

} // namespace local::live
