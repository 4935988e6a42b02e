#pragma once

#include <optional>
#include <string>

#include "byte_range.h"
#include "pdfobj/document.h"

namespace morvel {

// The signature value in a signature dictionary: the one complete ASN.1 element that its /Contents
// starts with, without the padding. None when there is no string, empty when it is all padding.
std::optional<Bytes> signature_contents(const orvan::pdfobj::Document& document,
                                        QPDFObjectHandle signature);

// The same as it stands in the file.
std::optional<Bytes> padded_contents(const orvan::pdfobj::Document& document,
                                     QPDFObjectHandle signature);

// Such as its /Reason; none for what is no string.
std::optional<std::string> signature_text(QPDFObjectHandle signature, const std::string& key);

// None unless it is an array of four integers, none of them negative.
std::optional<ByteRange> read_byte_range(QPDFObjectHandle array);

// The hexadecimal string between the signed spans, padding included; empty when there is none.
Bytes value_in_gap(ByteView file, const ByteRange& range);

}  // namespace morvel
