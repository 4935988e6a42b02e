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
};

struct ImageVerdict {
    // The same image with black under the marks. None: it has to go as a whole.
    std::optional<QPDFObjectHandle> blanked;
    std::string message;  // why it can't be kept; empty when that needs no words
};

// Blacks out parts of images, wherever the result looks like the original beside them. The copy is
// drawn in the same place of the content, so that whatever bears on the image bears on it as well.
class ImageBlanking {
  public:
    ImageBlanking(const pdfobj::Document& document, const Boxes& marks)
        : document_(document), marks_(marks) {}

    ImageVerdict treat(const MarkedImage& marked) const;

  private:
    const pdfobj::Document& document_;
    const Boxes& marks_;
};

// What viewers see in a JPEG 2000 picture, as a fine JPEG, parts of which can be blanked. Other
// pictures, and those that nobody can read, as they are.
QPDFObjectHandle without_jpeg2000(const pdfobj::Document& document, QPDFObjectHandle image);

}  // namespace orvan::redact
