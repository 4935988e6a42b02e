#pragma once

#include <optional>
#include <string>

#include "base/boxes.h"
#include "pdfobj/stream_packing.h"

namespace orvan::pdf {

// An image that a mark covers, wholly or in part.
struct MarkedImage {
    QPDFObjectHandle image;  // its stream; null for one that is written into the content
    Matrix matrix;           // from the unit square to the page
};

struct ImageVerdict {
    // The same image without what was under the marks. None: it has to go as a whole.
    std::optional<QPDFObjectHandle> blanked;
    // Nothing is hidden under the marks: it can stay as it is.
    bool is_plain = false;
    bool is_redrawn = false;  // stored in another format, which viewers smooth in another way
};

// What images show under marks from then on.
enum class Filling : std::uint8_t {
    Black,
    Edge,   // the same as right beside them; the marks lie all around what is to be seen
    Paper,  // what most of the image shows to the left and right of each
};

// Takes parts out of images, wherever the result looks like the original beside them. The copy is
// drawn in the same place of the content, so that whatever bears on the image bears on it as well.
class ImageBlanking {
  public:
    ImageBlanking(const pdfobj::Document& document, const Boxes& marks,
                  Filling filling = Filling::Black)
        : document_(document), marks_(marks), filling_(filling) {}

    ImageVerdict treat(const MarkedImage& marked) const;

  private:
    enum class Cover : std::uint8_t { Impossible, Needless, Done, Redrawn };
    Cover cover(pdfobj::PackedStream& picture, QPDFObjectHandle original, const Matrix& matrix,
                bool may_stay, bool is_soft_mask) const;

    const pdfobj::Document& document_;
    const Boxes& marks_;
    Filling filling_;
};

}  // namespace orvan::pdf
