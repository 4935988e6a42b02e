#include "altered_print.h"

#include <unicode/regex.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>

#include "base/unicode.h"
#include "letter_shapes.h"

namespace orvan::pdf {

namespace {

using Kind = morvel::LaterAddition::Kind;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

// Each letter makes way for the colour that stands beside it.
Image without_letters(Image picture, std::span<const PrintedLine> lines) {
    for (const PrintedLine& line : lines) {
        for (const PrintedLetter& letter : line) {
            const PixelBox seen = widened(letter.box, 1).intersected(area_of(picture));
            for (const Pixel& pixel : pixels_in(seen)) {
                std::copy_n(colours_at(picture, {seen.left, seen.top}), 3,
                            colours_at(picture, pixel));
            }
        }
    }
    return picture;
}

// A difference that nobody overlooks, of 255.
constexpr int strong_step = 64;

// How much of the ink differs now, and how much there is.
struct Ink {
    int changed = 0, all = 0;

    template <typename Test>
    Ink(const morvel::PartOfPage& page, const PixelBox& place, const Test& is_ink) {
        for (const Pixel& pixel : pixels_in(place))
            if (is_ink(pixel))
                ++all, changed += differ_at(page.before, page.after, pixel, strong_step);
    }
};

// Points and lines are made to write on.
bool is_in_word(const PrintedLetter& letter) {
    return u_isalnum(static_cast<UChar32>(letter.code)) != 0;
}

bool is_digit(const PrintedLetter& letter) {
    return U'0' <= letter.code && letter.code <= U'9';
}

// Without a quarter on each side.
PixelBox middle_of(const PixelBox& box) {
    const int x = box.width() / 4, y = box.height() / 4;
    return {box.left + x, box.top + y, box.right - x, box.bottom - y};
}

// Without the sides along which a line runs.
template <typename Ink>
PixelBox within_frame(const PixelBox& box, int edge, const Ink& is_in) {
    const auto is_line = [&](const PixelBox& side) {
        const int right = side.width() / 4, down = side.height() / 4;
        const bool is_level = side.width() > side.height();
        return std::ranges::all_of(std::array{1, 2, 3}, [&](int part) {
            const int x = side.left + part * right, y = side.top + part * down;
            return is_in(is_level ? PixelBox{x, side.top, x, side.bottom}
                                  : PixelBox{side.left, y, side.right, y});
        });
    };
    const auto [left, top, right, bottom] = box;
    return {is_line({left, top, left + edge, bottom}) ? left + edge : left,
            is_line({left, top, right, top + edge}) ? top + edge : top,
            is_line({right - edge, top, right, bottom}) ? right - edge : right,
            is_line({left, bottom - edge, right, bottom}) ? bottom - edge : bottom};
}

// What forms write where somebody is to sign, and who: "Potpis kupca", "Buyer's signature". Longer
// texts and "before signature" could belong to the words around them.
bool only_ask_to_sign(const std::string& text) {
    constexpr auto asking =
        u"(?!.*\\b(?:not?|never|without|ne|nije|bez|не|није|без|nicht|keine?|ohne)\\b)"
        u"[^\\p{L}\\p{N}]*(?:(?:please|click here to|click to|(?:bitte )?hier|bitte|your|"
        u"date and|datum i|authori[sz]ed|"
        u"(?:buyer|client|customer|employee|employer|landlord|seller|tenant)(?:['’]s)?) )?"
        u"(?:(?:sign|signer|unterschreiben|firmar)(?: here| below| ici| aqu[ií])?(?:,? please)?|"
        u"(?:signature|potpis|потпис|podpis|подпись|unterschrift|firma(?! (?!a?qui)))"
        u"(?: of)?(?: the)?(?: \\p{L}+){0,2})[^\\p{L}\\p{N}]*";
    UErrorCode error = U_ZERO_ERROR;
    const icu::UnicodeString words = icu::UnicodeString::fromUTF8(text);
    return icu::RegexMatcher(asking, words, UREGEX_CASE_INSENSITIVE, error).matches(error) != 0;
}

// What stands apart could belong to the text around it.
bool is_one_phrase(std::span<const PrintedLine> lines) {
    const auto are_apart = [](const PrintedLetter& one, const PrintedLetter& next) {
        const int size = std::max(one.box.height(), next.box.height());
        const PixelBox near = widened(one.box, size).intersected(next.box);
        return near.width() <= 0 || near.height() <= 0;
    };
    return lines.size() == 1 && std::ranges::adjacent_find(lines[0], are_apart) == lines[0].end();
}

// See read_as_seen().
std::string words_in(const LoneLooks& looks, const PixelBox& place) {
    std::string words;
    for (const PrintedLine& line : lines_within(looks.lines, place))
        words += (words.empty() ? "" : " ") + read_as_seen(line, looks.picture);
    return words;
}

std::string without_blanks(std::string text) {
    std::erase(text, ' ');
    return text;
}

int edge_of_field(double scale) {
    return static_cast<int>(std::lround(3 * scale));  // with its frame
}

// Pens cross names and markers lie on words, but nobody may take print away, put a value on it or
// write into a number.
bool is_written_on(const LaterPlace& place, const morvel::PartOfPage& page, const Image& drawings,
                   const LoneLooks& present) {
    const PixelBox box = place.filled.box.intersected(area_of(page.before));
    const bool is_value = place.addition.kind == Kind::Field;
    const bool writes = is_value || (place.addition.kind == Kind::Comment &&
                                     !lines_within(present.lines, box).empty());
    const auto is_changed = [&](const Pixel& pixel) {
        return differ_at(page.before, page.after, pixel, strong_step);
    };
    for (const PrintedLine& line : page.lines) {
        for (std::size_t i = 0; i < line.size(); ++i) {
            const PrintedLetter& letter = line[i];
            const PixelBox own = letter.box.intersected(box);
            if (!is_in_word(letter) || own.width() <= 0) continue;
            const Ink ink(page, own, [&](const Pixel& pixel) {
                return differ_at(page.before, drawings, pixel, strong_step);
            });
            if (2 * ink.changed > ink.all) return true;
            PixelBox inside = middle_of(letter.box);
            const bool goes_on = is_digit(letter) && i + 1 < line.size() && is_digit(line[i + 1]) &&
                                 !line[i + 1].begins_word && letter.quarter_turns == 0;
            if (goes_on) inside.right = line[i + 1].box.left, inside.bottom = letter.box.bottom;
            if ((is_value || (writes && is_digit(letter))) &&
                std::ranges::any_of(pixels_in(inside.intersected(box)), is_changed))
                return true;
        }
    }
    return false;
}

// What a field or note showed itself. Viewers show what was chosen of a list in a bar, with light
// letters, and all of it in their own way.
bool is_lost(const LaterPlace& place, const morvel::PartOfPage& page, const LoneLooks& former,
             const LoneLooks& present) {
    constexpr int unseen = 2;                              // pixels
    constexpr double narrowest_cell = 8, widest_line = 3;  // in points
    const PixelBox box = place.filled.box.intersected(area_of(page.before));
    const auto ink_of = [](const Image& picture) {
        return [&picture](const Pixel& pixel) {
            return std::ranges::min(std::span(colours_at(picture, pixel), 3)) < 255 - strong_step;
        };
    };
    const PixelBox inside = within_frame(box, edge_of_field(page.scale), [&](const PixelBox& part) {
        return std::ranges::any_of(pixels_in(part.intersected(box)), ink_of(former.picture));
    });
    // Not all viewers draw the lines between the cells of a frame, and none in the same places.
    const double cell = (box.width() - page.scale) / place.cells;
    const bool has_cells =
        inside == widened(box, -edge_of_field(page.scale)) && cell >= narrowest_cell * page.scale;
    const auto is_answer = [&, is_ink = ink_of(former.picture)](const Pixel& pixel) {
        const double from_line = std::remainder(pixel.x - box.left - page.scale / 2, cell);
        return is_ink(pixel) && (!has_cells || std::abs(from_line) > widest_line / 2 * page.scale);
    };
    if (place.options.empty()) return Ink(page, inside, is_answer).changed > unseen;
    const Image drawings = without_letters(former.picture, former.lines);
    const std::string shown = without_blanks(words_in(present, box)),
                      signed_words = without_blanks(words_in(former, box));
    return Ink(page, inside, ink_of(drawings)).changed > unseen ||
           (shown != signed_words &&
            (shown != place.options || shown.find(signed_words) == shown.npos));
}

}  // namespace

LoneLooks::LoneLooks(const PageView& view, PdfiumDocument& document, std::size_t page)
    : picture(view.draw(document, page)),  // before layers can hide a part of a field
      lines(view.read(document, page)) {}

bool only_asks(const LaterPlace& place, const LoneLooks& former, double scale) {
    const PixelBox& box = place.filled.box;
    const PixelBox inside =
        widened(box, -edge_of_field(scale)).intersected(area_of(former.picture));
    if (!place.former || (place.addition.kind != Kind::Signature && !place.has_script) ||
        inside.width() <= 0 || inside.height() <= 0)
        return false;
    const std::vector<PrintedLine> lines = lines_within(former.lines, box);
    const std::string words = words_in(former, box);
    std::string all;  // also what is not seen alone, but may be on the page
    for (const PrintedLine& line : lines) {
        for (const PrintedLetter& letter : line)
            append_utf8(all, letter.code);
    }
    const bool is_empty = place.addition.kind == Kind::Signature
                              ? is_one_phrase(lines) && only_ask_to_sign(words)
                              : words.find_first_not_of("0.,% ") == words.npos;
    return is_empty && without_blanks(words) == all &&
           is_blank(without_letters(former.picture, lines), inside);
}

bool alters_print(std::span<const LaterPlace> places, const morvel::PartOfPage& page,
                  const LoneLooks& former, const LoneLooks& present) {
    const Image drawings = without_letters(page.before, page.lines);
    return std::ranges::any_of(places, [&](const LaterPlace& place) {
        return (place.options.empty() && is_written_on(place, page, drawings, present)) ||
               (place.former && !place.filled.is_silent && is_lost(place, page, former, present));
    });
}

}  // namespace orvan::pdf
