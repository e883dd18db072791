#pragma once

#include <cstddef>

/// Stands for a member of any type, to count how many a plain struct can be made of.
struct AnyMember {
    template <class Member>
    operator Member() const;
};

template <class Record, class... Found>
constexpr size_t memberCount() {
    if constexpr (requires { Record{Found{}..., AnyMember{}}; })
        return memberCount<Record, Found..., AnyMember>();
    else return sizeof...(Found);
}

/// Calls with all members of a plain struct, in their order.
template <class Record>
void visitMembers(Record& record, auto&& visit) {
    constexpr size_t count = memberCount<Record>();
    static_assert(count <= 8, "name the members");
    if constexpr (count == 1) {
        auto& [a] = record;
        visit(a);
    } else if constexpr (count == 2) {
        auto& [a, b] = record;
        visit(a, b);
    } else if constexpr (count == 3) {
        auto& [a, b, c] = record;
        visit(a, b, c);
    } else if constexpr (count == 4) {
        auto& [a, b, c, d] = record;
        visit(a, b, c, d);
    } else if constexpr (count == 5) {
        auto& [a, b, c, d, e] = record;
        visit(a, b, c, d, e);
    } else if constexpr (count == 6) {
        auto& [a, b, c, d, e, f] = record;
        visit(a, b, c, d, e, f);
    } else if constexpr (count == 7) {
        auto& [a, b, c, d, e, f, g] = record;
        visit(a, b, c, d, e, f, g);
    } else if constexpr (count == 8) {
        auto& [a, b, c, d, e, f, g, h] = record;
        visit(a, b, c, d, e, f, g, h);
    }
}
