/*
 * Sums up one line of text as a set of measures and yes-or-no signs that later steps can compare
 * from line to line. The entry point expects at least one text, already in reading order. It joins
 * them into one string, puts a blank wherever two stand apart, and notes at which index each text
 * begins. The string goes to small classifiers for content, item marks and sentence ends, while
 * the noted indexes lead from a place in the string back to a place on the page. Looks and the
 * one-word flag are stored first, because later steps read them from the half-filled shape.
 */
#include "line_shape.h"

#include <unicode/dtfmtsym.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <set>
#include <span>
#include <utility>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/letters/text_style.h"
#include "pdf/text/letters/word_gaps.h"
#include "pdf/text/paragraphs/paragraphs.h"

namespace orvan::pdf {

namespace {

// Whichever of them is read first.
double gap_between(const Rect& a, const Rect& b) {
    // The difference taken the wrong way round is negative for texts that stand apart, so the
    // larger one is the real gap. Rooms 0 to 10 and 14 to 20 give 4 in either order; 0 to 10 and 8
    // to 20 overlap and give -2.
    return std::max(b.left - a.right, a.left - b.right);
}

// It may be drawn in several pieces.
double first_word_width(const std::vector<PlacedText>& texts) {
    double width = 0;
    const PlacedText* before = nullptr;
    for (const PlacedText& text : texts) {
        // Pieces that touch add up to one word; a gap ends it before the next piece is counted.
        if (before && are_apart(*before, text)) return width;
        before = &text;
        const std::u32string codes = code_points(trimmed(text.run.text));
        // Letters count as equally wide: "Hi all" in a room of 30 gives 5 for each of its six
        // characters, so its first word is 10 wide. For an empty run the loop below adds nothing.
        const double letter = text.room.width() / static_cast<double>(codes.size());
        for (const char32_t c : codes) {
            // Such scripts have no blanks to wait for, so the word stops here: one letter's width,
            // or what was already counted if that is more.
            if (is_without_blanks(c)) return std::max(width, letter);
            if (is_white_space(c)) return width;
            width += letter;
        }
    }
    return width;
}

// "Introduction . . . . . 11", or a line that people write on: what follows begins anew.
bool leads_on(std::u32string text) {
    if (text.ends_with(U"___")) return true;
    // Without its blanks ". . . . ." becomes five points in a row, which the search below needs.
    // The underscores are tested before this, so they must stand together at the very end.
    std::erase_if(text, is_white_space);
    std::ranges::replace(text, U'\u2026', U'.');
    return text.find(U".....") != text.npos;
}

bool is_bullet(char32_t character) {
    constexpr std::u32string_view bullets = U"\u2022\u2023\u00B7\u25AA\uF0B7\u25CF";
    return bullets.find(character) != bullets.npos;
}

// Some fonts have nothing but signs, and word processors take the "o" of a typewriter for a circle.
bool begins_with_bullet(const TextRun& run, bool is_typewritten) {
    const std::u32string text = code_points(trimmed(run.text));
    // A symbol font makes a bullet only of one or two characters. A lone "o" counts only when the
    // line as a whole is not typewritten, so `is_typewritten` must be known before the call.
    return !text.empty() &&
           (is_bullet(text.front()) || (text.size() < 3 && is_symbol_font_name(run.font_name)) ||
            (text == U"o" && !is_typewritten && is_typewriter_font_name(run.font_name)));
}

// 7 for "7 Total income" and "Boat 7: Anna, Peter"
std::optional<int> leading_number(std::u32string_view text) {
    constexpr std::size_t most_digits = 3;
    const std::size_t word = std::ranges::find_if_not(text, u_isalpha) - text.begin();
    // One character is skipped behind a leading word: for "Boat 7: Anna" `word` is 4, `begin` 5
    // and `end` 6. For "7 Total income" they are 0, 0 and 1.
    const std::size_t begin = word > 0 ? word + 1 : 0;
    const std::size_t end = text.find_first_not_of(U"0123456789", begin);
    // A number that ends the text has nothing behind it to confirm its role, so "Boat 7" gives
    // none. This return also keeps the indexing below within the text. The limit of digits leaves
    // out years such as 2014.
    if (end == text.npos || end == begin || end > begin + most_digits) return std::nullopt;
    const bool is_label = text[word] == U' ' && text[end] == U':';
    if (word > 0 ? !is_label : !is_white_space(text[end])) return std::nullopt;
    // At most three plain digits get here, so the conversion can neither fail nor overflow.
    return std::stoi(utf8_of(text.substr(begin, end - begin)));
}

double usual_gap(const std::vector<PlacedText>& texts, double size) {
    std::vector<double> gaps;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        gaps.insert(gaps.end(), texts[i].gaps.begin(), texts[i].gaps.end());
        if (i > 0 && are_apart(texts[i - 1], texts[i]))
            gaps.push_back(gap_between(texts[i - 1].room, texts[i].room));
    }
    // Overlaps and gaps wider than the type size say nothing about blanks between words. Of 2, 3,
    // 3 and 40 at size 10, the 40 is dropped and the middle index of the rest is 1.
    std::erase_if(gaps, [&](double gap) { return gap <= 0 || gap > size; });
    return gaps.empty() ? 0 : nth_of(gaps, gaps.size() / 2);
}

// How its letters look. Signs often come from fonts of their own.
void read_looks(const std::vector<PlacedText>& texts, const FontFlags& main, LineShape& shape) {
    // The main text's look stands in when no part has a letter, as in "12.50".
    shape.first_look = shape.last_look = main;
    bool has_look = false;
    for (const PlacedText& part : texts) {
        const std::u32string codes = code_points(part.run.text);
        if (std::ranges::none_of(codes, u_isalpha)) continue;
        if (!std::exchange(has_look, true)) shape.first_look = part.run.font_flags;
        shape.last_look = part.run.font_flags;
    }
    // Parts without letters count here, unlike above: one sign that is not bold makes the whole
    // line not bold.
    shape.is_bold =
        std::ranges::all_of(texts, [](const PlacedText& t) { return t.run.font_flags.bold; });
    shape.is_typewritten = std::ranges::all_of(
        texts, [](const PlacedText& t) { return is_typewriter_font_name(t.run.font_name); });
}

// "in the booklet. Multiply that", "in 2014). Include". Behind short forms, such as "Mr. Smith",
// none begins.
bool begins_another_sentence(std::u32string_view text) {
    for (std::size_t end = text.find(U". "); end != text.npos; end = text.find(U". ", end + 1)) {
        const std::size_t next = text.find_first_not_of(U' ', end + 1);
        // The search runs backwards from the point to the blank before its word. When there is
        // none, `npos + 1` wraps to 0, the start of the text.
        const std::size_t word = text.find_last_of(U' ', end) + 1;
        const bool is_word =
            end > word + 1 && (text[end - 1] == ')' ||
                               std::all_of(text.begin() + word, text.begin() + end, u_islower));
        if (next != text.npos && u_isupper(text[next]) && is_word) return true;
    }
    return false;
}

// How its text begins and ends; there are no blanks at its ends.
void read_sentence(std::u32string_view text, LineShape& shape) {
    // The text must not be empty, and `is_one_word` must already be set for the test of addresses
    // below.
    const char32_t first = text.front();
    const bool is_small = u_islower(first) != 0;
    // "me@example.org" was put on a line for itself.
    shape.begins_small = is_small && !(shape.is_one_word && text.find(U'@') != text.npos);
    shape.begins_digit = u_isdigit(first) != 0;
    // A letter that is neither small nor capital, as in Chinese or Arabic.
    shape.begins_caseless = u_isalpha(first) && !is_small && !u_isupper(first);
    shape.last = text.back();
    // Closing brackets and quotes are passed over, so a sentence that ends with a point and then a
    // quote still counts as ended. A text of nothing else gives `npos` and ends no sentence.
    const std::size_t last = text.find_last_not_of(U")]\"'\u201D\u2019\u00BB");
    constexpr std::u32string_view ends = U".:!?;\u2026\u3002\uFF01\uFF1A\uFF1B\uFF1F";
    shape.ends_sentence = last != text.npos && ends.find(text[last]) != ends.npos;
    shape.begins_another = begins_another_sentence(text);
}

// Where a character stands, along the way that the text is read.
double begin_of(const PlacedText& text, std::size_t character) {
    const Matrix turn = turned_for_reading(text.direction, reads_right_to_left(text.text));
    return turn.bounds(text.char_boxes[character]).left;
}

// That of the last of an amount's points and commas that stand between digits.
std::optional<double> find_point(const PlacedText& amount) {
    const std::u32string& text = amount.text;
    // Only the last sign is tried. "1,234.50" gives the point at index 5; "1,234." gives none, as
    // no digit follows its last sign.
    const std::size_t sign = text.find_last_of(U".,");
    const bool has_digits = sign != text.npos && sign > 0 && sign + 1 < text.size() &&
                            u_isdigit(text[sign - 1]) && u_isdigit(text[sign + 1]);
    if (!has_digits) return std::nullopt;
    return begin_of(amount, sign);
}

// "3. März", in the languages that put a point behind the day.
bool begins_with_month(std::u32string_view text) {
    // Built once, on the first call, and kept, since loading the names of all these languages for
    // each line would be slow.
    static const std::set<icu::UnicodeString> months = [] {
        std::set<icu::UnicodeString> names;
        for (const char* language :
             {"de", "da", "nb", "cs", "sk", "sl", "hr", "sr", "sr_Latn", "fi", "et", "is", "lv"}) {
            UErrorCode status = U_ZERO_ERROR;
            const icu::DateFormatSymbols symbols(icu::Locale(language), status);
            std::int32_t count = 0;
            const icu::UnicodeString* first = symbols.getMonths(count);
            // A language whose symbols fail to load adds no names. Each name is copied because
            // `toLower` changes the string in place.
            for (const icu::UnicodeString& name : std::span(first, U_SUCCESS(status) ? count : 0))
                names.insert(icu::UnicodeString(name).toLower());
        }
        return names;
    }();
    const auto end = std::ranges::find_if_not(text, u_isalpha);
    const std::string word = utf8_of(text.substr(0, end - text.begin()));
    return months.contains(icu::UnicodeString::fromUTF8(word).toLower());
}

}  // namespace

bool is_item_mark(std::u32string_view text) {
    const std::u32string_view mark = text.substr(0, text.find_last_not_of(U' ') + 1);
    // Any single character passes, and so does a text of blanks, which is empty by now. Below
    // this, `back()` is sure to have a character.
    if (mark.size() <= 1) return true;
    const bool is_closed = mark.back() == '.' || mark.back() == ')';
    if (mark.size() > 6 || !(is_closed || content_of(mark) == LineContent::Figure)) return false;
    // Other words end with a point as well, and so do dates. "4°" and "50%" are values.
    const bool has_signs = std::ranges::any_of(mark, [](char32_t c) {
        return !u_isalnum(c) && std::u32string_view(U"().-:").find(c) == std::u32string_view::npos;
    });
    const auto count = std::ranges::count_if(mark, u_isalpha);
    const bool is_roman = mark.find_first_not_of(U"(ivxIVX.)") == mark.npos;
    // "12.05." is taken for a day and month, while "1.2.3." has the same length but no point at
    // index 2 and stays a mark.
    const bool is_date = mark.size() == 6 && mark[2] == '.' && mark[5] == '.';
    return (count < 2 || is_roman) && !is_date && !has_signs;
}

// The result is an index into `text`. 0 can mean "none" because a mark takes up at least one
// character in front. For "(b) the goods" the mark is "b)" and the result is 4.
std::size_t find_item_text(std::u32string_view text) {
    const std::size_t begin = text.find_first_not_of(U" (");
    if (begin == text.npos) return 0;
    constexpr std::u32string_view blanks = U" \u00A0\t";
    const bool has_bullet = is_bullet(text[begin]);
    // Without a blank `end` is `npos`: the mark is then the whole rest, and no text is found
    // behind it.
    const std::size_t end = has_bullet ? begin + 1 : text.find_first_of(blanks, begin);
    const std::u32string_view mark = text.substr(begin, end - begin);
    // "2012." is a year, and "z." or "W-2." are words.
    const bool is_word = mark.size() == 2 ? u_isalpha(mark[0]) : u_isupper(mark[0]);
    const bool is_closed = mark.ends_with(U')') || (mark.ends_with(U'.') && !is_word);
    // Fewer than five characters keeps "2012." out but lets "12." and "iii)" in.
    const bool is_mark = is_closed && mark.size() > 1 && mark.size() < 5 && is_item_mark(mark);
    const std::size_t next = text.find_first_not_of(blanks, end);
    const bool is_day =
        is_mark && u_isdigit(mark[0]) && next != text.npos && begins_with_month(text.substr(next));
    return next != text.npos && (has_bullet || is_mark) && !is_day ? next : 0;
}

bool are_apart(const PlacedText& before, const PlacedText& text) {
    const double gap = gap_between(before.room, text.room);
    const double height = std::max(text.room.height(), before.room.height());
    // Both texts must have characters, as their facing ends choose the measure: between scripts
    // without blanks only a wide gap counts.
    if (is_without_blanks(before.text.back()) || is_without_blanks(text.text.front()))
        return gap > widest_spacing * height;
    // Texts that lie on each other do not go on with one another either.
    const double size = std::max(std::abs(before.run.size), std::abs(text.run.size));
    return gap - std::max(before.spacing, text.spacing) > widest_kern * size || gap < -height;
}

LineContent content_of(std::u32string_view text) {
    std::size_t digits = 0, letters = 0, signs = 0, amounts = 0;
    for (const char32_t c : text) {
        if (u_isdigit(c)) {
            ++digits;
        } else if (u_isalpha(c)) {
            // "of 12 May 2025" is the end of a sentence.
            if (digits + letters == 0 && u_islower(c)) return LineContent::Words;
            ++letters;
        } else if (!is_white_space(c)) {
            // "Number: 2345" has a label.
            if (c == ':' && letters > 0 && digits == 0) return LineContent::Words;
            ++signs;
            // A dash for none, or a currency whose amounts stand beside it.
            const auto type = u_charType(c);
            amounts += type == U_DASH_PUNCTUATION || type == U_CURRENCY_SYMBOL;
        }
    }
    // Signs have no vote once there are digits. "12 May 2025" has six digits against three letters
    // and is a figure; "7 Total income" is words.
    if (digits > 0) return letters <= digits ? LineContent::Figure : LineContent::Words;
    if (letters > 0 || signs == 0) return LineContent::Words;
    return amounts == signs ? LineContent::Figure : LineContent::Mark;
}

LineShape read_line_shape(const std::vector<PlacedText>& texts, const Rect& band,
                          bool right_to_left) {
    LineShape shape;
    const Edges edges = Edges{band.left, band.right}.turned(right_to_left);
    shape.left = edges.left;
    shape.right = edges.right;
    // The widest text speaks for the line, so that a small exponent or note sign does not set its
    // size and base line.
    const auto main =
        std::ranges::max_element(texts, {}, [](const PlacedText& t) { return t.room.width(); });
    shape.size = std::abs(main->run.size);
    shape.first_piece = texts.front().piece;
    shape.last_piece = texts.back().piece;
    shape.baseline = main->room.bottom + depth_of_type * shape.size;

    std::u32string text;
    std::vector<std::size_t> begins;  // of the texts in it
    std::vector<std::size_t> apart;   // those that stand further from the others than words do
    for (std::size_t i = 0; i < texts.size(); ++i) {
        if (i > 0 && are_apart(texts[i - 1], texts[i])) text += U' ';
        if (i > 0 && gap_between(texts[i - 1].room, texts[i].room) > 2 * texts[i].blank)
            apart.push_back(i);
        // Noted after the blank is added, so that each index points at the text itself and not at
        // the blank before it.
        begins.push_back(text.size());
        text += code_points(texts[i].run.text);
    }
    // Must be read before the blanks at the end are cut off.
    shape.ends_blank = !text.empty() && is_white_space(text.back());
    while (!text.empty() && is_white_space(text.back()))
        text.pop_back();
    read_looks(texts, main->run.font_flags, shape);
    if (text.empty()) return shape;
    shape.first_word = first_word_width(texts);
    shape.is_one_word = std::ranges::none_of(text, is_white_space);
    shape.content = content_of(text);
    if (shape.content == LineContent::Figure && !right_to_left)
        shape.point = find_point(texts.back());
    shape.has_leader = leads_on(text);
    if (!shape.has_leader) shape.word_gap = usual_gap(texts, shape.size);
    // Blanks in front are skipped but left in `text`, since cutting them would shift the indexes
    // in `begins`.
    const auto first = std::ranges::find_if_not(text, is_white_space);
    shape.begins_bullet = begins_with_bullet(texts.front().run, shape.is_typewritten);
    shape.number = leading_number({first, text.end()});
    const std::size_t item_text = find_item_text({first, text.end()});
    shape.begins_item = item_text > 0;
    const auto left_of = [&](const PlacedText& one) {
        return Edges{one.room.left, one.room.right}.turned(right_to_left).left;
    };
    shape.text_left = shape.left;
    shape.value_left = apart.empty() ? shape.left : left_of(texts[apart.back()]);
    std::size_t next = 0;  // the text behind the mark of an item
    if (item_text > 0) {
        const std::size_t begin = static_cast<std::size_t>(first - text.begin()) + item_text;
        // Finds the text that holds this index: with begins 0, 3 and 9, index 3 gives the second
        // text. The first entry is 0, so the subtraction cannot go below it.
        next = std::ranges::upper_bound(begins, begin) - begins.begin() - 1;
    } else if (shape.begins_bullet) {
        // Reached by bullets known only from their font. A bullet that is the sole text keeps
        // index 0.
        next = std::min<std::size_t>(1, texts.size() - 1);
    } else if (!apart.empty() && is_item_mark({first, text.begin() + begins[apart[0]]})) {
        next = apart[0];  // "2.1" may be an amount as well: only the room behind it tells
    } else if (shape.content == LineContent::Words && texts.size() > 1 &&
               content_of(texts[0].text) == LineContent::Figure &&
               gap_between(texts[0].room, texts[1].room) > 1.1 * texts[1].blank) {
        next = 1;  // in programmes, times are a column
    }
    // When mark and words share the first text, only the box of a character tells where the words
    // begin. Otherwise the text chosen above does, and without a mark the line's own edge stays.
    if (const std::size_t begin = find_item_text(texts.front().text)) {
        shape.text_left = begin_of(texts.front(), begin);
    } else if (next > 0) {
        shape.text_left = left_of(texts[next]);
    }
    read_sentence({first, text.end()}, shape);
    return shape;
}

}  // namespace orvan::pdf
