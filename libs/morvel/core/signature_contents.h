#pragma once

#include <optional>

#include "digest.h"
#include "pdfobj/document.h"

namespace morvel {

// The signature value in a signature dictionary: the one complete ASN.1 element that its /Contents
// starts with, without the padding. None when there is no string, empty when it is all padding.
std::optional<Bytes> signature_contents(const orvan::pdfobj::Document& document,
                                        QPDFObjectHandle signature);

}  // namespace morvel
