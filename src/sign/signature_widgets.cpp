/*
 * Writes a JSON array of the places where signatures appear on the pages. A rectangle from the PDF
 * is measured against the page's visible frame, becomes a share of it and is trimmed to the range
 * 0 to 1 before it is written. Signatures without a name, rectangle or page are passed over, and a
 * parsing failure becomes an AppError.
 */
#include "signature_widgets.h"

#include <algorithm>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "portal_signing/signing_choices.h"

namespace orvan::sign {

namespace {

NormRect cut_off_at_edges(const NormRect& rect) {
    const auto inside = [](float value) { return std::clamp(value, 0.0F, 1.0F) + 0.0F; };  // no -0
    const float x = inside(rect.x), y = inside(rect.y);
    // Width and height are taken between trimmed edges: x = 0.9 with width = 0.3 ends at 1, which
    // leaves a width of about 0.1.
    return {x, y, inside(rect.x + rect.width) - x, inside(rect.y + rect.height) - y};
}

}  // namespace

void write_signature_widgets(JsonWriter& json, const SignedFile& file) {
    json.begin_array();
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
        const auto signatures = morvel::inspect_signatures(document).signatures;
        for (const auto& signature : signatures) {
            if (!signature.field_name || !signature.rect || !signature.page_index) continue;
            const std::size_t page = *signature.page_index;
            // A page index taken from the file may lie past the last page, and must not be used to
            // index the pages.
            if (page >= pages.size()) continue;
            const auto [x1, y1, x2, y2] = *signature.rect;
            const NormRect rect = pdfobj::pdf_rect_to_norm(
                pdfobj::displayed_visible_frame(pages[page]), {x1, y1, x2, y2});
            json.begin_object();
            json.key("fieldName").value(*signature.field_name);
            json.key("page").value(page);
            write_signature_rect(json.key("rect"), {page, cut_off_at_edges(rect)});
            json.key("visible").value(true);
            // Compares addresses, not contents, so the element must be a reference into the list.
            // Skipped signatures still count: only the inventory's first entry is not later.
            json.key("isLater").value(&signature != &signatures.front());
            json.end_object();
        }
    } catch (const pdfobj::PdfError& error) {
        // Leaves the array unclosed, so the caller cannot use what has been written so far.
        throw AppError(std::string("Could not inspect signatures: failed to parse PDF: ") +
                       error.what());
    }
    json.end_array();
}

}  // namespace orvan::sign
