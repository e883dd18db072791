#pragma once

#include <type_traits>

#include "kit/base/core/CByteStreamT.h"

// A wire message names its fields once, in their order on the wire:
//
//     struct JoinRequest {
//         uint16_t type = 110;
//         std::string name;
//         std::vector<ResourceItem> items;
//
//         static void fields(auto& m, auto&& io) {
//             io(m.type, m.name, counted<uint16_t>(m.items));
//         }
//     };
//
// Integers, enums, texts, records with fields of their own and counted lists of all these will do.

/// A list that stands on the wire behind its number of elements.
template <std::unsigned_integral Count, class List>
struct Counted {
    List& list;
};
template <std::unsigned_integral Count, class List>
Counted<Count, List> counted(List& list) {
    return {list};
}

class WireLength {
public:
    void operator()(const auto&... fields) { (Add(fields), ...); }
    uint32_t Get() const { return length_; }

private:
    template <class T>
    void Add(const T& value) {
        if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T>) {
            length_ += sizeof value;
        } else if constexpr (std::is_same_v<T, std::string>) {
            length_ += 2 + value.size();
        } else {
            T::fields(value, *this);
        }
    }
    template <class Count, class List>
    void Add(const Counted<Count, List>& counted) {
        length_ += sizeof(Count);
        for (const auto& element : counted.list) Add(element);
    }

    uint32_t length_ = 0;
};

class WireWriter {
public:
    explicit WireWriter(CDataPackage& package) : stream_(package) {}
    void operator()(const auto&... fields) { (Write(fields), ...); }
    int GetResult() const { return tooMany_ ? RESULT_UNEXPECTED : stream_.GetWriteResult(); }

private:
    template <class T>
    void Write(const T& value) {
        if constexpr (std::is_enum_v<T>) {
            stream_ << static_cast<std::underlying_type_t<T>>(value);
        } else if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::string>) {
            stream_ << value;
        } else {
            T::fields(value, *this);
        }
    }
    template <class Count, class List>
    void Write(const Counted<Count, List>& counted) {
        const auto count = static_cast<Count>(counted.list.size());
        tooMany_ |= count != counted.list.size();
        stream_ << count;
        for (const auto& element : counted.list) Write(element);
    }

    CByteStreamT<> stream_;
    bool tooMany_ = false;
};

class WireReader {
public:
    explicit WireReader(CDataPackage& package) : stream_(package) {}
    void operator()(auto&&... fields) { (Read(fields), ...); }
    int GetResult() const { return stream_.GetReadResult(); }

private:
    template <class T>
    void Read(T& value) {
        if (GetResult() != RESULT_OK) return;
        if constexpr (std::is_enum_v<T>) {
            std::underlying_type_t<T> number{};
            stream_ >> number;
            value = static_cast<T>(number);
        } else if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, std::string>) {
            stream_ >> value;
        } else {
            T::fields(value, *this);
        }
    }
    // The list grows with the data that is there, whatever count the peer names.
    template <class Count, class List>
    void Read(Counted<Count, List>& counted) {
        Count count = 0;
        Read(count);
        counted.list.clear();
        while (count-- > 0 && GetResult() == RESULT_OK) Read(counted.list.emplace_back());
        if (GetResult() != RESULT_OK) counted.list.clear();
    }

    CByteStreamT<> stream_;
};

template <class Message>
uint32_t messageLength(const Message& message) {
    WireLength length;
    Message::fields(message, length);
    return length.Get();
}

/// Makes the package one block with the message. A payload is appended afterwards.
template <class Message>
int encodeMessage(const Message& message, CDataPackage& package) {
    package = CDataPackage(messageLength(message));
    WireWriter writer(package);
    Message::fields(message, writer);
    return writer.GetResult();
}

/// Reads the message off the front of the package and leaves the payload in it.
template <class Message>
int decodeMessage(Message& message, CDataPackage& package) {
    WireReader reader(package);
    Message::fields(message, reader);
    return reader.GetResult();
}
