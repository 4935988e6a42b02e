#include "object_edit.h"

#include "base/app_error.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

namespace {

bool has_pages_of_pdfium(const pdfobj::Document& objects, EngineDocument& document) {
    return pdfobj::read_pages(objects).size() ==
           static_cast<std::size_t>(document.pdfium().page_count());
}

// Whether QPDF reads all objects without errors, over which it may drop some that PDFium still
// shows. Writing the document needs them anyway.
bool reads_whole(const pdfobj::Document& objects) {
    for (const pdfobj::ObjectId& id : objects.listed())
        objects.object(id).getTypeCode();
    return objects.qpdf().numWarnings() == 0;
}

pdfobj::Document open_objects(EngineDocument& document, const char* failure, bool to_write) {
    constexpr pdfobj::Document::Options options{.leave_attachments_locked = true};
    try {
        auto objects = pdfobj::Document::open(document.present_bytes(failure), options);
        if ((!to_write || reads_whole(objects)) && has_pages_of_pdfium(objects, document)) {
            return objects;
        }
    } catch (const pdfobj::PdfError&) {
        // What PDFium makes of the file below can be read.
    }
    auto objects = pdfobj::Document::open(document.written_by_pdfium(failure), options);
    if (!has_pages_of_pdfium(objects, document)) throw AppError(failure);
    return objects;
}

}  // namespace

pdfobj::Document read_objects(EngineDocument& document, const char* failure) {
    try {
        return open_objects(document, failure, false);
    } catch (const pdfobj::PdfError&) {
        throw AppError(failure);
    }
}

pdfobj::Document objects_to_edit(EngineDocument& document, const char* failure) {
    try {
        return open_objects(document, failure, true);
    } catch (const AppError&) {
        throw;
    } catch (const std::exception&) {  // the object model's words are not for the user
        throw AppError(failure);
    }
}

SharedBytes edited_bytes(const pdfobj::Document& objects, const char* failure,
                         const std::function<void(const pdfobj::Document&)>& edit) {
    try {
        edit(objects);
        return share(pdfobj::write_document(objects));
    } catch (const AppError&) {
        throw;
    } catch (const std::exception&) {
        throw AppError(failure);
    }
}

void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit) {
    document.replace(edited_bytes(objects_to_edit(document, failure), failure, edit));
}

}  // namespace orvan::pdf
