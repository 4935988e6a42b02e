#pragma once

#include <functional>
#include <string>
#include <vector>

#include "page_text_layout.h"
#include "pdf/engine.h"
#include "pdf/font_programs.h"

namespace orvan::pdf {

// The texts of an open document's pages, read by copies of the process, side by side, and kept
// until the document changes. Not to be called on the engine thread,
// unless they take the document itself. All throw AppError.

// With what was filled in and typed onto it, which people read as well: is_of_annotation() tells
// that from the page's own text.
PageTextLayout read_page_text(Engine& engine, RequestKind kind, const std::string& document_id,
                              std::size_t page);

// For whoever works on the document itself: the page's own text, as it was read for others or anew.
PageTextLayout own_page_text(EngineDocument& document, std::size_t page);

// The same for whoever finds the page in the document's PageTextCache.
PageTextLayout unpack_own_text(ByteView packed);

// The embedded fonts of the page's own text, in order of first use.
std::vector<TextFont> read_page_fonts(Engine& engine, RequestKind kind,
                                      const std::string& document_id, std::size_t page,
                                      const PageTextLayout& layout);

// Calls `use` for every page, several at a time and in any order, all in one state of the document.
// When it changes meanwhile, everything begins anew; `start` tells how many pages are to come.
void visit_page_texts(Engine& engine, RequestKind kind, const std::string& document_id,
                      const std::function<void(std::size_t count)>& start,
                      const std::function<void(std::size_t page, PageTextLayout)>& use);

// What `read` makes of each page, in order.
template <typename Result>
std::vector<Result> map_page_texts(
    Engine& engine, RequestKind kind, const std::string& document_id,
    const std::function<Result(std::size_t page, PageTextLayout)>& read) {
    std::vector<Result> results;
    visit_page_texts(
        engine, kind, document_id, [&](std::size_t count) { results.assign(count, Result()); },
        [&](std::size_t page, PageTextLayout text) {
            results[page] = read(page, std::move(text));
        });
    return results;
}

}  // namespace orvan::pdf
