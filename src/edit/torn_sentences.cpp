/*
 * Finds the edits after which a line of a paragraph no longer leads into the text it used to lead
 * into. In the layout from before the edit, it looks for places where a line of the edited block
 * runs on into a run of another block. Each such joint is then looked up again among the letters
 * of both layouts. An edit is reported when, at one of its joints, the next line begins
 * differently and the other text no longer follows the same letters. The later page is compared by
 * letters and places alone, so its blocks need not keep their ids.
 */
#include <algorithm>

#include "pdf/text/matching.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

constexpr std::size_t enough_letters = 3;  // to know a place again

// That a text draws, without blanks.
pdf::CharacterTable letters_of(const pdf::TextRun& run) {
    pdf::CharacterTable letters = pdf::build_character_table({&run, 1});
    // Letters without a box go too, so whoever gets this table may read `box` without a test. A
    // run of nothing but blanks gives an empty table.
    std::erase_if(letters, [](const auto& letter) { return !letter.box || letter.code <= ' '; });
    return letters;
}

using PageWords = std::vector<pdf::CharacterTable>;

PageWords read_words(const pdf::PageTextLayout& page) {
    PageWords words;
    for (const pdf::TextBlock& block : page) {
        for (const pdf::TextRun& run : block.runs)
            words.push_back(letters_of(run));
    }
    return words;
}

bool share_line(const NormRect& a, const NormRect& b) {
    // Half the smaller height below the lower of the two tops must lie inside both boxes. With
    // tops at 0.100 and 0.105 and heights of 0.020 and 0.010 this is 0.110, above the bottoms at
    // 0.120 and 0.115, so the two share a line.
    const float middle = std::max(a.y, b.y) + std::min(a.height, b.height) / 2;
    return middle < a.y + a.height && middle < b.y + b.height;
}

// What stands on the line right before this letter, or from there on.
std::u32string letters_beside(const PageWords& page, const NormRect& place, bool is_before) {
    std::vector<std::pair<float, char32_t>> line;
    for (const pdf::CharacterTable& words : page) {
        for (const pdf::TextCharacter& letter : words) {
            const float middle = letter.box->x + letter.box->width / 2;
            if (share_line(*letter.box, place) && (middle < place.x) == is_before)
                line.emplace_back(is_before ? -middle : middle, letter.code);
        }
    }
    // Places to the left were negated, so the nearest letter comes first on either side. Before a
    // text that follows "end" the answer is thus "dne", which is fine as long as both pages are
    // read this way. A short line gives fewer letters.
    std::ranges::sort(line);
    std::u32string letters;
    for (std::size_t i = 0; i < std::min(line.size(), enough_letters); ++i)
        letters += line[i].second;
    return letters;
}

// A text that stands right behind a line of the block, though it belongs to another one.
struct Joint {
    pdf::CharacterTable next_text;
    NormRect next_line;
};

std::vector<Joint> find_joints(const pdf::PageTextLayout& page, const pdf::TextBlock& block) {
    std::vector<Joint> joints;
    const std::vector<pdf::LinePlace>& lines = block.place.lines;
    for (std::size_t line = 1; line < lines.size(); ++line) {
        const std::size_t first = lines[line].first_run;
        const pdf::CharacterTable end = letters_of(block.runs[first - 1]);
        const pdf::CharacterTable next_line = letters_of(block.runs[first]);
        if (end.empty() || next_line.empty()) continue;
        const NormRect& last = *end.back().box;
        // The average width of a letter sets how wide the gap may be: ten letters over 0.10 of the
        // page allow a gap below 0.02.
        const float letter =
            (last.x + last.width - end.front().box->x) / static_cast<float>(end.size());
        for (const pdf::TextBlock& other : page) {
            if (&other == &block) continue;
            for (std::size_t i = 0; i < other.runs.size(); ++i) {
                const std::uint64_t id = other.object_ids[i];
                // Both bounds are left out: the other run must have been painted after the end of
                // this line and before the start of the next.
                if (id <= block.object_ids[first - 1] || id >= block.object_ids[first]) continue;
                pdf::CharacterTable next = letters_of(other.runs[i]);
                if (next.empty() || !share_line(*next.front().box, last)) continue;
                const float gap = next.front().box->x - last.x - last.width;
                if (gap > 0 && gap < 2 * letter)
                    joints.push_back({std::move(next), *next_line.front().box});
            }
        }
    }
    return joints;
}

bool is_torn(const Joint& joint, const PageWords& before, const PageWords& after) {
    const std::u32string next_line = letters_beside(before, joint.next_line, false);
    // Both pages are read at the old place of the next line. If it still begins there with the
    // same letters, the edit is cleared, wherever the other text is now.
    if (letters_beside(after, joint.next_line, false) == next_line) return false;
    const std::u32string end = letters_beside(before, *joint.next_text.front().box, true);
    // The other text may have moved, so it is sought by its letters in every run of the new page.
    // The letters before it must match as well, since the same word can stand elsewhere.
    // `next_text` is never empty, so a run equal to it has a front letter.
    return std::ranges::none_of(after, [&](const pdf::CharacterTable& words) {
        return std::ranges::equal(words, joint.next_text, {}, &pdf::TextCharacter::code,
                                  &pdf::TextCharacter::code) &&
               letters_beside(after, *words.front().box, true) == end;
    });
}

}  // namespace

std::vector<std::size_t> find_tearing_edits(const pdf::PageTextLayout& before,
                                            const pdf::PageTextLayout& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<std::size_t> found;
    PageWords old_words, new_words;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const auto block = std::ranges::find(before, edits[i].edit->block_id, &pdf::TextBlock::id);
        // The gap in `find_joints` is measured from left to right, which does not fit these
        // blocks.
        if (block == before.end() || block->right_to_left) continue;
        const std::vector<Joint> joints = find_joints(before, *block);
        if (joints.empty()) continue;
        // Both pages are read once, for the first edit that has a joint, and serve the later ones
        // too.
        if (old_words.empty()) {
            old_words = read_words(before);
            new_words = read_words(after);
        }
        if (std::ranges::any_of(
                joints, [&](const Joint& joint) { return is_torn(joint, old_words, new_words); }))
            found.push_back(i);
    }
    return found;
}

}  // namespace orvan::edit
