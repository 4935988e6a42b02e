#pragma once

#include <optional>
#include <string>
#include <vector>

#include "annotate/annotation_input.h"

namespace orvan::print {

// What the print dialog sends. Sizes are in points unless said otherwise.

struct SheetSize {
    float width = 0;
    float height = 0;
};

struct PlacedRect {
    float x = 0;
    float y = 0;
    float width = 0;
    float height = 0;
};

// A part of a page that is printed over several sheets.
struct PosterTile {
    std::uint32_t row = 0;
    std::uint32_t column = 0;
    std::uint32_t rows = 0;
    std::uint32_t columns = 0;
    float overlap = 0;
    bool labels = false;
    bool cut_marks = false;
    std::string label;
};

struct Sheet {
    std::string key;
    std::uint32_t sheet_number = 0;  // from 1
    std::uint64_t page_index = 0;
    std::uint64_t page_number = 0;  // from 1
    SheetSize source_size;
    SheetSize paper_size;
    PlacedRect placed_rect;
    float source_scale = 0;
    std::optional<PosterTile> tile;
};

// Texts that are none of the known ones leave the choice to the printer.
struct Settings {
    std::string printer_name;
    std::uint32_t copies = 0;
    bool collate = false;
    std::string color_mode;   // "color", "grayscale"
    std::string duplex_mode;  // "simplex", "longEdge", "shortEdge"
    std::uint32_t quality_dpi = 0;
    std::string paper_mode;    // "pdf": as the first sheet, "preset", "custom"
    std::string paper_preset;  // "a4" ...
    float custom_paper_width = 0;
    float custom_paper_height = 0;
    std::string custom_paper_unit;  // "in", else millimetres
    std::string orientation;        // "portrait", "landscape"
};

struct PrintRequest {
    std::string document_id;
    std::vector<annotate::AnnotationInput> annotations;
    Settings settings;
    std::vector<Sheet> sheets;
    std::string title;
};

PrintRequest read_print_request(const nlohmann::json& value);  // throws ValueError

}  // namespace orvan::print
