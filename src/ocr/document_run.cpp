/*
 * Recognises the text on chosen pages of an open document and writes it in as one change.
 * prepare_run checks the request and puts its pages in order; recognise_document then sorts the
 * pages by kind, draws and recognises the scans in parallel, and applies the layers at the end.
 * The document is free for other requests between these steps, so its version is noted at the
 * start and compared before each page and before writing. A cancellation seen after the
 * recognition ends the run without a change.
 */
#include "document_run.h"

#include <algorithm>
#include <atomic>

#include "base/app_error.h"
#include "base/parallel.h"
#include "base/program_location.h"
#include "base/work_folder.h"
#include "languages.h"
#include "pdf/object_edit.h"
#include "text_layer.h"

namespace orvan::ocr {

namespace {

using pdf::EngineDocument;
using pdf::RequestKind;

constexpr const char* writing_failure = "Could not rebuild the page content.";

bool is_language_there(const Tesseract& tesseract, const std::string& code) {
    return is_file(language_file(tesseract.data_folder, code));
}

std::string joined_languages(const Tesseract& tesseract, const std::vector<std::string>& codes) {
    if (codes.empty() || codes.size() > 3) {
        throw AppError("Select between one and three OCR languages.");
    }
    std::string joined;
    for (const std::string& code : codes) {
        // The code is checked before a file path is made from it. Codes are joined in the order
        // given: "deu" and "eng" become "deu+eng".
        if (!is_language_code(code)) throw AppError("Invalid OCR language code: " + code);
        if (!is_language_there(tesseract, code)) {
            throw AppError("OCR language data missing: " + code);
        }
        joined += (joined.empty() ? "" : "+") + code;
    }
    return joined;
}

// Good for a single run. It keeps references to what it is given, so all of that must outlive it.
class DocumentRun {
  public:
    DocumentRun(pdf::Engine& engine, const std::string& document_id, const Run& run,
                const std::filesystem::path& folder, const CancelFlag& cancelled,
                const std::function<void(const Progress&)>& tell)
        : engine_(engine),
          document_id_(document_id),
          run_(run),
          folder_(folder),
          cancelled_(cancelled),
          tell_(tell) {}

    RunResult run() {
        engine_.request(RequestKind::ReadDocument, document_id_, [&](EngineDocument& document) {
            pdf::flush_redaction_marks(document);
            // Noted after the marks are flushed, as the flushing may itself change the document
            // and would then look like somebody else's change.
            version_ = document.version();
            check_pages(document.pdfium().page_count());
        });
        // There is a first page because prepare_run refuses an empty selection.
        send(Progress::Preparing, run_.spec.pages.front());
        kinds_ = find_page_kinds(engine_, document_id_, run_.spec.pages);
        for (std::size_t i = 0; i < kinds_.size(); ++i) {
            // Pages that the request names as drawn on are treated like those with annotations,
            // even if none were found in the document.
            if (std::ranges::count(run_.spec.drawn_on, run_.spec.pages[i]))
                kinds_[i].has_annotations = true;
        }
        const bool has_scans = std::ranges::any_of(kinds_, &PageKind::is_scan);
        if (has_scans) {
            // Asked before the long work, so that a document whose contents may not be changed is
            // refused at once. Without scans nothing will be written, and the question doesn't
            // arise.
            engine_.request(RequestKind::ReadDocument, document_id_, [](EngineDocument& document) {
                pdf::require_possible(RequestKind::ChangeContents, document);
            });
        }

        // Sized beforehand so that each task fills a slot of its own; the threads then need no
        // lock, and the results keep the order of the pages.
        results_.resize(run_.spec.pages.size());
        run_parallel(run_.spec.pages.size(),
                     [&](std::size_t index, std::size_t) { results_[index] = treat(index); });
        if (cancelled_) return {.is_cancelled = true};
        return finish();
    }

  private:
    void check_pages(int count) const {
        for (const std::uint16_t page : run_.spec.pages) {
            if (page < count) continue;
            throw AppError("Page index " + std::to_string(page) +
                           " is out of bounds (document has " + std::to_string(count) + " pages).");
        }
    }

    void ensure_unchanged(const EngineDocument& document) const {
        if (document.version() == version_) return;
        throw AppError(
            "The document was changed while its text was being recognized. Please try again.");
    }

    // Called from several threads during recognition, so the listener must be able to cope with
    // that.
    void send(Progress::Stage stage, std::uint16_t page) {
        tell_({stage, page, processed_, static_cast<std::uint32_t>(run_.spec.pages.size())});
    }

    PageResult treat(std::size_t index) {
        if (cancelled_) return {};
        send(Progress::Recognizing, run_.spec.pages[index]);
        PageResult result = recognise(index);
        // Counts pages that were skipped or could not be read as well, so that the progress
        // reaches the total.
        ++processed_;
        return result;
    }

    PageResult recognise(std::size_t index) {
        const PageKind& kind = kinds_[index];
        if (kind.content == pdf::PageContentClass::VisibleText) {
            return {.status = PageStatus::SkippedHasText};
        }
        if (!kind.is_scan()) return {.status = PageStatus::SkippedEmpty};

        const std::uint16_t page = run_.spec.pages[index];
        // This and the drawing stand outside of the try block: a document that has changed is an
        // error of the whole run, not of one page.
        engine_.request(RequestKind::ReadDocument, document_id_,
                        [&](EngineDocument& document) { ensure_unchanged(document); });
        const bool in_colour = run_.spec.output == Output::Editable;
        const PagePicture picture = draw_page(engine_, document_id_, page, in_colour);
        constexpr std::size_t most_snippets = 1000;
        try {
            // The limit is a soft one, as suspects are added only after a page is done. At 990 a
            // page may still bring 30 and make it 1020; pages that start later are told to keep no
            // more. Pages running at the same time may exceed it further.
            PageResult result = recognise_page(picture, page, kind, run_, folder_,
                                               suspect_count_ < most_snippets, cancelled_);
            suspect_count_ += result.suspects.size();
            return result;
        } catch (const std::exception&) {
            return {};  // the other pages go on
        }
    }

    RunResult finish() {
        RunResult result;
        std::vector<PageLayer> layers;
        for (std::size_t i = 0; i < results_.size(); ++i) {
            PageResult& page = results_[i];
            // The numbers are taken before the suspects are moved out below, which would leave
            // nothing to count.
            result.pages.push_back(
                {run_.spec.pages[i], page.status, page.word_count(), page.suspects.size()});
            std::ranges::move(page.suspects, std::back_inserter(result.suspects));
            if (page.layer) layers.push_back(std::move(*page.layer));
        }
        // No page has a layer, so the document isn't touched and the result carries no snapshot.
        if (layers.empty()) return result;
        // This stage concerns no single page; the 0 just fills the field.
        send(Progress::Applying, 0);
        write(layers, result);
        return result;
    }

    void write(const std::vector<PageLayer>& layers, RunResult& result) {
        engine_.request(RequestKind::ReadDocument, document_id_, [&](EngineDocument& document) {
            // Compared before the flushing, while the version still tells whether somebody else
            // made a change. Then the new version is noted for the check in the second request,
            // since another request may come in between the two.
            ensure_unchanged(document);
            // Pages with marks are not straightened, and the writer has to see them all. Besides,
            // every change begins with that, and would find another document afterwards.
            pdf::flush_redaction_marks(document);
            version_ = document.version();
        });
        pdf::DocumentChange change = engine_.change_apart(
            RequestKind::ChangeContents, document_id_, [&](EngineDocument& document) {
                ensure_unchanged(document);
                pdf::edit_objects(document, writing_failure, [&](const pdfobj::Document& objects) {
                    write_layers(objects, layers);
                });
            });
        result.snapshot = std::move(change.snapshot);
        result.sizes = std::move(change.pages);
    }

    pdf::Engine& engine_;
    // These belong to the caller of recognise_document or to its own frame.
    const std::string& document_id_;
    const Run& run_;
    const std::filesystem::path& folder_;
    const CancelFlag& cancelled_;
    const std::function<void(const Progress&)>& tell_;

    std::uint64_t version_ = 0;    // of the document that the pages are drawn from
    std::vector<PageKind> kinds_;  // in the order of the pages, as the results are
    std::vector<PageResult> results_;
    // Atomic, because the pages are worked on by several threads at once.
    std::atomic<std::uint32_t> processed_ = 0;
    std::atomic<std::size_t> suspect_count_ = 0;
};

}  // namespace

Run prepare_run(const Tesseract& tesseract, const Spec& spec) {
    // Missing "osd" data is no error, unlike a missing language: the run just carries the answer
    // along.
    Run run{spec, tesseract, joined_languages(tesseract, spec.languages),
            is_language_there(tesseract, "osd")};
    // The range is tested as a negation so that NaN is refused as well.
    if (spec.downsample_dpi && !(*spec.downsample_dpi >= 50 && *spec.downsample_dpi <= 1200)) {
        throw AppError("Downsample DPI must be between 50 and 1200.");
    }
    std::vector<std::uint16_t>& pages = run.spec.pages;
    // Duplicates are removed only where they are neighbours, hence the sorting first: 4, 1, 4
    // becomes 1, 4. Results therefore come in page order, not in the order asked for.
    std::ranges::sort(pages);
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    if (pages.empty()) throw AppError("Select at least one page.");
    return run;
}

RunResult recognise_document(pdf::Engine& engine, const std::string& document_id, const Run& run,
                             const std::string& work_name, const CancelFlag& cancelled,
                             const std::function<void(const Progress&)>& tell) {
    // Held by name so that it lives until the run has returned; the run keeps a reference to its
    // path.
    const WorkFolder folder("orvanpdf-ocr-" + work_name + "-",
                            "Could not create the OCR work folder: ");
    return DocumentRun(engine, document_id, run, folder.path(), cancelled, tell).run();
}

}  // namespace orvan::ocr
