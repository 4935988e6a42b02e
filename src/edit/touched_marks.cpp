/*
 * Finds the edits that changed what lies under the redaction marks of a page. For each mark from
 * before, the words it touches are gathered on the old and on the new page, letter by letter with
 * whether the mark covers it. When the two lists differ, the edits that own one of the texts
 * involved are answered by their index. If no edit owns any, the answer is that of `all_of` for
 * the whole list.
 */
#include <algorithm>
#include <functional>
#include <map>

#include "read_back.h"

namespace orvan::edit {

namespace {

// The words that a mark touches, with what of each lies under it.
struct TouchedWords {
    std::vector<std::pair<char32_t, bool>> letters;
    TextIds texts;
};

TouchedWords words_under(const std::vector<NormRect>& areas,
                         const std::vector<PrintedLetter>& letters) {
    TouchedWords touched;
    for (auto begin = letters.begin(), end = begin; begin != letters.end(); begin = end) {
        // A word runs up to the next letter that begins one. The search starts one letter further
        // on, so each round moves ahead even when `begin` itself begins a word.
        end = std::find_if(begin + 1, letters.end(), std::mem_fn(&PrintedLetter::begins_word));
        const auto is_covered = [&](const PrintedLetter& letter) {
            return is_marked(letter.box, areas);
        };
        // One covered letter brings in the whole word. A mark over the end of "cat" gives c
        // uncovered, a and t covered, so a mark that slips by one letter shows up as a difference.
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
        // The parts "7#0" and "7#1" both go under "7". An id without '#' is kept whole, as `find`
        // then gives `npos`.
        if (mark.page == page.page)
            areas[mark.id.substr(0, mark.id.find('#'))].push_back(mark.rect);
    }
    return areas;
}

}  // namespace

bool is_marked(const NormRect& letter, const std::vector<NormRect>& marks) {
    constexpr float least_part = 0.25F;
    return std::ranges::any_of(marks, [&](const NormRect& area) {
        const float width =
            std::min(letter.x + letter.width, area.x + area.width) - std::max(letter.x, area.x);
        const float height =
            std::min(letter.y + letter.height, area.y + area.height) - std::max(letter.y, area.y);
        // Both sides must be positive, or two negative ones would multiply to a positive area.
        // Each area is measured alone: two that cover a fifth of the letter each do not mark it,
        // though together they pass a quarter.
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
        // A mark that is gone from the new page gets an empty list of areas here and so touches no
        // words, which differs from before if it had touched some.
        const TouchedWords has = words_under(new_areas[mark], new_letters);
        if (had.letters == has.letters) continue;
        const std::size_t count = found.size();
        for (std::size_t i = 0; i < edits.size(); ++i) {
            const auto is_own = [&](std::uint64_t id) {
                return had.texts.contains(id) || has.texts.contains(id);
            };
            // Texts from both pages count: an edit may have taken a word from under the mark or
            // brought one there.
            if (std::ranges::any_of(edits[i].texts(), is_own)) found.push_back(i);
        }
        // This also drops what earlier marks had found, as the change can't be pinned to single
        // edits.
        if (found.size() == count) return all_of(edits);  // it was moved
    }
    return found;
}

}  // namespace orvan::edit
