#include "object_edit.h"

#include "base/app_error.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

namespace {

// Whether QPDF reads the file as PDFium does: the same pages, and no errors over which it may drop
// an object that PDFium still shows. Reads every object, which writing them needs anyway.
bool agrees_with_pdfium(const pdfobj::Document& objects, EngineDocument& document) {
    for (const pdfobj::ObjectId& id : objects.listed())
        objects.object(id).getTypeCode();
    return objects.qpdf().numWarnings() == 0 &&
           pdfobj::read_pages(objects).size() ==
               static_cast<std::size_t>(document.pdfium().page_count());
}

pdfobj::Document open_objects(EngineDocument& document, const char* failure) {
    try {
        auto objects = pdfobj::Document::open(document.present_bytes(failure),
                                              {.leave_attachments_locked = true});
        if (agrees_with_pdfium(objects, document)) return objects;
    } catch (const pdfobj::PdfError&) {
        // What PDFium makes of the file below can be read.
    }
    return pdfobj::Document::open(document.written_by_pdfium(failure),
                                  {.leave_attachments_locked = true});
}

}  // namespace

void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit) {
    Bytes changed;
    try {
        const auto objects = open_objects(document, failure);
        const auto page_count = static_cast<std::size_t>(document.pdfium().page_count());
        if (pdfobj::read_pages(objects).size() != page_count) throw AppError(failure);
        edit(objects);
        changed = pdfobj::write_document(objects);
    } catch (const AppError&) {
        throw;
    } catch (const std::exception&) {  // the object model's words are not for the user
        throw AppError(failure);
    }
    document.replace(share(std::move(changed)));
}

}  // namespace orvan::pdf
