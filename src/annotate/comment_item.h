#pragma once

#include "comment_threads.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::annotate {

// One annotation as a comment; none when it has no place on the page.
std::optional<CommentItem> read_comment_item(QPDFObjectHandle annotation, CommentKind kind,
                                             std::size_t page, std::size_t annot_index,
                                             const pdfobj::PageFrame& frame);

}  // namespace orvan::annotate
