#include "opening.h"

#include "pdf/signatures.h"
#include "pdfobj/full_writer.h"

namespace orvan::pdf {

namespace {

// Never fails: PDFium decides whether a file can be opened.
FileFacts read_facts(const SharedBytes& file, const std::optional<std::string>& password) {
    FileFacts facts;
    try {
        const auto document = pdfobj::Document::open(file, {.password = password});
        facts.info = read_document_info(document);
        facts.has_signatures = has_signatures(document);
        if (auto protection = pdfobj::Protection::of(document)) {
            facts.protection = std::make_shared<const pdfobj::Protection>(std::move(*protection));
        }
    } catch (const pdfobj::PdfError& error) {
        if (error.kind() == pdfobj::PdfError::Kind::PasswordNeeded) facts.info.encrypted = true;
    }
    return facts;
}

// A copy in the clear with its cross-reference table and page tree put right; null when the object
// model cannot read the file either.
SharedBytes repaired(const SharedBytes& file, const std::optional<std::string>& password) {
    try {
        const auto document = pdfobj::Document::open(file, {.password = password});
        document.qpdf().getAllPages();  // mends the page tree
        return share(pdfobj::write_document(document));
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const std::exception&) {
        return nullptr;
    }
}

}  // namespace

LoadedDocument engine_load_document(Engine& engine, const std::string& document_id,
                                    SharedBytes file, const std::optional<std::string>& password) {
    const FileFacts facts = read_facts(file, password);
    const auto load = [&](const SharedBytes& readable,
                          const std::optional<std::string>& readable_password) {
        return engine.request_table(RequestKind::LoadDocument, [&](DocumentTable& documents) {
            PdfiumDocument pdfium = PdfiumDocument::load(readable, readable_password);
            std::vector<PageSize> pages = collect_page_sizes(pdfium);
            documents[document_id] =
                std::make_unique<EngineDocument>(file, readable, std::move(pdfium), facts);
            return pages;
        });
    };
    try {
        return {load(file, password), facts.info};
    } catch (const AppError& error) {
        if (error.kind() != AppError::InvalidPdf) throw;
        const SharedBytes copy = repaired(file, password);
        if (!copy) throw;
        return {load(copy, std::nullopt), facts.info};
    }
}

}  // namespace orvan::pdf
