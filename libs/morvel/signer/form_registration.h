#pragma once

#include <optional>

#include "pdfobj/document.h"
#include "pdfobj/value.h"

namespace morvel {

struct ChangedObject {
    orvan::pdfobj::ObjectId id;
    orvan::pdfobj::Dictionary dictionary;
};

// Lists the new field, if there is one, in the document's form and tells readers that the file may only be extended
// from now on. Answers the form, which becomes an object of its own (`new_form`) unless it is one
// already; the catalog names it afterwards. Signature fields that pages show but the form forgot
// are listed too. Throws CoreError.
ChangedObject register_signature_field(const orvan::pdfobj::Document& document,
                                       orvan::pdfobj::Dictionary& catalog,
                                       std::optional<orvan::pdfobj::ObjectId> new_field,
                                       orvan::pdfobj::ObjectId new_form);

// The page with the widget among its annotations. Throws CoreError.
ChangedObject add_widget_to_page(const orvan::pdfobj::Document& document, std::uint32_t page_index,
                                 orvan::pdfobj::ObjectId field);

}  // namespace morvel
