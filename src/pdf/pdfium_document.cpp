/*
 * Opens documents from bytes in memory and hands out their page sizes, pages and form environment.
 * Whether the form can be drawn and the helper for unseen texts are found out once and kept in
 * mutable members, so even const calls may write to the object.
 */
#include "pdfium_document.h"

#include "base/app_error.h"
#include "base/main_process.h"
#include "form_tree.h"
#include "unseen_texts.h"

namespace orvan::pdf {

struct PdfiumDocument::Form {
    FPDF_FORMFILLINFO info;
    FPDF_FORMHANDLE handle = nullptr;
};

void PdfiumDocument::FormCloser::operator()(Form* form) const {
    // PDFium keeps using `info` until the environment ends, so this comes before the delete.
    if (form->handle != nullptr) FPDFDOC_ExitFormFillEnvironment(form->handle);
    delete form;
}

// Moving member by member would free the old bytes while the old handle still reads from them.
PdfiumDocument& PdfiumDocument::operator=(PdfiumDocument other) noexcept {
    // The old members end together with `other`, in their order.
    std::swap(bytes_, other.bytes_);
    std::swap(handle_, other.handle_);
    std::swap(form_, other.form_);
    std::swap(has_drawable_form_, other.has_drawable_form_);
    std::swap(unseen_, other.unseen_);
    return *this;
}

PdfiumDocument PdfiumDocument::load(SharedBytes bytes, const std::optional<std::string>& password) {
    PdfiumDocument document;
    document.handle_.reset(FPDF_LoadMemDocument64(bytes->data(), bytes->size(),
                                                  password ? password->c_str() : nullptr));
    if (!document.handle_) {
        if (FPDF_GetLastError() != FPDF_ERR_PASSWORD) throw AppError(AppError::InvalidPdf);
        // The same PDFium error means a wrong password if one was given, and a missing one if not.
        throw AppError(password ? AppError::InvalidPassword : AppError::PasswordRequired);
    }
    document.bytes_ = std::move(bytes);
    // Looked at now because a later has_drawable_form() has no password to pass on.
    if (password) document.look_at_form(password);  // which nobody keeps
    return document;
}

PdfiumDocument PdfiumDocument::load_changed(SharedBytes bytes) const {
    // No password is passed, so bytes that need one make this throw PasswordRequired.
    PdfiumDocument document = load(std::move(bytes));
    document.has_drawable_form_ = has_drawable_form_;
    return document;
}

std::optional<PageSize> PdfiumDocument::page_size(std::size_t index) const {
    if (index >= static_cast<std::size_t>(page_count())) return std::nullopt;
    // Gives what loading the page would, without reading the page's content.
    FS_SIZEF size;
    if (!FPDF_GetPageSizeByIndexF(get(), static_cast<int>(index), &size)) return std::nullopt;
    return PageSize{size.width, size.height};
}

Page PdfiumDocument::load_page(std::size_t index) const {
    MainProcess::must_not_be_here();
    if (index >= static_cast<std::size_t>(page_count())) return nullptr;
    return Page(FPDF_LoadPage(get(), static_cast<int>(index)));
}

Page PdfiumDocument::load_seen_page(std::size_t index) const {
    Page page = load_page(index);
    if (!page || !may_lie_in_layers(page)) return page;
    if (!unseen_) unseen_ = std::make_shared<UnseenTexts>(*this);
    Page marked = unseen_->load_marked(index);
    // Without a marked copy, the page loaded first serves.
    return marked ? std::move(marked) : std::move(page);
}

void PdfiumDocument::look_at_form(const std::optional<std::string>& password) const {
    // Form type 0 means no form, which spares the walk through the fields.
    has_drawable_form_ = FPDF_GetFormType(get()) != 0 && !fields_multiply(bytes_, password);
}

bool PdfiumDocument::has_drawable_form() const {
    if (!has_drawable_form_) look_at_form({});
    return *has_drawable_form_;
}

FPDF_FORMHANDLE PdfiumDocument::form() {
    if (!has_drawable_form()) return nullptr;
    if (!form_) {
        form_.reset(new Form);
        // If this fails, form_ is set all the same, so later calls return null without another
        // try.
        form_->handle = FPDFDOC_InitFormFillEnvironment(get(), &form_->info);
    }
    return form_->handle;
}

std::vector<PageSize> collect_page_sizes(const PdfiumDocument& document) {
    std::vector<PageSize> pages;
    // The count so far is the next index: with three pages, index 3 gives none and ends the loop.
    while (const std::optional<PageSize> size = document.page_size(pages.size()))
        pages.push_back(*size);
    return pages;
}

}  // namespace orvan::pdf
