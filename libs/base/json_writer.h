#pragma once

#include <concepts>
#include <optional>
#include <string>
#include <string_view>

#include "bytes.h"
#include "numbers.h"

namespace orvan {

// Writes compact JSON straight into one text: fixed key order, 32-bit floats in their shortest
// form, and byte arrays of any size without a tree in between.
//
//     JsonWriter json;
//     json.begin_object().key("width").value(612.0f).end_object();   // {"width":612.0}
class JsonWriter {
  public:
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
    JsonWriter& value(std::integral auto number)
        requires(!std::same_as<decltype(number), bool>)
    {
        separate();
        append_number(text_, number);
        return *this;
    }
    template <typename T>
    JsonWriter& value(const std::optional<T>& maybe) {
        return maybe ? value(*maybe) : null();
    }

    // Bytes as an array of decimal numbers, the form in which they travel inside an answer.
    JsonWriter& byte_array(ByteView bytes);

    // A value that is JSON text already.
    JsonWriter& raw(std::string_view json);

    std::string take() { return std::move(text_); }
    const std::string& text() const { return text_; }

  private:
    void separate();

    std::string text_;
    bool needs_comma_ = false;
};

}  // namespace orvan
