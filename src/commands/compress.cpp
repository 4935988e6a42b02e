/*
 * Makes a smaller copy of a PDF, writes it to the output path and answers the sizes before and
 * after. The source is an open document or a file on the disk; either becomes a CompressSource,
 * whose `readable` goes to the compressor while `file` is the measure of success. The compressor
 * runs in a copy of the process and sends its progress back as packed pairs of numbers. Signed
 * documents are refused before that work begins. When nothing is gained, the bytes of `file` are
 * written unchanged.
 */
#include "compress/compress.h"

#include <nlohmann/json.hpp>

#include "base/file.h"
#include "base/forked_server.h"
#include "base/packed_values.h"
#include "command.h"
#include "morvel/inspect/signature_inventory.h"
#include "pdf/decoded_pictures.h"
#include "pdf/handlers/saving.h"

namespace orvan::commands {

namespace {

// Once read_compress_request() has returned, at least one of `input_path` and `document_id` is
// set. With both, compress_document() takes the open document.
struct CompressRequest {
    std::optional<std::string> input_path;  // this or the other
    std::optional<std::string> document_id;
    std::optional<std::string> password;
    std::string output_path;
    compress::Level level = compress::Level::Medium;
};

// The match is exact, so "Light" is refused like any other unknown name.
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
                           // A null path counts as one that was not given and never gets to
                           // read_path().
                           if (const auto& path = record.optional("inputPath"); !path.is_null()) {
                               request.input_path = read_path(path);
                           }
                           request.document_id = record.optional_text("documentId");
                           request.password = record.optional_text("password");
                           request.output_path = read_path(record.required("outputPath"));
                           request.level = read_level(record.required("level"));
                           // compress_document() dereferences `input_path` without a check when
                           // there is no document id, and relies on this.
                           if (!request.input_path && !request.document_id) {
                               throw ValueError("missing field `inputPath`");
                           }
                           return request;
                       });
}

// A document as it would be saved, and in a form that can be read.
struct CompressSource {
    // What the result has to beat in size, and what is written if it does not.
    SharedBytes file;
    // Often the same buffer as `file`; a different one just for a protected document whose
    // password was not given.
    SharedBytes readable;
    std::optional<std::string> password;                   // of `readable`
    std::shared_ptr<const pdfobj::Protection> protection;  // that `readable` has lost
};

// Asks for signatures first, since saving and compressing would be wasted on a document that is
// refused. With a password, the saved file itself is readable. Without one, a protected document
// is read from the engine's snapshot, and its protection is handed on separately.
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
    state.engine.request(pdf::RequestKind::ReadDocument, document_id,
                         [&](pdf::EngineDocument& document) {
                             // Without protection the saved file can be read as it is, and
                             // `protection` stays null.
                             if (!document.is_protected()) return;
                             source.readable = document.snapshot();
                             source.protection = document.protection();
                         });
    return source;
}

// Opens the file just to check it: a wrong password, a broken file or a signature ends the command
// here, before a process is started for the work. The parsed document is then dropped, and the
// compressor gets the bytes and the password.
CompressSource read_source_file(const std::string& path,
                                const std::optional<std::string>& password) {
    CompressSource source{share(read_file(path)), nullptr, password, nullptr};
    source.readable = source.file;
    const pdfobj::Document document = pdfobj::Document::open(
        source.file, {.password = source.password, .leave_attachments_locked = true});
    if (morvel::has_signatures(document)) throw AppError(AppError::SignedDocumentReadOnly);
    return source;
}

// A file that still asks for a password means that the given one was wrong, or that none was
// given; `has_password` tells these apart. Every other kind of error becomes InvalidPdf.
AppError refusal(const pdfobj::PdfError& error, bool has_password) {
    if (error.kind() != pdfobj::PdfError::Kind::PasswordNeeded)
        return AppError(AppError::InvalidPdf);
    return AppError(has_password ? AppError::InvalidPassword : AppError::PasswordRequired);
}

// A copy of the process does it, and tells how far it has come. None when the file does not get
// smaller.
std::optional<compress::Result> make_smaller(pdf::Engine& engine, const CompressSource& source,
                                             compress::Level level,
                                             const compress::Progress& progress) {
    // Runs in the copy of the process. The order of the two numbers has to match the order in
    // which `on_news` takes them out.
    const auto tell = [](std::size_t done, std::size_t total) {
        ForkedServer::tell(packed(done, total));
    };
    const auto on_news = [&](ByteView news) {
        Unpacker values(news);
        // Taken in a statement of its own, because C++ does not fix the order in which the
        // arguments of a call are evaluated; two takes inside one call could swap the numbers.
        const auto done = values.take<std::size_t>();
        progress(done, values.take<std::size_t>());
    };
    compress::Result result;
    bool is_smaller = false;
    // What this assigns is assigned in the copy of the process. The caller sees just the variables
    // that are listed after it in work_apart(), so a new result has to be added there too.
    const auto work = [&] {
        try {
            result = compress::compress(
                source.readable,
                {level, source.password, source.protection.get(), pdf::decode_jpeg2000}, tell);
            // Getting back the very bytes that were passed in counts as nothing gained.
            is_smaller = result.file != source.readable;
            // The caller has these bytes already, so they need not travel back. Nobody reads the
            // empty file, as the answer is then nullopt.
            if (!is_smaller) result.file = share({});
        } catch (const pdfobj::PdfError& error) {
            // Translated before it leaves the work; compress_document() does the same for errors
            // that come up while the source is read.
            throw refusal(error, source.password.has_value());
        }
    };
    engine.work_apart({.failure = "This document takes too much time or memory to be made smaller.",
                       .size = source.readable->size(),
                       .on_news = on_news},
                      work, is_smaller, result.file, result.images_recompressed,
                      result.fonts_reduced);
    return is_smaller ? std::optional(std::move(result)) : std::nullopt;
}

// The function remembers the last percentage it told, so a long run sends about a hundred messages
// at most rather than one for each step. Without a channel it sends nothing.
compress::Progress progress_to(const std::optional<Channel>& channel) {
    return [channel, told = std::size_t{0}](std::size_t done, std::size_t total) mutable {
        // Whole percents, rounded down: with a total of 400, steps 1 to 3 give 0 and stay silent,
        // and step 4 gives 1 and is sent. `total` has to be above zero.
        const std::size_t percent = done * 100 / total;
        if (!channel || (percent == told && done < total)) return;
        told = percent;
        channel->send({{"done", done}, {"total", total}});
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
        compress::Result result = make_smaller(state.engine, source, request.level, progress)
                                      .value_or(compress::Result{source.file});
        // make_smaller() compares with `readable`, which can be larger than `file`. With a file of
        // 900 bytes, a snapshot of 1000 and a result of 950, the result is dropped here and the
        // 900 bytes are written. Assigning a whole new Result also drops the counts of pictures
        // and fonts, which would not fit the file that is written.
        if (result.file->size() >= source.file->size()) result = {source.file};
        // Written also when nothing was gained; both sizes in the answer are then equal.
        write_file(request.output_path, *result.file);

        return object_answer({{"originalSize", source.file->size()},
                              {"compressedSize", result.file->size()},
                              {"imagesRecompressed", result.images_recompressed},
                              {"fontsReduced", result.fonts_reduced}});
    } catch (const pdfobj::PdfError& error) {
        throw refusal(error, request.password.has_value());
    }
}

}  // namespace orvan::commands
