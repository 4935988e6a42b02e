/*
 * Finds the box of the word at a point of a page. It goes through the blocks of text from the
 * topmost down, looks for a letter whose box holds the point, and widens from there to both sides
 * until a blank or a character without a box. A point on no letter gives none.
 */
#include "word.h"

#include <unicode/uchar.h>

#include <algorithm>

#include "pdf/text/matching.h"
#include "pdf/text/page_texts.h"

namespace orvan::redact {

namespace {

bool contains(const NormRect& rect, float x, float y) {
    return x >= rect.x && x <= rect.x + rect.width && y >= rect.y && y <= rect.y + rect.height;
}

// What joining put between two texts has no box: the word ends there, as at any blank.
bool is_letter(const pdf::TextCharacter& character) {
    return character.box && !u_isUWhiteSpace(static_cast<UChar32>(character.code));
}

}  // namespace

std::optional<NormRect> word_at(pdf::Engine& engine, const std::string& document_id,
                                std::size_t page, float x, float y) {
    const pdf::PageTextLayout text =
        pdf::read_page_text(engine, pdf::RequestKind::RedactWordAt, document_id, page);
    // What is painted last lies on top.
    for (auto block = text.rbegin(); block != text.rend(); ++block) {
        const pdf::CharacterTable table = pdf::build_character_table(block->runs);
        const auto hit = std::ranges::find_if(table, [&](const pdf::TextCharacter& character) {
            return is_letter(character) && contains(*character.box, x, y);
        });
        if (hit == table.end()) continue;
        auto begin = hit, end = hit;
        // `begin` stops on the first letter and `end` behind the last one, so they bound a
        // half-open range.
        while (begin != table.begin() && is_letter(*std::prev(begin)))
            --begin;
        while (end != table.end() && is_letter(*end))
            ++end;
        const auto index = [&](auto place) {
            return static_cast<std::size_t>(std::distance(table.begin(), place));
        };
        // A word broken across lines has a box on each; only the one at the point is given.
        for (const NormRect& line : pdf::line_rects(table, index(begin), index(end))) {
            if (contains(line, x, y)) return line;
        }
        return hit->box;
    }
    return std::nullopt;
}

}  // namespace orvan::redact
