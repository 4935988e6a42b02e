/*
 * Finds on one page either given phrases or personal data of one kind. For a kind of data, each
 * text of the page, and each way a text may go on in another, is turned into UTF-8 with a map back
 * to its place in the reading, and matched there. Matches become claims with a cost, and claims of
 * all readings are settled together, since the same characters may be read in several ways.
 * Phrases take a shorter path: they are looked up in the page directly, and then places within
 * larger ones are dropped.
 */
#include "page_search.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <map>
#include <tuple>

#include "base/unicode.h"
#include "page_reading.h"
#include "pdf/text/letters/folding.h"
#include "redact/patterns/pattern_checks.h"

namespace orvan::redact {

namespace {

constexpr char32_t soft_hyphen = 0xAD;

// With Kept a line's end stays in the text as a sign of its own. With Joined it is left out where
// a number or address seems to go on behind it.
enum class LineEnds { Kept, Joined };
enum class SoftHyphens { Nothing, Hyphens };

bool is_inside(const Part& part, const Part& other) {
    return part.block == other.block && part.start >= other.start && part.end <= other.end;
}

// Each part of the other one has to lie within a single part of the phrase. Equal phrases cover
// each other.
bool covers(const FoundPhrase& phrase, const FoundPhrase& other) {
    return std::ranges::all_of(other, [&](const Part& part) {
        return std::ranges::any_of(phrase,
                                   [&](const Part& around) { return is_inside(part, around); });
    });
}

// Whether it begins or ends within the other one.
bool cuts(const FoundPhrase& phrase, const FoundPhrase& other) {
    const auto meets = [&](const Part& part) {
        return std::ranges::any_of(other, [&](const Part& one) {
            return part.block == one.block && part.start < one.end && one.start < part.end;
        });
    };
    // A phrase that lies wholly within a larger one also cuts it, but one that holds all of the
    // other doesn't. So the order of the arguments matters.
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

// What a text of the page may say.
struct Claim {
    float cost = 0;  // how far the eye goes for it, and what is doubtful about it
    FoundPhrase place;
    // Matches of the other sort are kept as claims too, because they can rule out a sought one at
    // the same place.
    bool is_sought = false;  // or something else that has to be told from it
};

// Kinds of personal data in what is read on.
class PatternSearch {
  public:
    PatternSearch(PatternId pattern, const pdf::PageTextLayout& page, const PageReading& lines,
                  const ReadText& reading)
        : pattern_(pattern), page_(page), lines_(lines), reading_(reading) {}

    // A number or address that is broken at the end of a line is found only when nothing is put in
    // between.
    std::vector<Claim> find() {
        // Some programs write the hyphens of their words as soft ones, which mean nothing
        // elsewhere.
        const bool has_soft_hyphens = reading_.codes.find(soft_hyphen) != reading_.codes.npos;
        // Kept has to come first: it fills begins_, by which claims of the Joined pass are judged.
        for (const LineEnds line_ends : {LineEnds::Kept, LineEnds::Joined}) {
            if (line_ends == LineEnds::Joined && knows_line_ends(pattern_)) break;
            look(line_ends, SoftHyphens::Nothing);
            if (has_soft_hyphens) look(line_ends, SoftHyphens::Hyphens);
        }
        // This empties claims_, so an object is good for one search.
        return std::move(claims_);
    }

  private:
    struct PassText {
        std::string text;
        // As long as the text at all times. A code of two bytes has its place here twice.
        std::vector<std::size_t> sources;  // for each byte the place in the reading
    };

    void look(LineEnds line_ends, SoftHyphens soft_hyphens) {
        PassText pass = text_of(line_ends, soft_hyphens);
        if (pattern_ == PatternId::EmailAddresses && is_scanned()) mend_at_signs(pass.text);
        // The pattern asks with a byte of the pass's text, which leads over the reading to the
        // block whose headings are wanted.
        const auto headings = [&](std::size_t place) {
            return headings_of(page_, page_[reading_.sources[pass.sources[place]].block]);
        };
        const PatternMatches matches = find_pattern(pattern_, pass.text, headings);
        for (const PatternMatch& match : matches.sought)
            claim(pass, match, line_ends, true);
        for (const PatternMatch& match : matches.others)
            claim(pass, match, line_ends, false);
    }

    void claim(const PassText& pass, const PatternMatch& match, LineEnds line_ends,
               bool is_sought) {
        // Sources are those of single bytes, so the end comes from the last byte of the match,
        // plus one. A match must not be empty.
        const std::size_t begin = pass.sources[match.begin];
        const std::size_t end = pass.sources[match.end - 1] + 1;
        // All else was found where the lines end with blanks.
        if (line_ends == LineEnds::Joined && !goes_over_end(begin, end)) return;
        // What begins with its line is no end of a number above it.
        const auto is_within = [&](std::size_t place) { return place > begin && place < end; };
        // Begins are noted even for matches that are dropped further down or aren't sought. If one
        // was noted at 12, a joined match from 0 to 20 is dropped, but one from 12 to 20 stays.
        if (line_ends == LineEnds::Kept)
            begins_.push_back(begin);
        else if (pattern_ != PatternId::EmailAddresses && std::ranges::any_of(begins_, is_within))
            return;
        // In a text that goes on in others, a match must reach over all the ends, as the rest is
        // found in the texts themselves. With ends from 10 to 25, a match from 4 to 30 counts, but
        // neither 12 to 30 nor 4 to 25.
        if (reading_.last_end > 0 && (begin >= reading_.first_end || end <= reading_.last_end))
            return;
        const std::optional<float> spacing =
            reading_.goes_beside ? lines_.spacing(reading_, begin, end) : 0.0F;
        // No value means that the blanks are too uneven for one text, which is something else than
        // a spacing of 0.
        if (!spacing) return;
        claims_.push_back({reading_.distance + *spacing, parts_of(begin, end), is_sought});
    }

    bool is_scanned() const {
        return !reading_.sources.empty() && page_[reading_.sources.front().block].over_image;
    }

    bool goes_over_end(std::size_t begin, std::size_t end) const {
        return reading_.codes.substr(begin, end - begin).find_first_of(U"\n\v\f") !=
               reading_.codes.npos;
    }

    PassText text_of(LineEnds line_ends, SoftHyphens soft_hyphens) const {
        std::u32string codes = reading_.codes;
        if (soft_hyphens == SoftHyphens::Hyphens) std::ranges::replace(codes, soft_hyphen, U'-');
        const pdf::FoldedText folded =
            pdf::fold_text(codes, true, pdf::Lines::OfAQuery, pdf::Scripts::Own);
        PassText pass;
        std::u32string word;  // that was begun
        for (std::size_t i = 0; i < folded.codes.size(); ++i) {
            // Skips the hyphen and the gap, so that "Decem-" and "ber" give "December". This
            // happens in both passes, whatever is done with other line ends.
            if (breaks_word(folded, i)) i += 2;
            const std::size_t source = folded.sources[i];
            // Folding leaves a plain blank for any gap. The pattern needs to see which kind it
            // was, so it is looked up in the reading.
            const char32_t code = folded.codes[i] == U' ' ? gap_at(source) : folded.codes[i];
            if (folded.codes[i] != U' ') {
                word += code;
            } else {
                // Nothing is written for the gap and the word isn't cleared, so the next line's
                // letters are added to it. An address over three lines is thus judged by all that
                // was read of it.
                if (line_ends == LineEnds::Joined && code != U' ' && is_broken_at(word, folded, i))
                    continue;
                word.clear();
            }
            append_utf8(pass.text, code);
            // Gives each byte that was just written the same source.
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
               codes[hyphen + 1] == U' ' && gap_at(text.sources[hyphen + 1]) != U' ' &&
               is_letter(codes[hyphen - 1]) && is_letter(codes[hyphen + 2]);
    }

    // The strongest sign in a run of white space: an end of the text or a gap in the row counts at
    // once, a line's end more than blanks. A blank, a line's end and a text's end together give
    // the text's end.
    char32_t gap_at(std::size_t first) const {
        char32_t gap = U' ';
        for (; first < reading_.codes.size() && pdf::is_white_space(reading_.codes[first]);
             ++first) {
            if (reading_.codes[first] == text_end || reading_.codes[first] == row_gap)
                return reading_.codes[first];
            if (reading_.codes[first] == U'\n') gap = U'\n';
        }
        return gap;
    }

    // Whether the word before the end of a line goes on behind it.
    bool is_broken_at(const std::u32string& word, const pdf::FoldedText& text,
                      std::size_t gap) const {
        const char32_t kind = gap_at(text.sources[gap]);
        const bool ends_text = kind == text_end;
        // Any nine figures could be one.
        const bool is_other = pattern_ == PatternId::SocialSecurityNumbers && kind == row_gap;
        if (pattern_ != PatternId::EmailAddresses) return !ends_text && !is_other;
        if (word.empty() || kind == row_gap) return false;
        // The end of the word behind the gap, or of the whole text if no blank follows.
        const std::size_t next = std::min(text.codes.find(U' ', gap + 1), text.codes.size());
        const auto source_of = [&](std::size_t place) {
            return reading_.sources[text.sources[place]];
        };
        // This begins the last piece before the gap, while the word may also hold pieces from
        // lines above. Without a blank before it, npos + 1 gives 0, the begin of the text.
        const ReadText::Source first = source_of(text.codes.find_last_of(U' ', gap - 1) + 1),
                               last = source_of(gap - 1);
        const PageLines& lines = lines_.lines();
        const PageLine &begin = *lines.line_of(first.block, first.character),
                       &line = *lines.line_of(last.block, last.character);
        WordEnd end{
            .begins_line = (first.character == begin.begin && !lines.beside(begin, -1)) ||
                           (gap + 1 < text.codes.size() && begin_alike(first, source_of(gap + 1))),
            .flows_on = line.place->flows_on};
        // What looks like the begin of an address may go on in another text, but no other word.
        const std::size_t point = word.rfind(U'.');
        // At least three characters have to follow the last point, so "firma.hr" doesn't count.
        const bool is_name = point != word.npos && point + 3 < word.size();  // "u.kraehenbu"
        // The line is full when less than one size is left to the end of its column: with its
        // right at 290, a size of 12 and the column's end at 300, 302 is beyond it.
        if (!ends_text || is_name || word.find(U'@') != word.npos)
            end.is_full = line.right + line.place->size > lines.column_end(line);
        return is_broken_address(word, text.codes.substr(gap + 1, next - gap - 1), end);
    }

    bool begin_alike(const ReadText::Source& first, const ReadText::Source& next) const {
        const PageLines& lines = lines_.lines();
        return lines.begin_alike(*lines.line_of(first.block, first.character), first.character,
                                 *lines.line_of(next.block, next.character), next.character);
    }

    FoundPhrase parts_of(std::size_t begin, std::size_t end) const {
        FoundPhrase parts;
        bool begins_part = true;
        for (std::size_t i = begin; i < end; ++i) {
            // Has to be seen before white space is skipped. The flag then lasts until the next
            // visible character, which begins a part even in the same block.
            begins_part |= reading_.codes[i] == text_end;
            if (pdf::is_white_space(reading_.codes[i])) continue;
            const auto [block, character] = reading_.sources[i];
            // Blanks and line ends of the block don't break a part, but other characters between,
            // or a step backwards, do. The flag is set for the first character, so back() isn't
            // asked of an empty list.
            if (begins_part || parts.back().block != block ||
                !lines_.are_joined(block, parts.back().end, character))
                parts.push_back({block, character, character});
            begins_part = false;
            parts.back().end = character + 1;
        }
        return parts;
    }

    const PatternId pattern_;
    const pdf::PageTextLayout& page_;
    const PageReading& lines_;
    const ReadText& reading_;
    std::vector<std::size_t> begins_;  // in the reading, of what no line's end breaks
    std::vector<Claim> claims_;
};

bool is_figure(char32_t code) {
    return code >= U'0' && code <= U'9';
}

bool is_of_number(char32_t code) {
    return is_figure(code) ||
           std::u32string_view(U" -/.()+\n\v\f\u2013").find(code) != std::u32string_view::npos;
}

// "12." and "May", or "May" and "2024", but not "980" and "12".
bool may_be_date(std::u32string_view before, std::u32string_view behind) {
    // A year may follow a figure directly, as "1" and "2026", since its four digits can be told
    // from the rest.
    const bool is_year =
        behind.size() >= 4 && (behind.starts_with(U"19") || behind.starts_with(U"20"));
    return (!is_figure(before.back()) || !is_figure(behind.front()) || is_year) &&
           (std::ranges::any_of(before, is_figure) || std::ranges::any_of(behind, is_figure));
}

// "Tel. 333", "0160", "+49 89", "4539": most figures of a table are none.
bool may_begin_number(PatternId pattern, std::u32string_view text) {
    std::size_t begin = text.size();
    // Goes back over figures and the signs between them. For "Tel. 333" it stops behind the "l",
    // so something stands before the number, which is enough for a telephone number.
    while (begin > 0 && is_of_number(text[begin - 1]))
        --begin;
    const std::u32string_view number = text.substr(begin);
    // "4539" may begin a card's number, but "1.234" has a point and is taken for an amount.
    if (pattern == PatternId::CreditCards)
        return std::ranges::count_if(number, is_figure) >= 4 && number.find(U'.') == number.npos;
    return pattern != PatternId::PhoneNumbers || begin > 0 || number.starts_with(U'0') ||
           number.find_first_of(U"+(") != number.npos || number.find(U" 0") != number.npos;
}

// Where a text of the page may go on for its sake.
PageReading::Sought ways_for(PatternId pattern) {
    using View = std::u32string_view;
    static constexpr View blanks = U" \n\v\f";
    if (pattern == PatternId::EmailAddresses)
        return {[](View before, View behind) {
                    const std::size_t begin = before.find_last_of(U" ") + 1;
                    // The sign has to be in one of the two words that meet at the end, not just
                    // anywhere in the texts.
                    return before.substr(begin).find(U'@') != View::npos ||
                           behind.substr(0, behind.find_first_of(blanks)).find(U'@') != View::npos;
                },
                [](View text) { return text.find_first_of(blanks) == View::npos; }};
    if (pattern == PatternId::Dates)
        return {[](View before, View behind) {
                    constexpr std::size_t near = 12;
                    // A date is short, so just the nearest characters on both sides are looked at.
                    return may_be_date(before.substr(before.size() - std::min(near, before.size())),
                                       behind.substr(0, near));
                },
                [](View text) { return text.size() < 12; }};
    return {[pattern](View before, View behind) {
                return is_of_number(before.back()) && is_of_number(behind.front()) &&
                       may_begin_number(pattern, before);
            },
            [](View text) { return std::ranges::all_of(text, is_of_number); }};
}

// Of what cuts each other, the closest is true, and of what holds each other the longest.
std::set<FoundPhrase> resolve(std::vector<Claim> claims) {
    // The cheapest come first, and those of equal cost stay in the order in which they were found.
    // From here on the claims must not move, as pointers to them are kept.
    std::ranges::stable_sort(claims, {}, &Claim::cost);
    std::map<std::size_t, std::vector<const Claim*>> accepted;  // by block
    const auto any_beside = [&](const Claim& claim, const auto& is_so) {
        return std::ranges::any_of(claim.place, [&](const Part& part) {
            return std::ranges::any_of(accepted[part.block], is_so);
        });
    };
    std::vector<const Claim*> all;
    for (const Claim& claim : claims) {
        const auto rules_out = [&](const Claim* known) {
            const bool are_same = claim.is_sought == known->is_sought &&
                                  covers(known->place, claim.place) &&
                                  covers(claim.place, known->place);
            // A claim is accepted if it holds all of each cheaper one it meets. With 5 to 15
            // accepted, 0 to 10 and 7 to 12 are out, but 0 to 20 is taken too.
            return are_same || cuts(claim.place, known->place);
        };
        if (any_beside(claim, rules_out)) continue;
        all.push_back(&claim);
        for (const Part& part : claim.place)
            accepted[part.block].push_back(&claim);
    }
    std::set<FoundPhrase> found;
    for (const Claim* claim : all) {
        // Now the longer ones win: 0 to 20 removes 5 to 15. At the very same place, a match of
        // something else removes the sought one, while a sought one doesn't remove itself.
        const auto is_around = [&](const Claim* other) {
            return covers(other->place, claim->place) &&
                   (!other->is_sought || !covers(claim->place, other->place));
        };
        if (claim->is_sought && !any_beside(*claim, is_around)) found.insert(claim->place);
    }
    return found;
}

std::set<FoundPhrase> find_pattern_on_page(PatternId pattern, const pdf::PageTextLayout& page) {
    const PageReading reading(page);
    std::vector<Claim> claims;
    const auto search = [&](const ReadText& text) {
        std::ranges::move(PatternSearch(pattern, page, reading, text).find(),
                          std::back_inserter(claims));
    };
    // Claims from single texts and from ways over several have to be resolved in one go, or a
    // doubtful way could not lose against a closer reading.
    std::ranges::for_each(reading.texts(), search);
    reading.for_each_way(ways_for(pattern), search);
    return resolve(std::move(claims));
}

// "Kos" in "Ana Kos" when both are looked for, or the begin of a number that goes on elsewhere.
void drop_inner(std::set<FoundPhrase>& found) {
    std::vector<Part> parts, outer;
    std::vector<FoundPhrase> spread;
    for (const FoundPhrase& phrase : found) {
        parts.insert(parts.end(), phrase.begin(), phrase.end());
        if (phrase.size() > 1) spread.push_back(phrase);
    }
    // Of parts with the same begin the longest comes first, so whatever holds a part is sorted
    // before it. That is why comparing with the last outer part is enough.
    std::ranges::sort(parts, [](const Part& one, const Part& other) {
        return std::tuple(one.block, one.start, other.end) <
               std::tuple(other.block, other.start, one.end);
    });
    for (const Part& part : parts)
        if (outer.empty() || !is_inside(part, outer.back())) outer.push_back(part);
    const auto is_covered = [&](const FoundPhrase& phrase) {
        return std::ranges::any_of(spread, [&](const FoundPhrase& other) {
            // Of two that cover each other, the one with more parts stays. The size keeps a phrase
            // from being covered by its own copy in the list.
            return covers(other, phrase) &&
                   (other.size() > phrase.size() || !covers(phrase, other));
        });
    };
    // One outer part is enough to keep a phrase, unless a phrase of several parts covers it. "Kos"
    // at 4 to 7 goes when "Ana Kos" is at 0 to 7, but another "Kos" elsewhere stays.
    std::erase_if(found, [&](const FoundPhrase& phrase) {
        return std::ranges::none_of(
                   phrase,
                   [&](const Part& part) { return std::ranges::binary_search(outer, part); }) ||
               is_covered(phrase);
    });
}

}  // namespace

FoundOnPage find_on_page(const SearchSpec& spec, const pdf::PageTextLayout& page) {
    FoundOnPage found;
    if (const auto* phrases = std::get_if<std::vector<std::string>>(&spec.query)) {
        const std::vector<std::set<FoundPhrase>> places =
            find_phrases(*phrases, spec.case_sensitive, spec.whole_word, page);
        for (std::size_t i = 0; i < places.size(); ++i) {
            // Noted before inner places are dropped, so a phrase counts as found even if it stands
            // just within longer ones.
            if (!places[i].empty()) found.phrases.insert(i);
            found.places.insert(places[i].begin(), places[i].end());
        }
        drop_inner(found.places);
        return found;
    }
    const PatternId pattern = std::get<PatternId>(spec.query);
    found.places = find_pattern_on_page(pattern, page);
    return found;
}

}  // namespace orvan::redact
