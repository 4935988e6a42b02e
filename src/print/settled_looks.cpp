#include "settled_looks.h"

#include <algorithm>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_layers.h"

namespace orvan::print {

namespace {

using pdfobj::entry_of;

// Buttons, links and the signs of notes are there to be clicked on, and may keep off paper. What
// people have written is not, though many programs forget to say that it is to be printed.
bool is_to_be_clicked(QPDFObjectHandle annotation) {
    constexpr long long push_button = 1 << 16;  // no other field has this flag
    QPDFObjectHandle subtype = annotation.getKey("/Subtype"), flags = annotation.getKey("/Ff");
    if (flags.isNull()) flags = entry_of(annotation.getKey("/Parent"), "/Ff");
    return subtype.isNameAndEquals("/Link") || subtype.isNameAndEquals("/Text") ||
           (flags.isInteger() && (flags.getIntValue() & push_button) != 0);
}

void settle_annotations(const pdfobj::Document& document) {
    constexpr long long hidden = 2, printed = 4, not_on_screen = 32;
    for (QPDFObjectHandle page : pdfobj::read_pages(document)) {
        for (QPDFObjectHandle& annotation : pdfobj::values_under(page, "/Annots")) {
            if (!annotation.isDictionary()) continue;
            QPDFObjectHandle entry = annotation.getKey("/F");
            const long long flags = entry.isInteger() ? entry.getIntValue() : 0;
            const bool is_shown = (flags & (hidden | not_on_screen)) == 0 &&
                                  ((flags & printed) != 0 || !is_to_be_clicked(annotation));
            annotation.replaceKey(
                "/F", QPDFObjectHandle::newInteger(is_shown ? flags | printed : hidden));
        }
    }
}

}  // namespace

SharedBytes with_settled_looks(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
    if (as_text(*file).find("/OCG") != std::string_view::npos) pdfobj::settle_layers(document);
    settle_annotations(document);
    return share(pdfobj::write_document(document));
}

}  // namespace orvan::print
