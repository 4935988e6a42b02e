#pragma once

#include <optional>
#include <vector>

#include "base/bytes.h"
#include "document.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

// A stream as it stands in a file. `entries` tell what it is, without /Length and its filters.
struct PackedStream {
    QpdfEntries entries;
    std::vector<StreamFilter> filters;
    Bytes data;
};

// Null where there is no such entry.
QPDFObjectHandle entry(const QpdfEntries& entries, const std::string& key);

// None for streams that lie outside the file or are encrypted in a way of their own.
std::optional<PackedStream> read_stream(QPDFObjectHandle stream);

// Data without the filters that lose nothing. What is left of the filters (a JPEG, say) has still
// to be undone by whoever wants to see the content.
struct UnpackedStream {
    Bytes data;
    std::vector<StreamFilter> rest;
    // Parameters of a predictor that is still on the data; null when there is none.
    QPDFObjectHandle predictor = QPDFObjectHandle::newNull();
};

enum class Predictor { Keep, Undo };

// None for damaged data, which is best left as it is. `expected` is about the size of the result,
// where it is known.
std::optional<UnpackedStream> unpack(const PackedStream& stream, Predictor predictor,
                                     std::size_t expected = 0);

// The smallest form without any loss; the stream itself when it is that already.
PackedStream repack(PackedStream stream);

// Deflates the data as the stream's only content.
void pack_plain(PackedStream& stream, ByteView data, QPDFObjectHandle predictor);

StreamFilter make_filter(const char* name,
                         QPDFObjectHandle parameters = QPDFObjectHandle::newNull());

}  // namespace orvan::pdfobj
