#include "text_export.h"

#include <algorithm>

#include "base/parallel.h"
#include "base/unicode.h"
#include "pdf/redaction_marks.h"

namespace orvan::pdf {

namespace {

constexpr const char* reading_failure = "Could not read page text.";

constexpr std::size_t exported_at_once = 32;

std::u16string read_page_text(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_page(index);
    const TextPage text(page ? FPDFText_LoadPage(page.get()) : nullptr);
    if (!text) throw AppError(reading_failure);
    // All characters: asking by an area loses those of turned and shifted pages.
    const int count = FPDFText_CountChars(text.get());
    if (count <= 0) return {};
    std::vector<unsigned short> units(static_cast<std::size_t>(count) + 1);
    const int length =
        FPDFText_GetText(text.get(), 0, count, units.data());  // ending zero included
    std::u16string page_text(units.begin(), units.begin() + std::max(length - 1, 0));
    // PDFium's signs for the hyphen of a word that goes on in the next line.
    for (const char16_t sign : {u'\u0002', u'\uFFFE'})
        std::ranges::replace(page_text, sign, u'-');
    return page_text;
}

// With a form feed between two pages.
Bytes export_pages(const PdfiumDocument& document, std::size_t first, std::size_t end) {
    std::string text;
    for (std::size_t page = first; page < end; ++page) {
        if (page > 0) text += "\f\n";
        text += repaired_utf8_from_utf16(read_page_text(document, page));
        text += '\n';
    }
    return to_bytes(text);
}

}  // namespace

std::string export_document_text(Engine& engine, const std::string& document_id) {
    constexpr RequestKind kind = RequestKind::ExportDocumentText;
    const auto count_pages = [&] {
        return engine.request(kind, document_id, [](EngineDocument& document) {
            ensure_no_unapplied_redaction_marks(document);  // one may come in between
            return static_cast<std::size_t>(document.pdfium().page_count());
        });
    };
    std::vector<Bytes> parts((count_pages() + exported_at_once - 1) / exported_at_once);
    run_parallel(parts.size(), [&](std::size_t part, std::size_t) {
        const std::size_t first = part * exported_at_once;
        const std::size_t end = std::min(first + exported_at_once, count_pages());
        parts[part] = engine.request_apart(
            kind, document_id, reading_failure,
            [](EngineDocument& document, std::size_t from, std::size_t to) {
                return export_pages(document.pdfium(), from, to);
            },
            first, end);
    });
    std::string text;
    for (const Bytes& part : parts)
        text += as_text(part);
    return text;
}

}  // namespace orvan::pdf
