#pragma once

#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

enum class AnnotationKind { Comment, Link, Widget, Media, Mark };

// What viewers show as a comment of somebody is everything that is nothing else, down to notes of
// unknown kinds and the windows in which they open.
AnnotationKind kind_of(QPDFObjectHandle annotation);

struct ListedAnnotation {
    std::size_t page_number = 0;  // from 1
    AnnotationKind kind = AnnotationKind::Comment;
    QPDFObjectHandle object;
};

// All annotations by page. Those that pages write into their lists themselves become objects of
// their own first, like all others.
std::vector<ListedAnnotation> list_annotations(const pdfobj::Document& document);

}  // namespace orvan::redact
