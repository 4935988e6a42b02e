/*
 * Answers requests about text recognition: running it on a document or on a batch of files,
 * cancelling it, listing and importing languages, correcting words and telling what kind of
 * content a page has. A command reads its arguments from JSON into the ocr types with the readers
 * at the top, calls into ocr or the engine, and has the result written back as JSON. Both kinds of
 * run take a numbered job from state.ocr_jobs and send its number over the progress channel before
 * any recognition starts. That number is what cancel_ocr needs, since it looks in the same
 * state.ocr_jobs.
 */
#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "document_requests.h"
#include "ocr/batch.h"
#include "ocr/corrections.h"
#include "ocr/doubtful_words.h"
#include "ocr/languages.h"
#include "task.h"

namespace orvan::commands {

namespace {

// Shared by the commands here that go through run_task, so that they all report under the same
// opening words.
constexpr const char* failure = "OCR task failed: ";

// The status is used as an index, so the names must stand in the order of the PageStatus
// enumerators. A new status needs its name at the matching position, or the lookup goes wrong.
const char* name_of(ocr::PageStatus status) {
    constexpr const char* names[] = {"recognized", "skippedHasText", "skippedEmpty", "failed",
                                     "editableFallback"};
    return names[static_cast<std::size_t>(status)];
}

// All four members are required, and the short keys w and h fill the width and height. Corrections
// bring their place in this form.
NormRect read_box(const nlohmann::json& value) {
    return read_record(value, "struct OcrBox", {"x", "y", "w", "h"}, [](const Record& box) {
        return NormRect{read_f32(box.required("x")), read_f32(box.required("y")),
                        read_f32(box.required("w")), read_f32(box.required("h"))};
    });
}

// The counterpart of read_box: it uses the same four keys, so a box that was sent out with a
// suspect can come back unchanged in a correction.
void write_box(JsonWriter& json, const NormRect& box) {
    json.object({{"x", box.x}, {"y", box.y}, {"w", box.width}, {"h", box.height}});
}

void write_page_summary(JsonWriter& json, const ocr::PageSummary& page) {
    json.object({{"page", page.page},
                 {"status", name_of(page.status)},
                 {"wordCount", page.word_count},
                 {"suspectCount", page.suspect_count}});
}

// The place goes out under bbox through write_box, the form that read_ocr_correction expects under
// the same key.
void write_suspect(JsonWriter& json, const ocr::Suspect& suspect) {
    json.object({{"id", suspect.id},
                 {"page", suspect.page},
                 {"bbox", suspect.place, write_box},
                 {"text", suspect.text},
                 {"confidence", suspect.confidence},
                 {"snippetPng", suspect.snippet}});
}

// Unlike a suspect, the place is called rect here and is written by write_norm_rect, so the two
// records can't be read by the same code on the other side.
void write_doubtful_word(JsonWriter& json, const ocr::DoubtfulWord& word) {
    json.object({{"page", word.page},
                 {"rect", word.place, write_norm_rect},
                 {"text", word.text},
                 {"becomesTyped", word.becomes_typed}});
}

// Pages, languages and output have to be there, while downsampleDpi and drawnOn may be left out.
// The list of five names has to be kept in step with the members read in the body.
ocr::Spec read_ocr_spec(const nlohmann::json& value) {
    return read_record(
        value, "struct OcrSpec", {"pages", "languages", "output", "downsampleDpi", "drawnOn"},
        [](const Record& record) {
            ocr::Spec spec;
            // Serves both page lists, pages and drawnOn, and narrows what read_u16 gives to the
            // 16-bit type that the spec stores.
            const auto read_page = [](const auto& page) {
                return static_cast<std::uint16_t>(read_u16(page));
            };
            spec.pages = read_list(record.required("pages"), read_page);
            spec.languages = read_list(record.required("languages"), [](const auto& language) {
                return std::string(read_text(language));
            });
            // The outcome of read_variant is cast straight to ocr::Output, so the order of these
            // three names has to agree with the order of its enumerators.
            spec.output = static_cast<ocr::Output>(
                read_variant(record.required("output"),
                             {"searchable", "searchableExact", "editable"}, "OcrOutput"));
            // A null counts as no value here and is not an error; a number is read as a float.
            spec.downsample_dpi = read_unless_null(record.optional("downsampleDpi"), read_f32);
            const nlohmann::json& drawn_on = record.with_default("drawnOn");
            // Null leaves spec.drawn_on as the Spec was created, which keeps it apart from a list
            // that was sent but is empty.
            if (!drawn_on.is_null()) spec.drawn_on = read_list(drawn_on, read_page);
            return spec;
        });
}

// Each Member ties a JSON key to the field it fills and to the reader that checks the value, so a
// new field needs only one more line here.
ocr::BatchFile read_ocr_batch_file(const nlohmann::json& value) {
    return read_members(value, "struct OcrBatchFile",
                        Member{"inputPath", &ocr::BatchFile::input, read_path},
                        Member{"outputPath", &ocr::BatchFile::output, read_path},
                        Member{"onlyChanged", &ocr::BatchFile::only_changed, read_flag});
}

// The box is read with read_box, and the page as a 16-bit number. Whether the word is to be
// removed is a flag of its own, so an empty newText is not what asks for that.
ocr::Correction read_ocr_correction(const nlohmann::json& value) {
    return read_members(value, "struct OcrCorrection",
                        Member{"page", &ocr::Correction::page, read_u16},
                        Member{"bbox", &ocr::Correction::place, read_box},
                        Member{"newText", &ocr::Correction::text, read_text},
                        Member{"remove", &ocr::Correction::removes, read_flag});
}

// Combines the document's sizes, the undo snapshot and the outcome for the pages in one record. A
// cancelled run is written in the same form, with only the cancelled flag to tell it apart.
void write_ocr_result(JsonWriter& json, const ocr::RunResult& result) {
    json.object({{"meta", result.sizes, write_document_meta},
                 {"undoSnapshot", result.snapshot},
                 {"pages", result.pages, write_page_summary},
                 {"suspects", result.suspects, write_suspect},
                 {"cancelled", result.is_cancelled}});
}

void write_ocr_languages(JsonWriter& json, const std::vector<ocr::Language>& languages) {
    json.list(languages, [](JsonWriter& out, const ocr::Language& language) {
        out.object({{"code", language.code},
                    {"name", language.name},
                    {"source", language.is_bundled ? "bundled" : "imported"}});
    });
}

// Used twice by run_ocr_batch: for the message about one finished file and for the list that ends
// the whole batch. A client can therefore read both with the same code.
void write_ocr_file_result(JsonWriter& json, const ocr::FileResult& result) {
    // Indexed by the status, so these names follow the order of the FileStatus enumerators.
    constexpr const char* names[] = {"done", "failed", "cancelled"};
    const bool has_failed = result.status == ocr::FileStatus::Failed;
    // The detail is passed on only for a failed file; for a done or cancelled one the key gets an
    // empty optional, whatever result.detail holds.
    json.object({{"name", result.name},
                 {"status", names[static_cast<std::size_t>(result.status)]},
                 {"pagesRecognized", result.recognised_pages},
                 {"detail", has_failed ? std::optional(result.detail) : std::nullopt},
                 {"doubtfulWords", result.doubtful_words},
                 {"missing", text_of(result.missing)}});
}

// Returns a function instead of the folder itself, so the platform is asked only when ocr calls
// it, and an error in finding the folder arises there. The function holds a reference to the state
// and must not outlive it.
ocr::DataFolder data_folder(AppState& state) {
    return [&state] { return state.platform.data_folder(); };
}

// Turns one step of progress into a message. Applying concerns the document as a whole, so it goes
// out without a page or counts and returns early; a stage that is neither Applying nor Preparing
// is reported as recognizing.
void send_progress(const Channel& channel, const ocr::Progress& progress) {
    if (progress.stage == ocr::Progress::Applying) return channel.send({{"stage", "applying"}});
    const bool is_preparing = progress.stage == ocr::Progress::Preparing;
    channel.send({{"stage", is_preparing ? "preparing" : "recognizing"},
                  {"page", progress.page},
                  {"processed", progress.processed},
                  {"totalPages", progress.total}});
}

}  // namespace

// Reads the arguments before the task starts, so a malformed request fails outside of run_task and
// without its prefix. The task borrows these locals by reference, which is why it has to be over
// before this function returns.
Answer run_ocr(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const ocr::Spec spec = arguments.read("spec", read_ocr_spec);
    const Channel channel = arguments.channel("onProgress");
    return run_task(failure, [&](JsonWriter& json) {
        // Comes before the job is numbered: if Tesseract can't be located or the spec is refused,
        // no job is entered and no started message goes out.
        const ocr::Run run = ocr::prepare_run(ocr::locate_tesseract(data_folder(state)), spec);
        const NumberedJob job(state.ocr_jobs, state.next_ocr_job);
        // Sent before recognition begins, because the client can't cancel a run whose number it
        // doesn't know. The total is taken from the prepared run's spec and not from the requested
        // one.
        channel.send(
            {{"stage", "started"}, {"jobId", job.id()}, {"totalPages", run.spec.pages.size()}});
        // The job number also goes along as text, and the job's cancel flag is handed over by the
        // same call. The job object has to live until this call returns.
        write_ocr_result(
            json, ocr::recognise_document(
                      state.engine, document_id, run, std::to_string(job.id()), job.is_cancelled(),
                      [&](const ocr::Progress& progress) { send_progress(channel, progress); }));
    });
}

// Recognises several files with one spec under a single job number, so one cancel request concerns
// the whole batch. Progress goes out file by file, each message carrying the index of its file,
// and the answer is the list of results for the batch.
Answer run_ocr_batch(AppState& state, const Arguments& arguments) {
    const auto files = arguments.list("files", read_ocr_batch_file);
    const ocr::Spec spec = arguments.read("spec", read_ocr_spec);
    const Channel channel = arguments.channel("onProgress");
    return run_task(failure, [&](JsonWriter& json) {
        const ocr::Tesseract tesseract = ocr::locate_tesseract(data_folder(state));
        const NumberedJob job(state.ocr_jobs, state.next_ocr_job);
        channel.send({{"stage", "started"}, {"jobId", job.id()}, {"fileCount", files.size()}});
        // The listener only borrows the channel, which outlives the call to recognise_files below.
        const ocr::BatchListener messages{
            .started =
                [&](std::size_t file) {
                    channel.send({{"stage", "fileStarted"}, {"fileIndex", file}});
                },
            .progressed =
                [&](std::size_t file, const ocr::Progress& progress) {
                    channel.send({{"stage", "fileProgress"},
                                  {"fileIndex", file},
                                  {"processed", progress.processed},
                                  {"totalPages", progress.total}});
                },
            .finished =
                [&](std::size_t file, const ocr::FileResult& result) {
                    // The whole result sits under status and has a status of its own inside. For
                    // the first file this gives stage fileFinished, fileIndex 0 and a status
                    // record in which status is, say, done.
                    channel.send({{"stage", "fileFinished"},
                                  {"fileIndex", file},
                                  {"status", result, write_ocr_file_result}});
                }};
        json.list(ocr::recognise_files(state.engine, tesseract, files, spec,
                                       std::to_string(job.id()), job.is_cancelled(), messages),
                  write_ocr_file_result);
    });
}

// Does not go through run_task, and so takes no job number itself. It answers with what the job
// table returns for the number and doesn't wait for the run to end.
Answer cancel_ocr(AppState& state, const Arguments& arguments) {
    return value_answer(state.ocr_jobs.cancel(arguments.unsigned_number("jobId")));
}

// Asks for the languages alone with locate_languages, whereas the import below has to locate
// Tesseract as a whole.
Answer list_ocr_languages(AppState& state, const Arguments&) {
    return run_task(failure, [&](JsonWriter& json) {
        write_ocr_languages(json, ocr::list_languages(ocr::locate_languages(data_folder(state))));
    });
}

Answer import_ocr_language(AppState& state, const Arguments& arguments) {
    const std::string path = arguments.path("path");
    return run_task(failure, [&](JsonWriter& json) {
        const ocr::Tesseract tesseract = ocr::locate_tesseract(data_folder(state));
        ocr::import_language(tesseract, path);
        // Lists the same folder that the import has just been given, so the client gets the new
        // state without a second request.
        write_ocr_languages(json, ocr::list_languages(tesseract.data_folder));
    });
}

// A failure to locate Tesseract is the answer here and not an error. Only AppError is taken as a
// no; other exceptions leave the inner block and reach run_task.
Answer ocr_engine_available(AppState& state, const Arguments&) {
    return run_task(failure, [&](JsonWriter& json) {
        try {
            ocr::locate_tesseract(data_folder(state));
            json.value(true);
        } catch (const AppError&) {
            json.value(false);
        }
    });
}

Answer apply_ocr_corrections(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto corrections = arguments.list("corrections", read_ocr_correction);
    // Refused before the engine is asked, so an empty request can't cause a change of the
    // document.
    if (corrections.empty()) throw AppError("No corrections were provided.");
    return change_answer(state.engine.change_apart(
        pdf::RequestKind::ChangeContents, document_id,
        [&](pdf::EngineDocument& document) { ocr::correct_words(document, corrections); }));
}

Answer doubtful_words(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::vector<std::uint16_t> pages = arguments.page_indices("pages");
    return list_answer(ocr::find_doubtful_words(state.engine, document_id, pages),
                       write_doubtful_word);
}

// Tells the content of one page by asking for a list that holds just this page and taking the
// first entry. The names follow the order of the enumerators of content, which serves as the
// index.
Answer ocr_page_class(AppState& state, const Arguments& arguments) {
    constexpr const char* names[] = {"visibleText", "invisibleOcrOnly", "imageOnly", "empty"};
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    const auto kinds = ocr::find_page_kinds(state.engine, document_id, {page});
    return value_answer(names[static_cast<std::size_t>(kinds.front().content)]);
}

}  // namespace orvan::commands
