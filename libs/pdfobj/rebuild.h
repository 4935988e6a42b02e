#pragma once

#include <optional>

#include "base/bytes.h"

namespace orvan::pdfobj {

// For files that were cut off or lost the tables that say where their objects stand, where QPDF
// gives up: looks for the objects, those in object streams too, and appends a new table. Where the
// catalog or the root of the pages is lost, new ones lead to all pages. None when there is neither
// a catalog nor a page, or for an encrypted file.
std::optional<Bytes> with_rebuilt_table(ByteView file);

// Whether the file breaks off among its objects or in their table, so that pages or later changes
// may be gone. Not for one whose tables are there and merely wrong: nothing is lost of that.
bool is_cut_off(ByteView file);

}  // namespace orvan::pdfobj
