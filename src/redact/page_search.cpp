#include "page_search.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"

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

PassText pass_text(const CharacterTable& table, LineEnds line_ends, SoftHyphens soft_hyphens) {
    std::u32string codes;
    for (const pdf::TextCharacter& character : table) {
        const bool counts = soft_hyphens == SoftHyphens::Hyphens && character.code == soft_hyphen;
        codes += counts ? U'-' : character.code;
    }
    const pdf::FoldedText folded = pdf::fold_text(codes, true, pdf::Lines::OfAQuery);
    const auto ends_line = [&](std::uint32_t at) {
        for (; at < codes.size() && u_isUWhiteSpace(static_cast<UChar32>(codes[at])); ++at) {
            if (codes[at] == U'\n') return true;
        }
        return false;
    };
    PassText pass;
    for (std::size_t i = 0; i < folded.codes.size(); ++i) {
        const std::uint32_t source = folded.sources[i];
        const bool is_left_out =
            folded.codes[i] == U' ' && line_ends == LineEnds::Joined && ends_line(source);
        if (is_left_out) continue;
        append_utf8(pass.text, folded.codes[i]);
        pass.sources.resize(pass.text.size(), source);
    }
    return pass;
}

void find_pattern_in(const pdf::TextBlock& text, std::size_t block, PatternId pattern,
                     std::set<FoundPhrase>& found) {
    const CharacterTable table = pdf::build_character_table(text.runs);
    const auto search = [&](LineEnds line_ends, SoftHyphens soft_hyphens) {
        const PassText pass = pass_text(table, line_ends, soft_hyphens);
        for (const PatternMatch& match : find_pattern(pattern, pass.text))
            found.insert({{block, pass.sources[match.begin], pass.sources[match.end - 1] + 1}});
    };
    const bool twice = has_soft_hyphens(table);
    for (const LineEnds line_ends : {LineEnds::Blanks, LineEnds::Joined}) {
        search(line_ends, SoftHyphens::Nothing);
        if (twice) search(line_ends, SoftHyphens::Hyphens);
    }
}

}  // namespace

std::set<FoundPhrase> find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page,
                                   Blocks blocks) {
    if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
        return find_phrases(*phrases, spec.case_sensitive, spec.whole_word, page, blocks);
    }
    std::set<FoundPhrase> found;
    for (std::size_t block = 0; block < page.size(); ++block)
        find_pattern_in(page[block], block, std::get<PatternId>(spec.query), found);
    return found;
}

}  // namespace orvan::redact
