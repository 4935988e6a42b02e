#include "empty_cells.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <utility>

#include "base/json_writer.h"
#include "edited_page.h"
#include "pdf/object_edit.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/grid/table_grid.h"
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
    if (grid.columns.size() * grid.rows.size() > most_cells) return cells;
    for (std::size_t column = 1; column < grid.columns.size(); ++column) {
        const double x = (grid.columns[column - 1] + grid.columns[column]) / 2;
        for (std::size_t row = 1; row < grid.rows.size(); ++row) {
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

// Of what is nearest in its column, or else in its row.
const pdf::TextBlock* find_like(const Rect& cell, const std::vector<FilledCell>& filled) {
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
    for (const auto& [corner, cell] : cells_of(*grid)) {
        const NormRect place = pdf_rect_to_norm(frame, back.bounds(cell));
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

using pdf::Edges;
using pdf::TextAnchor;

// On the line of what stands beside it, or else as far down as the other one in its own cell.
float baseline_in(const Rect& cell, const pdf::TextPlace& like, const pdf::PageTextLayout& page) {
    for (const pdf::TextBlock& other : page) {
        const std::optional<Rect>& beside = other.place.cell;
        const bool is_in_row = beside && other.place.direction == like.direction &&
                               std::abs(beside->top - cell.top) < 1 &&
                               std::abs(beside->bottom - cell.bottom) < 1;
        if (is_in_row) return other.place.lines.front().baseline;
    }
    const pdf::LinePlace& first = like.lines.front();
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
    const double most = (cell.right - cell.left) / 2;
    const double before = std::clamp(left - own.left, 0.0, most);
    const double behind = std::clamp(own.right - right, 0.0, most);
    const double margin = std::min(before, behind);
    pdf::LinePlace line = place.lines.front();
    if (place.anchor == TextAnchor::Point) place.anchor = TextAnchor::Right;
    if (place.anchor == TextAnchor::Right && before < behind) place.anchor = TextAnchor::Left;
    const double start = place.anchor == TextAnchor::Left    ? cell.left + before
                         : place.anchor == TextAnchor::Right ? cell.right - behind
                                                             : (cell.left + cell.right) / 2;
    line.first_run = 0;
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
    const double along = block.right_to_left ? -line.left : line.left;
    reading.new_cell = {
        block.id, like->id,
        pdf::turned_for_reading(360 - direction, false).apply({along, line.baseline})};
    edit.block_id = block.id;
    edit.object_ids = {block.id};
    reading.blocks.push_back(std::move(block));
}

}  // namespace orvan::edit
