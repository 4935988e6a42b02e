#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <string>
#include <vector>

namespace orvan::pdfobj {

// A dictionary's entries as QPDF hands them out, keys with their slash.
using QpdfEntries = std::map<std::string, QPDFObjectHandle>;

struct StreamFilter {
    QPDFObjectHandle name;
    QPDFObjectHandle parameters;  // null where it has none
};

// /Filter and /DecodeParms, which both may be a single object or an array.
std::vector<StreamFilter> read_filters(const QpdfEntries& stream_entries);
void store_filters(QpdfEntries& stream_entries, const std::vector<StreamFilter>& filters);

// Encryption shows in a stream's dictionary where the stream names a /Crypt filter. QPDF hands out
// stream data decrypted, so what is written elsewhere must lose or change that name.
void remove_crypt_filter(QpdfEntries& stream_entries);
void add_crypt_filter(QpdfEntries& stream_entries, const std::string& name);

}  // namespace orvan::pdfobj
