#include "read_back.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <numeric>
#include <span>
#include <unordered_map>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/line_rects.h"

namespace orvan::edit {

namespace {

// Whether its texts say what they were asked for, and no more. Exponents and stretched lines may
// read as texts of their own: in which order is the reader's business.
bool is_written(const pdf::PageTextLayout& before, const pdf::PageTextLayout& page,
                const MadeEdit& made) {
    const TextIds ids = made.texts();
    // A text may read as a row of cells that it was not before.
    const auto is_own = [&](std::uint64_t id) {
        return ids.contains(id) || (ids.contains(id % pdf::next_cell_id) &&
                                    std::ranges::none_of(before, [&](const pdf::TextBlock& block) {
                                        return std::ranges::count(block.object_ids, id) > 0;
                                    }));
    };
    std::u32string asked = plain_letters(utf8_of(all_new_text(*made.edit)));
    // What leads on has as many dots as have room.
    const bool leads_on = asked.find(U"..") != asked.npos || asked.find(U"__") != asked.npos;
    const auto without_dots = [&](std::u32string letters) {
        if (leads_on) std::erase_if(letters, [](char32_t c) { return c == '.' || c == '_'; });
        return letters;
    };
    asked = without_dots(std::move(asked));
    const bool runs_left = std::ranges::any_of(asked, is_right_to_left);
    std::u32string written;
    for (const pdf::TextBlock& block : page) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!is_own(block.object_ids[i])) continue;
            std::u32string letters = without_dots(plain_letters(block.runs[i].text));
            written += letters;
            // A number alone doesn't tell on which side of it a full stop is read.
            if (runs_left && std::ranges::none_of(letters, u_isalpha)) {
                const auto number = std::ranges::find_if(letters, u_isdigit);
                letters.erase(letters.begin(), number);
                letters.resize(letters.find_last_not_of(U".,:;") + 1);
            }
            if (asked.find(letters) == asked.npos) return false;
        }
    }
    std::ranges::sort(asked);
    std::ranges::sort(written);
    return written == asked;
}

// Where each digit is a text of its own among words that run to the left, only all of them together
// tell whether a number is what it should be.
bool has_other_numbers(const pdf::PageTextLayout& page, const MadeEdit& made) {
    const TextIds ids = made.texts();
    const std::u32string asked = all_new_text(*made.edit);
    if (std::ranges::none_of(asked, is_right_to_left)) return false;
    std::u32string written;
    for (const pdf::TextBlock& block : page) {
        const auto is_own = [&](std::uint64_t id) { return ids.contains(id); };
        if (std::ranges::any_of(block.object_ids, is_own)) written += pdf::block_text(block) + U' ';
    }
    for (auto end = asked.begin(); end != asked.end();) {
        const auto begin = std::find_if(end, asked.end(), u_isdigit);
        end = std::find_if_not(begin, asked.end(), u_isdigit);
        if (written.find(std::u32string(begin, end)) == written.npos) return true;
    }
    return false;
}

// Digits run from left to right, also within words that run to the left.
bool has_turned_number(const pdf::PageTextLayout& page, const TextIds& ids) {
    const auto is_digit = [](const pdf::TextCharacter& letter) {
        return letter.box && u_isdigit(static_cast<UChar32>(letter.code));
    };
    return std::ranges::any_of(page, [&](const pdf::TextBlock& block) {
        const pdf::CharacterTable letters = pdf::build_character_table(block.runs);
        const auto is_turned = [&](const pdf::TextCharacter& one, const pdf::TextCharacter& next) {
            return ids.contains(block.object_ids[next.run]) && is_digit(one) && is_digit(next) &&
                   next.box->x < one.box->x && next.box->y < one.box->y + one.box->height &&
                   one.box->y < next.box->y + next.box->height;
        };
        return std::ranges::any_of(letters, is_right_to_left, &pdf::TextCharacter::code) &&
               std::ranges::adjacent_find(letters, is_turned) != letters.end();
    });
}

// Letters of a page by what they are and where they stand. Which text draws them doesn't matter:
// what reads as one may read as two cells once a word beside it is shorter.
class KeptLetters {
  public:
    KeptLetters(const pdf::PageTextLayout& page, int quarter_turns)
        : quarter_turns_(quarter_turns) {
        for (const PrintedLetter& letter : printed_letters(page))
            places_[code_of(letter)].push_back({letter.box.x, letter.box.y});
        for (auto& [code, places] : places_)
            std::ranges::sort(places, {}, &Point::x);
    }

    // Whether all of them have gone the same way: nowhere, or across the line that they are on.
    bool are_whole(std::span<const PrintedLetter> letters) {
        if (letters.empty()) return true;
        const auto have_gone = [&](Point way) {
            return std::ranges::all_of(
                letters, [&](const PrintedLetter& letter) { return is_there(letter, way); });
        };
        if (std::ranges::any_of(ways_, have_gone)) return true;
        const PrintedLetter& first = letters.front();
        for (const Point place : places_[code_of(first)]) {
            const Point way{place.x - first.box.x, place.y - first.box.y};
            const bool leads_along = (is_turned(first, 0) && std::abs(way.x) > same_place) ||
                                     (is_turned(first, 90) && std::abs(way.y) > same_place);
            if (leads_along || !have_gone(way)) continue;
            ways_.push_back(way);
            return true;
        }
        return false;
    }

  private:
    // PDFium tells by the words around a bracket which way that is turned.
    static char32_t code_of(const PrintedLetter& letter) {
        return std::min(letter.code, mirrored(letter.code));
    }

    // By how much its line is turned on the page as people see it, whichever way it is read.
    bool is_turned(const PrintedLetter& letter, int degrees) const {
        return (letter.direction + 90 * quarter_turns_) % 180 == degrees;
    }

    bool is_there(const PrintedLetter& letter, Point way) const {
        const auto known = places_.find(code_of(letter));
        if (known == places_.end()) return false;
        const Point place{letter.box.x + way.x, letter.box.y + way.y};
        // PDFium rounds the width of each letter. What moves is placed anew, and no longer by the
        // widths of all that is before it on its line.
        const bool is_level = is_turned(letter, 0);
        const double across = (is_level ? 2 : 1) * same_place;
        const double down = (is_level ? 1 : 2) * same_place;
        auto next = std::ranges::lower_bound(known->second, place.x - across, {}, &Point::x);
        for (; next != known->second.end() && next->x < place.x + across; ++next) {
            if (std::abs(next->y - place.y) < down) return true;
        }
        return false;
    }

    const int quarter_turns_;
    std::unordered_map<char32_t, std::vector<Point>> places_;
    std::vector<Point> ways_{{}};  // that others have gone
};

// Not where one is many times as large: words lie on "DRAFT" without harm. Lines that are set
// closely may just touch.
bool overlap(const NormRect& a, const NormRect& b) {
    const auto [lower, higher] = std::minmax(a.height, b.height);
    const float width = std::min(a.x + a.width, b.x + b.width) - std::max(a.x, b.x);
    const float height = std::min(a.y + a.height, b.y + b.height) - std::max(a.y, b.y);
    return higher <= 6 * lower && width > 0.5F * std::min(a.width, b.width) &&
           height > 0.2F * lower;
}

// How many letters of each text lie on those of others.
std::unordered_map<std::uint64_t, std::size_t> count_overprinted(const pdf::PageTextLayout& page) {
    std::vector<PrintedLetter> letters = printed_letters(page);
    // Signs may touch others: accents, underscores to write on. What runs across the page, such as
    // "Draft", lies on its text anyway.
    std::erase_if(letters, [](const PrintedLetter& letter) {
        return letter.direction % 90 != 0 || !u_isalnum(static_cast<UChar32>(letter.code));
    });
    std::ranges::sort(letters, {}, [](const PrintedLetter& letter) { return letter.box.x; });
    std::unordered_map<std::uint64_t, std::size_t> counts;
    for (auto letter = letters.begin(); letter != letters.end(); ++letter) {
        const float end = letter->box.x + letter->box.width;
        for (auto next = letter + 1; next != letters.end() && next->box.x < end; ++next) {
            if (next->text == letter->text || !overlap(letter->box, next->box)) continue;
            ++counts[letter->text];
            ++counts[next->text];
        }
    }
    return counts;
}

std::size_t sum(const std::unordered_map<std::uint64_t, std::size_t>& counts) {
    return std::accumulate(counts.begin(), counts.end(), std::size_t{0},
                           [](std::size_t all, const auto& entry) { return all + entry.second; });
}

// The words that a mark touches, with what of each lies under it.
struct TouchedWords {
    std::vector<std::pair<char32_t, bool>> letters;
    TextIds texts;
};

TouchedWords words_under(const std::vector<NormRect>& areas,
                         const std::vector<PrintedLetter>& letters) {
    TouchedWords touched;
    for (auto begin = letters.begin(), end = begin; begin != letters.end(); begin = end) {
        end = std::find_if(begin + 1, letters.end(), std::mem_fn(&PrintedLetter::begins_word));
        const auto is_covered = [&](const PrintedLetter& letter) {
            return is_marked(letter.box, areas);
        };
        if (std::none_of(begin, end, is_covered)) continue;
        for (auto letter = begin; letter != end; ++letter) {
            touched.letters.emplace_back(letter->code, is_covered(*letter));
            touched.texts.insert(letter->text);
        }
    }
    return touched;
}

// A mark with several areas is listed as several.
std::map<std::string, std::vector<NormRect>> areas_by_mark(const MarkedPage& page) {
    std::map<std::string, std::vector<NormRect>> areas;
    for (const pdfobj::RedactionMark& mark : page.marks) {
        if (mark.page == page.page)
            areas[mark.id.substr(0, mark.id.find('#'))].push_back(mark.rect);
    }
    return areas;
}

// Those with one of the harmed texts. When none has any, these were moved, and nobody knows by
// which.
std::vector<std::size_t> edits_of(const std::vector<MadeEdit>& edits, const auto& is_harmed) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (std::ranges::any_of(edits[i].texts(), is_harmed)) found.push_back(i);
    }
    return found.empty() ? all_of(edits) : found;
}

}  // namespace

TextIds MadeEdit::old_texts() const {
    const std::vector<std::uint64_t> ids = block_object_ids(*edit);
    return {ids.begin(), ids.end()};
}

TextIds MadeEdit::texts() const {
    TextIds ids = old_texts();
    ids.insert(result->created_block_ids.begin(), result->created_block_ids.end());
    return ids;
}

std::u32string plain_letters(const std::string& text) {
    std::u32string letters;
    // PDFium tells by the words around a bracket which way that is turned.
    for (const char32_t c : decomposed(code_points(text)))
        letters += without_joining(std::min(c, mirrored(c)));
    std::erase_if(letters, [](char32_t c) {
        const auto code = static_cast<UChar32>(c);
        const bool is_hyphen = c == '-' || c == 0x2010 || c == 0x2011;
        // What joins letters, or keeps them apart.
        const bool is_joiner =
            c == 0x640 || u_hasBinaryProperty(code, UCHAR_DEFAULT_IGNORABLE_CODE_POINT);
        return is_hyphen || is_joiner || c <= ' ' || u_isUWhiteSpace(code);
    });
    return letters;
}

std::vector<PrintedLetter> printed_letters(const pdf::TextBlock& block) {
    const auto is_of_word = [](char32_t c) {
        return u_isalnum(static_cast<UChar32>(c)) && !pdf::is_without_blanks(c);
    };
    std::vector<PrintedLetter> letters;
    char32_t before = 0;
    for (const pdf::TextCharacter& letter : pdf::build_character_table(block.runs)) {
        const bool goes_on = is_of_word(before) && is_of_word(letter.code);
        before = letter.code;
        if (const NormRect* box = pdf::visible_box(letter)) {
            letters.push_back({letter.code, *box, block.object_ids[letter.run], letter.run,
                               !goes_on, block.place.direction});
        }
    }
    return letters;
}

std::vector<PrintedLetter> printed_letters(const pdf::PageTextLayout& page) {
    std::vector<PrintedLetter> letters;
    for (const pdf::TextBlock& block : page)
        std::ranges::move(printed_letters(block), std::back_inserter(letters));
    return letters;
}

std::vector<std::size_t> all_of(const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> all(edits.size());
    std::iota(all.begin(), all.end(), std::size_t{0});
    return all;
}

std::vector<std::size_t> find_harmful_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> harmful;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const bool turns_number = has_turned_number(after, edits[i].texts()) &&
                                  !has_turned_number(before, edits[i].old_texts());
        if (turns_number || has_other_numbers(after, edits[i]) ||
            !is_written(before, after, edits[i]))
            harmful.push_back(i);
    }
    return harmful;
}

std::vector<std::size_t> find_displacing_edits(const pdf::PageTextLayout& before,
                                               const pdf::PageTextLayout& after,
                                               const std::vector<MadeEdit>& edits,
                                               int quarter_turns) {
    TextIds edited;
    for (const MadeEdit& made : edits)
        edited.merge(made.old_texts());
    KeptLetters kept(after, quarter_turns);
    for (std::size_t i = 0; i < before.size(); ++i) {
        std::vector<PrintedLetter> letters = printed_letters(before[i]);
        std::erase_if(letters,
                      [&](const PrintedLetter& letter) { return edited.contains(letter.text); });
        // A sentence moves as a whole, but each entry of a list with what stands beside it.
        auto begin = letters.begin();
        for (const pdf::LinePlace& line : before[i].place.lines) {
            const bool is_last = &line == &before[i].place.lines.back();
            if (line.flows_on && !is_last) continue;
            const std::size_t next = is_last ? before[i].runs.size() : (&line + 1)->first_run;
            const auto end =
                std::ranges::lower_bound(begin, letters.end(), next, {}, &PrintedLetter::run);
            if (!kept.are_whole({begin, end})) return all_of(edits);
            begin = end;
        }
    }
    return {};
}

std::vector<std::size_t> find_overprinting_edits(const pdf::PageTextLayout& before,
                                                 const pdf::PageTextLayout& after,
                                                 const std::vector<MadeEdit>& edits) {
    const auto now = count_overprinted(after);
    if (sum(now) <= sum(count_overprinted(before))) return {};
    return edits_of(edits, [&](std::uint64_t id) { return now.contains(id); });
}

bool is_marked(const NormRect& letter, const std::vector<NormRect>& marks) {
    constexpr float least_part = 0.25F;
    return std::ranges::any_of(marks, [&](const NormRect& area) {
        const float width =
            std::min(letter.x + letter.width, area.x + area.width) - std::max(letter.x, area.x);
        const float height =
            std::min(letter.y + letter.height, area.y + area.height) - std::max(letter.y, area.y);
        return width > 0 && height > 0 &&
               width * height >= least_part * letter.width * letter.height;
    });
}

std::vector<std::size_t> find_edits_of_marked_words(const MarkedPage& before,
                                                    const MarkedPage& after,
                                                    const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> found;
    const auto old_areas = areas_by_mark(before);
    if (old_areas.empty()) return found;
    auto new_areas = areas_by_mark(after);
    const std::vector<PrintedLetter> old_letters = printed_letters(before.texts);
    const std::vector<PrintedLetter> new_letters = printed_letters(after.texts);
    for (const auto& [mark, areas] : old_areas) {
        const TouchedWords had = words_under(areas, old_letters);
        const TouchedWords has = words_under(new_areas[mark], new_letters);
        if (had.letters == has.letters) continue;
        const auto is_touched = [&](std::uint64_t id) {
            return had.texts.contains(id) || has.texts.contains(id);
        };
        std::ranges::copy(edits_of(edits, is_touched), std::back_inserter(found));
    }
    return found;
}

}  // namespace orvan::edit
