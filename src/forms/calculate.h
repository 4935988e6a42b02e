#pragma once

#include "fill.h"
#include "form_scripts/calculation_scripts.h"

namespace orvan::forms {

// Brings the calculated fields up to date, each once, in the form's own order: a later one sees
// the results of earlier ones. Sums and the like are done here; other calculations are scripts,
// which run only when `scripts` is given. Whatever yields no value leaves its field as it is.
FieldChanges recalculate_form_fields(const pdfobj::Document& document, const FieldIndex& fields,
                                     form_scripts::CalculationScripts* scripts);

// What the field's own validation script says of what was typed there; none when it can't tell.
std::optional<form_scripts::Verdict> judged_by_script(const FieldIndex& fields,
                                                      QPDFObjectHandle field,
                                                      const std::string& script,
                                                      const std::string& text,
                                                      form_scripts::CalculationScripts& scripts);

}  // namespace orvan::forms
