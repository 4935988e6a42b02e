#include "compress/compress.h"

#include <nlohmann/json.hpp>

#include "base/file.h"
#include "command.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdf/handlers/saving.h"
#include "pdf/jpeg2000.h"

namespace orvan::commands {

namespace {

struct CompressRequest {
    std::optional<std::string> input_path;  // this or the other
    std::optional<std::string> document_id;
    std::optional<std::string> password;
    std::string output_path;
    compress::Level level = compress::Level::Medium;
};

compress::Level read_level(const nlohmann::json& value) {
    const std::string& name = read_text(value);
    if (name == "light") return compress::Level::Light;
    if (name == "medium") return compress::Level::Medium;
    if (name == "strong") return compress::Level::Strong;
    throw ValueError("unknown variant `" + name + "`, expected one of `light`, `medium`, `strong`");
}

CompressRequest read_compress_request(const nlohmann::json& value) {
    return read_record(value, "struct CompressRequest",
                       {"inputPath", "documentId", "password", "outputPath", "level"},
                       [](const Record& record) {
                           CompressRequest request;
                           if (const auto& path = record.optional("inputPath"); !path.is_null()) {
                               request.input_path = read_path(path);
                           }
                           request.document_id = record.optional_text("documentId");
                           request.password = record.optional_text("password");
                           request.output_path = read_path(record.required("outputPath"));
                           request.level = read_level(record.required("level"));
                           if (!request.input_path && !request.document_id) {
                               throw ValueError("missing field `inputPath`");
                           }
                           return request;
                       });
}

// A document as it would be saved, and in a form that can be read.
struct CompressSource {
    SharedBytes file;
    SharedBytes readable;
    std::optional<std::string> password;                   // of `readable`
    std::shared_ptr<const pdfobj::Protection> protection;  // that `readable` has lost
};

CompressSource read_open_document(AppState& state, const std::string& document_id,
                                  const std::optional<std::string>& password) {
    const bool is_signed = state.engine.request(
        pdf::RequestKind::ReadDocument, document_id,
        [](pdf::EngineDocument& document) { return document.has_signatures(); });
    if (is_signed) throw AppError(AppError::SignedDocumentReadOnly);

    CompressSource source;
    source.file = pdf::engine_save_document(state.engine, document_id);
    source.readable = source.file;
    if (password) {  // also opens attachments that the document was opened without
        source.password = password;
        return source;
    }
    state.engine.request(pdf::RequestKind::SnapshotDocument, document_id,
                         [&](pdf::EngineDocument& document) {
                             if (!document.is_protected()) return;
                             source.readable = document.snapshot();
                             source.protection = document.protection();
                         });
    return source;
}

CompressSource read_source_file(const std::string& path,
                                const std::optional<std::string>& password) {
    CompressSource source{share(read_file(path)), nullptr, password, nullptr};
    source.readable = source.file;
    const pdfobj::Document document = pdfobj::Document::open(
        source.file, {.password = source.password, .leave_attachments_locked = true});
    if (morvel::has_signatures(document)) throw AppError(AppError::SignedDocumentReadOnly);
    return source;
}

compress::Progress progress_to(const std::optional<Channel>& channel) {
    return [channel, told = std::size_t{0}](std::size_t done, std::size_t total) mutable {
        const std::size_t percent = done * 100 / total;
        if (!channel || (percent == told && done < total)) return;
        told = percent;
        JsonWriter json;
        json.begin_object().key("done").value(done).key("total").value(total).end_object();
        channel->send(json.text());
    };
}

}  // namespace

Answer compress_document(AppState& state, const Arguments& arguments) {
    const CompressRequest request = arguments.read("request", read_compress_request);
    const compress::Progress progress = progress_to(arguments.optional_channel("onProgress"));
    try {
        const CompressSource source =
            request.document_id ? read_open_document(state, *request.document_id, request.password)
                                : read_source_file(*request.input_path, request.password);
        compress::Result result =
            compress::compress(source.readable,
                               {request.level, source.password, source.protection.get(),
                                [&](const pdfobj::Jpeg2000& picture) {
                                    return pdf::decode_jpeg2000(state.engine, picture);
                                }},
                               progress);
        if (result.file == source.readable || result.file->size() >= source.file->size()) {
            result = {source.file};
        }
        write_file(request.output_path, *result.file);

        JsonWriter json;
        json.begin_object();
        json.key("originalSize").value(source.file->size());
        json.key("compressedSize").value(result.file->size());
        json.key("imagesRecompressed").value(result.images_recompressed);
        json.key("fontsReduced").value(result.fonts_reduced);
        return json_answer(json.end_object());
    } catch (const pdfobj::PdfError& error) {
        if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded) {
            throw AppError(AppError::InvalidPdf);
        }
        throw AppError(request.password ? AppError::InvalidPassword : AppError::PasswordRequired);
    }
}

}  // namespace orvan::commands
