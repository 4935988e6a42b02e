/*
 * Writes text as letters of a font, and traces drawn letters back to the characters that they
 * show, so that an edit can leave unchanged ones as they are drawn. read_line pairs elements with
 * characters, find_kept matches the new text with the old and gives up matches that cannot stand
 * alone, and rewrite_letters copies what is kept and has write_letters make the rest. Characters
 * that the font lacks are dropped there without notice, so covers or can_write has to be asked
 * before. Elements run from left to right on the page, texts in the order in which they are read.
 */
#include "letters.h"

#include <algorithm>
#include <numeric>
#include <optional>

#include "base/text_order.h"
#include "pdf/text/page_model.h"
#include "pdf/text/search/word_matching.h"

namespace orvan::edit {

using pdf::is_new;
using pdfobj::TextElement;

namespace {

// Closer letters belong to one word.
bool is_word_gap(const TextElement& element) {
    // Gaps are in thousandths of an em and lead on when they are negative: -200 leaves 0.2 em and
    // parts words, -150 does not yet.
    return !element.is_letter && element.gap < -150;
}

// The letter that a text begins with, and how many characters it stands for.
struct Written {
    std::optional<std::uint32_t> code;
    // Stays 1 when no letter is found, so that loops over the text still get on.
    std::size_t length = 1;
};

// Needs a text that is not empty. The longest match wins: if the font has a letter for "fi", "fin"
// gives that one with length 2, not the letter for "f".
Written next_letter(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (text[0] == U'\uFFFD')
        return {};  // nobody can read it, so only that which is there shows it
    for (std::size_t length = std::min(text.size(), font.longest_text); length > 0; --length) {
        if (const auto code = font.code_of(text.substr(0, length))) return {code, length};
    }
    // Special blanks are written with the font's plain space. If it has none, the code stays empty
    // and write_letters makes a gap.
    if (is_blank(text[0])) return {font.code_of(U" ")};
    return {};
}

}  // namespace

bool is_blank(char32_t c) {
    return c <= ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x3000;
}

bool is_blank(const TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return is_word_gap(element);
    const std::u32string& text = font.text(element.code);
    return text.size() == 1 && is_blank(text[0]);
}

// Pairs codes and characters by their order alone, so their counts must agree, with blanks or else
// without them. When "ab c" is drawn as a, b, a gap and c, three codes face four characters;
// without the blank both sides have three. One code that stands for two characters leaves them
// unequal, and the answer is empty. A code that is drawn twice is listed twice.
std::vector<std::pair<std::uint32_t, char32_t>> unnamed_letters(
    const std::vector<TextElement>& elements, const pdfobj::FontCodes& font,
    std::u32string_view text) {
    std::vector<std::uint32_t> all;
    std::vector<std::uint32_t> drawn;
    for (const TextElement& element : elements) {
        if (!element.is_letter) continue;
        all.push_back(element.code);
        if (!is_blank(element, font)) drawn.push_back(element.code);
    }
    // Text that runs to the left is read in another order than it is drawn.
    if (!font.is_known() || visual_order(text) != text) return {};
    std::u32string characters(text);
    if (all.size() != text.size()) {
        std::erase_if(characters, [](char32_t c) { return is_blank(c); });
        if (drawn.size() != characters.size()) return {};
        all = std::move(drawn);
    }
    std::vector<std::pair<std::uint32_t, char32_t>> letters;
    for (std::size_t i = 0; i < all.size(); ++i) {
        if (font.text(all[i]).empty()) letters.emplace_back(all[i], characters[i]);
    }
    return letters;
}

bool covers(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (!font.is_known()) return false;
    // Composed and put in page order as in write_letters, so that the same letters are looked up.
    const std::u32string ordered = visual_order(composed(text));
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (!letter.code && !is_blank(rest[0])) return false;
        rest.remove_prefix(letter.length);
    }
    return true;
}

double natural_blank(const pdfobj::FontCodes& font) {
    const std::optional<std::uint32_t> code = font.code_of(U" ");
    const double width = code ? font.width(*code) : 0;
    // A space of 0.25 em is taken as it is; one of no width, or of 0.9 em, gives way to the usual
    // 0.3.
    return width > 0.1 && width < widest_blank ? width : usual_blank;
}

// Takes the smallest room before any letter but the first, as only that much is common to all.
// Gaps of -50 and -80 count as -50; two letters without a gap between them make it zero. Letters
// that are drawn closer together do not make it negative, but the spacing of the state is added as
// it is.
double letter_spacing(const std::vector<TextElement>& word, const pdfobj::GraphicsState& state) {
    std::optional<double> least;
    for (std::size_t i = 1; i < word.size(); ++i) {
        if (!word[i].is_letter) continue;
        const double room = word[i - 1].is_letter ? 0 : advance_of(word[i - 1], state);
        least = std::min(least.value_or(room), room);
    }
    return state.char_spacing * state.scale + std::max(least.value_or(0), 0.0);
}

// Adds up from the end of reading to the first letter that is not blank. Narrow gaps on the way
// count too, and letters that are all blank give their whole width.
double hanging_blank(const std::vector<TextElement>& letters, const pdfobj::GraphicsState& state,
                     bool right_to_left) {
    double width = 0;
    for (std::size_t i = 0; i < letters.size(); ++i) {
        const TextElement& element = letters[right_to_left ? i : letters.size() - 1 - i];
        if (element.is_letter && !is_blank(element, *state.font)) break;
        width += advance_of(element, state);
    }
    return width;
}

std::vector<TextElement> write_letters(std::u32string_view text, const pdfobj::GraphicsState& state,
                                       double blank, bool right_to_left) {
    const pdfobj::FontCodes& font = *state.font;
    // Composing comes first: the font may have an accented letter as one, but not the accent by
    // itself.
    const std::u32string ordered = visual_order(composed(text), right_to_left);
    std::vector<TextElement> elements;
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (letter.code) {
            elements.push_back({.is_letter = true, .code = *letter.code});
        } else if (is_blank(rest[0])) {
            // 0.3 em becomes -300, which is_word_gap takes for a blank when the text is read
            // again.
            elements.push_back({.gap = -blank * 1000});
        }
        rest.remove_prefix(letter.length);
    }
    return elements;
}

namespace {

// What draws one character, with the gaps behind it.
struct DrawnCharacter {
    // Where one letter draws "fi", the f has it and the i has nothing.
    std::vector<TextElement> elements{};
    bool is_in_ligature = false;  // with the one before it, or its accent
};

// One character of a text, without the differences that reading it may have made.
struct DrawnLetter {
    char32_t character = 0;
    std::size_t place = 0;  // on the line, or among the elements
    // Places are not compared: one list counts them on the line, the other among the elements.
    bool operator==(const DrawnLetter& other) const { return character == other.character; }
};

// Brings both sides to one form, so that they can be counted and compared. Blanks are left out
// because they may be letters, gaps or both. Hyphens become one character, a bracket and its
// mirror image the lower of the two, and a Latin ligature its separate letters, all with the place
// of the one that draws them.
void add_letter(std::vector<DrawnLetter>& letters, char32_t c, std::size_t place) {
    if (is_blank(c)) return;
    if (c == 0xAD || c == 0x2010 || c == 0x2011) c = '-';
    if (c >= 0xFB00 && c <= 0xFB04) {
        for (const char32_t part : pdfobj::spelled_out({c}))
            letters.push_back({part, place});
        return;
    }
    // Brackets are turned round where text runs to the left.
    const std::u32string parts = without_joining(std::min(c, mirrored(c)));
    for (std::size_t i = parts.size(); i-- > 0;)
        letters.push_back({parts[i], place});
}

std::vector<DrawnLetter> letters_of(std::u32string_view text,
                                    const std::vector<std::size_t>& places) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < places.size(); ++i)
        add_letter(letters, text[places[i]], i);
    return letters;
}

// Of which the font does not say what it is.
constexpr char32_t nameless = 0;

std::vector<DrawnLetter> letters_of(const std::vector<TextElement>& elements,
                                    const pdfobj::FontCodes& font) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (!elements[i].is_letter) continue;
        const std::u32string& text = font.text(elements[i].code);
        // Still takes up a place in the count, so that the letters behind it meet their own
        // characters.
        if (text.empty()) letters.push_back({nameless, i});
        for (const std::size_t place : places_on_page(text, false))
            add_letter(letters, text[place], i);
    }
    return letters;
}

// What a gap between words measures where there is no letter for it, in ems.
double blank_among(const std::vector<TextElement>& elements, const pdfobj::FontCodes& font) {
    std::vector<double> gaps;
    for (const TextElement& element : elements) {
        const double gap = -element.gap / 1000;
        if (!element.is_letter && is_blank(element, font) && gap < widest_blank)
            gaps.push_back(gap);
    }
    // The middle gap, or the lower of two middle ones, so that a single stretched blank does not
    // set the width for new ones.
    return gaps.empty() ? usual_blank : pdf::nth_of(gaps, (gaps.size() - 1) / 2);
}

// A blank is as wide as the words beside it ask for, or the cells: it stays with one of them.
void drop_lone_blanks(std::vector<std::size_t>& kept, std::u32string_view old_text,
                      std::u32string_view new_text) {
    // Compares with the matches as they were, so that giving up one blank does not take the next
    // with it. If "a b" becomes "x y", the blank has lost both neighbours and is written anew; in
    // "a y" it stays with the a.
    const std::vector<std::size_t> matched = kept;
    for (std::size_t i = 0; i < kept.size(); ++i) {
        if (matched[i] == is_new || !is_blank(new_text[i])) continue;
        const std::size_t place = matched[i];
        const bool stays_behind = i == 0 ? place == 0 : place > 0 && matched[i - 1] == place - 1;
        const bool stays_before =
            i + 1 == kept.size() ? place + 1 == old_text.size() : matched[i + 1] == place + 1;
        if (!stays_behind && !stays_before) kept[i] = is_new;
    }
}

// Letters that join are drawn as those beside them ask for it: their words stay or go as a whole.
void keep_whole_words(std::vector<std::size_t>& kept, std::u32string_view old_text,
                      std::u32string_view new_text) {
    // The check of the range also serves callers that ask for the place before 0, which wraps
    // round to a huge number.
    const auto joins = [](std::u32string_view text, std::size_t i) {
        return i < text.size() && joins_others(text[i]);
    };
    for (std::size_t begin = 0, end = 0; begin < kept.size(); begin = end) {
        end = begin + 1;
        if (!joins(new_text, begin)) continue;
        while (joins(new_text, end) || (end < new_text.size() && is_mark(new_text[end])))
            ++end;
        const std::size_t old_begin = kept[begin];
        // The old word must begin and end where the new one does, and its letters must follow each
        // other without a break. One letter added to a joined word therefore has all of it written
        // anew.
        bool is_whole = old_begin != is_new && !joins(old_text, old_begin - 1) &&
                        !joins(old_text, kept[end - 1] + 1);
        for (std::size_t i = begin; i < end && is_whole; ++i)
            is_whole = kept[i] == old_begin + i - begin;
        if (!is_whole) std::fill(kept.begin() + begin, kept.begin() + end, is_new);
    }
}

std::vector<std::size_t> find_kept(const std::vector<DrawnCharacter>& old,
                                   std::u32string_view old_text, std::u32string_view new_text) {
    std::vector<std::size_t> kept(new_text.size(), is_new);
    // Without a reading of the old letters everything is new.
    if (old.empty()) return kept;
    // Lines are set again and again in parts of what they were.
    const std::size_t whole = old_text.find(new_text);
    if (whole == old_text.npos) {
        // What is blank at the end stays there: it may be drawn wider than it is read.
        std::size_t end = new_text.size();
        for (std::size_t old_end = old_text.size(); old_end > 0 && end > 0 &&
                                                    is_blank(old_text[old_end - 1]) &&
                                                    is_blank(new_text[end - 1]);)
            kept[--end] = --old_end;
        // Matches only what stands before the blanks paired above. From "ab " to "abc ", the last
        // blank keeps place 2, and "ab" is compared with "abc".
        const std::vector<std::size_t> others = pdf::match_words(
            old_text.substr(0, old_text.size() - (new_text.size() - end)), new_text.substr(0, end));
        std::ranges::copy(others, kept.begin());
    } else {
        std::iota(kept.begin(), kept.end(), whole);
    }
    drop_lone_blanks(kept, old_text, new_text);
    keep_whole_words(kept, old_text, new_text);
    // A ligature stays or goes as a whole.
    for (std::size_t i = 0; i < kept.size(); ++i) {
        // Forwards, a later character of a ligature falls when the one before it is not kept right
        // in front of it, and takes those behind it along.
        if (kept[i] == is_new || !old[kept[i]].is_in_ligature) continue;
        if (i == 0 || kept[i - 1] != kept[i] - 1) kept[i] = is_new;
    }
    for (std::size_t i = kept.size(); i-- > 0;) {
        const std::size_t next = kept[i] + 1;
        // Backwards, a character falls when the rest of its ligature is missing. If "ffi" is one
        // letter and the new text has "ffx", the second f goes for want of the i, then the first
        // for want of the second.
        if (kept[i] == is_new || next == old.size() || !old[next].is_in_ligature) continue;
        if (i + 1 == kept.size() || kept[i + 1] != next) kept[i] = is_new;
    }
    return kept;
}

struct DrawnLine {
    std::vector<DrawnCharacter> characters{};  // one for each of the text
    std::vector<std::size_t> places{};         // of them, as they stand from left to right
    bool right_to_left = false;
    std::size_t differing = 0;  // letters that the font calls otherwise
};

// Also false for a place before 0 that has wrapped round, as read_line may ask.
bool has_accent(std::u32string_view text, std::size_t letter) {
    return letter < text.size() && letter + 1 < text.size() && is_mark(text[letter + 1]);
}

// Empty when nobody can tell.
DrawnLine read_line(const ShownText& text, const pdfobj::FontCodes& font, bool right_to_left) {
    DrawnLine line{{}, places_on_page(text.text, right_to_left), right_to_left};
    const std::vector<DrawnLetter> read = letters_of(text.text, line.places);
    const std::vector<DrawnLetter> shown = letters_of(text.letters, font);
    // Both lists run from left to right and are paired by position, so with different counts no
    // pair could be relied on.
    if (shown.size() != read.size() || shown.empty()) return {};
    line.characters.resize(text.text.size());
    std::vector<std::size_t> owners(text.letters.size(), is_new);
    std::vector<std::size_t> ends(text.letters.size());  // on the line, behind all that it shows
    for (std::size_t i = 0; i < shown.size(); ++i) {
        std::size_t& owner = owners[shown[i].place];
        // A letter belongs to the first, in reading order, of the characters that it shows. For
        // "fi" as one letter at the start, the owner is 0 and the end is 2.
        owner = std::min(owner, line.places[read[i].place]);
        ends[shown[i].place] = read[i].place + 1;
    }
    for (std::size_t i = 0; i < shown.size(); ++i) {
        const std::size_t own = line.places[read[i].place];
        // An accent counts as part of a ligature with its letter even when it is drawn by itself,
        // so neither is kept without the other.
        line.characters[own].is_in_ligature =
            owners[shown[i].place] != own || has_accent(text.text, own - 1);
        line.differing += shown[i] != read[i] && shown[i].character != nameless;
    }
    // Hands every element to one character. A letter goes to its owner, and a narrow gap stays
    // with the character before it unless an accented letter or a blank follows. In "ab c" drawn
    // as a, b, a gap of -250 and c, that gap becomes the blank at place 2.
    std::size_t own = line.places.front();  // the present character
    std::size_t next = 0;                   // behind it, and behind those of its ligature
    for (std::size_t i = 0; i < owners.size(); ++i) {
        if (owners[i] != is_new) {
            own = owners[i];
            next = ends[i];
        } else if (next < line.places.size() && has_accent(text.text, line.places[next])) {
            own = line.places[next];
        } else if (next < line.places.size() && is_blank(text.text[line.places[next]])) {
            // What a blank was made wider by may stand in front of it.
            const auto following = std::ranges::find_if(
                text.letters.begin() + i, text.letters.end(), &TextElement::is_letter);
            if (is_blank(text.letters[i], font)) {
                own = line.places[next++];
            } else if (following != text.letters.end() && is_blank(*following, font)) {
                // The place is not used up yet: the letter for the blank is still to come and
                // joins the same character.
                own = line.places[next];
            }
        }
        line.characters[own].elements.push_back(text.letters[i]);
    }
    return line;
}

// Some texts are read the other way than the line around them.
DrawnLine read_line(const ShownText& text, const pdfobj::FontCodes& font) {
    if (!font.is_known()) return {};
    DrawnLine line = read_line(text, font, text.right_to_left);
    if (!line.characters.empty() && line.differing == 0) return line;
    DrawnLine other = read_line(text, font, !text.right_to_left);
    // On a tie the direction of the text around stands. Letters without a name do not count as
    // differing, so they decide nothing.
    const bool is_better =
        !other.characters.empty() && (line.characters.empty() || other.differing < line.differing);
    return is_better ? other : line;
}

}  // namespace

// One width for each character, in reading order. The width of a ligature counts for its first
// character, as the others have no elements.
std::vector<double> widths_of(const ShownText& text, const pdfobj::GraphicsState& state) {
    std::vector<double> widths;
    for (const DrawnCharacter& character : read_line(text, *state.font).characters)
        widths.push_back(advance_of(character.elements, state));
    return widths;
}

std::vector<std::size_t> find_kept(const ShownText& old, std::u32string_view new_text,
                                   const pdfobj::FontCodes& font) {
    return find_kept(read_line(old, font).characters, old.text, new_text);
}

// Looks at each run of new characters as a whole, since a letter with its accent, or a ligature,
// may be in the font when its parts are not. Kept characters are not asked about, and an empty
// range passes.
bool can_write(const std::vector<std::size_t>& kept, std::u32string_view text,
               const pdfobj::FontCodes& font, std::size_t begin, std::size_t end) {
    for (std::size_t next = begin; begin < end; begin = next) {
        next = begin + 1;
        if (kept[begin] != is_new) continue;
        while (next < end && kept[next] == is_new)
            ++next;
        if (!covers(font, text.substr(begin, next - begin))) return false;
    }
    return true;
}

std::vector<TextElement> rewrite_letters(const ShownText& old, std::u32string_view new_text,
                                         const pdfobj::GraphicsState& state, bool right_to_left) {
    const pdfobj::FontCodes& font = *state.font;
    const DrawnLine line = read_line(old, font);
    // The old letters fit better when read the other way, so the new text is laid out that way
    // too. Otherwise kept letters would come back in reversed order.
    const bool is_turned = !line.characters.empty() && line.right_to_left != old.right_to_left;
    const std::vector<std::size_t> kept = find_kept(line.characters, old.text, new_text);
    const double blank = blank_among(old.letters, font);
    std::vector<TextElement> elements;
    for (const DirectedPart& part : parts_on_page(new_text, right_to_left != is_turned)) {
        std::vector<std::vector<TextElement>> stretches;
        for (std::size_t begin = part.begin, end = 0; begin < part.end; begin = end) {
            end = begin + 1;
            if (kept[begin] != is_new) {
                // Copied with its gaps, even if the font gives the letter another meaning or none.
                stretches.push_back(line.characters[kept[begin]].elements);
                continue;
            }
            while (end < part.end && kept[end] == is_new)
                ++end;
            // Only neighbouring new characters are written together, with blanks as wide as the
            // old ones where the font has no space.
            stretches.push_back(
                write_letters(new_text.substr(begin, end - begin), state, blank, part.runs_left));
        }
        // Stretches were gathered in reading order and have to go from left to right. Only their
        // order is turned, as the elements inside each already stand that way.
        if (part.runs_left) std::ranges::reverse(stretches);
        for (const std::vector<TextElement>& letters : stretches)
            elements.insert(elements.end(), letters.begin(), letters.end());
    }
    return elements;
}

}  // namespace orvan::edit
