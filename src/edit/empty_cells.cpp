#include "empty_cells.h"

#include <algorithm>
#include <cmath>
#include <set>

#include "base/json_writer.h"
#include "edited_page.h"
#include "pdf/object_edit.h"
#include "pdf/text/drawn_shapes.h"
#include "pdf/text/line_rects.h"
#include "pdf/text/table_grid.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr const char* failure = "Could not inspect page text.";
constexpr std::size_t most_cells = 20'000;  // of a table that anybody fills in by hand

using Cell = pdf::TableGrid::Cell;

std::set<Cell> cells_of(const pdf::TableGrid& grid) {
    std::set<Cell> cells;
    if (grid.columns.size() * grid.rows.size() > most_cells) return cells;
    for (std::size_t column = 1; column < grid.columns.size(); ++column) {
        const double x = (grid.columns[column - 1] + grid.columns[column]) / 2;
        for (std::size_t row = 1; row < grid.rows.size(); ++row) {
            if (const auto cell = grid.cell_at({x, (grid.rows[row - 1] + grid.rows[row]) / 2}))
                cells.insert(*cell);
        }
    }
    return cells;
}

// What stands in the page's cells, on the page turned for reading.
struct FilledCell {
    const pdf::TextBlock* block = nullptr;
    Rect cell;
};

// Of what is nearest in its column, or else in its row.
const pdf::TextBlock* find_like(const Cell& cell, const std::vector<FilledCell>& filled) {
    const pdf::TextBlock* found = nullptr;
    double least = 0;
    for (const FilledCell& other : filled) {
        const bool is_in_column = other.cell.left < cell.right && other.cell.right > cell.left;
        const bool is_in_row = other.cell.bottom < cell.top && other.cell.top > cell.bottom;
        if (!is_in_column && !is_in_row) continue;
        constexpr double row_after_columns = 1e6;
        const double distance = is_in_column
                                    ? std::abs(other.cell.top - cell.top)
                                    : row_after_columns + std::abs(other.cell.left - cell.left);
        if (found && distance >= least) continue;
        found = other.block;
        least = distance;
    }
    return found;
}

void write_cells(JsonWriter& json, const pdf::Page& page, const pdfobj::PageFrame& frame,
                 const pdf::PageTextLayout& blocks) {
    std::vector<FilledCell> filled;
    for (const pdf::TextBlock& block : blocks) {
        if (block.place.cell) filled.push_back({&block, *block.place.cell});
    }
    if (filled.empty()) return;
    const int direction = filled.front().block->place.direction;
    const auto grid = pdf::find_table_grid(
        pdf::read_drawn_shapes(page).turned(pdf::turned_for_reading(direction, false)));
    if (!grid) return;
    const Matrix back = pdf::turned_for_reading(360 - direction, false);
    for (const Cell& cell : cells_of(*grid)) {
        const NormRect place =
            pdf_rect_to_norm(frame, back.bounds({cell.left, cell.bottom, cell.right, cell.top}));
        const bool is_filled = std::ranges::any_of(
            blocks, [&](const pdf::TextBlock& block) { return pdf::overlap(block.bbox, place); });
        const pdf::TextBlock* like = is_filled ? nullptr : find_like(cell, filled);
        // No line of text has room in it.
        if (!like || cell.top - cell.bottom < like->place.lines.front().size) continue;
        json.begin_object().key("cell");
        write_norm_rect(json, place);
        json.key("like").value(like->id).end_object();
    }
}

}  // namespace

std::string empty_cells(pdf::Engine& engine, const std::string& document_id, std::size_t page) {
    const Bytes answer = engine.request_apart(
        pdf::RequestKind::ExtractTextLayout, document_id, failure,
        [](pdf::EngineDocument& document, std::size_t index) {
            const pdfobj::Document objects = pdf::read_objects(document, failure);
            JsonWriter json;
            json.begin_array();
            write_cells(json, document.pdfium().load_page(index),
                        pdfobj::displayed_visible_frame(pdfobj::page_at(objects, index)),
                        read_page(document.pdfium(), index).blocks);
            json.end_array();
            return to_bytes(json.text());
        },
        page);
    return std::string(as_text(answer));
}

}  // namespace orvan::edit
