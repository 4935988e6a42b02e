/*
 * Has a page printed into a work folder, reads the file back, reduces its fonts to the letters in
 * use and stores the outcome as a temporary PDF. The font work is handed to the engine as a job
 * that fills `file`, and failures reach the caller as AppError.
 */
#include "captured_page.h"

#include "base/app_error.h"
#include "base/file.h"
#include "base/work_folder.h"
#include "pdfobj/fonts/used_letters.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "temp_files.h"

namespace orvan::create {

namespace {

constexpr const char* printing_failure = "Could not print the page.";

// A short page with whole fonts takes sixty times its room.
Bytes with_small_fonts(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file);
    pdfobj::Usage usage;
    pdfobj::UsageSurvey survey(usage);
    // Every page has to be surveyed before fonts are cut, because a font may serve several pages
    // and a letter missed here would count as unused.
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        survey.add_page(page);
    pdfobj::ObjectSet fonts;
    for (const auto& [number, codes] : usage.codes)
        fonts.insert({number, 0});
    pdfobj::keep_used_letters(document, usage, fonts, pdfobj::LostLetters::Known);
    return pdfobj::write_document(document);
}

}  // namespace

std::optional<std::filesystem::path> make_page_document(
    pdf::Engine& engine, const std::function<bool(const std::filesystem::path& output)>& print) {
    const WorkFolder folder("orvanpdf-page-", "File error: ");
    const std::filesystem::path output = folder.path() / "page.pdf";
    // False from `print` is no error: nothing is read or stored.
    if (!print(output)) return std::nullopt;
    try {
        const SharedBytes printed = share(read_file(output));
        Bytes file;
        const auto cut_fonts = [&] {
            try {
                // PdfError is translated inside the job, as the handler around it only knows
                // FileError.
                file = with_small_fonts(printed);
            } catch (const pdfobj::PdfError&) {
                throw AppError(printing_failure);
            }
        };
        engine.work_apart({printing_failure, printed->size()}, cut_fonts, file);
        return store_temp_pdf(file);
    } catch (const FileError& error) {
        throw AppError(std::string("File error: ") + error.what());
    }
}

}  // namespace orvan::create
