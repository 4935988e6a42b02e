#include "edited_page.h"

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/pdfium_document.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/content_stream.h"

namespace orvan::edit {

namespace {

constexpr const char* writing_failure = "Could not redraw the page after editing.";

std::string whole_content(QPDFObjectHandle page) {
    pdfobj::PageContent content = pdfobj::page_content(page);
    if (!content.whole) throw AppError(writing_failure);
    return std::move(content.text);
}

}  // namespace

PageReading read_page(const pdf::PdfiumDocument& document, std::size_t index) {
    const pdf::Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    PageReading reading;
    reading.blocks = pdf::inspect_page_text(document, index);
    reading.table = pdf::detect_table_grid(page);
    reading.object_count = static_cast<std::uint64_t>(pdf::FPDFPage_CountObjects(page.get()));
    for (std::uint64_t id = 0; id < reading.object_count; ++id) {
        const pdf::FPDF_PAGEOBJECT object =
            pdf::FPDFPage_GetObject(page.get(), static_cast<int>(id));
        if (pdf::FPDFPageObj_GetType(object) == pdf::FPDF_PAGEOBJ_TEXT) {
            reading.text_ids.push_back(id);
        }
    }
    return reading;
}

EditedPage::EditedPage(QPDFObjectHandle page, PageReading reading, pdfobj::FontTable& fonts)
    : page_(page),
      reading_(std::move(reading)),
      content_(whole_content(page)),
      painting_(pdfobj::read_painting(page, content_, fonts)),
      changes_(page, content_, painting_) {
    // PDFium and the content have to agree on which text is which.
    if (!painting_.is_whole || painting_.texts.size() != reading_.text_ids.size()) {
        throw AppError(writing_failure);
    }
    for (std::size_t text = 0; text < reading_.text_ids.size(); ++text)
        texts_[reading_.text_ids[text]] = text;
    for (const pdf::TextBlock& block : reading_.blocks) {
        for (std::size_t i = 0; i < block.object_ids.size(); ++i)
            reads_[block.object_ids[i]] = {&block, &block.runs[i]};
    }
}

std::size_t EditedPage::text_with_id(std::uint64_t id) const {
    if (id >= reading_.object_count) throw AppError("That text was not found on the page.");
    const auto found = texts_.find(id);
    if (found == texts_.end()) throw AppError("That object is not editable text.");
    return found->second;
}

EditedPage::Read EditedPage::read(std::uint64_t id) const {
    const auto found = reads_.find(id);
    return found == reads_.end() ? Read() : found->second;
}

void EditedPage::write_content(const pdfobj::Document& document) {
    try {
        pdfobj::set_page_content(document, page_, {changes_.content()});
    } catch (const pdfobj::PdfError&) {
        throw AppError(writing_failure);
    }
}

}  // namespace orvan::edit
