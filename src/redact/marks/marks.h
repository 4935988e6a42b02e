#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/boxes.h"
#include "pdf/engine.h"
#include "pdf/engine_document.h"
#include "pdfobj/document.h"
#include "pdfobj/structure/page_frame.h"
#include "redact/reading/scanned_words.h"

namespace orvan::redact {

constexpr const char* removal_failure = "Could not remove redacted content.";

// A part of a page that is to be removed.
struct Area {
    std::uint16_t page = 0;
    NormRect rect;  // of the visible box as displayed
};

// Of objects with "page" and "rect".
std::vector<Area> read_areas(const nlohmann::json& value);

// Throws AppError when one is on none of the document's pages.
void require_pages(pdf::EngineDocument& document, const std::vector<Area>& areas);

using Marks = std::vector<pdfobj::RedactionMark>;

std::vector<Area> areas_of(const Marks& marks);
void write_mark(JsonWriter& json, const pdfobj::RedactionMark& mark);

// Each answers all marks of the document afterwards, or throws AppError with them as they were.
// None touches the document itself.

Marks add_marks(pdf::EngineDocument& document, const std::vector<Area>& areas);
// Whole pages, each once.
Marks add_page_marks(pdf::EngineDocument& document, std::vector<std::uint16_t> pages);
Marks delete_mark(pdf::EngineDocument& document, const std::string& id);
// Those of one page, or all.
Marks clear_marks(pdf::EngineDocument& document, std::optional<std::uint16_t> page);

// An annotation or form field that crosses the edge of a mark, so that nothing can be blacked out.
struct Obstacle {
    std::uint16_t page = 0;
    NormRect rect;       // of the visible box as displayed, as marks are
    std::string kind;    // "Link", as the file has it
    bool can_go = true;  // a signature field can't
};

std::vector<Obstacle> find_obstacles(pdf::Engine& engine, const std::string& document_id);

// Deletes all that can go, with what answers them. Inside a changing request.
void delete_obstacles(pdf::EngineDocument& document);

struct MarkedPage {
    const pdfobj::Document* document = nullptr;  // has to outlive it
    std::size_t index = 0;
    QPDFObjectHandle page;
    pdfobj::PageFrame frame;  // that the marks were told in
    Boxes marks;
    ScannedLetters scanned;
    bool has_redrawn = false;  // see ContentCut
    Boxes emptied;             // where more went than the marks cover: all of a picture or sample
};

// In order, with annotations that are objects. The areas are on pages that exist.
std::vector<MarkedPage> find_marked_pages(const pdfobj::Document& objects,
                                          const std::vector<Area>& areas);

}  // namespace orvan::redact
