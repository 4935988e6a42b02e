#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "../document.h"

namespace orvan::pdfobj {

// Where the codes end in the strings of a composite font: many encodings mix codes of one byte with
// longer ones.
class CodeSpace {
  public:
    explicit CodeSpace(QPDFObjectHandle encoding);

    // Of the code that the bytes begin with. They are not empty.
    std::size_t first_length(std::string_view bytes) const;

  private:
    // Of codes with as many bytes, each between those of the two.
    struct Range {
        std::string low, high;
    };
    void read_named(std::string name);
    void read_carried(QPDFObjectHandle encoding);

    std::vector<Range> ranges_;  // the later ones count first
};

}  // namespace orvan::pdfobj
