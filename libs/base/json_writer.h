#pragma once

#include <concepts>
#include <functional>
#include <optional>
#include <ranges>
#include <string>
#include <string_view>
#include <vector>

#include "bytes.h"
#include "numbers.h"

namespace orvan {

// JSON text whose byte arrays are kept beside it, so that whoever passes it on can choose their
// form: a document's bytes take four times their size as decimal numbers.
struct JsonText {
    struct ByteArray {
        std::size_t position;  // in text, where the array belongs
        SharedBytes bytes;
    };

    std::string text;
    std::vector<ByteArray> byte_arrays;  // in order of position

    // Plain JSON, byte arrays as decimal numbers.
    std::string expanded() const;

    // The same in pieces, for whoever passes it on: all together may take a lot of memory.
    using Taker = std::function<void(std::string_view piece)>;
    void expand(const Taker& take) const;

    // JSON with what `write` makes of each byte array in its place.
    template <typename Write>
    std::string joined(Write write) const {
        std::string out;
        std::size_t done = 0;
        for (const ByteArray& array : byte_arrays) {
            out.append(text, done, array.position - done);
            out += write(array.bytes);
            done = array.position;
        }
        return out.append(text, done);
    }
};

class JsonWriter;

// A name and what JsonWriter::value() takes. It refers to the value, so it is made where it is
// written.
class JsonMember {
  public:
    template <typename T, typename... Write>
    JsonMember(std::string_view name, const T& value, Write... write);

  private:
    friend JsonWriter;
    std::string_view name_;
    std::function<void(JsonWriter&)> write_;
};

// Writes compact JSON straight into one text: fixed key order, 32-bit floats in their shortest
// form, and byte arrays of any size without a tree in between.
//
//     JsonWriter json;
//     json.object({{"width", 612.0f}, {"rect", place, write_norm_rect}});
class JsonWriter {
  public:
    JsonWriter& object(std::initializer_list<JsonMember> members);
    // Into an object that has begun.
    JsonWriter& members(std::initializer_list<JsonMember> members);

    JsonWriter& begin_object();
    JsonWriter& end_object();
    JsonWriter& begin_array();
    JsonWriter& end_array();
    JsonWriter& key(std::string_view name);

    JsonWriter& null();
    JsonWriter& value(std::string_view text);  // UTF-8; a broken sequence becomes U+FFFD
    JsonWriter& value(const char* text) { return value(std::string_view(text)); }
    JsonWriter& value(const std::string& text) { return value(std::string_view(text)); }
    JsonWriter& value(std::same_as<bool> auto flag) { return raw(flag ? "true" : "false"); }
    JsonWriter& value(float number);  // whole numbers keep ".0"; infinity and NaN become null
    JsonWriter& value(double number);
    JsonWriter& value(std::integral auto number) requires(!std::same_as<decltype(number), bool>) {
        separate();
        append_number(json_.text, number);
        return *this;
    }
    template <typename T>
    JsonWriter& value(const std::optional<T>& maybe) {
        return maybe ? value(*maybe) : null();
    }
    JsonWriter& value(std::nullopt_t) { return null(); }
    JsonWriter& value(const SharedBytes& bytes) { return byte_array(bytes); }
    template <std::ranges::range Items>
    requires(!std::convertible_to<const Items&, std::string_view>)
        JsonWriter& value(const Items& items) {
        return list(items);
    }
    // What `write(json, value)` writes; for a list, of each of its items.
    template <typename T, typename Write>
    JsonWriter& value(const T& value, Write write) {
        if constexpr (std::invocable<Write, JsonWriter&, const T&>) {
            write(*this, value);
            return *this;
        } else if constexpr (requires { value.has_value(); }) {
            return value ? this->value(*value, write) : null();
        } else {
            return list(value, write);
        }
    }

    // An array of values, or of what `write(json, item)` makes of each.
    template <std::ranges::range Items>
    JsonWriter& list(Items&& items) {
        return list(items, [](JsonWriter& json, const auto& item) { json.value(item); });
    }
    template <std::ranges::range Items, typename Write>
    JsonWriter& list(Items&& items, Write write) {
        begin_array();
        for (const auto& item : items)
            write(*this, item);
        return end_array();
    }

    // An array of numbers from 0 to 255.
    JsonWriter& byte_array(SharedBytes bytes);
    JsonWriter& byte_array(ByteView bytes) {
        return byte_array(share(Bytes(bytes.begin(), bytes.end())));
    }

    // A value that is JSON text already.
    JsonWriter& raw(std::string_view json);
    JsonWriter& raw(const JsonText& json);

    JsonText take() { return std::move(json_); }
    std::string text() const { return json_.expanded(); }

  private:
    void separate();

    JsonText json_;
    bool needs_comma_ = false;
};

template <typename T, typename... Write>
JsonMember::JsonMember(std::string_view name, const T& value, Write... write)
    : name_(name), write_([&value, write...](JsonWriter& json) { json.value(value, write...); }) {}

}  // namespace orvan
