#pragma once

#include <optional>

#include "later_marks.h"
#include "morvel/changes/page_pictures.h"

namespace orvan::pdf {

struct LaterPlace {
    Rect rect;
    morvel::LaterAddition addition = {};  // on no page yet
    bool is_foreseen = false;             // see morvel::LaterLook
    OtherReaders others = {};
    std::optional<int> former = {};  // the field or note as it was signed, in the page's list
    morvel::PixelBox box = {};       // in the picture that is looked at
    // What it showed may go: nothing but what viewers draw for every empty field, or where to sign.
    bool is_silent = false;
    bool has_unseen_ground = false;  // which other viewers draw over the page
    bool got_words = false;
    bool has_signed_look = false;  // which was not shown then
    std::string options = {};      // of a list of which people see several, without blanks
    bool is_marker = false;        // which lies on words by its nature
    bool has_script = false;       // of the form, which can write in it
    double cells = 1;              // side by side, each for a letter
};

struct MarkedPage {
    static constexpr std::size_t looks = 0, former_looks = 1, looks_on_black = 2;

    std::vector<LaterPlace> places;
    SharedBytes file;  // each of these pages shows nothing else
    double unit = 1;   // in points, which PDFium does not heed; the page is never taken for smaller
};

// What these looks may paint on a page of a signed file, in any viewer. `signed_length` is that of
// the file when it was signed. Throws PdfError and AppError.
MarkedPage mark_later_looks(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                            std::uint64_t signed_length, std::size_t page,
                            std::span<const morvel::LaterLook> looks);

}  // namespace orvan::pdf
