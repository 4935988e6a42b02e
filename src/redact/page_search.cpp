#include "page_search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <tuple>

#include "base/unicode.h"
#include "broken_addresses.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"
#include "spelling.h"
#include "spread_numbers.h"
#include "table_headings.h"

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

// "Njegoševa 12/4" and below it "11000 Beograd": what is found from `begin` to `end` are the house
// number and the postcode.
bool is_postal_address(const CharacterTable& table, std::size_t begin, std::size_t end) {
    constexpr std::size_t fewest_digits = 4, most_digits = 5;  // of a postcode
    const auto code = [&](std::size_t i) { return i < table.size() ? table[i].code : U'\n'; };
    const auto is_digit = [&](std::size_t i) { return u_isdigit(static_cast<UChar32>(code(i))); };
    const auto is_blank = [&](std::size_t i) { return pdf::is_white_space(code(i)); };
    std::size_t house_end = begin;
    while (house_end < end && (is_digit(house_end) || code(house_end) == U'/'))
        ++house_end;
    std::size_t postcode = house_end;
    bool is_below = false;
    for (; postcode < end && is_blank(postcode); ++postcode)
        is_below = is_below || code(postcode) == U'\n';
    const std::size_t digits = end - postcode;
    if (!is_below || digits < fewest_digits || digits > most_digits || code(begin) == U'0')
        return false;
    for (std::size_t i = postcode; i < end; ++i)
        if (!is_digit(i)) return false;
    const bool has_town = is_blank(end) && u_isupper(static_cast<UChar32>(code(end + 1)));
    const bool has_street =
        begin >= 2 && is_blank(begin - 1) && code(begin - 1) != U'\n' &&
        (u_isalpha(static_cast<UChar32>(code(begin - 2))) || code(begin - 2) == U'.');
    return has_town && has_street;
}

constexpr std::size_t longest_day_and_month = 6;  // "12.03."

enum class LineEnds { Blanks, Joined };
enum class SoftHyphens { Nothing, Hyphens };

class PatternSearch {
  public:
    PatternSearch(const pdf::TextBlock& block, PatternId pattern, std::string heading)
        : block_(block),
          pattern_(pattern),
          heading_(std::move(heading)),
          table_(pdf::build_character_table(block.runs)) {
        for (std::size_t run = 0; run < block.runs.size(); ++run)
            are_note_marks_.push_back(is_note_mark(block, run));
    }

    void find(std::size_t block, std::set<FoundPhrase>& found) const {
        const auto search = [&](LineEnds line_ends, SoftHyphens soft_hyphens) {
            const PassText pass = text_of(line_ends, soft_hyphens);
            for (const PatternMatch& match : find_pattern(pattern_, pass.text, heading_)) {
                const std::uint32_t begin = pass.sources[match.begin];
                const std::uint32_t end = pass.sources[match.end - 1] + 1;
                const bool is_over_lines =
                    std::any_of(table_.begin() + begin, table_.begin() + end,
                                [](const auto& character) { return character.code == U'\n'; });
                // All else was found where the lines end with blanks.
                if (line_ends == LineEnds::Joined && !is_over_lines) continue;
                const bool is_address =
                    pattern_ == PatternId::PhoneNumbers && is_postal_address(table_, begin, end);
                // "10." and below it "11."
                const bool are_two = pattern_ == PatternId::Dates && is_over_lines &&
                                     match.end - match.begin <= longest_day_and_month;
                if (!is_address && !are_two) found.insert({{block, begin, end}});
            }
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
    const std::string heading_;
    const CharacterTable table_;
    std::vector<bool> are_note_marks_;  // by run
};

bool is_inside(const Part& part, const Part& other) {
    return part.block == other.block && part.start >= other.start && part.end <= other.end;
}

// "Kos" in "Ana Kos" when both are looked for, or the begin of a number that goes on elsewhere.
void drop_inner(std::set<FoundPhrase>& found) {
    std::vector<Part> parts, outer;
    std::vector<FoundPhrase> spread;
    for (const FoundPhrase& phrase : found) {
        parts.insert(parts.end(), phrase.begin(), phrase.end());
        if (phrase.size() > 1) spread.push_back(phrase);
    }
    std::ranges::sort(parts, [](const Part& one, const Part& other) {
        return std::tuple(one.block, one.start, other.end) <
               std::tuple(other.block, other.start, one.end);
    });
    for (const Part& part : parts)
        if (outer.empty() || !is_inside(part, outer.back())) outer.push_back(part);
    const auto is_covered = [&](const FoundPhrase& phrase) {
        return std::ranges::any_of(spread, [&](const FoundPhrase& other) {
            return other.size() > phrase.size() &&
                   std::ranges::all_of(phrase, [&](const Part& part) {
                       return std::ranges::any_of(
                           other, [&](const Part& around) { return is_inside(part, around); });
                   });
        });
    };
    std::erase_if(found, [&](const FoundPhrase& phrase) {
        return std::ranges::none_of(
                   phrase,
                   [&](const Part& part) { return std::ranges::binary_search(outer, part); }) ||
               is_covered(phrase);
    });
}

}  // namespace

std::set<FoundPhrase> find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page,
                                   Blocks blocks) {
    if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
        std::set<FoundPhrase> found =
            find_phrases(*phrases, spec.case_sensitive, spec.whole_word, page, blocks);
        drop_inner(found);
        return found;
    }
    const PatternId pattern = std::get<PatternId>(spec.query);
    std::set<FoundPhrase> found;
    if (blocks == Blocks::OfOnePage) found = find_spread_numbers(pattern, page);
    for (std::size_t block = 0; block < page.size(); ++block)
        PatternSearch(page[block], pattern, heading_of(page, page[block])).find(block, found);
    drop_inner(found);
    return found;
}

}  // namespace orvan::redact
