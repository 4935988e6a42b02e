/*
 * Finds what a search asks for on one page, either given phrases or one kind of personal data, and
 * answers it as parts of text blocks. Phrases go straight to `find_phrases`. For a pattern, each
 * reading of the page gets its own `PatternSearch`, and all of them fill the same set, since a row
 * is held against what was found before it. A search makes several passes over differently joined
 * text, gathers places in the reading, and only then turns these into parts. `drop_inner` comes
 * last, because it needs all places together.
 */
#include "page_search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <tuple>

#include "base/unicode.h"
#include "broken_addresses.h"
#include "page_reading.h"
#include "pdf/text/letters/folding.h"
#include "table_headings.h"

namespace orvan::redact {

namespace {

constexpr char32_t soft_hyphen = 0xAD;

enum class LineEnds { Kept, Joined };
enum class SoftHyphens { Nothing, Hyphens };

bool is_inside(const Part& part, const Part& other) {
    return part.block == other.block && part.start >= other.start && part.end <= other.end;
}

// Each part has to lie within a single part of `phrase`; two that only cover it together don't
// count. Equal phrases cover each other.
bool covers(const FoundPhrase& phrase, const FoundPhrase& other) {
    return std::ranges::all_of(other, [&](const Part& part) {
        return std::ranges::any_of(phrase,
                                   [&](const Part& around) { return is_inside(part, around); });
    });
}

// Whether it begins or ends within the other one.
bool cuts(const FoundPhrase& phrase, const FoundPhrase& other) {
    // Ends are exclusive, so 0 to 3 and 3 to 5 don't meet. Against a known 0 to 7, both 5 to 9 and
    // 2 to 5 are cuts, but 0 to 9 is not, as it covers the known one.
    const auto meets = [&](const Part& part) {
        return std::ranges::any_of(other, [&](const Part& one) {
            return part.block == one.block && part.start < one.end && one.start < part.end;
        });
    };
    return std::ranges::any_of(phrase, meets) && !covers(phrase, other);
}

// Recognition in Croatian or Serbian doesn't know the sign: "anaQfirma.hr", "ana &firma.hr".
void mend_at_signs(std::string& text) {
    static const Expression misread(
        R"((?<=[\p{L}\d])(?:Q&|Q| ?[@&©®]|\([oO] ?)(?=[\p{L}\d\-]+(?:\.[\p{L}\d\-]+)*\.[a-z]{2,}))");
    for (PatternMatch sign = misread.find(text, 0); sign.end > 0;
         sign = misread.find(text, sign.end)) {
        std::fill(text.begin() + static_cast<std::ptrdiff_t>(sign.begin),
                  text.begin() + static_cast<std::ptrdiff_t>(sign.end), '_');
        text[sign.end - 1] = '@';
    }
}

// Kinds of personal data in what is read on.
class PatternSearch {
  public:
    // Page and reading are held by reference and have to outlive the search.
    PatternSearch(PatternId pattern, const pdf::PageTextLayout& page, const ReadText& reading)
        : pattern_(pattern), page_(page), reading_(reading) {}

    // A number or address that is broken at the end of a line is found only when nothing is put in
    // between.
    void find(std::set<FoundPhrase>& found) {
        // Some programs write the hyphens of their words as soft ones, which mean nothing
        // elsewhere.
        const bool has_soft_hyphens = reading_.codes.find(soft_hyphen) != reading_.codes.npos;
        for (const LineEnds line_ends : {LineEnds::Kept, LineEnds::Joined}) {
            if (line_ends == LineEnds::Joined && knows_line_ends(pattern_)) break;
            look(line_ends, SoftHyphens::Nothing);
            if (has_soft_hyphens) look(line_ends, SoftHyphens::Hyphens);
        }
        // The passes share `found_`, so a place that several of them find counts once.
        for (const auto& [begin, end] : found_) {
            FoundPhrase parts = parts_of(begin, end);
            // What a text holds to its end begins nothing that goes on in the next column.
            const auto is_cut = [&](const FoundPhrase& known) { return cuts(parts, known); };
            // The texts of a row are read elsewhere too, so a row adds only what goes over from
            // one text to another, and only if that doesn't cut through something found already.
            const bool is_known = reading_.is_row && (!goes_over(U"\f\v", begin, end) ||
                                                      std::ranges::any_of(found, is_cut));
            if (!is_known) found.insert(std::move(parts));
        }
    }

  private:
    struct PassText {
        std::string text;
        std::vector<std::size_t> sources;  // for each byte the place in the reading
    };

    void look(LineEnds line_ends, SoftHyphens soft_hyphens) {
        PassText pass = text_of(line_ends, soft_hyphens);
        if (pattern_ == PatternId::EmailAddresses && is_scanned()) mend_at_signs(pass.text);
        // Leads from a byte of the pass text back to the reading, and from there to the block
        // whose headings are wanted.
        const auto headings = [&](std::size_t place) {
            return headings_of(page_, page_[reading_.sources[pass.sources[place]].block]);
        };
        for (const PatternMatch& match : find_pattern(pattern_, pass.text, headings)) {
            const std::size_t begin = pass.sources[match.begin];
            // Taken from the last byte of the match, not from the one after it, which may not
            // exist or may lie beyond blanks that were left out. A match therefore must not be
            // empty.
            const std::size_t end = pass.sources[match.end - 1] + 1;
            // All else was found where the lines end with blanks.
            if (line_ends == LineEnds::Kept || goes_over(U"\n\v", begin, end))
                found_.emplace(begin, end);
        }
    }

    // The first block decides for the whole reading.
    bool is_scanned() const {
        return !reading_.sources.empty() && page_[reading_.sources.front().block].over_image;
    }

    bool goes_over(std::u32string_view joints, std::size_t begin, std::size_t end) const {
        return reading_.codes.substr(begin, end - begin).find_first_of(joints) !=
               reading_.codes.npos;
    }

    PassText text_of(LineEnds line_ends, SoftHyphens soft_hyphens) const {
        std::u32string codes = reading_.codes;
        if (soft_hyphens == SoftHyphens::Hyphens) std::ranges::replace(codes, soft_hyphen, U'-');
        const pdf::FoldedText folded = pdf::fold_text(codes, true, pdf::Lines::OfAQuery);
        PassText pass;
        for (std::size_t i = 0; i < folded.codes.size(); ++i) {
            // Goes on at the letter after hyphen and line end, so "Decem-" and "ber" become
            // "December" in every pass. `breaks_word` has checked that this letter exists.
            if (breaks_word(folded, i)) i += 2;
            const std::size_t source = folded.sources[i];
            // Folding makes plain blanks of line ends and text ends; here they get their own codes
            // back, so that a pattern can tell them apart.
            const char32_t code = folded.codes[i] == U' ' ? gap_at(source) : folded.codes[i];
            if (line_ends == LineEnds::Joined && is_broken_at(source, code)) continue;
            append_utf8(pass.text, code);
            // Gives all bytes that were just added the same source: "č" takes two bytes and gets
            // two entries.
            pass.sources.resize(pass.text.size(), source);
        }
        return pass;
    }

    // "15 Decem-" and in the next line "ber 2026".
    bool breaks_word(const pdf::FoldedText& text, std::size_t hyphen) const {
        const std::u32string& codes = text.codes;
        const auto is_letter = [](char32_t c) {
            return u_isUAlphabetic(static_cast<UChar32>(c)) != 0;
        };
        return codes[hyphen] == U'-' && hyphen > 0 && hyphen + 2 < codes.size() &&
               codes[hyphen + 1] == U' ' && gap_at(text.sources[hyphen + 1]) == U'\n' &&
               is_letter(codes[hyphen - 1]) && is_letter(codes[hyphen + 2]);
    }

    // The strongest code of a run of white space: an end or gap of a text goes before a line end,
    // and that before a blank. A blank, a line end and a `text_gap` in a row answer `text_gap`.
    char32_t gap_at(std::size_t first) const {
        char32_t gap = U' ';
        for (; first < reading_.codes.size() && pdf::is_white_space(reading_.codes[first]);
             ++first) {
            if (reading_.codes[first] == text_end || reading_.codes[first] == text_gap)
                return reading_.codes[first];
            if (reading_.codes[first] == U'\n') gap = U'\n';
        }
        return gap;
    }

    // Whether the joined pass leaves out this code. A `text_end` always stays, so nothing is
    // joined over it. Social security numbers are joined over line ends, but not over a
    // `text_gap`.
    bool is_broken_at(std::size_t source, char32_t gap) const {
        if (gap != U'\n' && gap != text_gap) return false;
        if (pattern_ == PatternId::EmailAddresses) return breaks_address(page_, reading_, source);
        return gap == U'\n' || pattern_ != PatternId::SocialSecurityNumbers;
    }

    FoundPhrase parts_of(std::size_t begin, std::size_t end) const {
        FoundPhrase parts;
        for (std::size_t i = begin; i < end; ++i) {
            // Blanks neither begin nor end a part, though one between two characters of a block
            // lies within it. Characters 4 to 7 of block 2 and then 0 to 2 of block 3 give the
            // parts 4 to 8 and 0 to 3.
            if (pdf::is_white_space(reading_.codes[i])) continue;
            const auto [block, character, line] = reading_.sources[i];
            if (parts.empty() || parts.back().block != block)
                parts.push_back({block, character, character});
            parts.back().end = character + 1;
        }
        return parts;
    }

    const PatternId pattern_;
    const pdf::PageTextLayout& page_;
    const ReadText& reading_;
    std::set<std::pair<std::size_t, std::size_t>> found_;  // places in the reading
};

// "Kos" in "Ana Kos" when both are looked for, or the begin of a number that goes on elsewhere.
void drop_inner(std::set<FoundPhrase>& found) {
    std::vector<Part> parts, outer;
    // Copies, since phrases are erased from `found` while these are still compared.
    std::vector<FoundPhrase> spread;
    for (const FoundPhrase& phrase : found) {
        parts.insert(parts.end(), phrase.begin(), phrase.end());
        if (phrase.size() > 1) spread.push_back(phrase);
    }
    // Of parts with the same start the longest comes first. So the last one in `outer` reaches
    // furthest in its block, and comparing with it alone is enough: of 0 to 7, 0 to 3 and 4 to 7
    // only the first stays.
    std::ranges::sort(parts, [](const Part& one, const Part& other) {
        return std::tuple(one.block, one.start, other.end) <
               std::tuple(other.block, other.start, one.end);
    });
    for (const Part& part : parts)
        if (outer.empty() || !is_inside(part, outer.back())) outer.push_back(part);
    // The second condition keeps a phrase from being dropped by itself, or two that cover each
    // other with equally many parts from dropping one another.
    const auto is_covered = [&](const FoundPhrase& phrase) {
        return std::ranges::any_of(spread, [&](const FoundPhrase& other) {
            return covers(other, phrase) &&
                   (other.size() > phrase.size() || !covers(phrase, other));
        });
    };
    // One outer part is enough to keep a phrase of several parts, unless another spread phrase
    // covers all of it.
    std::erase_if(found, [&](const FoundPhrase& phrase) {
        return std::ranges::none_of(
                   phrase,
                   [&](const Part& part) { return std::ranges::binary_search(outer, part); }) ||
               is_covered(phrase);
    });
}

}  // namespace

FoundOnPage find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page, Blocks blocks) {
    FoundOnPage found;
    if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
        const std::vector<std::set<FoundPhrase>> places =
            find_phrases(*phrases, spec.case_sensitive, spec.whole_word, page, blocks);
        for (std::size_t i = 0; i < places.size(); ++i) {
            // Noted before `drop_inner`, so a phrase counts as found even when all its places lie
            // within longer ones.
            if (!places[i].empty()) found.phrases.insert(i);
            found.places.insert(places[i].begin(), places[i].end());
        }
        drop_inner(found.places);
        return found;
    }
    const PatternId pattern = std::get<PatternId>(spec.query);
    for (const ReadText& reading : read_on(page))
        PatternSearch(pattern, page, reading).find(found.places);
    drop_inner(found.places);
    return found;
}

}  // namespace orvan::redact
