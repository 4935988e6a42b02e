#pragma once

#include <string_view>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// What an object stream holds, as it is written.
class PackedObjects {
  public:
    struct Object {
        std::uint32_t number = 0;
        std::size_t place = 0;  // in the text
    };

    explicit PackedObjects(QPDFObjectHandle stream);

    std::string_view text() const { return as_text(data_); }

    // By their index; none when the stream breaks its own rules.
    const std::vector<Object>& objects() const { return objects_; }

    // Of the numbers and places in front of them.
    std::size_t head_end() const { return head_end_; }

  private:
    Bytes data_;
    std::size_t head_end_ = 0;
    std::vector<Object> objects_;
};

}  // namespace orvan::pdfobj
