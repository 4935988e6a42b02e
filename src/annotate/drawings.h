#pragma once

#include "annotation_input.h"
#include "pdfobj/document.h"

namespace orvan::annotate {

// Makes the drawing an annotation on its page, with an appearance, so that every viewer shows the
// same. Needed are, for
//  - "rectangle", "ellipse" and "highlight": `rect`; lines are drawn inside of it; for highlighted
//    text `points` may have two opposite corners of each of its lines;
//  - "ink": two `points`;
//  - "line": two `points`, or else `rect`, from its top left;
//  - "text": `rect` and words in `text`, whose last line stands at the bottom;
//  - "image" and "signature": `rect` and a readable `image_base64`.
// False for a drawing that lacks this or is of another kind: then nothing is added.
bool add_drawing(const pdfobj::Document& document, QPDFObjectHandle page,
                 const AnnotationInput& drawing);

}  // namespace orvan::annotate
