/*
 * Turns the JSON of a print request into the structs of the header. One function per record lists
 * its members: the name in the JSON, the field it fills and the function that reads the value;
 * read_members works from that list. The functions nest, so a request reads its settings and
 * sheets, and a sheet reads its sizes, rectangle and tile. Numbers are not compared with one
 * another here, such as a row with the count of rows.
 */
#include "print_request.h"

#include "base/json_records.h"

namespace orvan::print {

namespace {

// Serves both the source size and the paper size of a sheet. The quoted names are those of the
// JSON: a field can be renamed alone, a quoted name only together with what sends it.
SheetSize read_size(const nlohmann::json& value) {
    return read_members(value, "struct PageSize", Member{"width", &SheetSize::width, read_f32},
                        Member{"height", &SheetSize::height, read_f32});
}

PlacedRect read_placed_rect(const nlohmann::json& value) {
    return read_members(value, "struct PrintRectSpec", Member{"x", &PlacedRect::x, read_f32},
                        Member{"y", &PlacedRect::y, read_f32},
                        Member{"width", &PlacedRect::width, read_f32},
                        Member{"height", &PlacedRect::height, read_f32});
}

PosterTile read_tile(const nlohmann::json& value) {
    return read_members(value, "struct PrintTileSpec", Member{"row", &PosterTile::row, read_u32},
                        Member{"column", &PosterTile::column, read_u32},
                        Member{"rows", &PosterTile::rows, read_u32},
                        Member{"columns", &PosterTile::columns, read_u32},
                        Member{"overlap", &PosterTile::overlap, read_f32},
                        Member{"labels", &PosterTile::labels, read_flag},
                        Member{"cutMarks", &PosterTile::cut_marks, read_flag},
                        Member{"label", &PosterTile::label, read_text});
}

// The reader has to fit the field: index and number of the page are 64 bits wide, the number of
// the sheet only 32. The tile is optional in the struct, yet its reader gives a plain PosterTile.
Sheet read_sheet(const nlohmann::json& value) {
    return read_members(value, "struct PrintSheetSpec", Member{"key", &Sheet::key, read_text},
                        Member{"sheetNumber", &Sheet::sheet_number, read_u32},
                        Member{"pageIndex", &Sheet::page_index, read_u64},
                        Member{"pageNumber", &Sheet::page_number, read_u64},
                        Member{"sourceSize", &Sheet::source_size, read_size},
                        Member{"paperSize", &Sheet::paper_size, read_size},
                        Member{"placedRect", &Sheet::placed_rect, read_placed_rect},
                        Member{"sourceScale", &Sheet::source_scale, read_f32},
                        Member{"tile", &Sheet::tile, read_tile});
}

// The words for colour, duplex, paper, unit and orientation are taken as they come and not matched
// against the known ones, so an unknown word gets through here and has to be dealt with where the
// settings are used.
Settings read_settings(const nlohmann::json& value) {
    return read_members(value, "struct NativePrintSettings",
                        Member{"printerName", &Settings::printer_name, read_text},
                        Member{"copies", &Settings::copies, read_u32},
                        Member{"collate", &Settings::collate, read_flag},
                        Member{"colorMode", &Settings::color_mode, read_text},
                        Member{"duplexMode", &Settings::duplex_mode, read_text},
                        Member{"qualityDpi", &Settings::quality_dpi, read_u32},
                        Member{"paperMode", &Settings::paper_mode, read_text},
                        Member{"paperPreset", &Settings::paper_preset, read_text},
                        Member{"customPaperWidth", &Settings::custom_paper_width, read_f32},
                        Member{"customPaperHeight", &Settings::custom_paper_height, read_f32},
                        Member{"customPaperUnit", &Settings::custom_paper_unit, read_text},
                        Member{"orientation", &Settings::orientation, read_text});
}

}  // namespace

// list_of turns a reader for one element into a reader for a vector of them, here for annotations
// and sheets.
PrintRequest read_print_request(const nlohmann::json& value) {
    return read_members(
        value, "struct NativePrintRequest",
        Member{"documentId", &PrintRequest::document_id, read_text},
        Member{"annotations", &PrintRequest::annotations, list_of(annotate::read_annotation_input)},
        Member{"settings", &PrintRequest::settings, read_settings},
        Member{"sheets", &PrintRequest::sheets, list_of(read_sheet)},
        Member{"title", &PrintRequest::title, read_text});
}

}  // namespace orvan::print
