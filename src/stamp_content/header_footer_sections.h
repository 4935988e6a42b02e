#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "pdfobj/page_painting.h"
#include "pdfobj/structure/marked_content.h"

namespace orvan::stamp_content {

using pdfobj::header_footer_mark;

// The id of the entry to which a mark belongs; empty when it is somebody else's.
std::string marked_entry_id(QPDFObjectHandle page, std::string_view tag,
                            std::string_view properties);

// The same for the marks around a text.
std::string marked_entry_id(QPDFObjectHandle page, const pdfobj::PagePainting& painting,
                            const pdfobj::PaintedText& text);

// A part of a content that can be taken out without a change to the rest.
struct MarkedSection {
    std::size_t begin = 0;
    std::size_t end = 0;
    std::string entry_id;

    std::string_view in(std::string_view content) const {
        return content.substr(begin, end - begin);
    }
};
std::vector<MarkedSection> marked_sections(QPDFObjectHandle page, std::string_view content);

}  // namespace orvan::stamp_content
