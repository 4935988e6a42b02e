#include "opening.h"

#include "morvel/inspect/signature_inventory.h"
#include "pdf/repair.h"

namespace orvan::pdf {

namespace {

// Never fails: PDFium decides whether a file can be opened. Puts the password into the form that the
// file knows it in, as PDFium tries no other.
FileFacts read_facts(const SharedBytes& file, std::optional<std::string>& password) {
    FileFacts facts;
    try {
        const auto document =
            pdfobj::Document::open(file, {.password = password, .leave_attachments_locked = true});
        facts.info.encrypted = document.encrypted();
        facts.is_restricted = document.is_restricted();
        password = document.password();
        if (auto protection = pdfobj::Protection::of(document)) {
            facts.protection = std::make_shared<const pdfobj::Protection>(std::move(*protection));
        }
        facts.has_signatures = morvel::has_signatures(document);
        facts.info = read_document_info(document);
    } catch (const std::bad_alloc&) {
        throw;
    } catch (const pdfobj::PdfError& error) {
        if (error.kind() == pdfobj::PdfError::Kind::PasswordNeeded) facts.info.encrypted = true;
    } catch (const std::exception&) {
        // An object that cannot be read: what was found before it counts.
    }
    return facts;
}

// PDFium decrypts all streams in one way. Where some have their own, it would carry these on as
// they are, to be encrypted once more when saving.
bool has_mixed_encryption(const SharedBytes& file, const FileFacts& facts) {
    if (!facts.protection) return false;
    if (!facts.protection->covers_attachments_alike()) return true;
    const std::string_view text = as_text(*file);
    constexpr std::string_view filter = "/Crypt";
    for (std::size_t at = text.find(filter); at != std::string_view::npos;
         at = text.find(filter, at + 1)) {
        if (!text.substr(at).starts_with("/CryptFilter")) return true;
    }
    return false;
}

struct Attempt {
    std::unique_ptr<EngineDocument> document;  // null: PDFium cannot read it
    std::vector<PageSize> pages;
    bool complete = false;
};

Attempt attempt(const SharedBytes& file, const SharedBytes& readable,
                const std::optional<std::string>& password, const FileFacts& facts) {
    try {
        PdfiumDocument pdfium = PdfiumDocument::load(readable, password);
        const int count = pdfium.page_count();
        Attempt result;
        result.pages = collect_page_sizes(pdfium);
        result.complete = count > 0 && result.pages.size() == static_cast<std::size_t>(count);
        result.document =
            std::make_unique<EngineDocument>(file, readable, std::move(pdfium), facts);
        return result;
    } catch (const AppError& error) {
        if (error.kind() != AppError::InvalidPdf) throw;
        return {};
    }
}

}  // namespace

LoadedDocument engine_load_document(Engine& engine, const std::string& document_id,
                                    SharedBytes file,
                                    const std::optional<std::string>& typed_password) {
    std::optional<std::string> password = typed_password;
    const FileFacts facts = read_facts(file, password);
    std::optional<std::vector<PageSize>> pages;  // none: not open yet
    const auto load = [&](const SharedBytes& readable, const std::optional<std::string>& key) {
        return engine.request_table(RequestKind::LoadDocument, [&](DocumentTable& documents) {
            Attempt result = attempt(file, readable, key, facts);
            // A complete copy is worth more than a file that claims pages it does not have.
            const std::size_t worth = result.pages.size() + (result.complete ? 1 : 0);
            if (result.document && (!pages || worth > pages->size())) {
                documents[document_id] = std::move(result.document);
                pages = std::move(result.pages);
            }
            return result.complete;
        });
    };
    if (has_mixed_encryption(file, facts) || !load(file, password)) {
        const SharedBytes copy = repaired_copy(file, password);
        if (copy) load(copy, std::nullopt);
    }
    if (!pages) throw AppError(AppError::InvalidPdf);
    return {std::move(*pages), facts.info};
}

}  // namespace orvan::pdf
