#pragma once

#include <qpdf/QPDFObjectHandle.hh>

namespace orvan::pdf {

// Whether every reader shows an annotation as this window does: by one look, made of nothing but a
// few things of which all of them make the same. Whatever is not known here, some reader may show
// otherwise.
bool is_shown_alike(QPDFObjectHandle annotation);

}  // namespace orvan::pdf
