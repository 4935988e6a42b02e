#pragma once

#include <string>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

struct AttachedFile {
    std::string name;  // empty when it has none
    QPDFObjectHandle data;
};

// The files that a document carries, whatever they are attached to, each once. Those with a name
// come first: the same data may lie about without one.
std::vector<AttachedFile> attached_files(const pdfobj::Document& document);

}  // namespace orvan::redact
