#include "text_export.h"

#include "base/unicode.h"
#include "pdf/redaction_marks.h"

namespace orvan::pdf {

namespace {

std::u16string read_page_text(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_page(index);
    const TextPage text(page ? FPDFText_LoadPage(page.get()) : nullptr);
    if (!text) throw AppError("Could not read page text.");
    // All characters: asking by an area loses those of turned and shifted pages.
    const int count = FPDFText_CountChars(text.get());
    if (count <= 0) return {};
    std::vector<unsigned short> units(static_cast<std::size_t>(count) + 1);
    const int length =
        FPDFText_GetText(text.get(), 0, count, units.data());  // ending zero included
    return {units.begin(), units.begin() + std::max(length - 1, 0)};
}

}  // namespace

std::string export_document_text(Engine& engine, const std::string& document_id) {
    const auto request = [&](auto work) {
        return engine.request(RequestKind::ExportDocumentText, document_id,
                              [&](EngineDocument& document) {
                                  ensure_no_unapplied_redaction_marks(document);
                                  return work(document.pdfium());
                              });
    };
    // A request for each page, so that the viewer need not wait for a long document.
    const int pages = request([](const PdfiumDocument& document) { return document.page_count(); });
    std::string text;
    for (int index = 0; index < pages; ++index) {
        if (index > 0) text += "\f\n";
        text += repaired_utf8_from_utf16(request([index](const PdfiumDocument& document) {
            return read_page_text(document, static_cast<std::size_t>(index));
        }));
        text += '\n';
    }
    return text;
}

}  // namespace orvan::pdf
