#pragma once

#include <optional>
#include <string>
#include <vector>

#include "field_records.h"

namespace orvan::forms {

// The options of a combo or list box, and which of them its /V and /I choose. They are read with
// pdfobj::read_field_options() and pdfobj::read_selected_options().

// For /Opt.
QPDFObjectHandle option_entries(const std::vector<FormFieldOption>& options);

// For /V: one text alone, several as a list. Not for none.
QPDFObjectHandle text_string_objects(const std::vector<std::string>& texts);

// For /I. A text that no option stores adds nothing.
QPDFObjectHandle selected_option_indexes(const std::vector<std::string>& selected,
                                         const std::vector<FormFieldOption>& options);

}  // namespace orvan::forms
