#pragma once

#include <optional>

#include "base/geometry.h"
#include "morvel/changes/page_pictures.h"
#include "seen_page.h"

namespace orvan::pdf {

struct LaterPlace {
    Rect rect;
    morvel::LaterAddition addition = {};  // on no page yet
    morvel::MarkColour colour = morvel::MarkColour::Unforeseen;
    std::optional<int> former = {};   // the field or note as it was signed, in the page's list
    morvel::FilledPlace filled = {};  // as which it counts then, without its box
    bool has_signed_look = false;     // which was not shown then
    bool is_prompted = false;         // by where to sign, which is printed there
    bool is_list = false;             // of which people see all options, as each viewer draws them
};

struct MarkedPage {
    static constexpr std::size_t marks = 0, looks = 1, former_looks = 2, looks_on_black = 3;

    std::vector<LaterPlace> places;
    std::vector<Rect> notes;  // that were there without a look, as some viewers draw these
    SharedBytes file;         // each of these pages shows nothing else
    bool is_clear = true;     // what all viewers make of the looks
    double unit = 1;  // in points, which PDFium does not heed; the page is never taken for smaller
};

// Whether nothing is written there but where to sign, in one phrase.
bool only_asks_to_sign(const SeenPage& page, const morvel::PixelBox& place);

// What these looks may paint on a page of a signed file, in any viewer. `signed_length` is that of
// the file when it was signed. Throws PdfError and AppError.
MarkedPage mark_later_looks(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                            std::uint64_t signed_length, std::size_t page,
                            std::span<const morvel::LaterLook> looks);

}  // namespace orvan::pdf
