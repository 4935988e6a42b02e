#pragma once

#include "pdfobj/document.h"

namespace orvan::forms {

// What every form made here has: its list of fields and the two fonts that new fields ask for.
struct AcroFormDefaults {
    QPDFObjectHandle form;
    QPDFObjectHandle helvetica;
    QPDFObjectHandle zapf_dingbats;  // the signs that buttons are ticked with
};

// Adds what is missing. An existing form without a list of fields gets none here. Throws AppError.
AcroFormDefaults ensure_acroform_defaults(const pdfobj::Document& document);

// Puts a field at the end of a form's /Fields or another field's /Kids; a missing list is made.
// Throws AppError for what is no list.
void append_field(QPDFObjectHandle holder, const char* key, QPDFObjectHandle field);

}  // namespace orvan::forms
