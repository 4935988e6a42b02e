#pragma once

#include <optional>

#include "pdfobj/document.h"

namespace orvan::sign {

// A document's file as it lies on the disk: signatures are judged by what others would receive, not
// by changes that are only in memory.
struct SignedFile {
    SharedBytes bytes;
    std::optional<pdfobj::Password> password = std::nullopt;
};

}  // namespace orvan::sign
