#pragma once

#include <functional>
#include <string>
#include <string_view>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// One operator of a content stream with its operands, and where it stands in the text.
struct Operation {
    std::string_view name;                   // "Tj"; an inline image arrives whole as "BI"
    std::vector<std::string_view> operands;  // each operand's text as written
    std::size_t begin = 0;
    std::size_t end = 0;
};

// Calls `visit` for every operation in turn; it answers false to stop. Garbage between operators
// is passed over, as viewers do.
void for_each_operation(std::string_view content,
                        const std::function<bool(const Operation&)>& visit);

// The page's content streams decoded and joined with line feeds.
std::string page_content(QPDFObjectHandle page);

}  // namespace orvan::pdfobj
