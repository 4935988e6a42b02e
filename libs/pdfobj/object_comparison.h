#pragma once

#include "document.h"

namespace orvan::pdfobj {

// Whether two objects, maybe of two documents, say the same: references lead to the same numbers,
// and streams hold the same data.
bool is_same_object(QPDFObjectHandle first, QPDFObjectHandle second);

// The same for the entries of two dictionaries: a reference is one, whatever it leads to.
bool have_same_entry(QPDFObjectHandle first, QPDFObjectHandle second, const std::string& key);

// Of two streams, as they are stored.
bool have_same_data(const QPDFObjectHandle& first, const QPDFObjectHandle& second);

}  // namespace orvan::pdfobj
