/*
 * Reads texts, the byte range and the signature value from a signature dictionary.
 * signature_contents() gets the value with its padding from padded_contents(), which prefers the
 * raw bytes of the file when the document is encrypted, and then cuts the padding off.
 */
#include "signature_contents.h"

#include <cctype>
#include <qpdf/QUtil.hh>

#include "../core/der.h"
#include "pdfobj/text_string.h"

namespace morvel {

namespace {

// Only what cannot be read as an element loses its zeros: many sound values end in one.
Bytes without_padding(ByteView padded) {
    // In 30 03 02 01 00 00 00 the element is the first five bytes, so its own last zero stays;
    // stripping zeros would leave 30 03 02 01 and break it.
    try {
        const ByteView element = first_element(padded);
        return Bytes(element.begin(), element.end());
    } catch (const DerError&) {
        while (!padded.empty() && padded.back() == 0)
            padded = padded.first(padded.size() - 1);
        return Bytes(padded.begin(), padded.end());
    }
}

}  // namespace

std::optional<std::string> signature_text(QPDFObjectHandle signature, const std::string& key) {
    QPDFObjectHandle value = signature.getKey(key);
    if (!value.isString()) return std::nullopt;
    return orvan::pdfobj::decode_text(value.getStringValue());
}

std::optional<ByteRange> read_byte_range(QPDFObjectHandle array) {
    if (!array.isArray() || array.getArrayNItems() != 4) return std::nullopt;
    ByteRange range{};
    for (int i = 0; i < 4; ++i) {
        QPDFObjectHandle number = array.getArrayItem(i);
        // A negative number has to be refused before the cast, which would turn it into a huge
        // offset.
        if (!number.isInteger() || number.getIntValue() < 0) return std::nullopt;
        range[static_cast<std::size_t>(i)] = static_cast<std::uint64_t>(number.getIntValue());
    }
    return range;
}

Bytes value_in_gap(ByteView file, const ByteRange& range) {
    const auto [start, length, end, rest] = range;
    // With start at 0 the gap runs from `length` up to `end`: {0, 100, 300, 50} gives bytes 100 to
    // 299. The checks keep the subtraction from wrapping and the gap from being empty, which
    // front() and back() need.
    if (start != 0 || length >= end || end > file.size()) return {};
    const ByteView gap = file.subspan(length, end - length);
    if (gap.front() != '<' || gap.back() != '>') return {};
    std::string digits;
    for (const std::uint8_t c : gap) {
        if (std::isxdigit(c)) digits += static_cast<char>(c);
    }
    return orvan::to_bytes(QUtil::hex_decode(digits));
}

std::optional<Bytes> padded_contents(const orvan::pdfobj::Document& document,
                                     QPDFObjectHandle signature) {
    QPDFObjectHandle contents = signature.getKey("/Contents");
    if (!contents.isString()) return std::nullopt;
    // A signature value is never encrypted, yet the parser decrypts it unless the dictionary has
    // its optional /Type.
    if (document.encrypted()) {
        if (const auto range = read_byte_range(signature.getKey("/ByteRange"))) {
            Bytes value = value_in_gap(document.bytes(), *range);
            // An empty value means that no hexadecimal string was found in the gap; the parser's
            // value is used then.
            if (!value.empty()) return value;
        }
    }
    return orvan::to_bytes(contents.getStringValue());
}

std::optional<Bytes> signature_contents(const orvan::pdfobj::Document& document,
                                        QPDFObjectHandle signature) {
    const std::optional<Bytes> padded = padded_contents(document, signature);
    if (!padded) return std::nullopt;
    return without_padding(*padded);
}

}  // namespace morvel
