#include "repair.h"

#include "pdfobj/full_writer.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::pdf {

namespace {

// A file whose end is missing, as after a broken download, has lost its trailer, and with it the
// only mention of the catalog. Null when there is no catalog to be found, and for an encrypted
// file: without its trailer it would show, and later be saved, as garbage.
SharedBytes with_new_trailer(const SharedBytes& file) {
    const std::string_view text = as_text(*file);
    if (text.find("/Encrypt") != std::string_view::npos) return nullptr;
    const std::size_t header_end = text.rfind(" obj", text.rfind("/Catalog"));
    if (header_end == std::string_view::npos) return nullptr;
    const std::string_view before = text.substr(0, header_end);
    const std::size_t start = before.find_last_not_of("0123456789 ") + 1;  // 0 when none is found
    Bytes copy = *file;
    append(copy, "\ntrailer\n<</Root ");
    append(copy, before.substr(start));
    append(copy, " R>>\nstartxref\n0\n%%EOF\n");
    return share(std::move(copy));
}

SharedBytes rewritten(const SharedBytes& file, const std::optional<std::string>& password) {
    if (!file) return nullptr;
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

}  // namespace

SharedBytes repaired_copy(const SharedBytes& file, const std::optional<std::string>& password) {
    const SharedBytes copy = rewritten(file, password);
    return copy ? copy : rewritten(with_new_trailer(file), password);
}

}  // namespace orvan::pdf
