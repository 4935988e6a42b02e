/*
 * Finds a query in a block by comparing the folded forms of both, then maps each hit back to the
 * block's own characters. find_in tries match_at from place to place, span_of widens a hit to
 * whole characters, and make_match adds the rectangles. Two kinds of index are in use: folded ones
 * into page.codes and page.sources, and unfolded ones, which the block's text and the character
 * table share.
 */
#include "matching.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "base/text_order.h"
#include "base/unicode.h"
#include "line_rects.h"

namespace orvan::pdf {

namespace {

bool is_word_character(char32_t c) {
    const auto code = static_cast<UChar32>(c);
    return c == U'_' || u_isUAlphabetic(code) || (U_GET_GC_MASK(code) & U_GC_N_MASK) != 0;
}

std::string utf8(std::u32string folded) {
    // The mark for a hyphen at a line's end is internal to folding, so callers get a plain hyphen.
    std::ranges::replace(folded, line_end_hyphen, U'-');
    return utf8_of(folded);
}

// Where the query ends when it begins at `place`; none when it does not match there.
std::optional<std::size_t> match_at(std::u32string_view page, std::size_t place,
                                    std::u32string_view query) {
    for (std::size_t q = 0; q < query.size(); ++q, ++place) {
        if (place < page.size() && page[place] == line_end_hyphen) {
            if (query[q] == U'-') {
                const bool goes_on = q + 1 < query.size() && query[q + 1] != U' ';
                if (goes_on) ++place;  // "well-known" may be broken at its own hyphen
                continue;
            }
            // A hit can't begin on a hyphen that the query lacks; find_in tries the places behind
            // it by themselves.
            if (q == 0) return std::nullopt;
            // Skips the hyphen and the blank behind it: in "popu- lar" the "l" of "popular" is
            // compared with place 6 instead of 4. This may pass the end of the page, hence the
            // check below.
            place += 2;
        }
        if (place >= page.size() || page[place] != query[q]) return std::nullopt;
    }
    return place;
}

// A match as indexes of the folded text and of the characters that it comes from.
struct FoldedMatch {
    std::size_t folded_begin, folded_end;
    std::size_t begin, end;
    std::size_t before, behind;  // the folded text of the first and last character, all of it
};

// Needs a span that isn't empty. If one character folds to "fi" and only the "i" matches, begin
// and end enclose that whole character, while before and behind enclose both folded letters.
FoldedMatch span_of(const FoldedText& page, std::size_t folded_begin, std::size_t folded_end) {
    const std::vector<std::uint32_t>& sources = page.sources;
    FoldedMatch span{folded_begin, folded_end, sources[folded_begin], sources[folded_end - 1] + 1U,
                     folded_begin, folded_end};
    while (span.before > 0 && sources[span.before - 1] == span.begin)
        --span.before;
    while (span.behind < sources.size() && sources[span.behind] + 1U == span.end)
        ++span.behind;
    return span;
}

bool is_whole_word(std::u32string_view text, const FoldedText& page, const FoldedMatch& span) {
    std::size_t next = span.end;
    // Such a mark need not count as a word character itself, so a letter behind it would go
    // unnoticed if the test stopped here.
    while (next < text.size() && is_mark(text[next]))  // accents of the last letter
        ++next;
    if (span.begin > 0 && is_word_character(text[span.begin - 1])) return false;
    if (next < text.size() && is_word_character(text[next])) return false;
    // Neighbours within the same character show only in the folded text: the "f" in front of a
    // matched "i" of a ligature also makes the word longer.
    if (span.before < span.folded_begin && is_word_character(page.codes[span.folded_begin - 1])) {
        return false;
    }
    return span.behind == span.folded_end || !is_word_character(page.codes[span.folded_end]);
}

TextMatch make_match(const TextBlock& block, const CharacterTable& table, const FoldedText& page,
                     const FoldedMatch& span) {
    TextMatch match;
    match.start = static_cast<std::uint32_t>(span.begin);
    match.length = static_cast<std::uint32_t>(span.end - span.begin);
    match.prefix = utf8(page.codes.substr(span.before, span.folded_begin - span.before));
    match.suffix = utf8(page.codes.substr(span.folded_end, span.behind - span.folded_end));
    match.rects = line_rects(table, span.begin, span.end);
    // A match without any visible box still gets a place, that of the whole block.
    match.rect = match.rects.empty() ? block.bbox : match.rects.front();
    for (const NormRect& line : match.rects)
        match.rect = united(match.rect, line);
    match.run = table[span.begin].run;
    match.index_in_run = table[span.begin].index_in_run;
    return match;
}

}  // namespace

std::u32string block_text(const TextBlock& block) {
    std::u32string text;
    for (const TextRun& run : block.runs)
        text += code_points(run.text);
    return text;
}

CharacterTable build_character_table(std::span<const TextRun> runs) {
    CharacterTable table;
    for (std::size_t r = 0; r < runs.size(); ++r) {
        const std::u32string text = code_points(runs[r].text);
        const std::vector<NormRect>& boxes = runs[r].char_boxes;
        // Boxes belong to the last characters of a run. With 5 characters and 4 boxes, the first
        // character has none and the second takes box 0. Surplus boxes are ignored.
        const std::size_t without = text.size() - std::min(boxes.size(), text.size());
        for (std::size_t i = 0; i < text.size(); ++i) {
            TextCharacter character{text[i], std::nullopt, static_cast<std::uint32_t>(r),
                                    static_cast<std::uint32_t>(i)};
            if (i >= without) character.box = boxes[i - without];
            table.push_back(character);
        }
    }
    return table;
}

// Folded once here; find_in folds each block with the same case and script settings, or the two
// could not be compared.
TextQuery::TextQuery(const std::string& text, bool match_case, bool whole_word, Scripts scripts)
    : folded_(fold_text(code_points(text), match_case, Lines::OfAQuery, scripts).codes),
      match_case_(match_case),
      whole_word_(whole_word),
      scripts_(scripts) {}

std::vector<TextMatch> TextQuery::find_in(const TextBlock& block) const {
    // An empty query would match at every place and give span_of an empty span.
    if (folded_.empty()) return {};
    const std::u32string text = block_text(block);
    const FoldedText page = fold_text(text, match_case_, Lines::OfAPage, scripts_);
    std::vector<FoldedMatch> spans;
    for (std::size_t place = 0; place < page.codes.size(); ++place) {
        const std::optional<std::size_t> end = match_at(page.codes, place, folded_);
        if (!end) continue;
        const FoldedMatch span = span_of(page, place, *end);
        if (whole_word_ && !is_whole_word(text, page, span)) continue;
        spans.push_back(span);
        // With the loop's own step, the search goes on at the next character's folded text, so no
        // two matches share a character. A hit refused as no whole word moves on by one place
        // only.
        place = span.behind - 1;
    }
    if (spans.empty()) return {};

    // Built only once something matched. It splits the same runs in the same order as block_text,
    // so the spans index it directly.
    const CharacterTable table = build_character_table(block.runs);
    std::vector<TextMatch> matches;
    for (const FoldedMatch& span : spans)
        matches.push_back(make_match(block, table, page, span));
    return matches;
}

std::string span_text(const CharacterTable& table, std::size_t start, std::size_t end) {
    std::u32string text;
    for (std::size_t i = start; i < end; ++i) {
        if (!is_white_space(table[i].code)) {
            text += table[i].code;
        } else if (!text.empty() && text.back() != U' ') {
            // A stretch of white space, line breaks included, gives one blank, and none at the
            // start: "  a   b " becomes "a b" once the last blank is dropped below.
            text += U' ';
        }
    }
    if (text.ends_with(U' ')) text.pop_back();
    return utf8_of(text);
}

}  // namespace orvan::pdf
