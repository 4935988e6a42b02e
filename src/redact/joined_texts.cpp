/*
 * Finds matches that run from one text block into another, which a search of each block alone
 * would miss. look_for_rest pairs a block with those of a page that may continue it, and
 * look_below chains short blocks that stand under each other. Both hand their parts to look_in,
 * which searches them as one text and splits each match into hits for the blocks it touches. add
 * collects these by page and drops repeated ones.
 */
#include "joined_texts.h"

#include <algorithm>
#include <tuple>

#include "block_search.h"
#include "pdf/text/line_rects.h"

namespace orvan::redact {

namespace {

using pdf::TextBlock;
using pdf::TextKind;

// Their lines were ended by their writer, and each may be a text of its own.
bool has_short_lines(const TextBlock& block) {
    // Callers rely on the check for lines: distance_below takes the first and last line without
    // asking whether there is one.
    const TextKind kind = block.place.kind;
    return !block.runs.empty() && !block.place.lines.empty() &&
           (kind == TextKind::Cell || kind == TextKind::Label || kind == TextKind::Note);
}

// In type sizes from base line to base line; none when it does not stand there.
std::optional<float> distance_below(const TextBlock& above, const TextBlock& below) {
    constexpr float farthest = 1.8F;
    const pdf::LinePlace& last = above.place.lines.back();
    const pdf::LinePlace& next = below.place.lines.front();
    if (above.place.direction != below.place.direction || last.size <= 0) return std::nullopt;
    if (next.left >= last.right || next.right <= last.left) return std::nullopt;
    // Baselines grow upwards, so a line below gives a positive distance. With size 10 and
    // baselines 700 and 688 it is 1.2 and counts; 680 gives 2.0, which is too far, and 695 gives
    // 0.5, which is too close for a line of its own.
    const float distance = (last.baseline - next.baseline) / last.size;
    return distance > 0.5F && distance < farthest ? std::optional(distance) : std::nullopt;
}

const TextBlock* next_below(const TextBlock& block, const std::vector<const TextBlock*>& others) {
    const TextBlock* nearest = nullptr;
    float least = 0;
    for (const TextBlock* other : others) {
        const auto distance = other == &block ? std::nullopt : distance_below(block, *other);
        // Of two blocks at the same distance the earlier in the list stays.
        if (!distance || (nearest && *distance >= least)) continue;
        nearest = other;
        least = *distance;
    }
    return nearest;
}

}  // namespace

void JoinedTexts::look_for_rest(std::size_t page, const TextBlock& begun, std::size_t next_page,
                                const pdf::PageTextLayout& next) const {
    for (const TextBlock& rest : next) {
        // Blocks without runs are skipped because look_in puts a line break into the first run of
        // each later part. A block is not paired with itself either.
        if (rest.runs.empty() || (page == next_page && rest.id == begun.id)) continue;
        look_in({{page, &begun}, {next_page, &rest}});
    }
}

void JoinedTexts::look_below(std::size_t page, const pdf::PageTextLayout& text) const {
    constexpr std::size_t most_lines = 4;
    std::vector<const TextBlock*> blocks;
    for (const TextBlock& block : text)
        if (has_short_lines(block)) blocks.push_back(&block);
    // Each block starts a chain of its own, so A, B and C give A-B-C and B-C. A match from B to C
    // is thus taken from the second chain.
    for (const TextBlock* block : blocks) {
        std::vector<Part> parts{{page, block}};
        while (parts.size() < most_lines) {
            const TextBlock* next = next_below(*parts.back().block, blocks);
            if (!next) break;
            parts.push_back({page, next});
        }
        if (parts.size() > 1) look_in(parts);
    }
}

// Needs at least two parts. They are joined in a copy with a line break between them, and begins
// and ends note where each lies in the joined text: lengths 5 and 4 give 0 to 5 and 6 to 10, with
// the break at 5.
void JoinedTexts::look_in(const std::vector<Part>& parts) const {
    TextBlock whole = *parts.front().block;
    std::vector<std::uint32_t> begins{0}, ends;
    for (const Part& part : parts) {
        const auto length =
            static_cast<std::uint32_t>(pdf::build_character_table(part.block->runs).size());
        if (&part != &parts.front()) {
            begins.push_back(ends.back() + 1);
            const std::size_t first = whole.runs.size();
            whole.runs.insert(whole.runs.end(), part.block->runs.begin(), part.block->runs.end());
            whole.runs[first].text.insert(0, 1, '\n');
        }
        ends.push_back(begins.back() + length);
    }
    const pdf::CharacterTable table = pdf::build_character_table(whole.runs);
    for (const Span& span : find_in_block(spec_, whole, table)) {
        // What stands in one text, or begins later, is found there.
        if (span.start >= ends[0] || span.end <= begins[1]) continue;
        pdf::SearchHit hit =
            pdf::build_search_hit(parts[0].page, whole.id, table, span.start, span.end);
        // One hit for each part touched, with offsets counted from the start of that part. With
        // the parts above, a match from 3 to 8 becomes 3 to 5 in the first block and 0 to 2 in the
        // second. The rectangles are taken with the joined offsets, as the table is that of the
        // joined text.
        for (std::size_t i = 0; i < parts.size(); ++i) {
            const std::uint32_t start = std::max(span.start, begins[i]);
            const std::uint32_t end = std::min(span.end, ends[i]);
            if (start >= end) continue;
            hit.page = parts[i].page;
            hit.block_id = parts[i].block->id;
            hit.start = start - begins[i];
            hit.end = end - begins[i];
            hit.rects = pdf::line_rects(table, start, end);
            add(hit);
        }
    }
}

// Overlapping chains can bring the same place twice. Block, start and end are enough to compare,
// since the list is that of one page; the hit that came first is kept.
void JoinedTexts::add(const pdf::SearchHit& hit) const {
    const auto place = [](const pdf::SearchHit& one) {
        return std::tuple(one.block_id, one.start, one.end);
    };
    PageHits& known = hits_(hit.page);
    if (std::ranges::find(known, place(hit), place) == known.end()) known.push_back(hit);
}

}  // namespace orvan::redact
