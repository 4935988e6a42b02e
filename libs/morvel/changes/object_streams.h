#pragma once

#include <functional>
#include <span>
#include <string>

#include "cross_reference.h"

namespace morvel {

// What an object stream holds, as it is written.
class PackedObjects {
  public:
    struct Object {
        std::uint32_t number = 0;
        std::size_t place = 0;  // in the text
    };

    explicit PackedObjects(QPDFObjectHandle stream);

    std::string_view text() const { return orvan::as_text(data_); }

    // By their index; none when the stream breaks its own rules.
    const std::vector<Object>& objects() const { return objects_; }

    // Of the numbers and places in front of them.
    std::size_t head_end() const { return head_end_; }

  private:
    orvan::Bytes data_;
    std::size_t head_end_ = 0;
    std::vector<Object> objects_;
};

// What is wrong with an object's value, which was read from `text`; or an empty text.
using ValueCheck = std::function<std::string(
    std::uint32_t number, const orvan::pdfobj::RawValue& value, std::string_view text)>;

// Whether these object streams hold just the objects that `rows` list in them, each at its index:
// readers go by one or by the other. What is wrong, with a value too, or an empty text.
std::string check_object_streams(const orvan::pdfobj::Document& document,
                                 std::span<const std::uint32_t> streams,
                                 std::span<const std::pair<std::uint32_t, CrossReference>> rows,
                                 const ValueCheck& check_value);

}  // namespace morvel
