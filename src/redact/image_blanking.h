#pragma once

#include <optional>
#include <string>

#include "pdfobj/document.h"
#include "text_cut.h"

namespace orvan::redact {

// An image that a mark covers, wholly or in part.
struct MarkedImage {
    QPDFObjectHandle image;  // its stream; null for one that is written into the content
    Matrix matrix;           // from the unit square to the page
    bool is_clipped = false;
    // Of a mask or pattern, or in one. Nothing else on the page bears on what it looks like there.
    bool is_inner = false;
};

struct ImageVerdict {
    // The same image with black under the marks. None: it has to go as a whole.
    std::optional<QPDFObjectHandle> blanked;
    std::string message;  // why it can't be kept; empty when that needs no words
};

// Blacks out parts of a page's images, wherever the result looks like the original beside them.
class ImageBlanking {
  public:
    ImageBlanking(const pdfobj::Document& document, QPDFObjectHandle page, const Boxes& marks);

    ImageVerdict treat(const MarkedImage& marked);

  private:
    // Why no image of this page can be changed in its place; empty when some can.
    const std::string& page_reason();

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    QPDFObjectHandle resources_;  // as they are before anything is taken away
    const Boxes& marks_;
    std::optional<std::string> page_reason_;
};

}  // namespace orvan::redact
