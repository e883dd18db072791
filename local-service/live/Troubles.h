#pragma once

#include <map>
#include <optional>

namespace local::live {

/// What a client asks on its way into a class, and the start of an upload.
enum class Step { Ping, Join, Bind, Register, Session, Upload };

/// How a server deals with ids. Ours signs what it says itself with the one that it has announced,
/// and gives none again. The others do, and two of them sign with one that they haven't announced,
/// or with that of whoever has asked.
enum class Manner { Ours, IdsAgain, Unannounced, Askers };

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
