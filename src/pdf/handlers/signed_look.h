#pragma once

#include <optional>
#include <vector>

#include "base/page_values.h"
#include "pdf/signed_page.h"
#include "rendering.h"

namespace orvan::pdf {

// A part of a page as displayed.
struct PagePlace {
    std::size_t page = 0;
    NormRect rect;
};

// From now on pictures of this document show its pages as they were in `state`, when they were
// signed, and what came later only in these places. Whoever marks them can then say that all else
// was signed, whatever tricks the file knows: there are programs, masks and fonts that draw one
// thing when a page is compared, and another one at the size at which it is read. False when
// others, who sign or print these pages, would see more there: then they are shown as they are.
// Throws AppError.
bool show_as_signed(Engine& engine, const std::string& document_id, ShownFile state,
                    std::vector<PagePlace> later);

// What people add here is seen in its places, though nobody has signed it yet: all of one kind. On
// the engine thread.
enum class Added { Answers, Comments };
void show_added(EngineDocument& document, Added kind, std::vector<PagePlace> places);

// Whether the window would show the pages of this file as it shows those of the document. Throws
// AppError.
bool shows_same_pages(Engine& engine, const std::string& document_id, const SharedBytes& file);

// For copies of the process: what the window shows of a page, or of a part of it. Throws AppError.
PngCanvas draw_shown_page(EngineDocument& document, std::size_t index, float scale,
                          const std::optional<PixelArea>& part = std::nullopt);

}  // namespace orvan::pdf
