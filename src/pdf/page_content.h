#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "pdfium_owners.h"

namespace orvan::pdf {

// What a page is made of, as far as text recognition has to know: a scan is a page with images and
// no visible text. Text that is only white space does not count.
struct PageContentTally {
    // Its index among the page's objects; none when the last image lies inside a form.
    std::optional<std::size_t> last_image;
    std::size_t image_count = 0;
    bool has_visible_text = false;
    bool has_stamped_text = false;  // see is_stamp(); it is visible too
    bool has_invisible_text = false;
    // In square points:
    double page_area = 0;
    double picture_area = 0;
    double written_area = 0;  // that people see

    // A page that is a picture, maybe in strips. A stamp or a page number on it makes no text of
    // it.
    bool is_scan() const {
        return picture_area > 0 && picture_area >= 0.6 * page_area &&
               written_area <= 0.01 * picture_area;
    }
};

// The tag of a marked-content sequence, as far as it is short: "Artifact".
std::string mark_name(FPDF_PAGEOBJECTMARK mark);

// Whether the object lies in a sequence with this tag, as contents write it: "/Artifact".
bool has_mark(FPDF_PAGEOBJECT object, std::string_view tag);

// Whether an object was put onto the page without being a part of it: headers, footers, page
// numbers and watermarks, also those of other programs that mark them as such.
bool is_stamp(FPDF_PAGEOBJECT object);

// Looks into the page's forms, but not into forms within these.
PageContentTally walk_page_objects(const Page& page);

enum class PageContentClass : std::uint8_t {
    VisibleText = 0,
    ImagesWithInvisibleText = 1,  // a scan that was recognised
    Images = 2,
    Nothing = 3,
};

PageContentClass classify_page_content(const PageContentTally& found);

}  // namespace orvan::pdf
