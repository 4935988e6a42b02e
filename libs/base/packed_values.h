#pragma once

#include <algorithm>
#include <array>
#include <bit>
#include <optional>
#include <stdexcept>
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

#include "bytes.h"
#include "geometry.h"
#include "page_values.h"

namespace orvan {

// Values as bytes, to hand them to a copy of this process and back: numbers, enumerations, texts,
// lists, shared bytes, optional values, and plain records of these. Pointers, views and references
// do not compile, as the other process has no such memory.

template <typename T>
inline constexpr bool is_array_of_numbers = false;
template <typename T, std::size_t size>
inline constexpr bool is_array_of_numbers<std::array<T, size>> = std::is_arithmetic_v<T>;

template <typename T>
concept PackedAsItIs = std::is_arithmetic_v<T> || std::is_enum_v<T> || is_array_of_numbers<T>;

// Appends the value.
template <typename T>
void pack(Bytes& out, const T& value);

template <typename... Values>
Bytes packed(const Values&... values) {
    Bytes out;
    (pack(out, values), ...);
    return out;
}

// Reads values in the order in which they were packed. Throws std::runtime_error when they cannot
// have been: the copy may have been taken over by an evil file.
class Unpacker {
  public:
    explicit Unpacker(ByteView packed) : rest_(packed) {}

    template <typename T>
    T take();

    // What nothing was taken of yet.
    ByteView rest() const { return rest_; }

  private:
    [[noreturn]] static void refuse() { throw std::runtime_error("packed values end early"); }

    ByteView take_bytes(std::size_t size) {
        if (size > rest_.size()) refuse();
        const ByteView bytes = rest_.first(size);
        rest_ = rest_.subspan(size);
        return bytes;
    }

    ByteView rest_;
};

namespace packing {

template <typename T>
inline constexpr bool is_list = false;
template <typename T>
inline constexpr bool is_list<std::vector<T>> = true;
template <>
inline constexpr bool is_list<std::string> = true;

// Whose items can be copied all at once.
template <typename T>
inline constexpr bool is_run = false;
template <typename T>
requires is_list<T>
inline constexpr bool is_run<T> =
    PackedAsItIs<typename T::value_type> && !std::is_same_v<typename T::value_type, bool>;

template <typename T>
inline constexpr bool is_optional = false;
template <typename T>
inline constexpr bool is_optional<std::optional<T>> = true;

// Stands for a value of any kind.
struct Anything {
    template <typename T>
    operator T() const;
};

// As many as the record can be made of.
template <typename Record, typename... Values>
consteval std::size_t count_members() {
    if constexpr (requires { Record{Values()..., Anything()}; }) {
        return count_members<Record, Values..., Anything>();
    } else {
        return sizeof...(Values);
    }
}

// Calls `visit` with each member of the record, in order. The language can name them only where it
// is written how many there are.
template <typename Record, typename Visit>
void for_each_member(Record& record, const Visit& visit) {
    static_assert(std::is_aggregate_v<Record>, "cannot be given to another process");
    constexpr std::size_t count = count_members<std::remove_const_t<Record>>();
    static_assert(count > 0 && count < 14, "a record with more members needs a line here");
    const auto visit_all = [&](auto&... members) { (visit(members), ...); };
#define MEMBERS(number, ...)          \
    if constexpr (count == number) {  \
        auto& [__VA_ARGS__] = record; \
        visit_all(__VA_ARGS__);       \
    }
    MEMBERS(1, a)
    MEMBERS(2, a, b)
    MEMBERS(3, a, b, c)
    MEMBERS(4, a, b, c, d)
    MEMBERS(5, a, b, c, d, e)
    MEMBERS(6, a, b, c, d, e, f)
    MEMBERS(7, a, b, c, d, e, f, g)
    MEMBERS(8, a, b, c, d, e, f, g, h)
    MEMBERS(9, a, b, c, d, e, f, g, h, i)
    MEMBERS(10, a, b, c, d, e, f, g, h, i, j)
    MEMBERS(11, a, b, c, d, e, f, g, h, i, j, k)
    MEMBERS(12, a, b, c, d, e, f, g, h, i, j, k, l)
    MEMBERS(13, a, b, c, d, e, f, g, h, i, j, k, l, m)
#undef MEMBERS
}

}  // namespace packing

template <typename T>
void pack(Bytes& out, const T& value) {
    if constexpr (PackedAsItIs<T> && sizeof(T) == 1) {
        out.push_back(std::bit_cast<std::uint8_t>(value));
    } else if constexpr (PackedAsItIs<T>) {
        append(out, ByteView(reinterpret_cast<const std::uint8_t*>(&value), sizeof value));
    } else if constexpr (packing::is_run<T>) {
        pack(out, value.size());
        append(out, ByteView(reinterpret_cast<const std::uint8_t*>(value.data()),
                             value.size() * sizeof(typename T::value_type)));
    } else if constexpr (packing::is_list<T>) {
        pack(out, value.size());
        for (const typename T::value_type& item : value)
            pack(out, item);
    } else if constexpr (std::is_same_v<T, SharedBytes>) {
        pack(out, *value);
    } else if constexpr (packing::is_optional<T>) {
        pack(out, value.has_value());
        if (value) pack(out, *value);
    } else {
        packing::for_each_member(value, [&](const auto& member) { pack(out, member); });
    }
}

template <typename T>
T Unpacker::take() {
    if constexpr (std::is_same_v<T, bool>) {
        return take_bytes(1).front() != 0;
    } else if constexpr (PackedAsItIs<T>) {
        T value;
        const ByteView bytes = take_bytes(sizeof value);
        std::copy(bytes.begin(), bytes.end(), reinterpret_cast<std::uint8_t*>(&value));
        return value;
    } else if constexpr (packing::is_run<T>) {
        constexpr std::size_t item_size = sizeof(typename T::value_type);
        const auto count = take<std::size_t>();
        if (count > rest_.size() / item_size) refuse();
        T list(count, typename T::value_type());
        const ByteView items = take_bytes(count * item_size);
        std::copy(items.begin(), items.end(), reinterpret_cast<std::uint8_t*>(list.data()));
        return list;
    } else if constexpr (packing::is_list<T>) {
        T list;
        for (auto left = take<std::size_t>(); left > 0; --left)
            list.push_back(take<typename T::value_type>());
        return list;
    } else if constexpr (std::is_same_v<T, SharedBytes>) {
        return share(take<Bytes>());
    } else if constexpr (packing::is_optional<T>) {
        if (!take<bool>()) return std::nullopt;
        return take<typename T::value_type>();
    } else {
        T record;
        packing::for_each_member(record, [&](auto& member) {
            member = take<std::remove_reference_t<decltype(member)>>();
        });
        return record;
    }
}

}  // namespace orvan
