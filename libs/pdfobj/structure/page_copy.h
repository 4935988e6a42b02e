#pragma once

#include "../document.h"

namespace orvan::pdfobj {

// A second page with the same look, which stands nowhere in the page tree yet. It can be edited
// without changing the first: its content, notes, links and form fields are its own, while fonts
// and pictures are shared.
QPDFObjectHandle copy_page(const Document& document, QPDFObjectHandle page);

}  // namespace orvan::pdfobj
