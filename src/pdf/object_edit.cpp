#include "object_edit.h"

#include "app_error.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

namespace {

// Whether some object has errors over which QPDF may drop it, though PDFium still shows it. Reads
// every object, which writing them needs anyway.
bool has_damaged_objects(const pdfobj::Document& document) {
    for (const pdfobj::ObjectId& id : document.listed())
        document.object(id).getTypeCode();
    return document.qpdf().numWarnings() > 0;
}

pdfobj::Document open_objects(EngineDocument& document, const char* failure) {
    auto objects = pdfobj::Document::open(document.snapshot(failure));
    if (!has_damaged_objects(objects)) return objects;
    return pdfobj::Document::open(document.present_bytes(failure));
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
