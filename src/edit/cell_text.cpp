/*
 * Gives an edit that carries a cell a text block of its own there, modelled on the block that the
 * edit names. begin_cell works out the place with the page turned for reading, adds the block to
 * the reading and points the edit at it; an edit without a cell passes unchanged. The id and page
 * point that it leaves in new_cell are of the kind that text_in_cell needs to write one letter in
 * the look of a painted text.
 */
#include "cell_text.h"

#include <algorithm>
#include <cmath>

#include "base/app_error.h"
#include "base/numbers.h"
#include "pdf/page_objects.h"
#include "pdfobj/operand.h"
#include "pdfobj/painting_changes.h"

namespace orvan::edit {

namespace {

using pdf::Edges;
using pdf::TextAnchor;

// On the line of what stands beside it, or else as far down as the other one in its own cell.
float baseline_in(const Rect& cell, const pdf::TextPlace& like, const pdf::PageTextLayout& page) {
    for (const pdf::TextBlock& other : page) {
        const std::optional<Rect>& beside = other.place.cell;
        // Edges less than 1 apart count as the same row. Directions must agree first, since each
        // place is measured with the page turned its own way.
        const bool is_in_row = beside && other.place.direction == like.direction &&
                               std::abs(beside->top - cell.top) < 1 &&
                               std::abs(beside->bottom - cell.bottom) < 1;
        if (is_in_row) return other.place.lines.front().baseline;
    }
    const pdf::LinePlace& first = like.lines.front();
    // With a cell top at 700 and a first baseline at 688, a new cell whose top is 650 gets its
    // baseline at 638. Without a cell to measure from, the type size is the distance.
    const double above = like.cell ? like.cell->top - first.baseline : first.size;
    return static_cast<float>(cell.top - above);
}

pdf::TextPlace place_in(const Rect& drawn, const pdf::TextBlock& like,
                        const pdf::PageTextLayout& page) {
    pdf::TextPlace place = like.place;
    const Rect former = like.place.cell.value_or(drawn);
    const Edges cell = Edges{drawn.left, drawn.right}.turned(like.right_to_left);
    const Edges own = Edges{former.left, former.right}.turned(like.right_to_left);
    const float left = std::ranges::min(place.lines, {}, &pdf::LinePlace::left).left;
    const float right = std::ranges::max(place.lines, {}, &pdf::LinePlace::right).right;
    // Half the new cell's width caps both distances, so a narrow cell never gets its margins
    // crossed: distances of 30 and 50 in a cell 40 wide both become 20.
    const double most = (cell.right - cell.left) / 2;
    const double before = std::clamp(left - own.left, 0.0, most);
    const double behind = std::clamp(own.right - right, 0.0, most);
    const double margin = std::min(before, behind);
    pdf::LinePlace line = place.lines.front();
    // A text held by a mere point goes to the nearer side. With 4 before it and 50 behind, it
    // starts 4 from the left edge; equal distances leave it at the right.
    if (place.anchor == TextAnchor::Point) place.anchor = TextAnchor::Right;
    if (place.anchor == TextAnchor::Right && before < behind) place.anchor = TextAnchor::Left;
    const double start = place.anchor == TextAnchor::Left    ? cell.left + before
                         : place.anchor == TextAnchor::Right ? cell.right - behind
                                                             : (cell.left + cell.right) / 2;
    line.first_run = 0;
    // Both ends meet because the line is still empty; only its room has width.
    line.left = line.right = static_cast<float>(start);
    line.baseline = baseline_in(drawn, like.place, page);
    line.room_left = static_cast<float>(cell.left + margin);
    line.room_right = static_cast<float>(cell.right - margin);
    line.flows_on = false;
    line.may_break = true;
    place.kind = pdf::TextKind::Cell;
    place.is_justified = false;
    place.lines = {line};
    place.column_left = line.room_left;
    place.column_right = line.room_right;
    place.text_left = line.left;
    place.cell = drawn;
    return place;
}

}  // namespace

void begin_cell(const pdf::PdfiumDocument& document, std::size_t page, PageReading& reading,
                TextEdit& edit) {
    if (!edit.cell) return;
    const auto like = std::ranges::find(reading.blocks, edit.block_id, &pdf::TextBlock::id);
    if (like == reading.blocks.end()) throw AppError("That text was not found on the page.");
    const int direction = like->place.direction;
    const Rect cell =
        pdf::turned_for_reading(direction, false)
            .bounds(norm_rect_to_pdf(pdf::displayed_frame(document.load_page(page)), *edit.cell));
    pdf::TextBlock block;
    block.id = reading.next_id++;
    block.object_ids = {block.id};
    block.bbox = *edit.cell;
    block.cell = edit.cell;
    block.runs = {like->runs.front()};
    block.runs[0].text.clear();
    block.runs[0].char_boxes.clear();
    block.right_to_left = like->right_to_left;
    block.place = place_in(cell, *like, reading.blocks);
    const pdf::LinePlace& line = block.place.lines.front();
    // Right to left, the place is measured mirrored, so the sign is turned back before the point
    // returns to page space.
    const double along = block.right_to_left ? -line.left : line.left;
    reading.new_cell = {
        block.id, like->id,
        pdf::turned_for_reading(360 - direction, false).apply({along, line.baseline})};
    edit.block_id = block.id;
    edit.object_ids = {block.id};
    // Comes last: growing the vector may invalidate like, and place_in must not find the new block
    // among the neighbours.
    reading.blocks.push_back(std::move(block));
}

std::string text_in_cell(const pdfobj::PaintedText& like, const NewCell& cell) {
    const pdfobj::GraphicsState& state = *like.state;
    std::vector<pdfobj::TextElement> letters = text_elements(like.operand, *state.font);
    std::erase_if(letters, [](const pdfobj::TextElement& element) { return !element.is_letter; });
    letters.resize(1);
    const double em = em_of(state);
    if (state.font_name.empty() || !state.font->is_known() || em == 0)
        throw AppError("Text like that beside this cell cannot be written here.");
    // The gap is as wide as the letter itself, in thousandths of the em: an advance of 6 at an em
    // of 12 gives 500. The check above keeps this from dividing by zero.
    letters.insert(letters.begin(), {.gap = advance_of(letters, state) / em * 1000});
    // The old transformation goes into the text matrix, as no cm is written below. Size and slant
    // stay, only the origin moves.
    Matrix place = like.matrix.then(state.matrix);
    place.e = cell.place.x;
    place.f = cell.place.y;
    std::string out = "q\n";
    for (const std::string_view setting : state.settings)
        out += std::string(setting) + '\n';
    // Each colour space precedes its colour, because choosing a space resets the colour.
    for (const std::string_view setting :
         {state.fill_space, state.fill, state.stroke_space, state.stroke, state.line_width})
        out += std::string(setting) + '\n';
    // The mark carries the cell's id with the letter. It opens before BT and closes after ET to
    // nest properly, and Tz takes percent, so a scale of 1 is written as 100.
    out += "/Span <</" + std::string(pdfobj::new_text_key) + " (" + std::to_string(cell.id) +
           ")>> BDC\nBT\n" + std::string(state.font_name) + ' ' + pdf_real(state.font_size) +
           " Tf " + pdf_real(state.char_spacing) + " Tc " + pdf_real(state.word_spacing) + " Tw " +
           pdf_real(state.scale * 100) + " Tz " + pdf_real(state.rise) + " Ts " +
           std::to_string(state.render_mode) + " Tr\n" + pdfobj::matrix_operands(place) + "Tm\n" +
           show_operation(letters, state.font->code_size()) + "ET\nEMC\nQ\n";
    return out;
}

}  // namespace orvan::edit
