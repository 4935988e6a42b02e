#pragma once

#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

// The layers that viewers do not show when the document is opened, in the document's order.
std::vector<QPDFObjectHandle> hidden_layers(const pdfobj::Document& document);

std::string layer_name(QPDFObjectHandle layer);

}  // namespace orvan::redact
