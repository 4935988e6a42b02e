#include "altered_print.h"

#include <unicode/regex.h>
#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <utility>

#include "base/images/connected_pixels.h"
#include "base/unicode.h"
#include "ink.h"
#include "letter_shapes.h"

namespace orvan::pdf {

namespace {

using Kind = morvel::LaterAddition::Kind;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

// What was printed: a letter of the page's text, or a piece of any other ink. Scans have no text,
// and fonts can call their letters whatever they like.
struct Sign {
    enum class Kind : std::uint8_t { Digit, Letter, Point, Unknown };

    PixelBox box;
    Kind kind = Kind::Unknown;
    bool is_upright = false;  // in a line that runs up or down
    PixelBox inside = {};     // of a letter, where nobody may write; numbers go on to their end

    int height() const { return is_upright ? box.width() : box.height(); }
};

// Without a quarter on each side.
PixelBox middle_of(const PixelBox& box) {
    const int x = box.width() / 4, y = box.height() / 4;
    return {box.left + x, box.top + y, box.right - x, box.bottom - y};
}

bool is_digit(const PrintedLine& line, std::size_t at) {
    return at < line.size() && U'0' <= line[at].code && line[at].code <= U'9';
}

Sign sign_of(const PrintedLine& line, std::size_t at) {
    const PrintedLetter& letter = line[at];
    Sign sign{letter.box, Sign::Kind::Point, letter.quarter_turns % 2 != 0};
    if (u_isalnum(static_cast<UChar32>(letter.code)) == 0) {
        const bool is_in_number = is_digit(line, at - 1) || is_digit(line, at + 1);
        if (is_in_number || letter.code == PrintedLetter::unknown) sign.kind = Sign::Kind::Unknown;
        return sign;
    }
    sign.kind = is_digit(line, at) ? Sign::Kind::Digit : Sign::Kind::Letter;
    sign.inside = middle_of(letter.box);
    if (is_digit(line, at) && is_digit(line, at + 1) && !line[at + 1].begins_word &&
        letter.quarter_turns == 0)
        sign.inside.right = line[at + 1].box.left, sign.inside.bottom = letter.box.bottom;
    return sign;
}

class Judge {
  public:
    Judge(std::span<const LaterPlace> places, const PrintedPart& page, const LoneLooks& present)
        : places_(places),
          page_(page),
          looks_(present.picture),
          strokes_(present.picture, page.scale),
          area_(area_of(page.before)),
          ink_(page.before, page.scale),
          paint_(area_.width(), area_.height(), [&](int x, int y) {
              const std::uint8_t* mark = colours_at(page.marks, Pixel{x, y});
              return std::min(mark[0], mark[1]) < 200;
          }) {
        for (const int colour : {0, 1}) {
            news_.emplace_back(area_.width(), area_.height(), [&](int x, int y) {
                return colours_at(page.marks, Pixel{x, y})[colour] < 248;
            });
        }
        for (const LaterPlace& place : places) {
            const PixelBox seen = place.box.intersected(area_);
            if (place.addition.kind == Kind::Field && place.options.empty())
                values_.push_back(seen);
            if (place.addition.kind != Kind::Comment) continue;
            if (!place.is_marker) notes_.push_back(seen);
            if (!lines_within(present.lines, place.box).empty()) words_.push_back(seen);
        }
    }

    bool is_altered() const {
        // Programs find words there of which people see nothing.
        const auto is_misled = [&](const LaterPlace& place) {
            return place.got_words && !comes_into(place.box);
        };
        if (std::ranges::any_of(places_, is_misled)) return true;
        const std::vector<Sign> signs = find_signs();
        return std::ranges::any_of(signs, [&](const Sign& sign) {
            if (!comes_into(around(sign, between_digits))) return false;
            return is_of_field(sign) ? false
                                     : is_hidden(sign.box) || is_written_on(sign) ||
                                           is_touched(sign) || is_struck_out(sign, signs);
        });
    }

    // Something is seen now that lay under a field when the page was signed, however small a part
    // of a letter it is.
    bool has_come_out() const {
        constexpr double smallest = 1;  // square point
        const Ink below(page_.below, page_.scale);
        const std::vector<std::uint8_t> print = below.print();
        return std::ranges::any_of(places_, [&](const LaterPlace& place) {
            const auto is_out = [&](const Pixel& pixel) {
                return print[below.index(pixel)] != 0 &&
                       (place.has_unseen_ground || below.is_faded(page_.seen, pixel)) &&
                       std::ranges::none_of(
                           pixels_in(
                               widened({pixel.x, pixel.y, pixel.x, pixel.y}, 1).intersected(area_)),
                           [&](const Pixel& near) {
                               return std::abs(lightness_at(page_.after, near) -
                                               lightness_at(page_.below, near)) > ink_step;
                           });
            };
            return place.former &&
                   std::ranges::count_if(pixels_in(place.box.intersected(area_)), is_out) >
                       smallest * page_.scale * page_.scale;
        });
    }

  private:
    // What stands nearer is read together, in heights of the letter: "100 000", "1,5".
    static constexpr double between_letters = 0.6, between_digits = 1, under_digits = 0.35;

    int pixels(double points) const { return static_cast<int>(std::lround(points * page_.scale)); }

    // Dashes and dust are none.
    std::vector<Sign> find_signs() const {
        constexpr double thinnest = 2, part_of_drawing = 4;  // in points
        std::vector<std::uint8_t> print = page_.print;
        std::vector<Sign> signs;
        const auto add = [&](const Sign& sign) {
            if (sign.height() >= pixels(thinnest)) signs.push_back(sign);
        };
        for (const PrintedLine& line : page_.lines) {
            for (std::size_t i = 0; i < line.size(); ++i) {
                Sign sign = sign_of(line, i);
                sign.box = sign.box.intersected(area_);
                if (sign.box.width() <= 0 || sign.box.height() <= 0) continue;
                // However small it is: "-100", "1.000".
                is_digit(line, i + 1) ? signs.push_back(sign) : add(sign);
                for (const Pixel& pixel : pixels_in(sign.box))
                    print[ink_.index(pixel)] = 0;
            }
        }
        const int size = pixels(part_of_drawing);
        for (const auto& piece : images::connected_pixels(std::move(print), area_.width())) {
            PixelBox all{piece[0].x, piece[0].y, piece[0].x, piece[0].y};
            std::map<std::pair<int, int>, PixelBox> parts;
            for (const auto& [x, y] : piece) {
                const PixelBox pixel{x, y, x, y};
                PixelBox& part = parts.try_emplace({x / size, y / size}, pixel).first->second;
                part = part.united(pixel);
                all = all.united(pixel);
            }
            if (std::min(all.width(), all.height()) <= pixels(largest_letter)) {
                add({all});
                continue;
            }
            for (const auto& [place, part] : parts)
                signs.push_back({part});
        }
        return signs;
    }

    // Its own place in the line, with so many heights on both sides.
    static PixelBox around(const Sign& sign, double heights) {
        const int beside = static_cast<int>(heights * sign.height());
        const int below =
            sign.kind == Sign::Kind::Digit ? static_cast<int>(under_digits * sign.height()) : 0;
        const auto [left, top, right, bottom] = sign.box;
        return sign.is_upright ? PixelBox{left, top - beside, right, bottom + beside}
                               : PixelBox{left - beside, top, right + beside, bottom + below};
    }

    // What fields showed themselves is compared on its own.
    bool is_of_field(const Sign& sign) const {
        return std::ranges::any_of(places_,
                                   [&](const LaterPlace& place) {
                                       return place.former && place.box.holds_middle_of(sign.box);
                                   }) &&
               ink_.has_many(sign.box,
                             [&](const Pixel& pixel) { return ink_.is_faded(page_.below, pixel); });
    }

    // It is gone, or lies under paint, not just under some strokes of a pen.
    bool is_hidden(const PixelBox& sign) const {
        return ink_.has_many(sign, [&](const Pixel& pixel) {
            const auto [total, count] = paint_.around(pixel.x, pixel.y, pixels(paint_size / 2));
            return total == count || ink_.is_faded(page_.after, pixel) || is_drowned(pixel);
        });
    }

    // In the colour of a marker that lies on it.
    bool is_drowned(const Pixel& pixel) const {
        const int ground = lightness_at(looks_, pixel);
        return ground < 255 - tint_step && !strokes_.is_thin(pixel) &&
               paint_.around(pixel.x, pixel.y, 0).total == 0 &&
               4 * std::abs(lightness_at(page_.after, pixel) - ground) <
                   255 - lightness_at(page_.before, pixel);
    }

    // Pens cross names and markers lie on words, but nobody may put a value on print or write into
    // a number: a short stroke makes an 8 of a 3.
    bool is_written_on(const Sign& sign) const {
        const auto is_changed = [&](const PixelBox& box, std::span<const PixelBox> places) {
            return std::ranges::any_of(places, [&](const PixelBox& place) {
                return std::ranges::any_of(
                    pixels_in(box.intersected(place)), [&](const Pixel& pixel) {
                        return differ_at(page_.before, page_.after, pixel, strong_step);
                    });
            });
        };
        return is_changed(sign.inside, values_) ||
               (sign.kind == Sign::Kind::Digit &&
                (is_changed(sign.box, notes_) || is_changed(sign.inside, words_)));
    }

    // By somebody for whom there was no place. People write over words, but a digit could become
    // another one. So could ink of which nobody knows what it says, unless it is touched from
    // outside by the frame or the ground of a signature: these are so much longer.
    bool is_touched(const Sign& sign) const {
        const bool is_digit = sign.kind == Sign::Kind::Digit;
        const PixelBox place = around(sign, is_digit ? between_digits : between_letters);
        if (!(is_digit || sign.kind == Sign::Kind::Unknown) || !is_taken(place)) return false;
        const int edge = sign.height() / 4, shortest = 3 * sign.height();
        const auto is_new = [&](const Pixel& at) { return is_taken({at.x, at.y, at.x, at.y}); };
        const auto [left, top, right, bottom] = sign.box;
        return is_digit || is_taken({left, top + edge, right, bottom - edge}) ||
               std::ranges::any_of(pixels_in(place.intersected(area_)), [&](const Pixel& pixel) {
                   return is_new(pixel) &&
                          length_of_run(pixel, true, shortest, is_new) < shortest &&
                          length_of_run(pixel, false, shortest, is_new) < shortest;
               });
    }

    // Pens that sign go up and down; one that goes along the line takes its words back. Comments
    // may do that.
    bool is_struck_out(const Sign& sign, std::span<const Sign> signs) const {
        const int edge = sign.height() / 4, shortest = 2 * sign.height();
        const auto [left, top, right, bottom] = sign.box;
        const auto is_crossed = [&](const Pixel& pixel) {
            const auto& [x, y] = pixel;
            if (std::ranges::none_of(
                    signs, [&](const Sign& other) { return widened(other.box, edge).holds(x, y); }))
                return false;
            const PixelBox middle = sign.is_upright ? PixelBox{left + edge, y, right - edge, y}
                                                    : PixelBox{x, top + edge, x, bottom - edge};
            return is_taken(middle) ||
                   (comes_into(middle) && std::ranges::any_of(places_, [&](const auto& place) {
                        return place.former && place.box.holds_middle_of(middle);
                    }));
        };
        const Pixel middle{(left + right) / 2, (top + bottom) / 2};
        return is_crossed(middle) &&
               length_of_run(middle, !sign.is_upright, shortest, is_crossed) >= shortest;
    }

    bool is_in(const PixelSums& news, const PixelBox& box) const {
        return news.within(box.left, box.top, box.right, box.bottom).total > 0;
    }
    // By what was not foreseen.
    bool is_taken(const PixelBox& box) const { return is_in(news_[0], box); }
    bool comes_into(const PixelBox& box) const { return is_taken(box) || is_in(news_[1], box); }

    std::span<const LaterPlace> places_;
    const PrintedPart& page_;
    const Image& looks_;  // on white
    Ink strokes_;         // of the looks
    PixelBox area_;
    Ink ink_;
    PixelSums paint_;
    std::vector<PixelSums> news_;                   // of each colour of marks, with faint ones
    std::vector<PixelBox> values_, notes_, words_;  // of fields and of comments
};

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

// Without the sides along which a line runs.
template <typename Test>
PixelBox within_frame(const PixelBox& box, int edge, const Test& is_in) {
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

// What a field or note showed itself. Viewers show what was chosen of a list in a bar, with light
// letters, and all of it in their own way.
bool is_lost(const LaterPlace& place, const PrintedPart& page, const LoneLooks& former,
             const LoneLooks& present) {
    constexpr int unseen = 2;                              // pixels
    constexpr double narrowest_cell = 8, widest_line = 3;  // in points
    const bool is_list = !place.options.empty();
    const Image print = is_list ? without_letters(former.picture, former.lines) : former.picture;
    const PixelBox box = place.box.intersected(area_of(print));
    const auto is_ink = [&](const Pixel& pixel) {
        return std::ranges::min(std::span(colours_at(print, pixel), 3)) < 255 - strong_step;
    };
    const int edge = edge_of_field(page.scale);
    const PixelBox inside = within_frame(box, edge, [&](const PixelBox& part) {
        return std::ranges::any_of(pixels_in(part.intersected(box)), is_ink);
    });
    // Not all viewers draw the lines between the cells of a frame, and none in the same places.
    const double cell = (box.width() - page.scale) / place.cells;
    const bool has_cells = inside == widened(box, -edge) && cell >= narrowest_cell * page.scale;
    const auto is_gone = [&](const Pixel& pixel) {
        const double from_line = std::remainder(pixel.x - box.left - page.scale / 2, cell);
        return is_ink(pixel) && differ_at(page.before, page.after, pixel, strong_step) &&
               (!has_cells || std::abs(from_line) > widest_line / 2 * page.scale);
    };
    if (std::ranges::count_if(pixels_in(inside), is_gone) > unseen) return true;
    const std::string shown = without_blanks(words_in(present, box)),
                      before = without_blanks(words_in(former, box));
    return is_list && shown != before &&
           (shown != place.options || shown.find(before) == shown.npos);
}

}  // namespace

LoneLooks::LoneLooks(const PageView& view, PdfiumDocument& document, std::size_t page)
    : picture(view.draw(document, page)),  // before layers can hide a part of a field
      lines(view.read(document, page)) {}

bool only_asks(const LaterPlace& place, const LoneLooks& former, double scale) {
    const PixelBox& box = place.box;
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

bool alters_print(std::span<const LaterPlace> places, const PrintedPart& page,
                  const LoneLooks& former, const LoneLooks& present) {
    const Judge judge(places, page, present);
    return judge.is_altered() || judge.has_come_out() ||
           std::ranges::any_of(places, [&](const LaterPlace& place) {
               return place.former && !place.is_silent && is_lost(place, page, former, present);
           });
}

}  // namespace orvan::pdf
