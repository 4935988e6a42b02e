/*
 * Makes a copy of a PDF in which layers and annotations are settled, and hides the annotations
 * that are not flagged for printing. The hiding comes last, on what settling the annotations has
 * left, and the result is written out as a new file.
 */
#include "settled_looks.h"

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/shown_annotations.h"
#include "pdfobj/structure/shown_layers.h"

namespace orvan::print {

namespace {

// Bit 4 of /F stands for print and bit 2 for hidden. Flags without the print bit, or missing ones,
// are replaced as a whole: 1 becomes 2, while 4 and 28 stay.
void hide_what_is_not_printed(const pdfobj::Document& document) {
    constexpr long long hidden = 2, printed = 4;
    for (QPDFObjectHandle page : pdfobj::read_pages(document)) {
        for (QPDFObjectHandle& annotation : pdfobj::values_under(page, "/Annots")) {
            if (!annotation.isDictionary()) continue;
            QPDFObjectHandle flags = annotation.getKey("/F");
            if (!flags.isInteger() || (flags.getIntValue() & printed) == 0)
                annotation.replaceKey("/F", QPDFObjectHandle::newInteger(hidden));
        }
    }
}

}  // namespace

SharedBytes with_settled_looks(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
    if (as_text(*file).find("/OCG") != std::string_view::npos) pdfobj::settle_layers(document);
    pdfobj::settle_annotations(document);
    hide_what_is_not_printed(document);
    return share(pdfobj::write_document(document));
}

}  // namespace orvan::print
