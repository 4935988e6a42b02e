#pragma once

#include <cstdint>
#include <string>
#include <utility>
#include <vector>

#include "base/page_values.h"
#include "pdf/engine_document.h"

namespace orvan::links {

// A place on a page that opens a web or mail address. Links inside the document are none.
struct LinkEntry {
    std::size_t index = 0;  // among the page's links of this kind: it changes when one goes
    NormRect rect;          // of the media box without the page's rotation
    std::string url;
};

using PageLinks = std::pair<std::uint16_t, std::vector<LinkEntry>>;

// Engine thread only. What changes the document throws AppError before it touches it.

std::vector<LinkEntry> list_links(pdf::EngineDocument& document, std::uint16_t page);

// In the order asked for; pages that do not exist are left out.
std::vector<PageLinks> list_links_pages(pdf::EngineDocument& document,
                                        const std::vector<std::uint16_t>& pages);

void add_link(pdf::EngineDocument& document, std::uint16_t page, const NormRect& rect,
              const std::string& url);

void remove_link(pdf::EngineDocument& document, std::uint16_t page, std::uint16_t index);

}  // namespace orvan::links
