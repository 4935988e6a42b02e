#include "line_breaking.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <iterator>

namespace orvan::edit {

namespace {

// Chinese and Japanese have no blanks between words, and lines end anywhere.
bool is_wide(char32_t c) {
    const int width = u_getIntPropertyValue(static_cast<UChar32>(c), UCHAR_EAST_ASIAN_WIDTH);
    return width == U_EA_WIDE || width == U_EA_FULLWIDTH;
}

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
            return true;
    }
}

bool may_end_between(char32_t before, char32_t next) {
    if (next <= ' ') return false;
    if (before <= ' ') return true;
    return (is_wide(before) || is_wide(next)) && may_begin_line(next) &&
           breaking_class(before) != U_LB_OPEN_PUNCTUATION;
}

template <typename MayEnd>
std::vector<LineEnd> find_ends(const NewLine& line, const MayEnd& may_end) {
    std::vector<LineEnd> ends;
    char32_t before = 0;
    for (std::size_t i = 0; i < line.pieces.size(); ++i) {
        const NewPiece& piece = line.pieces[i];
        for (std::size_t letter = 0; letter < piece.text.size(); ++letter) {
            const char32_t c = piece.text[letter];
            const bool begins_word = letter == 0 && piece.begins_word && c > ' ';
            if (before != 0 && (begins_word || may_end(before, c))) ends.push_back({i, letter});
            before = c;
        }
    }
    return ends;
}

// Whether the line ends with the first part of a word, unlike one with a dash.
bool ends_in_word(std::u32string_view text) {
    return text.size() > 1 && text.ends_with(U'-') && text[text.size() - 2] > ' ' &&
           text[text.size() - 2] != '-';
}

// The broken word becomes whole in the piece that it goes on in, so that it moves as one.
void mend_word(NewLine& line, NewPiece& next) {
    NewPiece& last = line.pieces.back();
    const std::size_t start = last.text.find_last_of(U' ') + 1;
    next.text.insert(0, last.text, start, last.text.size() - start - 1);
    next.begins_word = start > 0 || last.begins_word;
    next.gap = start > 0 ? 0 : last.gap;
    last.text.erase(start);
    if (last.text.empty()) line.pieces.pop_back();
}

// Where signs are set apart from their words, as in French, they stay on one line all the same:
// "demande : « Les comptes ? » 39,90 €".
bool keeps_sign(std::u32string_view text, std::size_t end) {
    const auto type = [](char32_t c) { return u_charType(static_cast<UChar32>(c)); };
    const std::u32string_view before = text.substr(0, text.find_last_not_of(U' ', end - 1) + 1);
    const std::u32string_view rest = text.substr(end);
    if (before.empty()) return false;
    const bool stands_alone = before.size() == 1 || before[before.size() - 2] == ' ';
    if (stands_alone && type(before.back()) == U_INITIAL_PUNCTUATION) return true;
    if (rest.size() > 1 && u_isalnum(static_cast<UChar32>(rest[1]))) return false;
    if (type(rest[0]) == U_FINAL_PUNCTUATION) return true;
    const bool is_unit = type(rest[0]) == U_CURRENCY_SYMBOL || rest[0] == '%';
    return is_unit ? u_isdigit(static_cast<UChar32>(before.back())) != 0
                   : std::u32string_view(U":;!?").find(rest[0]) != rest.npos;
}

}  // namespace

std::vector<LineEnd> possible_ends(const NewLine& line) {
    std::vector<LineEnd> ends = find_ends(line, may_end_between);
    std::u32string text;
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
    return find_ends(line, [](char32_t, char32_t) { return true; });
}

NewLine cut_line(NewLine& line, const LineEnd& end) {
    const auto first = line.pieces.begin() + static_cast<std::ptrdiff_t>(end.piece);
    NewLine rest;
    rest.pieces.assign(std::make_move_iterator(first), std::make_move_iterator(line.pieces.end()));
    line.pieces.erase(first, line.pieces.end());
    NewPiece& next = rest.pieces.front();
    if (end.letter > 0) {
        line.pieces.push_back(next);
        line.pieces.back().text.resize(end.letter);
        next.text.erase(0, end.letter);
    }
    next.gap = 0;
    next.begins_word = true;
    return rest;
}

void join_lines(NewLine& line, NewLine next, pdf::NearbyWords& words) {
    if (!line.pieces.empty() && !next.pieces.empty()) {
        std::u32string& end = line.pieces.back().text;
        NewPiece& first = next.pieces.front();
        first.gap = 0;
        if (!words.broken_word(end, first.text).empty()) {
            mend_word(line, first);
        } else {
            const bool has_blank = end.back() <= ' ' || first.text.front() <= ' ' ||
                                   ends_in_word(end) ||
                                   (is_wide(end.back()) && is_wide(first.text.front()));
            first.begins_word = !ends_in_word(end);
            if (!has_blank) end += U' ';
        }
    }
    std::ranges::move(next.pieces, std::back_inserter(line.pieces));
}

}  // namespace orvan::edit
