#include "letters.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>
#include <unordered_map>
#include <utility>

#include "base/text_order.h"
#include "pdf/text/word_matching.h"

namespace orvan::edit {

namespace {

using pdfobj::TextElement;

bool is_blank(char32_t c) {
    return c <= ' ' || c == 0xA0 || (c >= 0x2000 && c <= 0x200A) || c == 0x202F || c == 0x3000;
}

// One character of a text, without the differences that reading it may have made.
struct DrawnLetter {
    char32_t character = 0;
    std::size_t place = 0;  // in the text, or among the elements
    bool operator==(const DrawnLetter& other) const { return character == other.character; }
};

void add_letter(std::vector<DrawnLetter>& letters, char32_t c, std::size_t place) {
    static constexpr std::u32string_view ligatures[] = {U"ff", U"fi", U"fl", U"ffi", U"ffl"};
    if (is_blank(c)) return;
    if (c == 0xAD || c == 0x2010 || c == 0x2011) c = '-';
    if (c >= 0xFB00 && c <= 0xFB04) {
        for (const char32_t part : ligatures[c - 0xFB00])
            letters.push_back({part, place});
    } else {
        letters.push_back({c, place});
    }
}

std::vector<DrawnLetter> letters_of(std::u32string_view text) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < text.size(); ++i)
        add_letter(letters, text[i], i);
    return letters;
}

std::vector<DrawnLetter> letters_of(const std::vector<TextElement>& elements,
                                    const pdfobj::FontCodes& font) {
    std::vector<DrawnLetter> letters;
    for (std::size_t i = 0; i < elements.size(); ++i) {
        if (!elements[i].is_letter) continue;
        for (const char32_t c : font.text(elements[i].code))
            add_letter(letters, c, i);
    }
    return letters;
}

// Closer letters belong to one word.
bool is_word_gap(const TextElement& element) {
    return !element.is_letter && element.gap < -150;
}

// The letter that a text begins with, and how many characters it stands for.
struct Written {
    std::optional<std::uint32_t> code;
    std::size_t length = 1;
};

Written next_letter(const pdfobj::FontCodes& font, std::u32string_view text) {
    if (is_blank(text[0])) return {font.code_of(U" ")};
    for (std::size_t length = std::min(text.size(), font.longest_text); length > 0; --length) {
        if (const auto code = font.code_of(text.substr(0, length))) return {code, length};
    }
    return {};
}

// What a gap between words measures where there is no letter for it, in ems.
double blank_among(const std::vector<TextElement>& elements) {
    std::vector<double> gaps;
    for (const TextElement& element : elements) {
        if (is_word_gap(element)) gaps.push_back(-element.gap / 1000);
    }
    if (gaps.empty()) return usual_blank;
    const auto middle = gaps.begin() + static_cast<std::ptrdiff_t>(gaps.size() / 2);
    std::ranges::nth_element(gaps, middle);
    return *middle;
}

// Some programs tell no true widths, and put every letter in its place with a gap behind it. What
// is written between such letters needs the same gaps.
void add_gaps_like(const std::vector<TextElement>& old_letters, std::vector<TextElement>& letters) {
    constexpr double least = 100;  // more than any pair of letters is moved together
    std::unordered_map<std::uint32_t, double> gaps;
    std::vector<double> all;
    std::size_t count = 0;
    for (std::size_t i = 0; i < old_letters.size(); ++i) {
        if (!old_letters[i].is_letter) continue;
        ++count;
        const bool has_gap = i + 1 < old_letters.size() && old_letters[i + 1].gap > least;
        if (!has_gap) continue;
        gaps[old_letters[i].code] = old_letters[i + 1].gap;
        all.push_back(old_letters[i + 1].gap);
    }
    if (all.size() < 3 || 2 * all.size() < count) return;
    const auto middle = all.begin() + static_cast<std::ptrdiff_t>(all.size() / 2);
    std::ranges::nth_element(all, middle);
    std::vector<TextElement> spaced;
    for (const TextElement& letter : letters) {
        spaced.push_back(letter);
        if (!letter.is_letter) continue;
        const auto known = gaps.find(letter.code);
        spaced.push_back({.gap = known == gaps.end() ? *middle : known->second});
    }
    letters = std::move(spaced);
}

// Letters that take as much room as those that stood there, such as other digits, get the same
// gaps: then nothing beside them moves.
std::vector<TextElement> with_gaps_of(std::span<const TextElement> gone,
                                      std::vector<TextElement> letters,
                                      const pdfobj::FontCodes& font) {
    double lacking = 0;
    for (const TextElement& element : gone)
        lacking += element.is_letter ? font.width(element.code) : 0;
    for (const TextElement& element : letters)
        lacking -= element.is_letter ? font.width(element.code) : 0;
    const bool are_as_many = std::ranges::count(gone, true, &TextElement::is_letter) ==
                             std::ranges::count(letters, true, &TextElement::is_letter);
    if (!are_as_many || std::abs(lacking) > 1e-4) return letters;
    std::erase_if(letters, [](const TextElement& element) { return !element.is_letter; });
    auto next = letters.begin();
    std::vector<TextElement> placed(gone.begin(), gone.end());
    for (TextElement& element : placed) {
        if (element.is_letter) element = *next++;
    }
    return placed;
}

// In any order.
bool have_same_letters(std::vector<DrawnLetter> a, std::vector<DrawnLetter> b) {
    std::ranges::sort(a, {}, &DrawnLetter::character);
    std::ranges::sort(b, {}, &DrawnLetter::character);
    return a == b;
}

// The words of a text, the last one first.
std::u32string words_turned_round(std::u32string_view text) {
    std::u32string turned;
    for (std::size_t end = text.size(); end > 0;) {
        const bool is_gap = is_blank(text[end - 1]);
        std::size_t begin = end;
        while (begin > 0 && is_blank(text[begin - 1]) == is_gap)
            --begin;
        turned += text.substr(begin, end - begin);
        end = begin;
    }
    return turned;
}

// Whether the letters show a row of numbers that is read from the right: each of them runs to the
// right all the same.
bool show_numbers_from_right(const std::vector<TextElement>& elements,
                             const pdfobj::FontCodes& font, std::u32string_view text) {
    if (!font.is_known() || visual_order(text) != text) return false;
    const std::vector<DrawnLetter> shown = letters_of(elements, font);
    return shown != letters_of(text) && shown == letters_of(words_turned_round(text));
}

// The elements that show the letters of a text, which `read` lists. Empty when nobody can tell.
std::vector<DrawnLetter> find_letters(const std::vector<TextElement>& elements,
                                      const pdfobj::FontCodes& font, std::u32string_view text,
                                      const std::vector<DrawnLetter>& read) {
    std::vector<DrawnLetter> shown = letters_of(elements, font);
    if (shown == read) return shown;
    // Text that runs to the left is read in another order than it is drawn.
    if (visual_order(text) != text || have_same_letters(read, shown)) return {};
    return shown.size() == read.size() ? shown : std::vector<DrawnLetter>();
}

// Where the letters of a text are among the elements that show it.
class LetterPlaces {
  public:
    LetterPlaces(const ShownText& text, const pdfobj::FontCodes& font)
        : count_(text.letters.size()), places_(text.text.size()) {
        const std::vector<DrawnLetter> read = letters_of(text.text);
        if (!font.is_known()) return;
        const std::vector<DrawnLetter> shown = find_letters(text.letters, font, text.text, read);
        is_known_ = !shown.empty();
        for (std::size_t i = 0; i < shown.size(); ++i) {
            std::optional<Place>& place = places_[read[i].place];
            if (!place) place = Place{shown[i].place, shown[i].place};
            place->last = shown[i].place;
        }
    }

    bool is_known() const { return is_known_; }

    // Whether both belong to one letter, which stays or goes as a whole.
    bool is_within_letter(std::size_t at) const {
        return at > 0 && at < places_.size() && places_[at - 1] && places_[at] &&
               places_[at - 1]->last >= places_[at]->first;
    }

    // The element that a character begins with; the last of all for a blank.
    std::size_t element_of(std::size_t character) const {
        const bool has_place = character < places_.size() && places_[character];
        return has_place ? places_[character]->first : count_;
    }

    // The elements of a part of the text. The blanks at its ends belong to it, and so does what
    // stands in front of all letters, or behind them, when it `begins` or `ends` the new text too.
    ElementRange elements_of(std::size_t begin, std::size_t end, bool begins, bool ends) const {
        ElementRange range{0, count_};
        const bool takes_front = (begin == 0 && begins) || !places_[begin];
        if (takes_front) {
            for (std::size_t i = begin; i-- > 0;) {
                if (!places_[i]) continue;
                range.begin = places_[i]->last + 1;
                break;
            }
        } else {
            range.begin = places_[begin]->first;
        }
        const bool takes_back = (end == places_.size() && ends) || !places_[end - 1];
        if (takes_back) {
            for (std::size_t i = end; i < places_.size(); ++i) {
                if (!places_[i]) continue;
                range.end = places_[i]->first;
                break;
            }
        } else {
            range.end = places_[end - 1]->last + 1;
        }
        return range;
    }

  private:
    struct Place {
        std::size_t first = 0;
        std::size_t last = 0;
    };
    const std::size_t count_;
    std::vector<std::optional<Place>> places_;  // none for a blank
    bool is_known_ = false;
};

// The cells of a row that one text draws, as they get new letters. Numbers keep their right edge
// and words their left one, and the gaps between the cells give way.
class Cells {
  public:
    Cells(const ShownText& old, const pdfobj::FontCodes& font) : old_(old), places_(old, font) {}

    // Notes those that begin among these old letters, which are kept from this place on or go.
    void begin_in(ElementRange letters, std::size_t place, bool are_kept) {
        for (std::size_t i = 0; i < old_.stops.size(); ++i) {
            const std::size_t begin = places_.element_of(old_.stops[i]);
            if (begin < letters.begin || begin >= letters.end) continue;
            const std::size_t next = i + 1 < old_.stops.size() ? old_.stops[i + 1] : npos;
            Cell cell{place + (are_kept ? begin - letters.begin : 0), 0,
                      is_number(std::u32string_view(old_.text).substr(old_.stops[i],
                                                                      next - old_.stops[i]))};
            // What was put right in front of it belongs to it.
            if (begin == letters.begin && joined_) {
                cell.begin = joined_->begin;
                cell.growth = joined_->growth;
                cells_.back().growth -= joined_->growth;
            }
            cells_.push_back(cell);
        }
        joined_.reset();
    }

    void grow(std::size_t place, double by, bool joins_next) {
        cells_.back().growth += by;
        if (joins_next) joined_ = Cell{place, by};
    }

    void keep_places(std::vector<TextElement>& letters, const pdfobj::GraphicsState& state) const {
        for (std::size_t i = cells_.size(); i-- > 1;) {
            const Cell& before = cells_[i - 1];
            narrow_gap(letters, cells_[i].begin,
                       (before.is_number ? 0 : before.growth) +
                           (cells_[i].is_number ? cells_[i].growth : 0),
                       state);
        }
    }

  private:
    struct Cell {
        std::size_t begin = 0;  // among the new letters
        double growth = 0;      // in text space
        bool is_number = false;
    };
    static constexpr std::size_t npos = std::u32string_view::npos;

    static bool is_number(std::u32string_view text) {
        return std::ranges::none_of(text,
                                    [](char32_t c) { return u_isalpha(static_cast<UChar32>(c)); });
    }

    // The one in front of this place, unless hardly anything would be left of it.
    static void narrow_gap(std::vector<TextElement>& letters, std::size_t place, double by,
                           const pdfobj::GraphicsState& state) {
        constexpr double least_gap = 0.5;  // ems
        const double em = state.font_size * state.scale;
        if (em == 0 || by == 0) return;
        double gap = 0;  // some programs fill it with blanks
        for (std::size_t i = place; i-- > 0;) {
            if (letters[i].is_letter && !edit::is_blank(letters[i], *state.font)) break;
            gap += advance_of(letters[i], state);
        }
        if ((gap - by) / em < least_gap) return;
        letters.insert(letters.begin() + static_cast<std::ptrdiff_t>(place),
                       {.gap = by / em * 1000});
    }

    const ShownText& old_;
    const LetterPlaces places_;
    std::vector<Cell> cells_{1};
    std::optional<Cell> joined_{};  // new letters that the next ones follow without a blank
};

}  // namespace

bool is_blank(const TextElement& element, const pdfobj::FontCodes& font) {
    if (!element.is_letter) return is_word_gap(element);
    const std::u32string& text = font.text(element.code);
    return text.size() == 1 && is_blank(text[0]);
}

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
    const std::u32string ordered = visual_order(text);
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
    return width > 0.1 && width < 0.7 ? width : usual_blank;
}

double hanging_blank(const std::vector<TextElement>& letters, const pdfobj::GraphicsState& state) {
    double width = 0;
    for (std::size_t i = letters.size(); i-- > 0;) {
        if (letters[i].is_letter && !is_blank(letters[i], *state.font)) break;
        width += advance_of(letters[i], state);
    }
    return width;
}

std::vector<TextElement> write_letters(std::u32string_view text, const pdfobj::GraphicsState& state,
                                       double blank, bool right_to_left) {
    const pdfobj::FontCodes& font = *state.font;
    const std::u32string ordered = visual_order(text, right_to_left);
    std::vector<TextElement> elements;
    for (std::u32string_view rest = ordered; !rest.empty();) {
        const Written letter = next_letter(font, rest);
        if (letter.code) {
            elements.push_back({.is_letter = true, .code = *letter.code});
        } else if (is_blank(rest[0])) {
            elements.push_back({.gap = -blank * 1000});
        }
        // Word spacing passes over all codes but one.
        const bool is_spaced = letter.code && font.is_word_space(*letter.code);
        if (is_blank(rest[0]) && !is_spaced && state.word_spacing != 0 && state.font_size != 0) {
            elements.push_back({.gap = -state.word_spacing / state.font_size * 1000});
        }
        rest.remove_prefix(letter.length);
    }
    return elements;
}

std::vector<TextPart> divide_text(const ShownText& old, std::u32string_view new_text,
                                  const pdfobj::FontCodes& font) {
    const std::u32string_view old_text = old.text;
    const LetterPlaces letters(old, font);
    if (!letters.is_known() || new_text.empty()) return {{0, new_text.size(), std::nullopt}};

    // Lines are set again and again in parts of what they were.
    std::vector<std::size_t> places(new_text.size());
    const std::size_t whole = old_text.find(new_text);
    if (whole == old_text.npos) {
        places = pdf::match_words(old_text, new_text);
    } else {
        std::iota(places.begin(), places.end(), whole);
    }
    std::vector<TextPart> parts;
    const auto add_new = [&](std::size_t begin, std::size_t end) {
        if (begin == end) return;
        if (parts.empty() || parts.back().kept) parts.push_back({begin, end, std::nullopt});
        parts.back().end = end;
    };
    for (std::size_t begin = 0, end = 0; begin < places.size(); begin = end) {
        end = begin + 1;
        const bool is_kept = places[begin] != pdf::is_new;
        while (end < places.size() &&
               (is_kept ? places[end] == places[end - 1] + 1 : places[end] == pdf::is_new)) {
            ++end;
        }
        std::size_t first = begin;
        std::size_t last = is_kept ? end : begin;
        while (first < last && letters.is_within_letter(places[first]))
            ++first;
        while (first < last && letters.is_within_letter(places[last - 1] + 1))
            --last;
        add_new(begin, first);
        if (first < last) {
            parts.push_back({first, last,
                             letters.elements_of(places[first], places[last - 1] + 1, first == 0,
                                                 last == new_text.size())});
        }
        add_new(last, end);
    }
    return parts;
}

bool can_write(const std::vector<TextPart>& parts, std::u32string_view text,
               const pdfobj::FontCodes& font, std::size_t begin, std::size_t end) {
    return std::ranges::all_of(parts, [&](const TextPart& part) {
        const std::size_t first = std::max(part.begin, begin);
        const std::size_t last = std::min(part.end, end);
        return part.kept || first >= last || covers(font, text.substr(first, last - first));
    });
}

std::vector<TextElement> rewrite_letters(const ShownText& old, std::u32string_view new_text,
                                         const pdfobj::GraphicsState& state, bool right_to_left) {
    if (new_text == old.text) return old.letters;
    if (show_numbers_from_right(old.letters, *state.font, old.text)) {
        return rewrite_letters({old.letters, words_turned_round(old.text)},
                               words_turned_round(new_text), state, false);
    }
    const double blank = blank_among(old.letters);
    const std::vector<TextPart> parts = divide_text(old, new_text, *state.font);
    std::vector<TextElement> elements;
    Cells cells(old, *state.font);
    std::size_t end = 0;  // of the old letters that have been looked at
    for (std::size_t i = 0; i < parts.size(); ++i) {
        const TextPart& part = parts[i];
        if (part.kept) {
            cells.begin_in(*part.kept, elements.size(), true);
            const auto begin = old.letters.begin();
            elements.insert(elements.end(), begin + static_cast<std::ptrdiff_t>(part.kept->begin),
                            begin + static_cast<std::ptrdiff_t>(part.kept->end));
            end = part.kept->end;
            continue;
        }
        const std::size_t next =
            i + 1 < parts.size() ? parts[i + 1].kept->begin : old.letters.size();
        const std::span gone = std::span(old.letters).subspan(end, std::max(next, end) - end);
        const std::u32string_view text = new_text.substr(part.begin, part.end - part.begin);
        // A part of a number runs to the right, signs at its ends included.
        const bool turns_round = parts.size() == 1 || visual_order(text) != text;
        std::vector<TextElement> letters =
            write_letters(text, state, blank, right_to_left && turns_round);
        if (parts.size() > 1) add_gaps_like(old.letters, letters);
        if (!gone.empty()) letters = with_gaps_of(gone, std::move(letters), *state.font);
        double growth = advance_of(letters, state);
        for (const TextElement& element : gone)
            growth -= advance_of(element, state);
        cells.begin_in({end, next}, elements.size(), false);
        cells.grow(elements.size(), growth, !is_blank(text.back()));
        elements.insert(elements.end(), letters.begin(), letters.end());
    }
    cells.keep_places(elements, state);
    return elements;
}

}  // namespace orvan::edit
