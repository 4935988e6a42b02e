#pragma once

#include <string>
#include <vector>

#include "base/geometry.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// What cameras and programs have noted in the document's photos: "where it was taken".
std::vector<std::string> notes_of_pictures(const pdfobj::Document& document);
void remove_notes_of_pictures(const pdfobj::Document& document);

// Office programs and browsers crop a picture by showing a part of it. Finds the pictures of which
// no place in the document shows all.
struct CroppedPicture {
    QPDFObjectHandle image;
    Rect shown;                   // from 0 to 1 both ways, the lower left corner first
    std::size_t page_number = 0;  // the first that draws it, from 1

    double hidden() const { return 1 - shown.area(); }
};
std::vector<CroppedPicture> cropped_pictures(const pdfobj::Document& document);
// What is never shown of them then looks like the edge of what is.
void remove_cropped_parts(const pdfobj::Document& document);

}  // namespace orvan::redact
