#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "base/geometry.h"
#include "pdfium_owners.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::pdf {

// What a page is made of, in PDFium: texts, images, paths. None for what cannot be told.

// The upright box around the object, which may be turned itself.
std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object);

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object);

// What clips leave to be seen of where an object may be. Those that are no rectangles may leave
// less.
Rect page_object_seen_part(FPDF_PAGEOBJECT object);

// The visible box with what the page inherits, which the getters of single boxes overlook.
pdfobj::PageFrame displayed_frame(const Page& page);

// A form holds objects of its own, and may lie in another one.
struct DrawnForm {
    FPDF_PAGEOBJECT handle = nullptr;
    int parent = -1;  // an index into PageObjects::forms
    Matrix to_page;   // from its own space
    Rect seen_part;   // on the page, see page_object_seen_part()
    // Drawn as one, it lets through what lies below, as watermarks do. Or one around it does.
    bool is_see_through = false;
    bool is_unseen = false;  // see load_seen_page()
};

// A text, image, path or shading.
struct DrawnObject {
    FPDF_PAGEOBJECT handle = nullptr;
    // By which edits name it. Objects are numbered in the order in which they are painted, those in
    // forms as well, but a text that an edit has added in between keeps the number that it got
    // then: so no edit changes the id of what was there before.
    std::uint64_t id = 0;
    int form = -1;  // the innermost around it, an index into PageObjects::forms
};

// In the order in which they are painted.
struct PageObjects {
    std::vector<DrawnObject> objects;
    std::vector<DrawnForm> forms;

    // From the space that its own place is told in.
    Matrix to_page(const DrawnObject& object) const {
        return object.form < 0 ? Matrix() : forms[static_cast<std::size_t>(object.form)].to_page;
    }
    std::optional<Rect> place_of(const DrawnObject& object) const;
    Rect seen_part_of(const DrawnObject& object) const;  // on the page
    // Whether clips leave nothing of it.
    bool is_cut_off(const DrawnObject& object, const Rect& seen_part) const;
    // That draws the text, which may be one cell of a row. Null when there is none.
    const DrawnObject* text_with_id(std::uint64_t id) const;
    bool is_unseen(const DrawnObject& object) const;
    bool is_in_watermark(const DrawnObject& object) const {
        return object.form >= 0 && forms[static_cast<std::size_t>(object.form)].is_see_through;
    }
};
PageObjects read_page_objects(const Page& page);

}  // namespace orvan::pdf
