#include "page_search.h"

#include <algorithm>

#include "base/unicode.h"
#include "broken_addresses.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"
#include "spelling.h"

namespace orvan::redact {

namespace {

using pdf::CharacterTable;

constexpr char32_t soft_hyphen = 0xAD;
// Some programs write the hyphens of their words as soft ones, which mean nothing elsewhere.
bool has_soft_hyphens(const CharacterTable& table) {
    return std::any_of(table.begin(), table.end(),
                       [](const pdf::TextCharacter& c) { return c.code == soft_hyphen; });
}

// The block's text as patterns are looked for in it. A number or address that is broken at the end
// of a line is found only when nothing is put in between.
struct PassText {
    std::string text;
    std::vector<std::uint32_t> sources;  // for each byte the character it comes from
};

enum class LineEnds { Blanks, Joined };
enum class SoftHyphens { Nothing, Hyphens };

class PatternSearch {
  public:
    PatternSearch(const pdf::TextBlock& block, PatternId pattern)
        : block_(block), pattern_(pattern), table_(pdf::build_character_table(block.runs)) {
        for (std::size_t run = 0; run < block.runs.size(); ++run)
            are_note_marks_.push_back(is_note_mark(block, run));
    }

    void find(std::size_t block, std::set<FoundPhrase>& found) const {
        const auto search = [&](LineEnds line_ends, SoftHyphens soft_hyphens) {
            const PassText pass = text_of(line_ends, soft_hyphens);
            for (const PatternMatch& match : find_pattern(pattern_, pass.text))
                found.insert({{block, pass.sources[match.begin], pass.sources[match.end - 1] + 1}});
        };
        const bool twice = has_soft_hyphens(table_);
        for (const LineEnds line_ends : {LineEnds::Blanks, LineEnds::Joined}) {
            search(line_ends, SoftHyphens::Nothing);
            if (twice) search(line_ends, SoftHyphens::Hyphens);
        }
    }

  private:
    PassText text_of(LineEnds line_ends, SoftHyphens soft_hyphens) const {
        std::u32string codes;
        for (const pdf::TextCharacter& character : table_) {
            const bool is_hyphen =
                soft_hyphens == SoftHyphens::Hyphens && character.code == soft_hyphen;
            const bool is_mark = are_note_marks_[character.run];
            codes += is_hyphen ? U'-' : is_mark ? U' ' : character.code;
        }
        const pdf::FoldedText folded = pdf::fold_text(codes, true, pdf::Lines::OfAQuery);
        PassText pass;
        std::size_t line = 0, counted = 0;
        for (std::size_t i = 0; i < folded.codes.size(); ++i) {
            const std::uint32_t source = folded.sources[i];
            for (; counted < source; ++counted)
                if (codes[counted] == U'\n') ++line;
            const bool is_left_out = folded.codes[i] == U' ' && line_ends == LineEnds::Joined &&
                                     ends_line(codes, source) && goes_on_behind(source, line);
            if (is_left_out) continue;
            append_utf8(pass.text, folded.codes[i]);
            pass.sources.resize(pass.text.size(), source);
        }
        return pass;
    }

    static bool ends_line(std::u32string_view codes, std::size_t gap) {
        for (; gap < codes.size() && pdf::is_white_space(codes[gap]); ++gap) {
            if (codes[gap] == U'\n') return true;
        }
        return false;
    }

    bool goes_on_behind(std::size_t gap, std::size_t line) const {
        return pattern_ != PatternId::EmailAddresses || breaks_address(block_, table_, gap, line);
    }

    const pdf::TextBlock& block_;
    const PatternId pattern_;
    const CharacterTable table_;
    std::vector<bool> are_note_marks_;  // by run
};

}  // namespace

std::set<FoundPhrase> find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page,
                                   Blocks blocks) {
    if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
        return find_phrases(*phrases, spec.case_sensitive, spec.whole_word, page, blocks);
    }
    std::set<FoundPhrase> found;
    for (std::size_t block = 0; block < page.size(); ++block)
        PatternSearch(page[block], std::get<PatternId>(spec.query)).find(block, found);
    return found;
}

}  // namespace orvan::redact
