/*
 * Lists the empty cells of a page's drawn tables as JSON, and readies the reading of a page for an
 * edit that puts text in such a cell. For the list, the drawn shapes are turned so that the text
 * reads level, one grid is found in them, and each empty cell gets a filled one to imitate. To
 * begin a cell, its place is worked out from the imitated block, a copy of the document is painted
 * with a letter there, and the blocks read from that copy replace those in the reading. The new
 * cell has to be in the reading before that, as nothing else carries it into EditedPage.
 */
#include "empty_cells.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <tuple>
#include <utility>

#include "base/json_writer.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/standard_fonts.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/grid/table_grid.h"
#include "pdf/text/page_inspection.h"
#include "pdf/text/page_texts.h"
#include "pdf/text/search/line_rects.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr const char* failure = "Could not inspect page text.";
constexpr std::size_t most_cells = 20'000;  // of a table that anybody fills in by hand

// By their corners.
std::map<std::pair<double, double>, Rect> cells_of(const pdf::TableGrid& grid) {
    std::map<std::pair<double, double>, Rect> cells;
    // Counts grid lines, not the gaps between them: 200 by 100 lines still pass, 201 by 100 give
    // no cells at all.
    if (grid.columns.size() * grid.rows.size() > most_cells) return cells;
    // Asks for the cell at the middle of each gap, so lines at 10 and 50 are asked at 30. Fewer
    // than two lines leave no gap and no cells.
    for (std::size_t column = 1; column < grid.columns.size(); ++column) {
        const double x = (grid.columns[column - 1] + grid.columns[column]) / 2;
        for (std::size_t row = 1; row < grid.rows.size(); ++row) {
            // A cell that is found from several gaps has the same corner each time and is kept
            // once.
            if (const auto cell = grid.cell_at({x, (grid.rows[row - 1] + grid.rows[row]) / 2}))
                cells.emplace(std::pair(cell->left, cell->bottom), *cell);
        }
    }
    return cells;
}

// What stands in the page's cells, on the page turned for reading.
struct FilledCell {
    const pdf::TextBlock* block = nullptr;
    Rect cell;
};

// Goes by the first runs alone, so both blocks need at least one.
bool look_alike(const pdf::TextBlock& a, const pdf::TextBlock& b) {
    const pdf::TextRun& one = a.runs.front();
    const pdf::TextRun& other = b.runs.front();
    return one.color == other.color && one.font_flags == other.font_flags &&
           pdf::are_of_one_size(one.size, other.size);
}

// The nearest in its column that looks like what stands in its row: heads of tables and titles in
// them do not. Or else one in its row.
const pdf::TextBlock* find_like(const Rect& cell, const std::vector<FilledCell>& filled) {
    std::vector<FilledCell> row, column;
    for (const FilledCell& other : filled) {
        // Cells that only share a border overlap by nothing and are no neighbours.
        if (other.cell.bottom < cell.top && other.cell.top > cell.bottom) row.push_back(other);
        if (other.cell.left < cell.right && other.cell.right > cell.left) column.push_back(other);
    }
    const auto in_row = [&](const FilledCell& other) {
        return std::abs(other.cell.left - cell.left);
    };
    const auto in_column = [&](const FilledCell& other) {
        const bool is_as_wide = std::abs(other.cell.left - cell.left) < 1 &&
                                std::abs(other.cell.right - cell.right) < 1;
        const bool is_in_style = std::ranges::any_of(
            row, [&](const FilledCell& beside) { return look_alike(*beside.block, *other.block); });
        // False sorts before true, so width decides first, then style, then distance. A cell of
        // the same width in another style, 10 points off, wins over one in style that is 2 points
        // off but wider.
        return std::tuple(!is_as_wide, !is_in_style, std::abs(other.cell.top - cell.top));
    };
    if (!column.empty()) return std::ranges::min_element(column, {}, in_column)->block;
    return row.empty() ? nullptr : std::ranges::min_element(row, {}, in_row)->block;
}

void write_cells(JsonWriter& json, const pdf::Page& page, const pdfobj::PageFrame& frame,
                 const pdf::PageTextLayout& blocks) {
    std::vector<FilledCell> filled;
    for (const pdf::TextBlock& block : blocks) {
        if (block.place.cell) filled.push_back({&block, *block.place.cell});
    }
    // Without a filled cell there is neither a direction to turn the page by nor a block to
    // imitate.
    if (filled.empty()) return;
    const int direction = filled.front().block->place.direction;
    const pdf::TableGrid grid = pdf::find_table_grid(
        pdf::read_drawn_shapes(page).turned(pdf::turned_for_reading(direction, false)));
    // The rest of a full circle, 270 after 90, brings the cells found on the turned page back to
    // where they lie.
    const Matrix back = pdf::turned_for_reading(360 - direction, false);
    for (const auto& [corner, cell] : cells_of(grid)) {
        const NormRect place = pdf_rect_to_norm(frame, back.bounds(cell));
        // Asks all blocks, also those that were not assigned to a cell, so that text which merely
        // reaches into a cell keeps it off the list.
        const bool is_filled = std::ranges::any_of(
            blocks, [&](const pdf::TextBlock& block) { return pdf::overlap(block.bbox, place); });
        const pdf::TextBlock* like = is_filled ? nullptr : find_like(cell, filled);
        // No line of text has room in it.
        if (!like || cell.top - cell.bottom < like->place.lines.front().size) continue;
        json.object({{"cell", place, write_norm_rect}, {"like", like->id}});
    }
}

// On the line of what stands beside it, or else as far down as the other one in its own cell.
double baseline_in(const Rect& cell, const pdf::TextPlace& like, const pdf::PageTextLayout& page) {
    for (const pdf::TextBlock& other : page) {
        const std::optional<Rect>& beside = other.place.cell;
        const bool is_in_row = beside && other.place.direction == like.direction &&
                               std::abs(beside->top - cell.top) < 1 &&
                               std::abs(beside->bottom - cell.bottom) < 1;
        if (is_in_row) return other.place.lines.front().baseline;
    }
    const pdf::LinePlace& first = like.lines.front();
    // With a cell top at 700 and a baseline at 688, the text of a cell with its top at 600 goes to
    // 588. One that stands in no cell gives its size as the distance.
    return cell.top - (like.cell ? like.cell->top - first.baseline : first.size);
}

// As far from the lines around its cell as the other text is.
NewCell begin_in(const Rect& drawn, const pdf::TextBlock& like, const pdf::PageTextLayout& page) {
    using pdf::TextAnchor;
    const bool right_to_left = like.right_to_left;
    const Rect former = like.place.cell.value_or(drawn);
    // For right-to-left text the edges are mirrored, so that the same sums serve both ways of
    // reading. The sign of x is put back when the place is made.
    const pdf::Edges cell = pdf::Edges{drawn.left, drawn.right}.turned(right_to_left);
    const pdf::Edges own = pdf::Edges{former.left, former.right}.turned(right_to_left);
    const pdf::Edges text = pdf::edges_of(like.place.lines);
    const double middle = (cell.left + cell.right) / 2;
    const double before = text.left - own.left, behind = own.right - text.right;
    NewCell begin{.like = like.id};
    double x = middle;
    if (like.place.anchor == TextAnchor::Centre) {
        begin.part = 0.5;
    } else if (like.place.anchor == TextAnchor::Left || before < behind) {
        // In a cell from 100 to 200, a text that stood 4 points from its edge begins at 104. The
        // middle is the limit, so that a wide margin cannot push it across a narrow cell.
        x = std::min(cell.left + std::max(before, least_padding), middle);
    } else {
        x = std::max(cell.right - std::max(behind, least_padding), middle);
        begin.part = 1;
    }
    // Undoes the mirroring for the part too: 1 becomes 0, and a half stays a half.
    if (right_to_left) begin.part = 1 - begin.part;
    begin.place = pdf::turned_for_reading(360 - like.place.direction, false)
                      .apply({right_to_left ? -x : x, baseline_in(drawn, like.place, page)});
    return begin;
}

// What people read on the page when a letter stands where the new text is to begin.
pdf::PageTextLayout read_with_letter(const pdf::PdfiumDocument& document, std::size_t page,
                                     PageReading& reading) {
    try {
        const SharedBytes bytes = pdf::read_objects(document).shared_bytes();
        pdf::EngineDocument copy(bytes, bytes, document.load_changed(bytes), {});
        const auto draw = [&](const pdfobj::Document& objects, const pdfobj::Document&) {
            pdfobj::FontTable fonts(pdf::standard_widths(copy.pdfium()));
            // Names no edited texts: the new cell in the reading is all that this adds.
            EditedPage(objects, pdfobj::page_at(objects, page), reading, fonts, {}).write_content();
        };
        const pdf::AmendedDocument changed = pdf::amended_document(copy, failure, draw);
        return pdf::inspect_page_text(copy.load(changed.contents), page);
    } catch (const pdfobj::PdfError&) {
        // Callers are promised an AppError, so errors from the PDF's objects become one.
        throw AppError(failure);
    }
}

}  // namespace

std::string empty_cells(pdf::Engine& engine, const std::string& document_id, std::size_t page) {
    return engine.request_apart(
        pdf::RequestKind::ReadDocument, document_id, failure,
        [](pdf::EngineDocument& document, std::size_t index) {
            const pdfobj::Document objects = pdf::read_objects(document, failure);
            JsonWriter json;
            json.begin_array();
            write_cells(json, document.pdfium().load_page(index),
                        pdfobj::displayed_visible_frame(pdfobj::page_at(objects, index)),
                        pdf::own_page_text(document, index));
            json.end_array();
            return json.text();
        },
        page);
}

void begin_cell(const pdf::PdfiumDocument& document, std::size_t page, PageReading& reading,
                TextEdit& edit) {
    if (!edit.cell) return;
    const auto find = [&](std::uint64_t id) {
        const auto found = std::ranges::find(reading.blocks, id, &pdf::TextBlock::id);
        if (found == reading.blocks.end()) throw AppError("That text was not found on the page.");
        return found;
    };
    const pdf::TextBlock& like = *find(edit.block_id);
    // The edit gives the cell as shares of the displayed page, but begin_in() compares it with
    // cells in points on the turned page.
    const Rect cell =
        pdf::turned_for_reading(like.place.direction, false)
            .bounds(norm_rect_to_pdf(pdf::displayed_frame(document.load_page(page)), *edit.cell));
    reading.new_cell = begin_in(cell, like, reading.blocks);
    // The id must be there before the page is read again, as the new block is looked up by it
    // below.
    reading.new_cell->id = reading.drawn.next_id++;
    reading.blocks = read_with_letter(document, page, reading);
    // The blocks have been replaced, so `like` must not be used from here on. Throws when the
    // letter was not read back as a block of its own.
    pdf::TextRun& letter = find(reading.new_cell->id)->runs.front();
    // The letter only gave the block its place and looks. Its text and boxes go together, so that
    // they still match.
    letter.text.clear();
    letter.char_boxes.clear();
    edit.block_id = reading.new_cell->id;
    edit.object_ids = {edit.block_id};
}

}  // namespace orvan::edit
