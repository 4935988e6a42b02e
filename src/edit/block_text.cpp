#include "block_text.h"

#include <algorithm>
#include <cmath>
#include <tuple>

#include "base/app_error.h"
#include "edit_fonts.h"
#include "letters.h"
#include "line_ends.h"
#include "text_extent.h"

namespace orvan::edit {

namespace {

// The page turned so that this text runs along x, the way it is read.
Matrix turned_for(const pdfobj::PaintedText& text, bool right_to_left) {
    const Matrix m = type_matrix(text);
    const double length = std::hypot(m.a, m.b);
    if (length == 0) throw AppError("Could not read text bounds.");
    const double x = m.a / length;
    const double y = m.b / length;
    const double up = m.a * m.d - m.b * m.c < 0 ? -1 : 1;  // mirrored text is read all the same
    const double along = right_to_left ? -1 : 1;
    return {x * along, -y * up, y * along, x * up, 0, 0};
}

BlockPiece make_piece(const EditedPage& page, std::size_t text, const pdf::TextRun* run,
                      const Matrix& from_page) {
    const pdfobj::PaintedText& painted = page.painting().texts[text];
    const TextExtent extent = measure_text(painted, from_page);
    const std::vector<pdfobj::TextElement> letters =
        text_elements(painted.operand, *painted.state->font);
    BlockPiece piece{.text = text,
                     .run = run,
                     .start = extent.start,
                     .end = extent.end,
                     .hang = hanging_blank(letters, *painted.state) * extent.unit,
                     .size = extent.size,
                     .line_size = extent.size,
                     .is_stand_in = is_stand_in(*painted.state->font),
                     .unit = extent.unit};
    if (run == nullptr) return piece;
    std::tie(piece.joint, piece.letters) = split_joint(*run);
    return piece;
}

void add_to_lines(BlockText& block, BlockPiece piece, double baseline) {
    if (block.lines.empty()) piece.joint.clear();  // nothing is joined to the first
    if (block.lines.empty() || piece.joint == U"\n") {
        block.lines.push_back({piece.start, piece.end - piece.hang, baseline});
    }
    BlockLine& line = block.lines.back();
    line.left = std::min(line.left, piece.start);
    line.right = std::max(line.right, piece.end - piece.hang);
    piece.line = block.lines.size() - 1;
    block.pieces.push_back(std::move(piece));
}

bool ends_together(const BlockText& block) {
    constexpr double same_place = 0.6;  // points
    const std::vector<BlockLine>& lines = block.lines;
    const std::size_t count = lines.size();
    const double left = block.left();
    const double right = block.right();
    if (count < (block.is_amount() ? 2 : 3) || block.right_to_left) return false;
    const auto ending = std::ranges::count_if(
        lines, [&](const BlockLine& line) { return line.right > right - same_place; });
    const auto count_from = [&](double from) {
        return std::ranges::count_if(
            lines, [&](const BlockLine& line) { return std::abs(line.left - from) < same_place; });
    };
    // The first line of an item or a paragraph begins elsewhere than the others.
    const auto beginning = block.is_amount()
                               ? count_from(left)
                               : std::max(count_from(left), count_from(lines[1].left));
    // The words above the amounts may stand otherwise.
    const std::size_t fewest = count > 2 ? count - 1 : count;
    return static_cast<std::size_t>(ending) >= fewest &&
           2 * static_cast<std::size_t>(beginning) <= count;
}

// Lines below each other that have nothing in common but their middles.
bool are_centred(const std::vector<BlockLine>& lines, double size) {
    if (lines.size() < 2) return false;
    const auto [first, last] = std::ranges::minmax(lines, {}, &BlockLine::left);
    const auto middle = [](const BlockLine& line) { return line.left + line.right; };
    const auto [least, most] = std::ranges::minmax(lines, {}, middle);
    return last.left - first.left > size / 2 && middle(most) - middle(least) < size / 2;
}

}  // namespace

// A text beside its line belongs to the type that the line is set in.
void find_line_sizes(BlockText& block, const std::vector<double>& baselines) {
    std::vector<std::size_t> main(block.lines.size(), 0);
    const auto width = [&](std::size_t i) { return block.pieces[i].end - block.pieces[i].start; };
    for (std::size_t i = 0; i < block.pieces.size(); ++i) {
        std::size_t& widest = main[block.pieces[i].line];
        if (block.pieces[widest].line != block.pieces[i].line || width(i) > width(widest))
            widest = i;
    }
    for (std::size_t i = 0; i < block.pieces.size(); ++i) {
        const std::size_t line = main[block.pieces[i].line];
        const double size = block.pieces[line].size;
        const bool is_beside = std::abs(baselines[i] - baselines[line]) > 0.08 * size &&
                               block.pieces[i].size < 0.9 * size;
        if (is_beside) block.pieces[i].line_size = size;
    }
    // A line may begin with the raised number of a footnote.
    for (std::size_t line = 0; line < block.lines.size(); ++line)
        block.lines[line].baseline = baselines[main[line]];
}

BlockText read_block(const EditedPage& page, const TextEdit& edit) {
    const std::size_t first = page.text_with_id(edit.block_id);
    const pdf::TextBlock* layout_block = page.read(edit.block_id).block;
    BlockText block;
    block.right_to_left = layout_block != nullptr && layout_block->right_to_left;
    block.from_page = turned_for(page.painting().texts[first], block.right_to_left);
    block.to_page = pdfobj::inverse_of(block.from_page).value_or(Matrix());
    std::vector<double> baselines;
    for (const std::uint64_t id : block_object_ids(edit)) {
        const std::size_t text = page.text_with_id(id);
        const pdf::TextRun* run = page.read(id).run;
        if (run == nullptr) {
            block.blanks.push_back(text);
            continue;
        }
        const double baseline = measure_text(page.painting().texts[text], block.from_page).baseline;
        add_to_lines(block, make_piece(page, text, run, block.from_page), baseline);
        baselines.push_back(baseline);
    }
    if (!baselines.empty()) find_line_sizes(block, baselines);
    // An emptied block can be written into again.
    if (block.pieces.empty()) {
        std::erase(block.blanks, first);
        const double baseline =
            measure_text(page.painting().texts[first], block.from_page).baseline;
        add_to_lines(block, make_piece(page, first, nullptr, block.from_page), baseline);
    }
    block.is_right_aligned = ends_together(block);
    block.is_centred = are_centred(block.lines, block.pieces[0].size);
    block.own_lines_limit = own_lines_limit(page, block);
    return block;
}

double BlockText::left() const {
    return std::ranges::min(lines, {}, &BlockLine::left).left;
}

double BlockText::right() const {
    return std::ranges::max(lines, {}, &BlockLine::right).right;
}

double BlockText::pitch() const {
    std::vector<double> gaps;
    for (std::size_t i = 1; i < lines.size(); ++i)
        gaps.push_back(lines[i - 1].baseline - lines[i].baseline);
    const double size = pieces[0].size;
    std::erase_if(gaps, [&](double gap) { return gap <= std::max(0.5 * size, 1.0); });
    if (gaps.empty()) return 1.2 * size;
    std::ranges::sort(gaps);
    return gaps[gaps.size() / 2];
}

bool BlockText::is_full(std::size_t line, double tolerance) const {
    const auto reaches = [&](const BlockLine& other) { return other.right >= right() - tolerance; };
    const auto count = static_cast<std::size_t>(std::ranges::count_if(lines, reaches));
    return line + 1 < lines.size() && reaches(lines[line]) && count >= 2 &&
           count * 2 >= lines.size();
}

bool BlockText::is_justified(std::size_t line) const {
    return is_full(line, 0.1 * pieces[0].size);
}

double BlockText::first_word_width(std::size_t line) const {
    double width = 0;
    for (const BlockPiece& piece : pieces) {
        if (piece.line != line || piece.letters.empty()) continue;
        const std::size_t end = piece.letters.find(U' ');
        const double length = piece.end - piece.start;
        if (end != piece.letters.npos) {
            const auto part = static_cast<double>(end) / static_cast<double>(piece.letters.size());
            return width + length * part;
        }
        width += length;
    }
    return width;
}

bool BlockText::is_amount() const {
    std::size_t digits = 0;
    std::size_t letters = 0;
    for (const BlockPiece& piece : pieces) {
        digits += static_cast<std::size_t>(
            std::ranges::count_if(piece.letters, [](char32_t c) { return c >= '0' && c <= '9'; }));
        letters += static_cast<std::size_t>(
            std::ranges::count_if(piece.letters, [](char32_t c) { return c > ' '; }));
    }
    return digits > 0 && digits * 2 >= letters;
}

bool BlockText::flows_on(std::size_t line) const {
    if (is_right_aligned || is_centred || own_lines_limit) return false;
    // One line alone tells no edge: it was full when the next word had no room on it.
    if (lines.size() == 2) return line == 0 && right() - lines[0].right < 1.2 * first_word_width(1);
    return lines.size() >= 3 && is_full(line, 0.2 * (right() - left()));
}

}  // namespace orvan::edit
