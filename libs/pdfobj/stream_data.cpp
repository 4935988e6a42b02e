#include "stream_data.h"

#include <algorithm>
#include <qpdf/Pipeline.hh>
#include <stdexcept>

#include "base/deflate.h"
#include "base/short_reading.h"
#include "stream_filters.h"

namespace orvan::pdfobj {

namespace {

class Collector : public Pipeline {
  public:
    Collector(Bytes& target, std::size_t limit)
        : Pipeline("collector", nullptr), target_(target), limit_(limit) {}

    void write(const unsigned char* data, std::size_t length) override {
        // Data without a filter comes in one piece, of which the beginning is wanted, too.
        const std::size_t fitting = std::min(length, limit_ - target_.size());
        target_.insert(target_.end(), data, data + fitting);
        if (fitting < length) throw std::length_error("stream data is too long");
    }
    void finish() override {}

  private:
    Bytes& target_;
    std::size_t limit_;
};

// A copy of a /Filter or /DecodeParms entry: nothing that QPDF can decode nests deeper.
QPDFObjectHandle without_references(QPDFObjectHandle value, int depth = 0) {
    if (value.isArray() && depth == 0) {
        QPDFObjectHandle copy = QPDFObjectHandle::newArray();
        for (const QPDFObjectHandle& item : value.getArrayAsVector()) {
            copy.appendItem(without_references(item, 1));
        }
        return copy;
    }
    if (value.isDictionary() && depth < 2) {
        QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
        for (const auto& [key, item] : value.getDictAsMap()) {
            copy.replaceKey(key, without_references(item, 2));
        }
        return copy;
    }
    return value.isScalar() ? value.unsafeShallowCopy() : QPDFObjectHandle::newNull();
}

// QPDF decodes nothing where there are more parameters than filters, or fewer.
bool has_odd_parameters(QPDFObjectHandle entries) {
    QPDFObjectHandle filters = entries.getKey("/Filter");
    QPDFObjectHandle parameters = entries.getKey("/DecodeParms");
    if (!parameters.isArray() || parameters.getArrayNItems() == 0) return false;
    return parameters.getArrayNItems() != (filters.isArray() ? filters.getArrayNItems() : 1);
}

// QPDF 11 crashes when a filter fails at the end of an encrypted stream. Such a stream, and one
// that it wouldn't decode, is replaced by a plain copy in a document of its own, which is returned.
std::unique_ptr<QPDF> owner_of_copy(QPDFObjectHandle& stream) {
    const QPDF* owner = stream.getOwningQPDF();
    const bool is_encrypted = owner != nullptr && owner->isEncrypted();
    if (!is_encrypted && !has_odd_parameters(stream.getDict())) return nullptr;
    Bytes data;
    append_stored_data(data, stream);
    QpdfEntries entries;
    for (const char* key : {"/Filter", "/DecodeParms"})
        entries[key] = without_references(stream.getDict().getKey(key));
    store_filters(entries, read_filters(entries));
    auto copy = std::make_unique<QPDF>();
    copy->setSuppressWarnings(true);
    copy->emptyPDF();
    stream = copy->newStream();
    stream.replaceDict(QPDFObjectHandle::newDictionary(entries));
    stream.replaceStreamData(std::string(as_text(data)), stream.getDict().getKey("/Filter"),
                             stream.getDict().getKey("/DecodeParms"));
    return copy;
}

}  // namespace

void append_stored_data(Bytes& out, QPDFObjectHandle stream) {
    Collector collector(out, SIZE_MAX);
    stream.pipeStreamData(&collector, 0, qpdf_dl_none, true);
}

namespace {

bool append_decoded(Bytes& out, QPDFObjectHandle stream, std::size_t limit) {
    if (!stream.isStream() || out.size() >= limit) return false;
    Collector collector(out, limit);
    QPDFObjectHandle entries = stream.getDict();
    const bool has_length = entries.hasKey("/Length");
    bool filters_known = false;
    bool succeeded = false;
    try {
        const std::unique_ptr<QPDF> owner = owner_of_copy(stream);
        succeeded = stream.pipeStreamData(&collector, &filters_known, 0, qpdf_dl_all, true, false);
    } catch (const std::exception&) {  // the limit, or filter parameters that make no sense
    }
    // Of data from another document QPDF notes as its length what came before any damage, and would
    // refuse to write the whole.
    if (!has_length) entries.removeKey("/Length");
    return succeeded && filters_known;
}

}  // namespace

bool append_decoded_data(Bytes& out, QPDFObjectHandle stream, std::size_t limit) {
    const std::size_t before = out.size();
    const std::size_t left_of_all = ShortReading::left();
    // What has a longer one is nothing for a short reading: it would take the time of many others
    // to make room for it, only to go through it afterwards.
    constexpr std::size_t longest_of_short = 16 << 20;
    const std::size_t left = ShortReading::current() == nullptr
                                 ? SIZE_MAX - before
                                 : std::min(left_of_all, longest_of_short);
    const bool is_whole = append_decoded(out, stream, std::min(limit, before + left));
    constexpr std::size_t of_each = 500;  // also of an empty one
    const std::size_t size = out.size() - before + of_each;
    ShortReading::count(is_whole || size < left ? size : left_of_all);
    return is_whole;
}

void replace_data(QPDFObjectHandle stream, ByteView data) {
    const Bytes compressed = deflate(data);
    stream.replaceStreamData(std::string(as_text(compressed)),
                             QPDFObjectHandle::newName("/FlateDecode"),
                             QPDFObjectHandle::newNull());
}

QPDFObjectHandle new_stream(const Document& document, ByteView data) {
    QPDFObjectHandle stream = document.qpdf().newStream();
    replace_data(stream, data);
    return stream;
}

}  // namespace orvan::pdfobj
