#include "engine_document.h"

#include "base/app_error.h"
#include "pdfium_writer.h"

namespace orvan::pdf {

EngineDocument::EngineDocument(SharedBytes file, SharedBytes readable, PdfiumDocument pdfium,
                               const FileFacts& facts)
    : pdfium_(std::move(pdfium)), file_(std::move(file)), facts_(facts) {
    // Repaired copies are written in the clear.
    if (!facts_.protection || readable != file_) snapshot_ = std::move(readable);
}

SharedBytes EngineDocument::present_bytes(const char* failure) const {
    std::optional<Bytes> bytes = write_pdfium_document(
        pdfium_.get(), facts_.protection ? FPDF_REMOVE_SECURITY : FPDF_KEEP_SECURITY,
        file_->size());
    if (!bytes) throw AppError(failure);
    return share(std::move(*bytes));
}

SharedBytes EngineDocument::snapshot(const char* failure) {
    if (!snapshot_) snapshot_ = present_bytes(failure);
    snapshot_taken_ = true;
    return snapshot_;
}

void EngineDocument::replace(SharedBytes bytes) {
    try {
        pdfium_ = PdfiumDocument::load(bytes);
    } catch (const AppError&) {
        throw AppError(AppError::InvalidPdf);  // also for bytes under a foreign password
    }
    replacement_ = std::move(bytes);
}

std::uint64_t EngineDocument::set_file(SharedBytes file, std::uint64_t version,
                                       const PdfInfoUpdate& info) {
    if (!info.empty()) {
        pending_info_ = pending_info_.merged_with(info);
        const bool nothing_came_between = version == version_;
        ++version_;
        if (nothing_came_between) version = version_;
    }
    if (version >= file_version_) {  // not when a later state was saved meanwhile
        file_ = std::move(file);
        file_version_ = version;
    }
    return version;
}

void EngineDocument::begin_change() {
    snapshot_taken_ = false;
    is_unchanged_ = false;
    replacement_.reset();
}

void EngineDocument::finish_change() {
    if (is_unchanged_) return;
    ++version_;
    copies_->discard();
    snapshot_ = std::move(replacement_);
}

bool EngineDocument::undo_change() {
    if (!snapshot_taken_) return true;
    try {
        replace(snapshot_);
        return true;
    } catch (const std::exception&) {
        finish_change();
        return false;
    }
}

}  // namespace orvan::pdf
