#include "annotate/annotated_copy.h"
#include "base/uuid.h"
#include "command.h"
#include "documents.h"
#include "forms/drawn_fields.h"

namespace orvan::commands {

using annotate::AnnotateRequest;

namespace {

AnnotateRequest read_annotate_request(const nlohmann::json& value) {
    return read_record(value, "struct AnnotateRequest", {"documentId", "annotations", "outputPath"},
                       [](const Record& record) {
                           return AnnotateRequest{read_text(record.required("documentId")),
                                                  read_list(record.required("annotations"),
                                                            annotate::read_annotation_input),
                                                  read_path(record.required("outputPath"))};
                       });
}

annotate::AnnotatedCopy write_copy(AppState& state, const AnnotateRequest& request) {
    try {
        return annotate::write_annotations_into_pdf(state.engine, request);
    } catch (const AppError&) {
        throw;
    } catch (const std::exception& error) {
        throw AppError("Annotation task failed: " + std::string(error.what()));
    }
}

}  // namespace

Answer apply_annotations(AppState& state, const Arguments& arguments) {
    const AnnotateRequest request = arguments.read("request", read_annotate_request);
    const annotate::AnnotatedCopy copy = write_copy(state, request);
    remember_file(state, request.document_id, request.output_path, copy.file);
    return object_answer(
        {{"outputPath", text_of_path(request.output_path)}, {"count", copy.count}});
}

// Makes the drawings part of the open document, as a change in memory. Answers its "meta".
Answer lay_drawings(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto drawings = arguments.list("drawings", annotate::read_annotation_input);
    return written_answer(write_document_meta,
                          annotate::lay_drawings_into(state.engine, document_id, drawings));
}

// Opens a second document with the drawings in it, for commands that make files and take none.
// Answers its id, to be closed with close_pdf.
Answer copy_with_drawings(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const auto drawings = arguments.list("drawings", annotate::read_annotation_input);
    const std::string path = document_path(state, document_id);
    const std::string copy_id = random_uuid();
    annotate::open_annotated_copy(state.engine, document_id, drawings, copy_id);
    forms::draw_opened_fields(state.engine, copy_id);  // which a signed file may leave to viewers
    state.docs.with([&](auto& docs) { docs.insert_or_assign(copy_id, path); });
    return value_answer(copy_id);
}

}  // namespace orvan::commands
