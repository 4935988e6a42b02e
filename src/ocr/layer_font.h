#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::ocr {

// A font for recognised words, cut down to their letters. A character that it cannot draw has a
// code of its own all the same, so that it can be found and copied.
class LayerFont {
  public:
    // `text` holds every letter that is ever written with it.
    LayerFont(const pdfobj::Document& document, ByteView face, const std::string& name,
              const std::string& text);

    QPDFObjectHandle object() const { return object_; }

    double width(std::string_view text) const;  // in ems

    std::vector<std::uint16_t> codes(std::string_view text) const;

    // "<00010002>"
    std::string encoded(std::string_view text) const;

  private:
    struct Letter {
        std::uint16_t code = 0;
        std::uint16_t width = 0;  // thousandths of an em
    };
    const Letter& letter(char32_t character) const;

    std::unordered_map<char32_t, Letter> letters_;
    QPDFObjectHandle object_;
};

}  // namespace orvan::ocr
