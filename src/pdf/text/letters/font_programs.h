#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "pdf/pdfium_owners.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// The embedded fonts met on one page or several. Pages share most of theirs, so each program is
// looked into once.
class FontPrograms {
  public:
    // The font's id; none when it has no program that others could draw with.
    std::optional<std::string> id_of(FPDF_FONT font);

    // In order of first use, each once.
    std::vector<TextFont> take_usable();

  private:
    struct Program {
        Bytes bytes;
        std::optional<std::string> id;
    };

    std::vector<Program> programs_;
    std::unordered_multimap<std::size_t, std::size_t> by_size_;
};

}  // namespace orvan::pdf
