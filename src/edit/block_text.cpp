#include "block_text.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "letters.h"

namespace orvan::edit {

namespace {

Matrix text_to_page(const pdfobj::PaintedText& text) {
    return text.matrix.then(text.state->matrix);
}

// The page turned so that this text runs along x, the way it is read.
Matrix turned_for(const pdfobj::PaintedText& text, bool right_to_left) {
    const Matrix m = text_to_page(text);
    const double length = std::hypot(m.a, m.b);
    if (length == 0) throw AppError("Could not read text bounds.");
    const double x = m.a / length;
    const double y = m.b / length;
    const double up = m.a * m.d - m.b * m.c < 0 ? -1 : 1;  // mirrored text is read all the same
    const double along = right_to_left ? -1 : 1;
    return {x * along, -y * up, y * along, x * up, 0, 0};
}

// What joining texts put in front of one of them: all characters but these have a box.
std::size_t joint_length(const pdf::TextRun& run, std::u32string_view text) {
    if (text.starts_with(U'\n')) return 1;
    const bool has_all_boxes = run.char_boxes.size() >= text.size();
    return text.starts_with(U' ') && !has_all_boxes ? 1 : 0;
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
                     .unit = extent.unit};
    if (run == nullptr) return piece;
    const std::u32string read = composed(code_points(run->text));
    const std::size_t joint = joint_length(*run, read);
    piece.joint = read.substr(0, joint);
    piece.letters = read.substr(joint);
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

}  // namespace

TextExtent measure_text(const pdfobj::PaintedText& text, const Matrix& from_page) {
    const Matrix m = text_to_page(text).then(from_page);
    const Point begin = m.apply({0, text.state->rise});
    const Point end = m.apply({text.advance, text.state->rise});
    const double unit = std::hypot(m.a, m.b);
    const double height = unit > 0 ? std::abs(m.a * m.d - m.b * m.c) / unit : 0;
    return {.start = std::min(begin.x, end.x),
            .end = std::max(begin.x, end.x),
            .baseline = begin.y,
            .size = std::abs(text.state->font_size) * height,
            .unit = unit,
            .runs_along = std::abs(m.b) < 0.01 * unit};
}

BlockText read_block(const EditedPage& page, const TextEdit& edit) {
    const std::size_t first = page.text_with_id(edit.block_id);
    const pdf::TextBlock* layout_block = page.read(edit.block_id).block;
    BlockText block;
    block.right_to_left = layout_block != nullptr && layout_block->right_to_left;
    block.from_page = turned_for(page.painting().texts[first], block.right_to_left);
    block.to_page = pdfobj::inverse_of(block.from_page).value_or(Matrix());
    for (const std::uint64_t id : block_object_ids(edit)) {
        const std::size_t text = page.text_with_id(id);
        const pdf::TextRun* run = page.read(id).run;
        if (run == nullptr) {
            block.blanks.push_back(text);
            continue;
        }
        const double baseline = measure_text(page.painting().texts[text], block.from_page).baseline;
        add_to_lines(block, make_piece(page, text, run, block.from_page), baseline);
    }
    // An emptied block can be written into again.
    if (block.pieces.empty()) {
        std::erase(block.blanks, first);
        const double baseline =
            measure_text(page.painting().texts[first], block.from_page).baseline;
        add_to_lines(block, make_piece(page, first, nullptr, block.from_page), baseline);
    }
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

// All lines but the last end together.
bool BlockText::is_justified() const {
    const double tolerance = 0.1 * pieces[0].size;
    return lines.size() >= 3 && std::all_of(lines.begin(), lines.end() - 1, [&](const auto& line) {
               return std::abs(line.right - right()) < tolerance;
           });
}

bool BlockText::is_flowing() const {
    const double full = left() + 0.8 * (right() - left());
    return lines.size() >= 3 && std::all_of(lines.begin(), lines.end() - 1,
                                            [&](const auto& line) { return line.right >= full; });
}

}  // namespace orvan::edit
