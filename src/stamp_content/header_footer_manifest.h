#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/json_writer.h"
#include "base/page_values.h"
#include "pdfobj/document.h"

namespace orvan::stamp_content {

// Headers and footers are ordinary text on the pages. What was applied is listed in the document
// itself, as JSON in a string of the catalog, so that it can be changed and removed later.

// The places of a header or footer, in the order of `texts`.
constexpr std::array header_footer_slots{"headerLeft", "headerCenter", "headerRight",
                                         "footerLeft", "footerCenter", "footerRight"};

struct HeaderFooterSpec {
    // May hold "{page}", "{pages}" and "{date}".
    std::array<std::optional<std::string>, header_footer_slots.size()> texts;
    float font_size = 0;
    RgbaColor color;
    float margin_pts = 0;
    std::vector<std::uint16_t> pages;
    std::int32_t start_number = 0;  // what "{page}" is on the document's first page
};

// What people read on the pages: these come, go and move, and what is printed on them stays.
struct HeaderFooterOnPages {
    std::vector<std::string> texts;  // on the first of them
    bool has_old_numbers = false;    // counted anew, some would be others
};

struct HeaderFooterEntry {
    std::string id;
    HeaderFooterSpec spec;
    std::string applied_date;                       // "2024-03-09", as "{date}" was replaced with
    std::optional<HeaderFooterOnPages> on_pages{};  // told to those who ask, and never stored
};

struct HeaderFooterManifest {
    std::uint8_t version = 2;
    std::vector<HeaderFooterEntry> entries;
};

// Throws ValueError.
HeaderFooterSpec read_header_footer_spec(const nlohmann::json& value);

void write_header_footer_entries(JsonWriter& json, const std::vector<HeaderFooterEntry>& entries);

// None when the document has no manifest, or one that cannot be read.
std::optional<HeaderFooterManifest> read_header_footer_manifest(const pdfobj::Document& document);

void write_header_footer_manifest(const pdfobj::Document& document,
                                  const HeaderFooterManifest& manifest);

void remove_header_footer_manifest(const pdfobj::Document& document);

}  // namespace orvan::stamp_content
