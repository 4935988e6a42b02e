#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "pdfium_owners.h"

namespace orvan::pdf {

class UnseenTexts;

struct PageSize {
    float width = 0;  // points, as displayed: the page's rotation is applied
    float height = 0;
};

// A document in PDFium together with what has to live as long as its handle: the bytes that PDFium
// reads from and the form environment that draws its fields.
class PdfiumDocument {
  public:
    // Throws PasswordRequired, InvalidPassword or InvalidPdf.
    static PdfiumDocument load(SharedBytes bytes,
                               const std::optional<std::string>& password = std::nullopt);

    // The same document after a change that left its tree of form fields alone: whoever has looked
    // through that need not do so again.
    PdfiumDocument load_changed(SharedBytes bytes) const;

    PdfiumDocument(PdfiumDocument&&) noexcept = default;
    PdfiumDocument& operator=(PdfiumDocument other) noexcept;

    FPDF_DOCUMENT get() const { return handle_.get(); }
    int page_count() const { return FPDF_GetPageCount(get()); }

    // None when there is no such page or PDFium cannot read it; otherwise load_page() succeeds.
    std::optional<PageSize> page_size(std::size_t index) const;

    // Reads the page's content: not on the engine thread. Null when there is no such page or PDFium
    // cannot read it.
    Page load_page(std::size_t index) const;

    // For whoever reads what people see: is_unseen() tells what lies in layers that are not shown.
    Page load_seen_page(std::size_t index) const;

    // What PDFium reads from.
    const SharedBytes& bytes() const { return bytes_; }

    // False when the document has no fields, or such as PDFium would never finish with. It has to
    // look at all of them for that, the first time.
    bool has_drawable_form() const;

    // Null where it has none.
    FPDF_FORMHANDLE form();

  private:
    struct Form;
    struct FormCloser {
        void operator()(Form* form) const;
    };

    PdfiumDocument() = default;
    void look_at_form(const std::optional<std::string>& password) const;

    // In this order, since the last has to go first.
    SharedBytes bytes_;
    PdfiumOwner<FPDF_DOCUMENT, FPDF_CloseDocument> handle_;
    std::unique_ptr<Form, FormCloser> form_;
    mutable std::optional<bool> has_drawable_form_;  // none: not asked for yet
    mutable std::shared_ptr<UnseenTexts> unseen_;    // null: not asked for yet
};

// The sizes of all pages in order, up to the first that PDFium cannot read: its page numbers have
// to agree with what can be shown.
std::vector<PageSize> collect_page_sizes(const PdfiumDocument& document);

}  // namespace orvan::pdf
