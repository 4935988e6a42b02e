/*
 * Moves words between a block and the block that its sentence runs on into, so that the first part
 * keeps its number of lines. rest_in_column and rest_on_next_page look for that second block;
 * even_out_ends then sets the first one on trial with set_block and compares its lines with the
 * old ones. Surplus lines go to the front of the rest's edit. If the last line ends early instead,
 * words are borrowed from the rest, the block is set again, and what still overflows stays with
 * the rest.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <ranges>
#include <span>

#include "base/unicode.h"
#include "block_edit.h"
#include "pdf/text/search/matching.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

bool is_text(const pdf::TextBlock& block) {
    return block.place.kind != pdf::TextKind::Header && block.place.kind != pdf::TextKind::Footer &&
           block.place.kind != pdf::TextKind::Mark && block.place.kind != pdf::TextKind::Note;
}

// Whether it can be the rest of a sentence that breaks off where its column ends.
bool goes_on(const pdf::TextBlock& block, const pdf::TextBlock& rest) {
    // Any letter will do, also a capital, since a name may follow the break. A digit, a bullet or
    // a quotation mark at the beginning rules the block out.
    const std::u32string text = code_points(rest.runs.front().text);
    const float size = block.place.lines.back().size;
    const bool is_sentence =
        rest.place.kind == pdf::TextKind::Running || rest.place.kind == pdf::TextKind::Label;
    return is_sentence && rest.place.direction == block.place.direction &&
           pdf::are_of_one_size(rest.place.lines.front().size, size) && !text.empty() &&
           u_isalpha(static_cast<UChar32>(text.front()));
}

std::size_t letters_in(const std::string& text) {
    return plain_letters(text).size();
}

// The words of these lines, with a blank between them.
std::string words_of(std::span<const NewLine> lines) {
    std::u32string words;
    for (const NewLine& line : lines) {
        // Anything up to U+0020 counts as blank here, line breaks too, so that no second blank is
        // added after one.
        if (!words.empty() && words.back() > ' ') words += U' ';
        words += line.words();
    }
    return std::string(trimmed(utf8_of(words)));
}

// Leaves out the last letters, and the blanks around them.
void cut_off(std::vector<EditRun>& runs, std::size_t letters) {
    // Goes from the last run backwards and stops at the first that keeps something. Runs that are
    // used up stay in the list with empty text. With five letters to go, "one two three" loses
    // "three" and then the blank, which leaves "one two".
    for (EditRun& run : std::views::reverse(runs)) {
        std::u32string text = code_points(run.text);
        while (!text.empty() && (letters > 0 || text.back() <= ' ')) {
            // The minimum keeps the unsigned count from wrapping around below zero.
            letters -= std::min(letters, letters_in(utf8_of(text.substr(text.size() - 1))));
            text.pop_back();
        }
        run.text = utf8_of(text);
        if (!text.empty()) return;
    }
}

bool looks_like(const BlockText& block, const NewPiece& piece, const pdf::TextRun& other) {
    // A piece without an old run has no look to compare, and so keeps its words from moving.
    const pdf::TextRun* run = block.pieces[piece.piece].run;
    return run && run->font_flags == other.font_flags && run->color == other.color;
}

// Takes the words out of the edit that stand on more lines than the block had.
std::string take_overflow(const SetBlock& set, TextEdit& edit, const pdf::TextBlock& rest) {
    // Only for a set block with more lines than the old one: a smaller count would put the subspan
    // out of range. The words move all together or not at all, and they are compared with the
    // rest's first run because put_in_front adds them to the first run of its edit.
    const std::span overflow = std::span(set.lines).subspan(set.old_block.lines.size());
    const bool may_go = std::ranges::all_of(overflow, [&](const NewLine& line) {
        return line.goes_on && std::ranges::all_of(line.pieces, [&](const NewPiece& piece) {
                   return looks_like(set.old_block, piece, rest.runs.front());
               });
    });
    if (!may_go) return {};
    std::string words = words_of(overflow);
    cut_off(edit.new_runs, letters_in(words));
    edit.replaced.clear();  // the texts themselves tell
    return words;
}

void put_in_front(TextEdit& edit, const std::string& words) {
    edit.new_runs.front().text.insert(0, words + ' ');
    edit.replaced.clear();
}

bool ends_earlier(const SetBlock& set) {
    const std::vector<BlockLine>& old = set.old_block.lines;
    // Half a unit is allowed for rounding: where the old line ended at 300, one that ends at 299.7
    // is still full, one at 299 is not.
    return set.lines.size() < old.size() || set.lines.back().right() < old.back().right - 0.5;
}

// Whole words at the beginning of a block, of its first line and look.
std::string first_words(const pdf::TextBlock& block) {
    std::string words;
    for (const pdf::TextRun& run : block.runs) {
        // A word borrowed from here joins the last run of the other edit, so the words must all be
        // of one look.
        if (run.font_flags != block.runs[0].font_flags || run.color != block.runs[0].color) break;
        const std::size_t end = run.text.find('\n');
        words += run.text.substr(0, end);
        if (end != run.text.npos) break;
    }
    // A word may be broken at the line's end.
    if (words == unchanged(block).new_runs.front().text) return words;
    // Unless the line is the whole block, its last word is given up: "the quick bro" yields "the
    // quick", and a single word yields nothing.
    const std::size_t end = words.find_last_of(' ');
    return end == words.npos ? std::string() : words.substr(0, end);
}

}  // namespace

const pdf::TextBlock* rest_in_column(const pdf::PageTextLayout& page, const pdf::TextBlock& block) {
    // The block must be an element of this very page, as its index comes from its address. Only
    // the next block of running text is tried, not those after it.
    const auto next = std::find_if(page.begin() + (&block - page.data()) + 1, page.end(), is_text);
    if (next == page.end()) return nullptr;
    // Baselines grow upwards, so a following block that begins higher than this one ends stands in
    // another column.
    const bool is_higher = next->place.lines.front().baseline > block.place.lines.back().baseline;
    return is_higher && goes_on(block, *next) ? &*next : nullptr;
}

const pdf::TextBlock* rest_on_next_page(const pdf::PageTextLayout& next,
                                        const pdf::TextBlock& block) {
    const auto first = std::ranges::find_if(next, is_text);
    return first != next.end() && goes_on(block, *first) ? &*first : nullptr;
}

bool even_out_ends(EditedPage& page, EditFonts& fonts, TextEdit& edit, const pdf::TextBlock& rest,
                   TextEdit& rest_edit) {
    const auto is_empty = [](const EditRun& run) { return letters_in(run.text) == 0; };
    // A text that was deleted altogether must not be filled up again from the rest.
    if (std::ranges::all_of(edit.new_runs, is_empty)) return false;
    const SetBlock set = set_block(page, fonts, edit);
    const std::size_t count = set.old_block.lines.size();
    if (set.lines.size() > count) {
        const std::string overflow = take_overflow(set, edit, rest);
        if (!overflow.empty()) put_in_front(rest_edit, overflow);
        return !overflow.empty();
    }
    const std::string words = first_words(rest);
    // The words come from the old text of the rest, so they can be taken off its edit only while
    // that still begins with them.
    if (!ends_earlier(set) || words.empty() || !rest_edit.replaced.empty()) return false;
    // Tried on a copy, so that the edit stays as it was if the words turn out not to fit.
    TextEdit longer = edit;
    std::string& own = longer.new_runs.back().text;
    if (!own.ends_with(' ')) own += ' ';
    own += words;
    longer.replaced.clear();
    const SetBlock filled = set_block(page, fonts, longer);
    const std::string left_over =
        filled.lines.size() > count ? take_overflow(filled, longer, rest) : std::string();
    const bool is_cut = filled.lines.size() <= count || !left_over.empty();
    // What is left over must be the tail of the borrowed words, or else the block's own words
    // would have been pushed out. If it is all of them, nothing has moved.
    if (!is_cut || !words.ends_with(left_over) || left_over.size() == words.size()) return false;
    std::string& text = rest_edit.new_runs.front().text;
    // Of "the quick brown" with "brown" left over, 15 - 5 = 10 bytes go, which is "the quick ". If
    // all was taken, the blank after it goes too. The search counts bytes, but the entry in
    // replaced counts code points.
    const std::size_t begin = text.find_first_not_of(' ', words.size() - left_over.size());
    rest_edit.replaced = {{0, code_points(text.substr(0, begin)).size(), 0, 0}};
    text.erase(0, begin);
    edit = std::move(longer);
    return true;
}

TextEdit unchanged(const pdf::TextBlock& block) {
    return {block.id, block.object_ids, {{utf8_of(pdf::block_text(block))}}};
}

}  // namespace orvan::edit
