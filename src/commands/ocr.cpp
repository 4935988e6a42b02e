#include "base/app_error.h"
#include "command.h"
#include "document_change.h"
#include "ocr_records.h"
#include "task.h"

namespace orvan::commands {

namespace {

constexpr const char* failure = "OCR task failed: ";

ocr::DataFolder data_folder(AppState& state) {
    return [&state] { return state.platform.data_folder(); };
}

// One message, an object that begins with its stage.
template <typename WriteMembers>
void send(const Channel& channel, const char* stage, WriteMembers write_members) {
    JsonWriter json;
    json.begin_object();
    json.key("stage").value(stage);
    write_members(json);
    json.end_object();
    channel.send(json.text());
}

void send_progress(const Channel& channel, const ocr::Progress& progress) {
    if (progress.stage == ocr::Progress::Applying) return send(channel, "applying", [](auto&) {});
    const bool is_preparing = progress.stage == ocr::Progress::Preparing;
    send(channel, is_preparing ? "preparing" : "recognizing", [&](JsonWriter& json) {
        json.key("page").value(progress.page);
        json.key("processed").value(progress.processed);
        json.key("totalPages").value(progress.total);
    });
}

class BatchMessages : public ocr::BatchListener {
  public:
    explicit BatchMessages(const Channel& channel) : channel_(channel) {}

    void file_started(std::size_t file) override {
        send(channel_, "fileStarted", [&](JsonWriter& json) { json.key("fileIndex").value(file); });
    }
    void file_progressed(std::size_t file, std::uint32_t processed, std::uint32_t total) override {
        send(channel_, "fileProgress", [&](JsonWriter& json) {
            json.key("fileIndex").value(file);
            json.key("processed").value(processed);
            json.key("totalPages").value(total);
        });
    }
    void file_finished(std::size_t file, const ocr::FileResult& result) override {
        send(channel_, "fileFinished", [&](JsonWriter& json) {
            json.key("fileIndex").value(file);
            write_ocr_file_result(json.key("status"), result);
        });
    }

  private:
    const Channel& channel_;
};

}  // namespace

Answer run_ocr(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const ocr::Spec spec = arguments.read("spec", read_ocr_spec);
    const Channel channel = arguments.channel("onProgress");
    return run_task(failure, [&](JsonWriter& json) {
        const ocr::Run run = ocr::prepare_run(ocr::locate_tesseract(data_folder(state)), spec);
        const NumberedJob job(state.ocr_jobs, state.next_ocr_job);
        send(channel, "started", [&](JsonWriter& message) {
            message.key("jobId").value(job.id());
            message.key("totalPages").value(run.pages.size());
        });
        write_ocr_result(
            json, ocr::recognise_document(
                      state.engine, document_id, run, std::to_string(job.id()), job.is_cancelled(),
                      [&](const ocr::Progress& progress) { send_progress(channel, progress); }));
    });
}

Answer run_ocr_batch(AppState& state, const Arguments& arguments) {
    const auto files = arguments.list("files", read_ocr_batch_file);
    const ocr::Spec spec = arguments.read("spec", read_ocr_spec);
    const Channel channel = arguments.channel("onProgress");
    return run_task(failure, [&](JsonWriter& json) {
        const ocr::Tesseract tesseract = ocr::locate_tesseract(data_folder(state));
        const NumberedJob job(state.ocr_jobs, state.next_ocr_job);
        send(channel, "started", [&](JsonWriter& message) {
            message.key("jobId").value(job.id());
            message.key("fileCount").value(files.size());
        });
        BatchMessages messages(channel);
        json.begin_array();
        for (const ocr::FileResult& result :
             ocr::recognise_files(state.engine, tesseract, files, spec, std::to_string(job.id()),
                                  job.is_cancelled(), messages)) {
            write_ocr_file_result(json, result);
        }
        json.end_array();
    });
}

Answer cancel_ocr(AppState& state, const Arguments& arguments) {
    return value_answer(state.ocr_jobs.cancel(arguments.unsigned_number("jobId")));
}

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
        write_ocr_languages(json, ocr::list_languages(tesseract.data_folder));
    });
}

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
    if (corrections.empty()) throw AppError("No corrections were provided.");
    return change_answer(state.engine.change_apart(
        pdf::RequestKind::ApplyOcrCorrections, document_id,
        [&](pdf::EngineDocument& document) { ocr::correct_words(document, corrections); }));
}

Answer ocr_page_class(AppState& state, const Arguments& arguments) {
    constexpr const char* names[] = {"visibleText", "invisibleOcrOnly", "imageOnly", "empty"};
    const std::string document_id = arguments.text("documentId");
    const std::uint16_t page = arguments.page_index("page");
    JsonWriter json;
    const auto kinds = ocr::find_page_kinds(state.engine, document_id, {page});
    json.value(names[static_cast<std::size_t>(kinds.front().content)]);
    return json_answer(json);
}

}  // namespace orvan::commands
