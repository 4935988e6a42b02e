/*
 * Makes new PDF files from pages of an open document, either one file from chosen pages or several
 * by splitting, and tells which attachments such a copy would leave behind. A command first takes
 * a snapshot inside an engine request, where the page numbers are checked too, and then builds the
 * files from these bytes without holding the engine. The building may happen in a copy of the
 * process, which sends each file back to be written here. If that fails, files that did not exist
 * before are removed again.
 */
#include <future>
#include <mutex>
#include <numeric>

#include "base/file.h"
#include "base/forked_server.h"
#include "base/packed_values.h"
#include "command.h"
#include "pdf/object_edit.h"
#include "pdf/redaction_marks.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_extract.h"
#include "stamp_content/header_footer_pages.h"
#include "task.h"

namespace orvan::commands {

using pdf::EngineDocument;
using pdf::RequestKind;

namespace {

using PageRange = std::pair<std::uint16_t, std::uint16_t>;  // first and last page

// Made by read_split_mode, which fills exactly one of the two members according to the kind.
struct SplitMode {
    std::optional<std::uint16_t> every_n;  // this or the other
    std::vector<PageRange> ranges;
};

// Takes an array of exactly two page numbers: [2, 5] becomes the pair 2 and 5, while [2] is
// refused as length 1. The order of the two is not checked here but in split_parts, where the page
// count is known as well.
PageRange read_page_range(const nlohmann::json& value) {
    const auto ends = read_list(value, [](const nlohmann::json& end) { return read_u16(end); });
    if (ends.size() != 2) {
        throw ValueError("invalid length " + std::to_string(ends.size()) +
                         ", expected a tuple of size 2");
    }
    return {ends[0], ends[1]};
}

// The kind decides how the value is read. With everyN the value is a number such as 3, with ranges
// a list such as [[0, 2], [5, 5]]; another kind is an error that names the two known ones.
SplitMode read_split_mode(const nlohmann::json& value) {
    return read_record(
        value, "adjacently tagged enum SplitMode", {"kind", "value"},
        [](const Record& mode) -> SplitMode {
            const std::string& kind = read_text(mode.required("kind"));
            const nlohmann::json& setting = mode.required("value");
            if (kind == "everyN") return {read_u16(setting), {}};
            if (kind == "ranges") return {std::nullopt, read_list(setting, read_page_range)};
            throw ValueError("unknown variant `" + kind + "`, expected `everyN` or `ranges`");
        });
}

// Both ends are included, so 2 and 4 give the pages 2, 3 and 4. The first must not exceed the
// last, because the unsigned subtraction would wrap around; split_parts sees to that.
std::vector<std::uint16_t> pages_between(std::size_t first, std::size_t last) {
    std::vector<std::uint16_t> pages(last - first + 1);
    std::iota(pages.begin(), pages.end(), static_cast<std::uint16_t>(first));
    return pages;
}

// Gives the pages of each new file, counted from 0. Seven pages with every_n 3 become 0 to 2, 3 to
// 5 and a shorter last part with page 6 alone. Ranges are kept in the order given and may overlap,
// in which case a page lands in several files.
std::vector<std::vector<std::uint16_t>> split_parts(const SplitMode& mode, std::size_t page_count) {
    std::vector<std::vector<std::uint16_t>> parts;
    if (mode.every_n) {
        const std::size_t step = *mode.every_n;
        // A step of zero would never get past the first page, and the loop below would not end.
        if (step == 0) throw AppError("EveryN must be at least 1.");
        // Checked only for this mode: here page numbers are counted up to page_count and narrowed
        // to 16 bits, while the ends of a range were read as 16-bit numbers already.
        if (page_count > most_pages) throw AppError(too_many_pages);
        for (std::size_t start = 0; start < page_count; start += step)
            parts.push_back(pages_between(start, std::min(start + step, page_count) - 1));
    }
    for (const auto& [first, last] : mode.ranges) {
        const std::string text = "[" + std::to_string(first) + ", " + std::to_string(last) + "]";
        if (first > last) throw AppError("Invalid range " + text + ": start must not exceed end.");
        // Pages count from 0, so in a document of 5 pages the highest end allowed is 4.
        if (last >= page_count) {
            throw AppError("Range " + text + " is out of bounds (document has " +
                           std::to_string(page_count) + " pages).");
        }
        parts.push_back(pages_between(first, last));
    }
    return parts;
}

// A document in the clear. New files are made of it outside of the engine, which goes on showing
// pages meanwhile.
struct PagesToCopy {
    SharedBytes document;
    std::shared_ptr<const pdfobj::Protection> protection;  // that the new files get as well
    std::size_t page_count = 0;
};

// Does everything that needs the open document in a single request, so the page count that is
// checked belongs to the very state that is copied. The check reports a problem by throwing, and
// then no snapshot is made.
PagesToCopy read_pages_of(AppState& state, const std::string& document_id,
                          const std::string& operation,
                          const std::function<void(std::size_t page_count)>& check) {
    return state.engine.request(
        RequestKind::ReadDocument, document_id, [&](EngineDocument& document) {
            // Has to come before the snapshot, as the new files are made from those bytes alone
            // and would miss whatever is flushed later.
            pdf::flush_redaction_marks_for_output(document, document_id, operation);
            const auto page_count = static_cast<std::size_t>(document.pdfium().page_count());
            check(page_count);
            return PagesToCopy{document.snapshot(), document.protection(), page_count};
        });
}

// The two lists belong together by position: parts[i] goes to paths[i], so they must be of equal
// length when write_new_files gets them.
struct NewFiles {
    std::vector<std::vector<std::uint16_t>> parts;  // the pages of each
    std::vector<std::string> paths = {};
    const char* copying_failure;
    const char* writing_failure;  // its reason follows
    pdfobj::SignaturePictures pictures = pdfobj::SignaturePictures::Kept;
};

// Builds the parts and writes them as they get ready, either directly or by way of messages from a
// process copy. All files are finished together at the end, and an AppError on the way removes the
// new ones before it is passed on.
void write_new_files(AppState& state, const PagesToCopy& source, const NewFiles& wanted) {
    std::vector<std::string> new_paths;
    for (const std::string& path : wanted.paths) {
        std::error_code unknown;  // writing it then tells why
        // Remembers which files were not there beforehand. Only these may be deleted after a
        // failure, since the others belonged to the user already.
        if (!std::filesystem::exists(path, unknown)) new_paths.push_back(path);
    }
    FileSeries files;
    // Gives a file error the wording of the command at hand and marks it as a FileProblem. It is
    // used both for writing the parts and for finishing them.
    const auto write_or_fail = [&](auto write) {
        try {
            write();
        } catch (const FileError& error) {
            throw AppError(wanted.writing_failure + std::string(error.what()),
                           AppError::FileProblem);
        }
    };
    const auto write_part = [&](std::size_t part, ByteView file) {
        write_or_fail([&] { files.write(wanted.paths[part], file); });
    };
    // A copy of the process can't write files: it hands them over as they get ready.
    const auto write_news = [&](ByteView news) {
        // A message is the packed part number with the file's bytes right behind it, so the file
        // begins after sizeof part bytes. This must match the way hand_over builds it.
        const auto part = Unpacker(news).take<std::size_t>();
        write_part(part, news.subspan(sizeof part));
    };
    // Keeps messages whole if parts become ready on several threads: only one is told at a time.
    std::mutex telling;
    const auto hand_over = [&](std::size_t part, const Bytes& file) {
        // Decides by where the code is running. In the original process the part can be written
        // straight away; in the copy it has to travel as a message.
        if (!ForkedServer::is_here()) return write_part(part, file);
        Bytes news = packed(part);
        append(news, file);
        // Taken only after the message is put together, so the copying of a large file doesn't
        // hold up other parts.
        const std::lock_guard lock(telling);
        ForkedServer::tell(news);
    };
    // Receives the parsed source so that it isn't freed at the end of extract but later, alongside
    // the disk work. If extract ran in a process copy, this one stays empty here, and resetting it
    // does nothing.
    std::optional<pdfobj::PageSource> done;
    const auto extract = [&] {
        pdfobj::PageSource pages(source.document, wanted.pictures);
        // Passes hand_over as the receiver of each finished part. The protection is lent as a
        // plain pointer, which the shared pointer in source keeps alive throughout.
        pdfobj::extract_parts(pages, source.document, wanted.parts, hand_over,
                              {.pictures = wanted.pictures,
                               .take_along = stamp_content::take_header_footers_along,
                               .only_shown_letters = true,
                               .protection = source.protection.get()});
        done.emplace(std::move(pages));
    };
    try {
        copy_pages(state,
                   {wanted.copying_failure, source.document->size(), source.page_count, write_news},
                   extract);
        // To free what was parsed takes as long as the disk needs for the files.
        const auto freeing = std::async(std::launch::async, [&] { done.reset(); });
        // Runs while the other thread frees the source. The future of std::async waits in its
        // destructor, so the freeing is over before this block is left, even if finishing throws.
        write_or_fail([&] { files.finish(); });
    } catch (const AppError&) {
        // Half of the parts look like all of them.
        for (const std::string& path : new_paths) {
            // Trouble with removing one file is ignored, so that the remaining files still get
            // their turn and the first error is the one reported.
            std::error_code ignored;
            std::filesystem::remove(path, ignored);
        }
        throw;
    }
}

}  // namespace

// Copies the chosen pages into one file, in the order in which the indices were given, since they
// are passed on as a single part. They are checked inside the engine request and before anything
// is written.
Answer extract_pages(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<std::uint16_t> indices = arguments.page_indices("indices");
    const std::string path = arguments.path("outputPath");
    // For a copy that is going to be changed: nobody has signed what it will say then.
    const bool is_unsigned = arguments.optional_flag("unsigned");
    const auto check = [&](std::size_t page_count) {
        for (const std::uint16_t index : indices) {
            // The index counts from 0: with 5 pages, 4 passes and 5 is reported as out of bounds.
            if (index < page_count) continue;
            throw AppError("Page index " + std::to_string(index) +
                           " is out of bounds (document has " + std::to_string(page_count) +
                           " pages).");
        }
    };
    const PagesToCopy source = read_pages_of(state, document_id, "extract_pages", check);
    write_new_files(state, source,
                    {.parts = {indices},
                     .paths = {path},
                     .copying_failure = "Could not copy a page into the extracted PDF.",
                     .writing_failure = "Could not write the extracted PDF: ",
                     .pictures = is_unsigned ? pdfobj::SignaturePictures::Removed
                                             : pdfobj::SignaturePictures::Kept});
    return null_answer();
}

// By extract_pages with these indices, or by split_document with this mode.
Answer attachments_left_behind(AppState& state, const Arguments& arguments) {
    const std::vector<std::uint16_t> indices = arguments.optional_list("indices", read_u16);
    const std::optional<SplitMode> mode = arguments.read_optional("mode", read_split_mode);
    return list_answer(state.engine.request(
        RequestKind::ReadDocument, arguments.text("documentId"), [&](EngineDocument& document) {
            // Works on the document's objects in one engine request and writes no file.
            const auto objects = pdf::read_objects(document, "Could not read the document.");
            const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
            // The indices form one part, as for extract_pages. If a mode was given, its parts take
            // their place and the indices no longer count.
            std::vector<std::vector<std::uint16_t>> parts{indices};
            if (mode) parts = split_parts(*mode, pages.size());
            return pdfobj::PageAttachments(objects, pages).left_by(parts);
        }));
}

// Splits the document into files named after baseName. The parts depend on the page count, so they
// are worked out inside the engine request; a bad mode or range throws there, before the snapshot
// and before any file exists.
Answer split_document(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const SplitMode mode = arguments.read("mode", read_split_mode);
    const std::filesystem::path folder = arguments.path("outputDir");
    const std::string base_name = arguments.path("baseName");
    NewFiles files{.parts = {},
                   .copying_failure = "Could not copy a page into the split PDF.",
                   .writing_failure = "Could not write split PDF: "};
    const PagesToCopy source =
        read_pages_of(state, document_id, "split_document",
                      [&](std::size_t page_count) { files.parts = split_parts(mode, page_count); });
    // Numbers the files from 1, while parts are indexed from 0: with the base name report,
    // parts[0] goes to report-1.pdf and parts[1] to report-2.pdf.
    for (std::size_t part = 1; part <= files.parts.size(); ++part)
        files.paths.push_back(folder / (base_name + "-" + std::to_string(part) + ".pdf"));
    write_new_files(state, source, files);
    // The paths are answered in the order of the parts, and only after all files have been
    // finished.
    return paths_answer(files.paths);
}

}  // namespace orvan::commands
