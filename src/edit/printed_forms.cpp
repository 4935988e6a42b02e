/*
 * Tells printed forms from pages of running text by weighing the places of their form fields
 * against the number of their paragraphs.
 */
#include "printed_forms.h"

#include <algorithm>

#include "pdfobj/structure/annotation_places.h"

namespace orvan::edit {

std::vector<Rect> fields_on(const EditedPage& page) {
    std::vector<Rect> fields;
    for (pdfobj::PlacedAnnotation& annotation : pdfobj::placed_annotations(page.page())) {
        if (annotation.object.getKey("/Subtype").isNameAndEquals("/Widget"))
            fields.push_back(annotation.place);
    }
    return fields;
}

bool is_form(const EditedPage& page) {
    // A block counts once, however many of its lines flow on. Three fields beside three paragraphs
    // don't make a form, nor does an empty page.
    const auto paragraphs = std::ranges::count_if(page.reading().blocks, [](const auto& block) {
        return std::ranges::any_of(block.place.lines, &pdf::LinePlace::flows_on);
    });
    return std::ssize(fields_on(page)) > paragraphs;
}

}  // namespace orvan::edit
