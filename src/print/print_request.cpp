#include "print_request.h"

#include "base/json_records.h"

namespace orvan::print {

namespace {

std::uint32_t read_u32(const nlohmann::json& value) {
    return static_cast<std::uint32_t>(read_unsigned(value, 0xFFFF'FFFF, "u32"));
}

SheetSize read_size(const nlohmann::json& value) {
    return read_record(value, "struct PageSize", {"width", "height"}, [](const Record& record) {
        const float width = read_f32(record.required("width"));
        return SheetSize{width, read_f32(record.required("height"))};
    });
}

PlacedRect read_placed_rect(const nlohmann::json& value) {
    return read_record(value, "struct PrintRectSpec", {"x", "y", "width", "height"},
                       [](const Record& record) {
                           PlacedRect rect;
                           rect.x = read_f32(record.required("x"));
                           rect.y = read_f32(record.required("y"));
                           rect.width = read_f32(record.required("width"));
                           rect.height = read_f32(record.required("height"));
                           return rect;
                       });
}

PosterTile read_tile(const nlohmann::json& value) {
    return read_record(
        value, "struct PrintTileSpec",
        {"row", "column", "rows", "columns", "overlap", "labels", "cutMarks", "label"},
        [](const Record& record) {
            PosterTile tile;
            tile.row = read_u32(record.required("row"));
            tile.column = read_u32(record.required("column"));
            tile.rows = read_u32(record.required("rows"));
            tile.columns = read_u32(record.required("columns"));
            tile.overlap = read_f32(record.required("overlap"));
            tile.labels = read_flag(record.required("labels"));
            tile.cut_marks = read_flag(record.required("cutMarks"));
            tile.label = read_text(record.required("label"));
            return tile;
        });
}

Sheet read_sheet(const nlohmann::json& value) {
    return read_record(value, "struct PrintSheetSpec",
                       {"key", "sheetNumber", "pageIndex", "pageNumber", "sourceSize", "paperSize",
                        "placedRect", "sourceScale", "tile"},
                       [](const Record& record) {
                           Sheet sheet;
                           sheet.key = read_text(record.required("key"));
                           sheet.sheet_number = read_u32(record.required("sheetNumber"));
                           sheet.page_index = read_u64(record.required("pageIndex"));
                           sheet.page_number = read_u64(record.required("pageNumber"));
                           sheet.source_size = read_size(record.required("sourceSize"));
                           sheet.paper_size = read_size(record.required("paperSize"));
                           sheet.placed_rect = read_placed_rect(record.required("placedRect"));
                           sheet.source_scale = read_f32(record.required("sourceScale"));
                           sheet.tile = read_unless_null(record.optional("tile"), read_tile);
                           return sheet;
                       });
}

Settings read_settings(const nlohmann::json& value) {
    return read_record(
        value, "struct NativePrintSettings",
        {"printerName", "copies", "collate", "colorMode", "duplexMode", "qualityDpi", "paperMode",
         "paperPreset", "customPaperWidth", "customPaperHeight", "customPaperUnit", "orientation"},
        [](const Record& record) {
            Settings settings;
            settings.printer_name = read_text(record.required("printerName"));
            settings.copies = read_u32(record.required("copies"));
            settings.collate = read_flag(record.required("collate"));
            settings.color_mode = read_text(record.required("colorMode"));
            settings.duplex_mode = read_text(record.required("duplexMode"));
            settings.quality_dpi = read_u32(record.required("qualityDpi"));
            settings.paper_mode = read_text(record.required("paperMode"));
            settings.paper_preset = read_text(record.required("paperPreset"));
            settings.custom_paper_width = read_f32(record.required("customPaperWidth"));
            settings.custom_paper_height = read_f32(record.required("customPaperHeight"));
            settings.custom_paper_unit = read_text(record.required("customPaperUnit"));
            settings.orientation = read_text(record.required("orientation"));
            return settings;
        });
}

}  // namespace

PrintRequest read_print_request(const nlohmann::json& value) {
    return read_record(
        value, "struct NativePrintRequest",
        {"documentId", "annotations", "settings", "sheets", "title"}, [](const Record& record) {
            PrintRequest request;
            request.document_id = read_text(record.required("documentId"));
            request.annotations =
                read_list(record.required("annotations"), annotate::read_annotation_input);
            request.settings = read_settings(record.required("settings"));
            request.sheets = read_list(record.required("sheets"), read_sheet);
            request.title = read_text(record.required("title"));
            return request;
        });
}

}  // namespace orvan::print
