#pragma once

#include "document.h"
#include "protection.h"

namespace orvan::pdfobj {

struct WriteOptions {
    // Encrypt the output; none writes it in the clear, whatever the document was read from.
    const Protection* protection = nullptr;
    // Leave out objects that nothing reaches from the trailer. After a removal this is what makes
    // the removed content really go.
    bool drop_unreachable = true;
    // Pack objects into object streams. Smaller, but needs PDF 1.5 readers.
    bool object_streams = false;
};

// Writes the whole document anew. Unlike QPDF's own writer it keeps every object under its own
// number, so marks, comments and forms that were found by number are found again, and it copies
// stream data as it is instead of decoding it. Never for signed files: these are only extended.
Bytes write_document(const Document& document, const WriteOptions& options = {});

}  // namespace orvan::pdfobj
