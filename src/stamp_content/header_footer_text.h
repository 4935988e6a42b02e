#pragma once

#include <string>
#include <string_view>

#include "header_footer_manifest.h"

namespace orvan::stamp_content {

// What a header's or footer's text reads as on one page.
std::string substitute_header_footer_tokens(std::string text, std::size_t page_index,
                                            std::size_t page_count, std::int32_t start_number,
                                            const std::string& date);

// Whether the text on a page was made from this template. Its numbers may be any: pages come and
// go. White space does not count, nor do letters that the stamps' font lacks.
bool reads_like_template(std::string_view text, std::string pattern, const std::string& date);

// Whether both are the same by these rules, numbers included.
bool reads_same(std::string_view text, std::string_view other);

}  // namespace orvan::stamp_content
