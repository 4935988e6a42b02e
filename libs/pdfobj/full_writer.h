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
    // Also where QPDF 12 would miss objects. For the bytes that somebody works on: what was found
    // by its number is found again.
    bool keeps_numbers = false;
};

// Writes the whole document anew. Unlike QPDF's own writer it keeps every object under its own
// number, unless most of them have gone (see number_room.h), and it copies stream data as it is
// instead of decoding it. Never for signed files: these are only extended.
Bytes write_document(const Document& document, const WriteOptions& options = {});

}  // namespace orvan::pdfobj
