#pragma once

#include <memory>
#include <optional>
#include <string>
#include <vector>

#include "field_records.h"
#include "pdf/engine_document.h"

namespace orvan::forms {

struct KnownField {
    pdfobj::ObjectId id;
    std::optional<std::string> name;  // the whole one
    bool has_own_script = false;      // one that is not just a format or a sum
};

struct KnownWidget {
    pdfobj::ObjectId id;
    std::size_t page = 0;
    std::shared_ptr<const KnownField> field;
    std::vector<pdfobj::ObjectId> sources;  // the widget and the fields above it
};

// What is to know of a form without its objects. In a long document most of it is the same after a
// change: the document keeps it.
struct KnownForm {
    std::vector<KnownWidget> widgets;  // by page, hidden ones included
    std::vector<FormFieldRow> rows;    // those that can be seen
    std::size_t text_size = 0;         // of these
};

using KeptForm = pdf::Kept<KnownForm>;

// Reads what has changed since the form was kept, or all when it was not. The fields of `objects`
// have to state their parents. Throws AppError.
std::shared_ptr<const KnownForm> read_form(const KeptForm& kept, const pdfobj::Document& objects);

// For the next change. `objects`, of which the form was read, are the document's own, and their
// fields state their parents there.
void keep_form(pdf::EngineDocument& document, const pdfobj::Document& objects,
               const std::shared_ptr<const KnownForm>& form);

// The form as the window shows it, with its rows. Whether it is XFA only PDFium knows: that stays
// open here.
FormFieldListing list_fields(const KnownForm& form, const pdfobj::Document& objects);

}  // namespace orvan::forms
