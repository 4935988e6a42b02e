#include "captured_page.h"

#include "base/app_error.h"
#include "base/file.h"
#include "base/system_text.h"
#include "pdfobj/fonts/used_letters.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "temp_files.h"

namespace orvan::create {

namespace {

// That nobody else can look into, gone with everything in it.
class PrivateFolder {
  public:
    PrivateFolder() {
        std::string name = temp_folder() / "orvanpdf-page-XXXXXX";
        if (!::mkdtemp(name.data())) throw AppError("File error: " + system_text(errno));
        path_ = name;
    }
    ~PrivateFolder() {
        std::error_code ignored;
        std::filesystem::remove_all(path_, ignored);
    }
    PrivateFolder(const PrivateFolder&) = delete;
    PrivateFolder& operator=(const PrivateFolder&) = delete;

    const std::filesystem::path& path() const { return path_; }

  private:
    std::filesystem::path path_;
};

// A short page with whole fonts takes sixty times its room.
Bytes with_small_fonts(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file);
    pdfobj::Usage usage;
    pdfobj::UsageSurvey survey(usage);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        survey.add_page(page);
    pdfobj::ObjectSet fonts;
    for (const auto& [number, codes] : usage.codes)
        fonts.insert({number, 0});
    pdfobj::keep_used_letters(document, usage, fonts);
    return pdfobj::write_document(document);
}

}  // namespace

std::optional<std::filesystem::path> make_page_document(
    const std::function<bool(const std::filesystem::path& output)>& print) {
    const PrivateFolder folder;
    const std::filesystem::path output = folder.path() / "page.pdf";
    if (!print(output)) return std::nullopt;
    try {
        return store_temp_pdf(with_small_fonts(share(read_file(output))));
    } catch (const FileError& error) {
        throw AppError(std::string("File error: ") + error.what());
    } catch (const pdfobj::PdfError&) {
        throw AppError("Could not print the page.");
    }
}

}  // namespace orvan::create
