/*
 * Finds patterns that run across several blocks whose letters one text object drew. Letters with a
 * box are gathered by object and, within it, by cell id, and objects with a single cell are
 * dropped. Cells that follow each other closely are strung into one line with a blank between
 * them, while a wider gap begins a new line. Each line is folded and searched, and matches that
 * touch more than one block are kept.
 */
#include "stretched_lines.h"

#include <algorithm>
#include <map>
#include <string>

#include "base/unicode.h"
#include "pattern_checks.h"
#include "pdf/text/letters/folding.h"
#include "pdf/text/search/matching.h"

namespace orvan::redact {

namespace {

struct Letter {
    std::size_t block = 0;
    std::uint32_t place = 0;  // in the block's text
    char32_t code = 0;
    NormRect box;
};
using Cell = std::vector<Letter>;

// The cells of each text object that was parted, by their ids.
std::map<std::uint64_t, std::map<std::uint64_t, Cell>> parted_objects(
    const pdf::PageTextLayout& page) {
    // The inner maps are sorted by id, and this is the order in which cells are later joined.
    std::map<std::uint64_t, std::map<std::uint64_t, Cell>> objects;
    for (std::size_t block = 0; block < page.size(); ++block) {
        const std::vector<std::uint64_t>& ids = page[block].object_ids;
        const pdf::CharacterTable table = pdf::build_character_table(page[block].runs);
        for (std::uint32_t i = 0; i < table.size(); ++i) {
            const pdf::TextCharacter& character = table[i];
            if (!character.box || character.run >= ids.size()) continue;
            const std::uint64_t id = ids[character.run];
            objects[id % pdf::next_cell_id][id].push_back(
                {block, i, character.code, *character.box});
        }
    }
    std::erase_if(objects, [](const auto& object) { return object.second.size() < 2; });
    return objects;
}

// The columns of a table stand further apart.
bool are_near(const Cell& one, const Cell& next) {
    constexpr float most = 2;  // letters
    const auto letter_width = [](const Cell& cell) {
        // The mean step from letter to letter stands for the width. Four letters from x 0.10 to
        // 0.16 give 0.02, so a gap below 0.04 is near. A single letter gives 0, and its
        // neighbour's width decides.
        const auto steps = static_cast<float>(std::max<std::size_t>(cell.size() - 1, 1));
        return (cell.back().box.x - cell.front().box.x) / steps;
    };
    const float gap = next.front().box.x - one.back().box.x - one.back().box.width;
    return gap > 0 && gap < most * std::max(letter_width(one), letter_width(next));
}

void find_in_line(PatternId pattern, const Cell& line, std::set<FoundPhrase>& found) {
    std::u32string codes;
    for (const Letter& letter : line)
        codes += letter.code;
    const pdf::FoldedText folded = pdf::fold_text(codes, true, pdf::Lines::OfAQuery);
    std::string text;
    std::vector<std::uint32_t> sources;
    for (std::size_t i = 0; i < folded.codes.size(); ++i) {
        append_utf8(text, folded.codes[i]);
        // One source for each byte, so that the byte positions of a match lead back to letters of
        // the line.
        sources.resize(text.size(), folded.sources[i]);
    }
    for (const auto& [begin, end] : find_pattern(pattern, text)) {
        // Other numbers beside each other can be those of a table.
        const std::string_view match = std::string_view(text).substr(begin, end - begin);
        if (pattern == PatternId::PhoneNumbers && !is_dialled(match)) continue;
        FoundPhrase parts;
        for (std::uint32_t i = sources[begin]; i <= sources[end - 1]; ++i) {
            const auto& [block, place, code, box] = line[i];
            // Letters that follow each other in one block extend the same part, and a change of
            // block opens the next.
            if (parts.empty() || parts.back().block != block)
                parts.push_back({block, place, place});
            parts.back().end = place + 1;
        }
        if (parts.size() > 1) found.insert(parts);
    }
}

}  // namespace

std::set<FoundPhrase> find_in_stretched_lines(PatternId pattern, const pdf::PageTextLayout& page) {
    std::set<FoundPhrase> found;
    for (const auto& [object, cells] : parted_objects(page)) {
        Cell line;
        const Cell* last = nullptr;
        for (const auto& [id, cell] : cells) {
            if (last && !are_near(*last, cell)) {
                find_in_line(pattern, line, found);
                line.clear();
            } else if (last) {
                // The blank borrows the place of the letter before it, so it adds nothing to a
                // part. Behind a letter at place 4, the part still ends at 5.
                line.push_back({last->back().block, last->back().place, U' ', {}});
            }
            line.insert(line.end(), cell.begin(), cell.end());
            last = &cell;
        }
        // The loop searches a line only when a wide gap ends it, so the last one is still left.
        find_in_line(pattern, line, found);
    }
    return found;
}

}  // namespace orvan::redact
