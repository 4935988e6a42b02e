#include "repair.h"

#include "pdfobj/full_writer.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

SharedBytes repaired_copy(const SharedBytes& file, const std::optional<std::string>& password) {
    try {
        const auto document =
            pdfobj::Document::open(file, {.password = password, .leave_attachments_locked = true});
        // In one list: loops, wrong counts and trees deeper than PDFium goes are gone with the
        // tree.
        pdfobj::set_pages(document, pdfobj::free_pages(document));
        return share(pdfobj::write_document(document));
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return nullptr;
    }
}

}  // namespace orvan::pdf
