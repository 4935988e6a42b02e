/*
 * Carries PDF objects between QPDF handles and the value tree that updates are built from.
 * from_qpdf() copies one object and recurses through direct arrays and dictionaries, leaving
 * references as they are. The other way, Writer turns a value into PDF syntax, and add_object()
 * lets QPDF parse that same text, so both ways out share one notation.
 */
#include "value.h"

#include <algorithm>

#include "base/numbers.h"
#include "stream_data.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

// getDictAsMap() sorts by key, so the copy has its entries in that order and not in the file's.
Dictionary entries_from_qpdf(QPDFObjectHandle dictionary) {
    std::vector<std::pair<std::string, Value>> entries;
    for (const auto& [key, value] : dictionary.getDictAsMap()) {
        entries.emplace_back(name_text(key), reference_or_copy(value));
    }
    return Dictionary(std::move(entries));
}

Value array_from_qpdf(QPDFObjectHandle array) {
    Array items;
    for (const QPDFObjectHandle& item : array.getArrayAsVector()) {
        items.push_back(reference_or_copy(item));
    }
    return items;
}

// The length is set from the bytes actually copied, after they are there. A /Length that was a
// reference in the file thus becomes a plain number: with 340 stored bytes, 340.
Value stream_from_qpdf(QPDFObjectHandle stream) {
    Stream copy{entries_from_qpdf(stream.getDict()), {}};
    append_stored_data(copy.data, stream);
    copy.dictionary.set("Length", copy.data.size());
    return copy;
}

// Appends each kind of value to the text.
struct Writer {
    Bytes& out;

    void operator()(std::nullptr_t) const { append(out, "null"); }
    void operator()(bool flag) const { append(out, flag ? "true" : "false"); }
    void operator()(std::int64_t number) const { append_integer(out, number); }
    void operator()(float number) const {
        std::string text;
        append_pdf_real(text, number);
        append(out, text);
    }
    // The digits go out untouched: 0.10 stays 0.10.
    void operator()(const RealText& number) const { append(out, number.digits); }
    void operator()(const Name& name) const { append_name(out, name.text); }
    void operator()(const String& string) const {
        if (string.hexadecimal) {
            append_hexadecimal_string(out, string.bytes);
        } else {
            append_literal_string(out, string.bytes);
        }
    }
    void operator()(const Array& items) const {
        out.push_back('[');
        for (std::size_t i = 0; i < items.size(); ++i) {
            if (i > 0) out.push_back(' ');
            write_pdf_object(out, items[i]);
        }
        out.push_back(']');
    }
    void operator()(const Dictionary& dictionary) const {
        append(out, "<<");
        write_pdf_entries(out, dictionary);
        append(out, ">>");
    }
    // /Length is not worked out here, so whoever changes the data has to set it again. The line
    // break before endstream does not count towards it.
    void operator()(const Stream& stream) const {
        (*this)(stream.dictionary);
        append(out, "\nstream\n");
        append(out, stream.data);
        append(out, "\nendstream");
    }
    void operator()(ObjectId reference) const { write_pdf_reference(out, reference); }
};

}  // namespace

Dictionary::Dictionary(std::initializer_list<std::pair<std::string, Value>> entries)
    : entries_(entries) {}

Dictionary::Dictionary(std::vector<std::pair<std::string, Value>> entries)
    : entries_(std::move(entries)) {}

// Takes the first entry with the key. The pointer holds until set() adds another key, which may
// move the entries.
const Value* Dictionary::find(const std::string& key) const {
    const auto found = std::find_if(entries_.begin(), entries_.end(),
                                    [&](const auto& entry) { return entry.first == key; });
    return found == entries_.end() ? nullptr : &found->second;
}

Value* Dictionary::find(const std::string& key) {
    return const_cast<Value*>(std::as_const(*this).find(key));
}

void Dictionary::set(const std::string& key, Value value) {
    if (Value* old = find(key)) {
        *old = std::move(value);
    } else {
        entries_.emplace_back(key, std::move(value));
    }
}

bool Dictionary::empty() const {
    return entries_.empty();
}

// Type tests and getters look through a reference, so an indirect handle gives a copy of its
// target. Strings come back as not hexadecimal, and whatever matches no test becomes null.
Value from_qpdf(QPDFObjectHandle object) {
    if (object.isBool()) return object.getBoolValue();
    if (object.isInteger()) return std::int64_t{object.getIntValue()};
    if (object.isReal()) return RealText{object.getRealValue()};
    if (object.isName()) return Name{name_text(object.getName())};
    if (object.isString()) return String{object.getStringValue()};
    if (object.isArray()) return array_from_qpdf(object);
    if (object.isDictionary()) return entries_from_qpdf(object);
    if (object.isStream()) return stream_from_qpdf(object);
    return nullptr;
}

// This is where the copying stops. A page refers to its parent and the parent to its pages, so
// following references would never end.
Value reference_or_copy(QPDFObjectHandle object) {
    return object.isIndirect() ? Value(id_of(object)) : from_qpdf(object);
}

QPDFObjectHandle add_object(const Document& document, const Value& value) {
    // The parser needs the document to make sense of references such as 5 0 R in the text.
    const auto parsed = [&](const Value& plain) {
        Bytes text;
        write_pdf_object(text, plain);
        return QPDFObjectHandle::parse(&document.qpdf(), std::string(as_text(text)));
    };
    // parse() reads no streams, so one is put together from its parsed dictionary and its data.
    // The data is still encoded, which is why its filter entries go along.
    const auto* stream = value.as<Stream>();
    if (stream == nullptr) return document.qpdf().makeIndirectObject(parsed(value));
    QPDFObjectHandle entries = parsed(stream->dictionary);
    QPDFObjectHandle object = document.qpdf().newStream();
    object.replaceDict(entries);
    object.replaceStreamData(std::string(as_text(stream->data)), entries.getKey("/Filter"),
                             entries.getKey("/DecodeParms"));
    return object;
}

// Containers call this again for what they hold. If a number inside an array throws, the text
// before it is already in `out`.
void write_pdf_object(Bytes& out, const Value& value) {
    std::visit(Writer{out}, value.kind());
}

// Nothing separates entries, since the slash of the next key does: /Type /Page/Count 3.
void write_pdf_entries(Bytes& out, const Dictionary& dictionary) {
    for (const auto& [key, value] : dictionary.entries()) {
        append_name(out, key);
        out.push_back(' ');
        write_pdf_object(out, value);
    }
}

void write_pdf_reference(Bytes& out, ObjectId id) {
    append_integer(out, id.number);
    out.push_back(' ');
    append_integer(out, id.generation);
    append(out, " R");
}

}  // namespace orvan::pdfobj
