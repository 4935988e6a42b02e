#pragma once

#include <functional>
#include <string>
#include <vector>

#include "page_recognition.h"
#include "pdf/pdfium_document.h"

namespace orvan::ocr {

// Throws AppError for what cannot be done.
Run prepare_run(const Tesseract& tesseract, const Spec& spec);

struct Progress {
    enum Stage { Preparing, Recognizing, Applying } stage = Preparing;
    std::uint16_t page = 0;
    std::uint32_t processed = 0;  // pages
    std::uint32_t total = 0;
};

struct PageSummary {
    std::uint16_t page = 0;
    PageStatus status = PageStatus::Failed;
    std::size_t word_count = 0;
    std::size_t suspect_count = 0;
};

struct RunResult {
    // Of the changed document; nothing when it was not changed.
    std::vector<pdf::PageSize> sizes{};
    SharedBytes snapshot = share({});  // of the document before

    std::vector<PageSummary> pages{};
    std::vector<Suspect> suspects{};
    bool is_cancelled = false;
};

// Recognises pages of an open document and writes their text into it, as one change. The engine is
// free meanwhile; a document that others change in that time stays as they left it. `tell` is
// called from several threads at once. Throws AppError.
RunResult recognise_document(pdf::Engine& engine, const std::string& document_id, const Run& run,
                             const std::string& work_name, const CancelFlag& cancelled,
                             const std::function<void(const Progress&)>& tell);

}  // namespace orvan::ocr
