#pragma once

#include "annotate/annotation_input.h"
#include "command.h"

namespace orvan::commands {

Answer apply_annotations(AppState&, const Arguments&);

// Two services for the window, which keeps what is drawn. Both throw AppError.

// Makes the drawings part of the open document, as a change in memory. Answers its "meta".
Answer lay_drawings(AppState&, const std::string& document_id,
                    const std::vector<annotate::AnnotationInput>& drawings);

// Opens a second document with the drawings in it, for commands that make files and take none.
// Answers its id, to be closed with close_pdf.
Answer copy_with_drawings(AppState&, const std::string& document_id,
                          const std::vector<annotate::AnnotationInput>& drawings);

}  // namespace orvan::commands
