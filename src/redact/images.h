#pragma once

#include <optional>
#include <string>
#include <vector>

#include "pdfobj/document.h"
#include "text_cut.h"

namespace orvan::redact {

// An image that a mark covers, wholly or in part.
struct MarkedImage {
    QPDFObjectHandle image;  // its stream; null for one that is written into the content
    Matrix matrix;           // from the unit square to the page
    bool is_clipped = false;
};

struct ImageVerdict {
    // The same image with black under the marks. None: it has to go as a whole.
    std::optional<QPDFObjectHandle> blanked;
    // Why it can't be kept, as a sentence without its full stop; empty when it needn't be.
    std::string message;
};

ImageVerdict treat_image_under_marks(const pdfobj::Document& document, QPDFObjectHandle page,
                                     const MarkedImage& image, const Boxes& marks);

// Throws AppError when taking these images off a page would destroy far more than was marked.
// `messages` are those of their verdicts.
void check_image_removals(const Boxes& images, const Boxes& marks, bool is_scan,
                          const std::vector<std::string>& messages);

// The area that the boxes cover together.
double union_area(const Boxes& boxes);

}  // namespace orvan::redact
