/*
 * Finds where the text of a line may be split, splits it there, and puts split lines together
 * again. possible_ends and ends_in_words share find_ends, which walks through the letters and asks
 * a rule about neighbours; possible_ends then drops the ends that would part a sign from its word.
 * A chosen LineEnd goes to cut_line, which keeps in cut_gap what join_lines may need to close the
 * cut again. font_parts works apart from these, on a plain string.
 */
#include "line_breaking.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>
#include <utility>

#include "base/text_order.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"

namespace orvan::edit {

namespace {

using pdf::is_hyphen;
using pdf::is_without_blanks;

int breaking_class(char32_t c) {
    return u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_LINE_BREAK);
}

// But no line begins with a full stop or ends with an opening bracket.
bool may_begin_line(char32_t c) {
    switch (breaking_class(c)) {
        case U_LB_CLOSE_PUNCTUATION:
        case U_LB_CLOSE_PARENTHESIS:
        case U_LB_NONSTARTER:
        case U_LB_CONDITIONAL_JAPANESE_STARTER:
        case U_LB_EXCLAMATION:
        case U_LB_INFIX_NUMERIC:
            return false;
        default:
            // Quotation marks share one line-breaking class on whichever side they stand, so the
            // general category has to tell a closing » from an opening «.
            return u_charType(static_cast<UChar32>(c)) != U_FINAL_PUNCTUATION;
    }
}

bool may_end_line(char32_t c) {
    return breaking_class(c) != U_LB_OPEN_PUNCTUATION &&
           u_charType(static_cast<UChar32>(c)) != U_INITIAL_PUNCTUATION;
}

bool is_letter(char32_t c) {
    return u_isalpha(static_cast<UChar32>(c)) != 0;
}

// `earlier` stands in front of `before`.
bool may_end_between(char32_t earlier, char32_t before, char32_t next) {
    // Blanks stay with the line in front of them: "a b" has its only end before the b, however
    // many blanks there are.
    if (next <= ' ') return false;
    // "well-known" may end behind its hyphen, but not "3-4", nor a hyphen that begins a word or
    // follows another one.
    if (is_hyphen(before)) return is_letter(earlier) && is_letter(next);
    if (before <= ' ') return true;
    // Chinese and Japanese lines end anywhere.
    return (is_without_blanks(before) || is_without_blanks(next)) && may_begin_line(next) &&
           may_end_line(before);
}

template <typename MayEnd>
std::vector<LineEnd> find_ends(const NewLine& line, const MayEnd& may_end) {
    std::vector<LineEnd> ends;
    // Both run on from piece to piece, so a word in several pieces is judged as a whole. 0 means
    // that no letter came yet, which keeps the line's first letter from being an end.
    char32_t earlier = 0, before = 0;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const NewPiece& piece = line.pieces[i];
        for (std::size_t letter = 0; letter < piece.text.size(); ++letter) {
            const char32_t c = piece.text[letter];
            // Words may be parted by a gap alone, with no blank in the text; the line may end
            // there whatever may_end says.
            const bool begins_word = letter == 0 && piece.begins_word && c > ' ';
            if (before != 0 && (begins_word || may_end(earlier, before, c)))
                ends.push_back({i, letter});
            earlier = std::exchange(before, c);
        }
    }
    return ends;
}

// Whether a blank went with the line's end. Where others have none, even numbers are broken.
bool are_apart(const NewLine& line, char32_t next) {
    const char32_t last = line.pieces.back().text.back();
    if (is_without_blanks(last) || is_without_blanks(next)) return false;
    const auto has_no_blanks = [](const NewPiece& piece) {
        return std::ranges::any_of(piece.text, is_without_blanks);
    };
    const auto is_digit = [](char32_t c) { return u_isdigit(static_cast<UChar32>(c)) != 0; };
    // "1," before "234" looks like one number. It gets no blank only if this line also holds
    // letters of a script without blanks.
    const bool is_number = is_digit(next) && (is_digit(last) || last == '.' || last == ',');
    return !is_number || std::ranges::none_of(line.pieces, has_no_blanks);
}

// Unlike one with a dash.
bool is_hyphenated(std::u32string_view line) {
    // An empty line or a lone hyphen is given a blank here, so back() is never asked of an empty
    // line. "co-" passes, "co--" and "co -" do not.
    const char32_t before = line.size() > 1 ? line[line.size() - 2] : U' ';
    return before > ' ' && is_hyphen(line.back()) && !is_hyphen(before);
}

// Where signs are set apart from their words, as in French, they stay on one line all the same:
// "demande : « Les comptes ? » 39,90 €".
bool keeps_sign(std::u32string_view text, std::size_t end) {
    const auto type = [](char32_t c) { return u_charType(static_cast<UChar32>(c)); };
    // With only blanks in front, npos + 1 makes this empty. `end` has to be at least 1 and inside
    // the text, as those from find_ends are.
    const std::u32string_view before = text.substr(0, text.find_last_not_of(U' ', end - 1) + 1);
    const std::u32string_view rest = text.substr(end);
    if (before.empty()) return false;
    const bool stands_alone = before.size() == 1 || before[before.size() - 2] == ' ';
    if (stands_alone && type(before.back()) == U_INITIAL_PUNCTUATION) return true;
    // A sign with a letter or digit right behind it begins a word of its own, as in "$5".
    if (rest.size() > 1 && u_isalnum(static_cast<UChar32>(rest[1]))) return false;
    if (type(rest[0]) == U_FINAL_PUNCTUATION) return true;
    const bool is_unit = type(rest[0]) == U_CURRENCY_SYMBOL || rest[0] == '%';
    // The € of "39,90 €" stays with its digit, while "in €" may be parted.
    return is_unit ? u_isdigit(static_cast<UChar32>(before.back())) != 0
                   : std::u32string_view(U":;!?").find(rest[0]) != rest.npos;
}

}  // namespace

std::vector<LineEnd> possible_ends(const NewLine& line) {
    std::vector<LineEnd> ends = find_ends(line, may_end_between);
    std::u32string text;
    // Ends count letters within a piece, keeps_sign within the line. With the pieces "ab " and "?
    // c", the end {1, 0} is letter 3.
    std::vector<std::size_t> begins;
    for (const NewPiece& piece : line.pieces) {
        begins.push_back(text.size());
        text += piece.text;
    }
    std::erase_if(
        ends, [&](const LineEnd& end) { return keeps_sign(text, begins[end.piece] + end.letter); });
    return ends;
}

std::vector<LineEnd> ends_in_words(const NewLine& line) {
    return find_ends(line, [](char32_t, char32_t, char32_t) { return true; });
}

// `end` has to name a letter that exists; {0, 0} leaves `line` without pieces.
NewLine cut_line(NewLine& line, const LineEnd& end) {
    const auto first = line.pieces.begin() + end.piece;
    NewLine rest;
    rest.pieces.assign(std::make_move_iterator(first), std::make_move_iterator(line.pieces.end()));
    line.pieces.erase(first, line.pieces.end());
    NewPiece& next = rest.pieces.front();
    if (end.letter > 0) {
        // Only the text is divided: both halves keep the letters and width of the whole piece
        // until they are composed anew, as set_leader does.
        line.pieces.push_back(next);
        line.pieces.back().text.resize(end.letter);
        next.text.erase(0, end.letter);
        next.gap = 0;
    }
    // A line begins without a gap, but join_lines may need its width again. Inside a piece there
    // is none to keep.
    next.cut_gap = std::exchange(next.gap, 0);
    next.begins_word = true;
    return rest;
}

void join_lines(NewLine& line, NewLine next, NearbyWords& words) {
    if (!line.pieces.empty() && !next.pieces.empty()) {
        NewPiece& first = next.pieces.front();
        std::u32string& end = line.pieces.back().text;
        // Taken before the hyphen is dropped or a blank added below, as both change the text.
        const std::u32string words_before = line.words(), words_behind = next.words();
        first.gap = 0;
        first.begins_word = !is_hyphenated(words_before);
        if (words.is_broken(words_before, words_behind)) {
            end.pop_back();
            // The hyphen may have been a piece of its own. `end` refers to nothing after this.
            if (end.empty()) line.pieces.pop_back();
        } else if (first.begins_word) {
            const char32_t behind = first.text.front();
            const bool has_blank = end.back() <= U' ' || behind <= U' ';
            // A blank on either side settles it, and then no second one is added. Otherwise the
            // letters at the cut and `words` both have to speak for two words.
            first.begins_word = has_blank || (are_apart(line, behind) &&
                                              !words.is_one_word(words_before, words_behind));
            if (!first.begins_word) {
                first.gap = first.cut_gap;
            } else if (!has_blank) {
                end += U' ';
            }
        }
    }
    std::ranges::move(next.pieces, std::back_inserter(line.pieces));
}

std::vector<std::u32string> font_parts(const std::u32string& text, bool right_to_left) {
    std::vector<DirectedPart> turned = parts_on_page(text, right_to_left);
    // Only the parts that run against the reading direction are left, as no stretch may begin
    // inside them.
    std::erase_if(turned, [&](const auto& part) { return part.runs_left == right_to_left; });
    const auto stands_alone = [](char32_t c) {
        constexpr char32_t unreadable = 0xFFFD;  // nobody can write it anew
        return c == unreadable || pdf::is_without_blanks(c);
    };
    const auto may_begin_at = [&](std::size_t i) {
        const char32_t before = text[i - 1], next = text[i];
        if (next <= ' ' || is_mark(next)) return false;
        return (before <= ' ' || stands_alone(before) || stands_alone(next)) &&
               std::ranges::none_of(
                   turned, [&](const auto& part) { return part.begin < i && i < part.end; });
    };
    std::vector<std::u32string> parts;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // may_begin_at reads the letter before i, so 0 has to be asked first. "ab 中文 c" becomes
        // "ab ", "中", "文 " and "c".
        if (i == 0 || may_begin_at(i)) parts.emplace_back();
        parts.back() += text[i];
    }
    return parts;
}

}  // namespace orvan::edit
