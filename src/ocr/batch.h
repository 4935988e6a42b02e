#pragma once

#include "document_run.h"
#include "pdf/engine_document.h"

namespace orvan::ocr {

struct BatchFile {
    std::string input;
    std::string output;
    // No copy of a file in which there is nothing to recognise.
    std::optional<bool> only_changed{};
};

enum class FileStatus { Done, Failed, Cancelled };

struct FileResult {
    std::string name;  // of the input, without its folder
    FileStatus status = FileStatus::Done;
    std::uint32_t recognised_pages = 0;
    std::size_t doubtful_words = 0;
    pdf::FileLoss missing = pdf::FileLoss::None;  // in the file that was read
    std::string detail{};                         // why it failed
};

// What a batch tells while it runs, from several threads at once.
struct BatchListener {
    std::function<void(std::size_t file)> started;
    std::function<void(std::size_t file, const Progress& progress)> progressed;
    std::function<void(std::size_t file, const FileResult& result)> finished;
};

// Recognises all pages of files that nobody has open, one file after the other. Each has a verdict
// of its own; where it is not "done", its output is not touched.
std::vector<FileResult> recognise_files(pdf::Engine& engine, const Tesseract& tesseract,
                                        const std::vector<BatchFile>& files, const Spec& spec,
                                        const std::string& work_name, const CancelFlag& cancelled,
                                        const BatchListener& listener);

}  // namespace orvan::ocr
