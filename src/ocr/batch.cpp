/*
 * Runs text recognition over a list of files, one after the other, and writes the results to their
 * output paths. Each file is loaded into the engine under an id of its own, recognised on all its
 * pages, checked for doubtful words, saved if wanted and closed again. Whatever goes wrong with
 * one file is thrown as an exception and becomes that file's verdict, so the files after it still
 * get their turn.
 */
#include "batch.h"

#include <algorithm>
#include <filesystem>
#include <memory>
#include <numeric>

#include "base/app_error.h"
#include "base/file.h"
#include "base/unicode.h"
#include "base/uuid.h"
#include "doubtful_words.h"
#include "pdf/handlers/opening.h"
#include "pdf/handlers/saving.h"

namespace orvan::ocr {

namespace {

// A path that ends in a separator has no file name; then the whole path is shown.
std::string display_name(const std::string& path) {
    const std::string name = std::filesystem::path(path).filename().string();
    return repaired_utf8(name.empty() ? path : name);
}

SharedBytes read_input(const std::string& path) {
    try {
        return share(read_file(path));
    } catch (const FileError& error) {
        throw AppError(std::string("Could not read the file: ") + error.what());
    }
}

void write_output(const std::string& path, const Bytes& file) {
    try {
        write_file(path, file);
    } catch (const FileError& error) {
        throw AppError(std::string("Could not write the output: ") + error.what());
    }
}

// Page indexes start at 0, so 65,536 pages are just possible: the last one has index 65,535, the
// highest that 16 bits hold.
std::vector<std::uint16_t> all_pages(std::size_t count) {
    constexpr std::size_t most = 0x10000;  // pages are counted in 16 bits
    if (count > most) throw AppError("Documents of more than 65,536 pages cannot be recognized.");
    std::vector<std::uint16_t> pages(count);
    std::iota(pages.begin(), pages.end(), std::uint16_t{0});
    return pages;
}

std::uint32_t recognised_pages(const RunResult& result) {
    // Only pages on which text was found have words.
    const auto count = std::ranges::count_if(
        result.pages, [](const PageSummary& page) { return page.word_count > 0; });
    // A failed page counts as a failure of the file only if no page has words. With two pages read
    // and one failed the result is 2; with one failed and two empty it throws.
    if (count == 0 && std::ranges::count(result.pages, PageStatus::Failed, &PageSummary::status))
        throw AppError("Text recognition failed.");
    return static_cast<std::uint32_t>(count);
}

}  // namespace

std::vector<FileResult> recognise_files(pdf::Engine& engine, const Tesseract& tesseract,
                                        const std::vector<BatchFile>& files, const Spec& spec,
                                        const std::string& work_name, const CancelFlag& cancelled,
                                        const BatchListener& listener) {
    const auto recognise = [&](std::size_t index, FileResult& result) {
        const std::string id = "ocr-batch-" + random_uuid();  // nobody else knows it
        // However this ends.
        const std::shared_ptr<void> closing(nullptr, [&](void*) { engine.close_document(id); });
        Spec whole = spec;
        const pdf::LoadedDocument opened = pdf::engine_load_document(
            engine, id, read_input(files[index].input), std::nullopt, pdf::Purpose::TakePages);
        whole.pages = all_pages(opened.pages.size());
        const RunResult found =
            recognise_document(engine, id, prepare_run(tesseract, whole), work_name, cancelled,
                               [&](const Progress& progress) {
                                   // Applying is the one stage that isn't passed on to the
                                   // listener.
                                   if (progress.stage != Progress::Applying)
                                       listener.progressed(index, progress);
                               });
        if (found.is_cancelled) {
            result.status = FileStatus::Cancelled;
            return;
        }
        // This may throw, so it comes before the output is written.
        const std::uint32_t count = recognised_pages(found);
        const std::size_t doubtful = find_doubtful_words(engine, id, whole.pages).size();
        // Without a value for only_changed the file is written even if no text was found.
        if (count > 0 || !files[index].only_changed.value_or(false))
            write_output(files[index].output, *pdf::engine_save_document(engine, id));
        // Set after the writing, so that a file that fails keeps its zeros.
        result.recognised_pages = count;
        result.doubtful_words = doubtful;
        result.missing = opened.losses.missing;
    };

    std::vector<FileResult> results;
    for (std::size_t index = 0; index < files.size(); ++index) {
        FileResult result{.name = display_name(files[index].input)};
        // Files that are left after a cancellation are never started, yet each still gets its
        // finished call and its entry, so the results match the files by index.
        if (cancelled) {
            result.status = FileStatus::Cancelled;
        } else {
            listener.started(index);
            try {
                recognise(index, result);
            } catch (const std::exception& error) {
                result.status = FileStatus::Failed;
                result.detail = error.what();
            }
        }
        listener.finished(index, result);
        results.push_back(std::move(result));
    }
    return results;
}

}  // namespace orvan::ocr
