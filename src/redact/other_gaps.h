#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "block_search.h"

namespace orvan::redact {

// People write the same name or number with other gaps than a page does: that parts letters to make
// a word stand out, breaks lines where a cell ends, and groups digits in its own way.
class OtherGaps {
  public:
    OtherGaps(const std::string& phrase, bool match_case);

    // Where the phrase stands with other gaps than its own. `text` is that of one block.
    std::vector<Span> find_in(std::u32string_view text) const;

  private:
    enum class Gap : std::uint8_t { None, Blank, LineEnd };
    struct Letter {
        char32_t code = 0;
        std::uint32_t source = 0;
        Gap gap = Gap::None;  // before it
    };
    using Letters = std::vector<Letter>;

    Letters letters_of(std::u32string_view text) const;
    bool matches(const Letters& text, std::size_t begin) const;
    bool may_part(const Letters& text, std::size_t letter) const;

    const bool match_case_;
    bool is_number_ = false;
    Letters phrase_;
    std::u32string codes_;  // of the phrase
};

}  // namespace orvan::redact
