#include "signature_widgets.h"

#include <algorithm>

#include "base/app_error.h"
#include "morvel/core/errors.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::sign {

namespace {

NormRect cut_off_at_edges(const NormRect& rect) {
    const auto inside = [](float value) { return std::clamp(value, 0.0F, 1.0F) + 0.0F; };  // no -0
    const float x = inside(rect.x), y = inside(rect.y);
    return {x, y, inside(rect.x + rect.width) - x, inside(rect.y + rect.height) - y};
}

}  // namespace

std::vector<SignatureWidget> list_signature_widgets(const SignedFile& file) {
    std::vector<SignatureWidget> widgets;
    try {
        const pdfobj::Document document =
            pdfobj::Document::open(file.bytes, {.password = file.password});
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(document);
        const auto signatures = morvel::inspect_signatures(document).signatures;
        for (const auto& signature : signatures) {
            if (!signature.field_name || !signature.rect || !signature.page_index) continue;
            const std::size_t page = *signature.page_index;
            if (page >= pages.size()) continue;
            const auto [x1, y1, x2, y2] = *signature.rect;
            const NormRect rect = pdfobj::pdf_rect_to_norm(
                pdfobj::displayed_visible_frame(pages[page]), {x1, y1, x2, y2});
            widgets.push_back({*signature.field_name,
                               {page, cut_off_at_edges(rect)},
                               &signature != &signatures.front()});
        }
    } catch (const pdfobj::PdfError& error) {
        throw AppError(std::string("Could not inspect signatures: failed to parse PDF: ") +
                       error.what());
    }
    return widgets;
}

void write_signature_widgets(JsonWriter& json, const std::vector<SignatureWidget>& widgets) {
    json.begin_array();
    for (const SignatureWidget& widget : widgets) {
        json.begin_object();
        json.key("fieldName").value(widget.field_name);
        json.key("page").value(widget.rect.page);
        write_signature_rect(json.key("rect"), widget.rect);
        json.key("visible").value(true);
        json.key("isLater").value(widget.is_later);
        json.end_object();
    }
    json.end_array();
}

}  // namespace orvan::sign
