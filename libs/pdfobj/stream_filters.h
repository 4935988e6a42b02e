#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>

namespace orvan::pdfobj {

// A dictionary's entries as QPDF hands them out, keys with their slash.
using QpdfEntries = std::map<std::string, QPDFObjectHandle>;

// Encryption shows in a stream's dictionary where the stream names a /Crypt filter. QPDF hands out
// stream data decrypted, so what is written elsewhere must lose or change that name.
void remove_crypt_filter(QpdfEntries& stream_entries);
void add_crypt_filter(QpdfEntries& stream_entries, const std::string& name);

}  // namespace orvan::pdfobj
