#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "base/text_order.h"
#include "base/unicode.h"
#include "pdf/text/matching.h"
#include "pdf/text/word_matching.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// In parts of the page, turned so that lines run along the first of them. Signs are left out: some
// read otherwise when they stand elsewhere.
struct LetterInRow {
    char32_t code = 0;
    float along = 0;
    float across = 0;
    float height = 0;
};

std::optional<LetterInRow> letter_in_row(const pdf::TextCharacter& letter, bool is_upright) {
    if (!letter.box || !u_isalnum(static_cast<UChar32>(letter.code))) return std::nullopt;
    const NormRect& box = *letter.box;
    if (is_upright) return LetterInRow{letter.code, box.x, box.y + box.height, box.height};
    return LetterInRow{letter.code, box.y, box.x + box.width, box.width};
}

// Which characters of a block belong to words that an edit leaves as they are.
std::vector<bool> find_untouched(const pdf::CharacterTable& table, const TextEdit& edit) {
    std::u32string old_text, text;
    for (const pdf::TextCharacter& letter : table)
        old_text += letter.code;
    for (const EditRun& run : edit.new_runs)
        text += composed(code_points(run.text));
    const std::vector<std::size_t> places = pdf::match_words(old_text, text);
    std::vector<bool> is_untouched(table.size());
    for (const std::size_t place : places) {
        if (place != pdf::is_new) is_untouched[place] = true;
    }
    // What is typed belongs to the word that it touches, or else to the one before it.
    std::size_t word = 0;  // the end of the last one that stays
    for (std::size_t i = 0; i < text.size(); ++i) {
        if (text[i] <= ' ') continue;
        if (places[i] != pdf::is_new) {
            word = places[i];
            continue;
        }
        const bool touches_next =
            i + 1 < text.size() && places[i + 1] != pdf::is_new && text[i + 1] > ' ';
        const bool touches_last = i > 0 && text[i - 1] > ' ';
        if (touches_next && !touches_last) {
            is_untouched[places[i + 1]] = false;
        } else if (word < is_untouched.size()) {
            is_untouched[word] = false;
        }
    }
    return is_untouched;
}

// Of the rows in which the edit changes a cell, what the others show. Only a text that draws
// several cells can move one with another.
std::vector<std::vector<LetterInRow>> letters_to_stay(const pdf::TextBlock& block,
                                                      const TextEdit& edit) {
    std::vector<std::vector<LetterInRow>> rows;
    if (std::ranges::all_of(block.runs, [](const pdf::TextRun& run) { return run.stops.empty(); }))
        return rows;
    const bool is_upright = block.place.direction % 180 == 0;
    const pdf::CharacterTable table = pdf::build_character_table(block.runs);
    const std::vector<bool> is_untouched = find_untouched(table, edit);
    std::vector<LetterInRow> row, cell;
    bool is_row_changed = false, is_cell_changed = false;
    const auto end_cell = [&] {
        if (!is_cell_changed) row.insert(row.end(), cell.begin(), cell.end());
        is_row_changed |= is_cell_changed;
        is_cell_changed = false;
        cell.clear();
    };
    const auto end_row = [&] {
        end_cell();
        if (is_row_changed && !row.empty()) rows.push_back(row);
        is_row_changed = false;
        row.clear();
    };
    std::size_t drawn = 0;  // of the run's characters
    for (std::size_t i = 0; i < table.size(); ++i) {
        const pdf::TextCharacter& letter = table[i];
        if (letter.index_in_run == 0) drawn = 0;
        if (letter.code == '\n') end_row();
        if (!letter.box) continue;
        const std::vector<std::uint32_t>& stops = block.runs[letter.run].stops;
        if (std::ranges::binary_search(stops, drawn++)) end_cell();
        is_cell_changed |= !is_untouched[i] && letter.code > ' ';
        if (const auto placed = letter_in_row(letter, is_upright)) cell.push_back(*placed);
    }
    end_row();
    return rows;
}

// Whether some line of the page shows all of them where they were along it. The row itself may have
// moved down.
bool shows_row(const std::vector<LetterInRow>& page, const std::vector<LetterInRow>& row) {
    constexpr float unseen_shift = 0.001F;  // of the page: half a point on a letter
    const auto is_at = [&](const LetterInRow& letter, const LetterInRow& old, float shift) {
        return letter.code == old.code && std::abs(letter.along - old.along) < unseen_shift &&
               std::abs(letter.across - old.across - shift) < old.height / 4;
    };
    return std::ranges::any_of(page, [&](const LetterInRow& first) {
        const float shift = first.across - row.front().across;
        return is_at(first, row.front(), shift) &&
               std::ranges::all_of(row, [&](const LetterInRow& old) {
                   return std::ranges::any_of(
                       page, [&](const LetterInRow& letter) { return is_at(letter, old, shift); });
               });
    });
}

}  // namespace

std::vector<std::size_t> find_shifting_edits(const pdf::PageTextLayout& before,
                                             const pdf::PageTextLayout& after,
                                             const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const auto block = std::ranges::find(before, edits[i].edit->block_id, &pdf::TextBlock::id);
        if (block == before.end()) continue;
        const std::vector<std::vector<LetterInRow>> rows = letters_to_stay(*block, *edits[i].edit);
        if (rows.empty()) continue;
        std::vector<LetterInRow> page;
        for (const pdf::TextBlock& other : after) {
            for (const pdf::TextCharacter& letter : pdf::build_character_table(other.runs)) {
                if (const auto placed = letter_in_row(letter, block->place.direction % 180 == 0))
                    page.push_back(*placed);
            }
        }
        if (!std::ranges::all_of(rows, [&](const auto& row) { return shows_row(page, row); }))
            found.push_back(i);
    }
    return found;
}

}  // namespace orvan::edit
