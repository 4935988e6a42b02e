#include "stream_packing.h"

#include <algorithm>

#include "base/deflate.h"
#include "predictor.h"
#include "stream_data.h"

namespace orvan::pdfobj {

namespace {

constexpr std::size_t most_packings = 16;

// A small file can unpack to more than there is memory for. Blank pictures do shrink a
// thousandfold, but state their size; other data is text or outlines of letters.
std::size_t most_unpacked(const PackedStream& stream) {
    constexpr std::uint64_t most_for_pictures = 512u << 20;
    constexpr std::uint64_t always_allowed = 64u << 20;
    constexpr std::uint64_t largest_pixel = 8;  // four channels of 16 bits
    const auto side = [&](const char* key) {
        QPDFObjectHandle number = entry(stream.entries, key);
        return number.isInteger() ? std::uint64_t{number.getUIntValueAsUInt()} : 0;
    };
    return std::max(always_allowed + 20 * stream.data.size(),
                    std::min(most_for_pictures, side("/Width") * side("/Height") * largest_pixel));
}

// QPDF refuses objects that were read from another file, also plain ones.
QPDFObjectHandle without_owner(QPDFObjectHandle parameters) {
    if (!parameters.isDictionary()) return QPDFObjectHandle::newNull();
    QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
    for (auto& [key, value] : parameters.getDictAsMap()) {
        // Filters that lose nothing take no others.
        if (number_of(value))
            copy.replaceKey(key, QPDFObjectHandle::parse(value.unparseResolved()));
    }
    return copy;
}

// Undoes one filter through QPDF, its predictor included.
std::optional<Bytes> undo_filter(StreamFilter filter, const Bytes& data, std::size_t most) {
    const std::shared_ptr<QPDF> scratch = QPDF::create();
    scratch->emptyPDF();
    scratch->setSuppressWarnings(true);
    QPDFObjectHandle stream = scratch->newStream();
    // The buffer only looks at the data.
    const auto view = std::make_shared<Buffer>(const_cast<std::uint8_t*>(data.data()), data.size());
    stream.replaceStreamData(view, QPDFObjectHandle::newName(filter.name.getName()),
                             without_owner(filter.parameters));
    Bytes out;
    return append_decoded_data(out, stream, most) ? std::optional(std::move(out)) : std::nullopt;
}

bool has_predictor(QPDFObjectHandle parameters) {
    const std::optional<Prediction> prediction = Prediction::read(parameters);
    return !prediction || prediction->predictor > 1;
}

bool loses_nothing(const std::string& filter) {
    return filter == "/FlateDecode" || filter == "/LZWDecode" || filter == "/ASCII85Decode" ||
           filter == "/ASCIIHexDecode" || filter == "/RunLengthDecode";
}

// The highest levels take many times the time for the last hundredths of the size.
int level_for(std::size_t size) {
    if (size < 1 << 20) return 12;
    return size < 32 << 20 ? 10 : 8;
}

}  // namespace

QPDFObjectHandle entry(const QpdfEntries& entries, const std::string& key) {
    const auto found = entries.find(key);
    return found == entries.end() ? QPDFObjectHandle::newNull() : found->second;
}

StreamFilter make_filter(const char* name, QPDFObjectHandle parameters) {
    return {QPDFObjectHandle::newName(name), parameters};
}

std::optional<PackedStream> read_stream(QPDFObjectHandle stream) {
    PackedStream packed;
    packed.entries = stream.getDict().getDictAsMap();
    if (packed.entries.contains("/F")) return std::nullopt;
    packed.filters = read_filters(packed.entries);
    for (StreamFilter& filter : packed.filters) {
        if (!filter.name.isName() || filter.name.getName() == "/Crypt") return std::nullopt;
        // Parameters are few and plain; as a copy they can go into another file.
        if (filter.parameters.isDictionary()) filter.parameters = filter.parameters.shallowCopy();
    }
    for (const char* key : {"/Length", "/Filter", "/DecodeParms", "/DL"})
        packed.entries.erase(key);
    const std::shared_ptr<Buffer> data = stream.getRawStreamData();
    packed.data.assign(data->getBuffer(), data->getBuffer() + data->getSize());
    return packed;
}

std::optional<UnpackedStream> unpack(const PackedStream& stream, Predictor predictor,
                                     std::size_t expected) {
    if (stream.filters.size() > most_packings) return std::nullopt;
    const std::size_t most = most_unpacked(stream);
    UnpackedStream out{stream.data, stream.filters};
    while (!out.rest.empty()) {
        StreamFilter filter = out.rest.front();
        const std::string name = filter.name.getName();
        if (!loses_nothing(name)) break;
        const bool predicted = has_predictor(filter.parameters);
        const bool only_inflate =
            name == "/FlateDecode" && (!predicted || predictor == Predictor::Keep);
        std::optional<Bytes> data;
        if (only_inflate) data = inflate(out.data, most, expected);
        // It insists on a checksum, which viewers can do without.
        const bool may_undo = !only_inflate || !predicted;
        if (!data && may_undo) data = undo_filter(filter, out.data, most);
        if (!data) return std::nullopt;
        out.data = std::move(*data);
        out.rest.erase(out.rest.begin());
        if (only_inflate && predicted) {
            out.predictor = filter.parameters;
            // Filters behind a predictor would need it undone first.
            if (!out.rest.empty()) return std::nullopt;
        }
    }
    return out;
}

void pack_plain(PackedStream& stream, ByteView data, QPDFObjectHandle predictor) {
    stream.data = deflate(data, level_for(data.size()));
    stream.filters = {make_filter("/FlateDecode", predictor)};
}

PackedStream repack(PackedStream stream) {
    std::optional<UnpackedStream> unpacked = unpack(stream, Predictor::Keep);
    if (!unpacked) return stream;
    PackedStream smaller;
    if (unpacked->rest.empty()) {
        pack_plain(smaller, unpacked->data, unpacked->predictor);
    } else {
        smaller.data = std::move(unpacked->data);
        smaller.filters = std::move(unpacked->rest);
    }
    if (smaller.data.size() >= stream.data.size()) return stream;
    smaller.entries = std::move(stream.entries);
    return smaller;
}

}  // namespace orvan::pdfobj
