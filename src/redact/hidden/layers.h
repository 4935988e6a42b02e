#pragma once

#include <string>
#include <vector>

#include "pdfobj/document.h"
#include "removed_content.h"

namespace orvan::redact {

// The layers that viewers do not show when the document is opened, in the document's order.
std::vector<QPDFObjectHandle> hidden_layers(const pdfobj::Document& document);

std::string layer_name(QPDFObjectHandle layer);

// Cuts what hidden layers hold out of all that draws it, and takes the layers out of the document.
// Throws AppError when the document could show a hidden layer in a way that is not followed here;
// some of it may be gone by then.
void remove_hidden_layers(const pdfobj::Document& document, RemovedContent& removed,
                          pdfobj::FontTable& fonts);

}  // namespace orvan::redact
