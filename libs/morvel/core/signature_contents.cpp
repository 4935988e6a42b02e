#include "signature_contents.h"

#include <cctype>
#include <qpdf/QUtil.hh>

#include "der.h"

namespace morvel {

namespace {

// Only what cannot be read as an element loses its zeros: many sound values end in one.
Bytes without_padding(ByteView padded) {
    try {
        const ByteView element = first_element(padded);
        return Bytes(element.begin(), element.end());
    } catch (const DerError&) {
        while (!padded.empty() && padded.back() == 0)
            padded = padded.first(padded.size() - 1);
        return Bytes(padded.begin(), padded.end());
    }
}

// The hexadecimal string between the signed spans, as the file has it.
std::optional<std::string> string_in_gap(ByteView file, QPDFObjectHandle signature) {
    QPDFObjectHandle range = signature.getKey("/ByteRange");
    if (!range.isArray() || range.getArrayNItems() != 4) return std::nullopt;
    for (int i = 0; i < 4; ++i) {
        if (!range.getArrayItem(i).isInteger()) return std::nullopt;
    }
    const auto size = static_cast<long long>(file.size());
    const long long start = range.getArrayItem(0).getIntValue();
    const long long length = range.getArrayItem(1).getIntValue();
    const long long end = range.getArrayItem(2).getIntValue();
    if (start != 0 || length < 0 || end > size || end - length < 2) return std::nullopt;
    const ByteView gap =
        file.subspan(static_cast<std::size_t>(length), static_cast<std::size_t>(end - length));
    if (gap.front() != '<' || gap.back() != '>') return std::nullopt;
    std::string digits;
    for (const std::uint8_t c : gap) {
        if (std::isxdigit(c)) digits += static_cast<char>(c);
    }
    return QUtil::hex_decode(digits);
}

}  // namespace

std::optional<Bytes> signature_contents(const orvan::pdfobj::Document& document,
                                        QPDFObjectHandle signature) {
    QPDFObjectHandle contents = signature.getKey("/Contents");
    if (!contents.isString()) return std::nullopt;
    std::string value = contents.getStringValue();
    // A signature value is never encrypted, yet the parser decrypts it unless the dictionary has
    // its optional /Type.
    if (document.encrypted()) {
        value = string_in_gap(document.bytes(), signature).value_or(std::move(value));
    }
    return without_padding(orvan::as_bytes(value));
}

}  // namespace morvel
