/*
 * Builds new PDFs in memory, from nothing, from one picture or from a run of scanned pages, and
 * hands each finished one to store_temp_pdf. The file is therefore made only after the whole
 * document has been written, and a failure before that leaves none behind. Trouble in reading a
 * picture leaves here as AppError.
 */
#include "new_documents.h"

#include "base/app_error.h"
#include "base/file.h"
#include "image_pages.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"
#include "temp_files.h"

namespace orvan::create {

namespace {

Bytes read_picture(const std::filesystem::path& path) {
    try {
        return read_file(path);
    } catch (const FileError& error) {
        throw AppError(std::string("File error: ") + error.what());
    }
}

}  // namespace

std::filesystem::path create_blank_pdf(float width, float height) {
    // Put as a negation so that NaN fails as well: every comparison with NaN is false.
    if (!(width > 0 && height > 0)) throw AppError("Page size must be positive.");
    const auto document = pdfobj::Document::create_empty();
    QPDFObjectHandle page = QPDFObjectHandle::parse("<</Type/Page/Resources<<>>>>");
    page.replaceKey("/MediaBox", pdfobj::rect_array_object({0, 0, width, height}));
    pdfobj::set_pages(document, {document.qpdf().makeIndirectObject(page)});
    return store_temp_pdf(pdfobj::write_document(document));
}

std::filesystem::path create_pdf_from_image(const std::filesystem::path& image) {
    return store_temp_pdf(build_pdf_from_image_file(read_picture(image)));
}

std::filesystem::path create_pdf_from_scan(const std::vector<std::filesystem::path>& pages) {
    if (pages.empty()) throw AppError("Nothing was scanned.");
    ImageDocument document;
    for (const std::filesystem::path& page : pages) {
        const Bytes file = read_picture(page);
        try {
            // A scan may say how many pixels go to the inch, which sets the paper size. One
            // unreadable page gives up the whole document.
            document.add_file(file, PixelSize::AsTheFileSays);
        } catch (const ImageError&) {
            throw AppError("Could not read a scanned page.");
        }
    }
    return store_temp_pdf(document.finish());
}

}  // namespace orvan::create
