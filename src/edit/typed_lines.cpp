/*
 * Works out how the lines of a block will stand once an edit is made and answers this as JSON. The
 * request is parsed, the page is read, and `set_block` sets the new lines. From these come the
 * place and turn of the block on the displayed page, the texts of each line, and the parts below
 * that have to move. Distances within the block are in its own units, while the origin and the
 * tops of the parts below are shares of the displayed page.
 */
#include "typed_lines.h"

#include <cmath>
#include <functional>
#include <nlohmann/json.hpp>
#include <numbers>

#include "base/json_writer.h"
#include "base/unicode.h"
#include "block_edit.h"
#include "cell_text.h"
#include "pdf/object_edit.h"
#include "pdf/standard_fonts.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "text_below.h"

namespace orvan::edit {

namespace {

constexpr const char* failure = "Could not inspect page text.";

void write_text(JsonWriter& json, const NewPiece& piece, const BlockText& block) {
    const BlockPiece& old = block.pieces[piece.piece];
    json.begin_object().key("text").value(utf8_of(piece.text));
    // Counted from the left edge of the block, so a piece at 90 in a block that begins at 72 gets
    // 18.
    json.key("start").value(piece.start - block.edges().left);
    json.key("width").value(piece.width - piece.hang);
    // Taken from the old piece and its old line, as the new line may have another baseline: a
    // piece at 703 on a line at 700 rises by 3.
    json.key("rise").value(old.baseline - block.lines[old.line].baseline);
    json.key("letterSpacing").value(piece.state.char_spacing * piece.state.scale * old.unit);
    json.end_object();
}

// The point of the displayed page, in points from its upper left corner.
Point displayed(const pdfobj::PageFrame& frame, Point point) {
    // A rectangle without size stands for the point, so only its corner matters.
    const NormRect place = pdf_rect_to_norm(frame, {point.x, point.y, point.x, point.y});
    return {place.x * frame.width(), place.y * frame.height()};
}

void write_origin(JsonWriter& json, const EditedPage& page, const BlockText& block) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
    const Point origin{block.edges().left, block.lines.front().baseline};
    const Point begin = displayed(frame, block.to_page.apply(origin));
    // A second point further along the baseline shows the direction after both the block's own
    // matrix and the rotation of the page have been applied.
    const Point next = displayed(frame, block.to_page.apply({origin.x + 100, origin.y}));
    const double along = block.right_to_left ? -1 : 1;
    // Measured in points, before the division into shares, which would bend the angle on a page
    // that is not square. As y grows downwards here, a step of (86.6, 50) gives 30 degrees
    // clockwise. For right-to-left text both differences are negated, which turns the result by
    // half a circle.
    const double turn = std::atan2(along * (next.y - begin.y), along * (next.x - begin.x));
    json.key("origin").begin_object().key("x").value(begin.x / frame.width());
    json.key("y").value(begin.y / frame.height()).end_object();
    json.key("turn").value(std::round(turn * 180 / std::numbers::pi * 100) / 100);
}

std::string set_lines(EditedPage& page, EditFonts& fonts, const TextEdit& edit) {
    const SetBlock set = set_block(page, fonts, edit);
    const BlockText& block = set.old_block;
    BlockChange change;
    change.old_block = block;
    change.last_line = set.last_line();
    change.has_typed_line = set.has_typed_line();
    JsonWriter json;
    json.begin_object();
    write_origin(json, page, block);
    json.key("lines").begin_array();
    for (const NewLine& line : set.lines) {
        // Baselines grow upwards in the block, so the difference is positive for lines further
        // down: 700 for the first old line and 686 for a new one give 14.
        json.begin_object().key("baseline").value(block.lines.front().baseline - line.baseline);
        json.key("texts").begin_array();
        for (const NewPiece& piece : line.pieces)
            write_text(json, piece, block);
        json.end_array().end_object();
    }
    json.end_array().key("below").begin_array();
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
    for (const MovedPart& part : parts_below(page, change)) {
        const Point top = displayed(frame, block.to_page.apply({block.edges().left, part.top}));
        json.begin_object().key("top").value(top.y / frame.height());
        // The sign is turned for the same reason: a part that shifts by -14 is written as 14,
        // downwards.
        json.key("shift").value(-part.shift).end_object();
    }
    json.end_array().end_object();
    return json.text();
}

}  // namespace

std::string typed_lines(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                        const std::string& asked) {
    // The lambda captures nothing: `page` and `asked` reach it as `index` and `text`, and its
    // answer goes back as bytes.
    const Bytes answer = engine.request_apart(
        pdf::RequestKind::ExtractTextLayout, document_id, failure,
        [](pdf::EngineDocument& document, std::size_t index, std::string text) {
            TextEdit edit = read_text_edit(nlohmann::json::parse(text));
            const pdfobj::Document objects = pdf::read_objects(document, failure);
            pdf::StandardFonts standard_fonts(document.pdfium());
            // The table keeps a pointer to `standard_fonts` for the widths, so that must be
            // declared first and outlive it.
            pdfobj::FontTable table(std::bind_front(&pdf::StandardFonts::width, &standard_fonts));
            PageReading reading = read_page(document.pdfium(), index);
            begin_cell(document.pdfium(), index, reading, edit);
            EditedPage edited(objects, pdfobj::page_at(objects, index), reading, table,
                              block_object_ids(edit));
            // `EditFonts` holds references to `objects` and `table`, and needs all the new text up
            // front because fonts are cut down to these letters.
            EditFonts fonts(objects, table, all_new_text(edit));
            return to_bytes(set_lines(edited, fonts, edit));
        },
        page, asked);
    return std::string(as_text(answer));
}

}  // namespace orvan::edit
