#pragma once

#include "comment_threads.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::annotate {

// One annotation as a comment; none when it has no place on the page.
std::optional<CommentItem> read_comment_item(QPDFObjectHandle annotation, CommentKind kind,
                                             std::size_t page, std::size_t annot_index,
                                             const pdfobj::PageFrame& frame);

// "2024-03-01T14:05:09+01:00", in the zone of the PDF date. Parts that are missing count as their
// smallest value, a missing zone stays away. None for what is no date.
std::optional<std::string> iso_date(std::string_view pdf_date);

}  // namespace orvan::annotate
