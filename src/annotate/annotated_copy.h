#pragma once

#include "annotation_input.h"
#include "pdf/engine.h"

namespace orvan::annotate {

struct AnnotateRequest {
    std::string document_id;
    std::vector<AnnotationInput> annotations;
    std::string output_path;
};

struct AnnotatedCopy {
    SharedBytes file;
    std::size_t count = 0;  // of the drawings in it: what cannot be drawn is left out
};

// Writes the open document as it is now, with the drawings on its pages, to the request's path. The
// open document stays without them and keeps its unsaved work. Throws AppError.
AnnotatedCopy write_annotations_into_pdf(pdf::Engine& engine, const AnnotateRequest& request);

// The drawings on the pages of `file`, which was just made of the open document. Throws AppError.
SharedBytes with_drawings(pdf::Engine& engine, const std::string& document_id, SharedBytes file,
                          const std::vector<AnnotationInput>& drawings);

// The same for programs that know no password: whole and in the clear, whatever protects or signs
// the document. Throws AppError.
SharedBytes printable_copy(pdf::Engine& engine, const std::string& document_id,
                           const std::vector<AnnotationInput>& drawings);

// For what must find the drawings in the open document itself: makes them part of it, as a change
// in memory. Answers the pages' sizes. Throws AppError.
std::vector<pdf::PageSize> lay_drawings_into(pdf::Engine& engine, const std::string& document_id,
                                             const std::vector<AnnotationInput>& drawings);

// For what makes files from an open document and takes no drawings: opens a second one, with them,
// under `copy_id`. It has the same protection and restrictions, and has to be closed. Throws
// AppError.
void open_annotated_copy(pdf::Engine& engine, const std::string& document_id,
                         const std::vector<AnnotationInput>& drawings, const std::string& copy_id);

}  // namespace orvan::annotate
