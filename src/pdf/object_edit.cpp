#include "object_edit.h"

#include "app_error.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"

namespace orvan::pdf {

void edit_objects(EngineDocument& document, const char* failure,
                  const std::function<void(const pdfobj::Document&)>& edit) {
    Bytes changed;
    try {
        const auto objects = pdfobj::Document::open(document.snapshot(failure));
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
