#pragma once

#include <concepts>
#include <optional>
#include <type_traits>
#include <vector>

#include "kit/base/core/CDataPackage.h"
#include "kit/base/core/Members.h"
#include "kit/base/core/ResultCodes.h"

// A wire message is a plain struct, whose members travel in their order: numbers (little-endian),
// enums, bools (one byte), texts and lists (behind 16 bits of length), records of the same kind,
// and last a CDataPackage with all that is left.
//
//     struct LockRequest {
//         std::string name{};
//         bool lock = false;
//     };
//
// One with another form names its fields. The functions at the end give these forms, and a field
// may depend on an earlier one through a plain `if`.
//
//     struct JoinRequest {
//         std::string name{};
//         bool host = false;
//
//         static void fields(auto& m, auto&& io) { io(m.name, as<uint32_t>(m.host)); }
//     };

/// What stands for a member in a field list, and walks it in a form of its own.
struct WireForm {};

/// A field is no temporary: that could be written, but what is read into it would be lost.
template <class T>
concept WireField = std::derived_from<std::remove_cvref_t<T>, WireForm> ||
                    (std::is_lvalue_reference_v<T> && !std::is_const_v<std::remove_reference_t<T>>);

/// Walks a field list to measure, write or read it. One class serves all three, so that a list is
/// compiled once. After the first failure nothing more is done.
class WireIo {
public:
    template <WireField... Fields>
    void operator()(Fields&&... fields) {
        (Walk(fields), ...);
    }

    /// Only a reader may change a message.
    bool IsReading() const { return reading_; }
    bool IsGood() const { return result_ == RESULT_OK; }
    int GetResult() const { return result_; }
    void Fail(int result);
    void Recover() { result_ = RESULT_OK; }

    virtual void Bytes(void* bytes, uint32_t size) = 0;
    virtual void Count(void* number, uint32_t size) { Bytes(number, size); }
    virtual void Text(std::string& text) = 0;
    virtual void Tail(CDataPackage& data) = 0;
    /// Fails a reader that has fewer bytes left.
    virtual bool Expect(uint64_t /*size*/) { return IsGood(); }

protected:
    explicit WireIo(bool reading) : reading_(reading) {}
    ~WireIo() = default;

private:
    void Walk(bool& flag);
    void Walk(std::string& text) { Text(text); }
    void Walk(CDataPackage& data) { Tail(data); }
    template <class Element>
    void Walk(std::vector<Element>& list);
    template <class T>
    void Walk(T& field) {
        if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
            Bytes(&field, sizeof field);
        } else if constexpr (std::is_base_of_v<WireForm, T>) {
            field.Walk(*this);
        } else if constexpr (requires { T::fields(field, *this); }) {
            T::fields(field, *this);
        } else {
            visitMembers(field, *this);
        }
    }

    const bool reading_;
    int result_ = RESULT_OK;
};

/// A message of any type, for the code that is the same for all of them.
struct WireRecord {
    void* message;
    void (*walk)(void* message, WireIo& io);

    template <class Message>
    static void Walk(void* message, WireIo& io) {
        io(*static_cast<Message*>(message));
    }
    template <class Message>
    static WireRecord Of(const Message& message) {
        return {const_cast<Message*>(&message), &Walk<Message>};
    }
};

uint32_t wireLength(WireRecord record); // without a tail that is held as a package
int wireEncode(std::initializer_list<WireRecord> records, CDataPackage& package);
int wireDecode(WireRecord record, CDataPackage& package);

/// Makes the package one block with the message. A tail that is a package is linked, not copied.
template <class Message>
int encodeMessage(const Message& message, CDataPackage& package) {
    return wireEncode({WireRecord::Of(message)}, package);
}

/// Reads the message off the front of the package and leaves the rest in it.
template <class Message>
int decodeMessage(Message& message, CDataPackage& package) {
    return wireDecode(WireRecord::Of(message), package);
}

/// A member that has another width on the wire. A bool is true for every number but 0.
template <class Wire, class Member>
struct StoredAs : WireForm {
    Member& member;

    void Walk(WireIo& io) const {
        auto number = static_cast<Wire>(member);
        io(number);
        if (io.IsReading() && io.IsGood()) member = static_cast<Member>(number);
    }
};
template <class Wire, class Member>
StoredAs<Wire, Member> as(Member& member) {
    return {{}, member};
}

/// A bool for which only the number 1 is true.
template <std::integral Wire>
struct TrueIfOne : WireForm {
    bool& flag;

    void Walk(WireIo& io) const {
        Wire number = flag;
        io(number);
        if (io.IsReading()) flag = number == 1;
    }
};
template <std::integral Wire>
TrueIfOne<Wire> trueIfOne(bool& flag) {
    return {{}, flag};
}

/// A record behind a number that says whether it is there.
template <std::integral Flag, class Record>
struct Flagged : WireForm {
    std::optional<Record>& record;

    void Walk(WireIo& io) const {
        bool present = record.has_value();
        io(as<Flag>(present));
        if (io.IsReading()) record = present ? std::optional<Record>(std::in_place) : std::nullopt;
        if (record) io(*record);
    }
};
template <std::integral Flag, class Record>
Flagged<Flag, Record> flagged(std::optional<Record>& record) {
    return {{}, record};
}

/// The number of elements of a list, where it stands apart from them: see `elements`.
template <std::integral Count>
struct ListCount : WireForm {
    size_t size;

    void Walk(WireIo& io) {
        auto number = static_cast<Count>(size);
        if (!io.IsReading() && static_cast<size_t>(number) != size) io.Fail(RESULT_UNEXPECTED);
        io.Count(&number, sizeof number);
        size = io.IsGood() && number > 0 ? number : 0;
    }
};
template <std::integral Count>
ListCount<Count> countOf(const auto& list) {
    return {{}, list.size()};
}

/// The elements of a list whose count has been walked. Whatever count a peer names, a list grows
/// only with the data that is there.
template <class List>
struct ListElements : WireForm {
    List& list;
    const size_t& count;

    void Walk(WireIo& io) const {
        using Element = typename List::value_type;
        if (io.IsReading()) list.clear();
        if constexpr (std::is_arithmetic_v<Element>) {
            if (count == 0 || !io.Expect(uint64_t{count} * sizeof(Element))) return;
            if (io.IsReading()) list.resize(count);
            io.Bytes(list.data(), count * sizeof(Element));
        } else if (io.IsReading()) {
            for (size_t i = 0; i < count && io.IsGood(); ++i) {
                io(list.emplace_back());
                if (!io.IsGood()) list.pop_back();
            }
        } else {
            for (Element& element : list) io(element);
        }
    }
};
template <class List, class Count>
ListElements<List> elements(List& list, const ListCount<Count>& count) {
    return {{}, list, count.size};
}

/// A list, or a text, behind its number of elements. A negative count stands for none.
template <std::integral Count, class List>
struct Counted : WireForm {
    List& list;

    void Walk(WireIo& io) const {
        auto count = countOf<Count>(list);
        io(count, elements(list, count));
    }
};
template <std::integral Count, class List>
Counted<Count, List> counted(List& list) {
    return {{}, list};
}

template <class Element>
void WireIo::Walk(std::vector<Element>& list) {
    (*this)(counted<uint16_t>(list));
}

/// All that is left of the message, without a length: a CDataPackage or a std::string.
template <class Data>
struct WireTail : WireForm {
    Data& data;

    void Walk(WireIo& io) const;
};
template <>
void WireTail<CDataPackage>::Walk(WireIo& io) const;
template <>
void WireTail<std::string>::Walk(WireIo& io) const;

template <class Data>
WireTail<Data> tail(Data& data) {
    return {{}, data};
}
