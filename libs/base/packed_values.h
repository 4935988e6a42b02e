#pragma once

#include <algorithm>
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
// lists, optional values, and records whose members are told here. Pointers, views and references
// do not compile, as the other process has no such memory.

// Specialised for each record that travels:
//     template <>
//     inline constexpr auto orvan::packed_members<Hit> = std::tuple(&Hit::page, &Hit::place);
template <typename Record>
inline constexpr auto packed_members = nullptr;

template <>
inline constexpr auto packed_members<Point> = std::tuple(&Point::x, &Point::y);
template <>
inline constexpr auto packed_members<Rect> = std::tuple(&Rect::left, &Rect::bottom, &Rect::right,
                                                        &Rect::top);
template <>
inline constexpr auto packed_members<NormRect> = std::tuple(&NormRect::x, &NormRect::y,
                                                            &NormRect::width, &NormRect::height);

template <typename T>
concept PackedAsItIs = std::is_arithmetic_v<T> || std::is_enum_v<T>;

// Appends the value.
template <typename T>
void pack(Bytes& out, const T& value);

// Reads values in the order in which they were packed. Throws std::runtime_error when they cannot
// have been: the copy may have been taken over by an evil file.
class Unpacker {
  public:
    explicit Unpacker(ByteView packed) : rest_(packed) {}

    template <typename T>
    T take();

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

template <typename T>
inline constexpr bool is_record =
    !std::is_same_v<decltype(packed_members<T>), const std::nullptr_t>;

}  // namespace packing

template <typename T>
void pack(Bytes& out, const T& value) {
    if constexpr (PackedAsItIs<T>) {
        append(out, ByteView(reinterpret_cast<const std::uint8_t*>(&value), sizeof value));
    } else if constexpr (packing::is_run<T>) {
        pack(out, value.size());
        append(out, ByteView(reinterpret_cast<const std::uint8_t*>(value.data()),
                             value.size() * sizeof(typename T::value_type)));
    } else if constexpr (packing::is_list<T>) {
        pack(out, value.size());
        for (const typename T::value_type& item : value)
            pack(out, item);
    } else if constexpr (packing::is_optional<T>) {
        pack(out, value.has_value());
        if (value) pack(out, *value);
    } else {
        static_assert(packing::is_record<T>, "cannot be given to another process");
        std::apply([&](auto... members) { (pack(out, value.*members), ...); }, packed_members<T>);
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
    } else if constexpr (packing::is_optional<T>) {
        if (!take<bool>()) return std::nullopt;
        return take<typename T::value_type>();
    } else {
        static_assert(packing::is_record<T>, "cannot come from another process");
        T record;
        std::apply(
            [&](auto... members) {
                ((record.*members = take<std::remove_reference_t<decltype(record.*members)>>()),
                 ...);
            },
            packed_members<T>);
        return record;
    }
}

}  // namespace orvan
