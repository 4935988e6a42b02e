/*
 * Makes a copy of a complete document in which signatures are taken out, and tells whether a list
 * of page indexes asks for a complete document.
 */
#include "whole_copy.h"

#include "form_fields.h"
#include "page_order.h"

namespace orvan::pdfobj {

Document whole_copy(const SharedBytes& file, SignaturePictures pictures) {
    Document document = Document::open(file, {.leave_attachments_locked = true});
    state_parents(document);
    const std::vector<QPDFObjectHandle> pages = free_pages(document);
    remove_signatures(document, pages, pictures);
    set_pages(document, pages);
    for (const char* of_signatures : {"/Perms", "/DSS"})
        document.catalog().removeKey(of_signatures);
    return document;
}

bool is_whole(const std::vector<std::uint16_t>& indices, std::size_t page_count) {
    if (indices.size() != page_count) return false;
    // Equal sizes alone would let 0, 2, 1 pass for a document of three pages.
    for (std::size_t i = 0; i < indices.size(); ++i)
        if (indices[i] != i) return false;
    return true;
}

}  // namespace orvan::pdfobj
