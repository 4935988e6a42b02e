#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "document.h"

namespace orvan::pdfobj {

// Many programs draw the text of a page in forms: groups with a content of their own, which several
// pages may share.

struct UnfoldedContent {
    std::string text;
    // One for each form that is met, in the order in which they are painted: whether it is a form
    // still. Those within such a one are not met.
    std::vector<bool> is_kept;
    // By which the page named forms that it does not draw any more. While it lists them the file
    // holds their former words.
    std::vector<std::string> former_names;
};

// The page's content with the texts of its forms among its own, as if it drew all itself: it looks
// the same. Forms without text stay, and so do those that cannot be drawn otherwise: drawn as one,
// they may shine through or be cut out by a mask. The page gets resources of its own.
UnfoldedContent unfold_forms(const Document& document, QPDFObjectHandle page,
                             std::string_view content);

}  // namespace orvan::pdfobj
