#pragma once

#include <mutex>
#include <set>
#include <string>
#include <string_view>

/// A header or method name in the process-wide table. Spellings that differ only in case share one
/// atom, so names compare by pointer; null is no name.
using HttpAtom = const std::string*;

/// The table of header and method names. Any thread may ask; atoms live until the process ends.
class CHttpAtomList {
public:
    static CHttpAtomList& Instance();

    /// Null for an empty name, and for one that is not in the table unless `create` is set.
    HttpAtom Lookup(std::string_view name, bool create);

private:
    struct LessWithoutCase {
        using is_transparent = void;
        bool operator()(std::string_view a, std::string_view b) const;
    };

    CHttpAtomList();

    std::mutex lock_;
    std::set<std::string, LessWithoutCase> names_;
};

/// The atom of a name that this code knows.
inline HttpAtom httpAtom(std::string_view name) {
    return CHttpAtomList::Instance().Lookup(name, true);
}
