#pragma once

#include "document.h"

namespace orvan::pdfobj {

// Appends the data as the file stores it, though decrypted.
void append_stored_data(Bytes& out, QPDFObjectHandle stream);

// Appends the data decoded through all its filters. False when it does not come out whole: a
// filter is unknown, the data is damaged, or `out` would grow over the limit, as with files made
// to unpack without end. What could be decoded is there all the same.
bool append_decoded_data(Bytes& out, QPDFObjectHandle stream, std::size_t limit = 1 << 28);

// Gives the stream this data, compressed. The rest of its dictionary stays.
void replace_data(QPDFObjectHandle stream, ByteView data);

QPDFObjectHandle new_stream(const Document& document, ByteView data);

}  // namespace orvan::pdfobj
