#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "pdf/text/letters/folding.h"
#include "pdf/text/page_text_layout.h"

namespace orvan::pdf {

// Words looked up in the text of a block. Everything here counts characters, never bytes.

// One character of a block. Its index in the table is its index in the block's text, which is that
// of all runs one after the other.
struct TextCharacter {
    char32_t code = 0;
    std::optional<NormRect> box;  // none for what joining put between the runs
    std::uint32_t run = 0;
    std::uint32_t index_in_run = 0;
};
using CharacterTable = std::vector<TextCharacter>;

CharacterTable build_character_table(std::span<const TextRun> runs);
std::u32string block_text(const TextBlock& block);

struct TextMatch {
    std::uint32_t start = 0;  // in the block's text
    std::uint32_t length = 0;
    // A ligature can match in part. What it stands for before and behind the match, folded: a
    // replacement has to keep it.
    std::string prefix;
    std::string suffix;
    NormRect rect;                // around all of it
    std::vector<NormRect> rects;  // one for each line
    std::uint32_t run = 0;
    std::uint32_t index_in_run = 0;
};

class TextQuery {
  public:
    // UTF-8. Accents never matter. A query without letters or blanks matches nothing.
    TextQuery(const std::string& text, bool match_case, bool whole_word,
              Scripts scripts = Scripts::Own);

    bool is_empty() const { return folded_.empty(); }

    // In order, never sharing a character. A word that is broken at the end of a line is found
    // whole ("popular") and as it stands ("popu- lar").
    std::vector<TextMatch> find_in(const TextBlock& block) const;

  private:
    std::u32string folded_;
    bool match_case_;
    bool whole_word_;
    Scripts scripts_;
};

// The span's text on one line.
std::string span_text(const CharacterTable& table, std::size_t start, std::size_t end);

}  // namespace orvan::pdf
