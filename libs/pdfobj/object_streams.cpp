/*
 * Finds the object streams through the cross-reference table and judges whether they unpack to
 * more than the file's size allows. A bound from their declared lengths can settle this without
 * decoding; otherwise they are unpacked one by one against a shared allowance.
 */
#include "object_streams.h"

#include "stream_data.h"

namespace orvan::pdfobj {

std::set<int> object_streams(const Document& document) {
    std::set<int> streams;
    for (const auto& [id, entry] : document.qpdf().getXRefTable()) {
        if (entry.getType() == 2) streams.insert(entry.getObjStreamNumber());
    }
    return streams;
}

bool is_packed_without_end(const Document& document) {
    std::vector<QPDFObjectHandle> streams;
    std::size_t packed = 0;
    bool is_packed_twice = false;
    for (const int number : object_streams(document)) {
        QPDFObjectHandle stream = document.qpdf().getObject(number, 0);
        if (!stream.isStream()) continue;
        streams.push_back(stream);
        QPDFObjectHandle length = stream.getDict().getKey("/Length");
        if (length.isInteger()) packed += length.getUIntValue();
        is_packed_twice |= stream.getDict().getKey("/Filter").isArray();
    }
    packed = std::min(packed, document.bytes().size());
    std::size_t left = most_unpacked_objects(document.bytes().size());
    constexpr std::size_t most_growth = 1032;  // that deflated data can reach
    // A file of 1 MiB may unpack to 7 MiB, so up to 7112 packed bytes pass without decoding. An
    // array of filters may deflate twice, and then the bound does not hold.
    if (!is_packed_twice && packed * most_growth <= left) return false;

    Bytes data;
    for (const QPDFObjectHandle& stream : streams) {
        data.clear();
        append_decoded_data(data, stream, left + 1);  // that one tells of more
        if (data.size() > left) return true;
        left -= data.size();
    }
    return false;
}

}  // namespace orvan::pdfobj
