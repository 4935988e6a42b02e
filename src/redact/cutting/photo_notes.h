#pragma once

#include <functional>
#include <optional>

#include "base/bytes.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// Calls `visit` with the file of a photo, if the image is one, and puts in its place what it
// answers.
void change_photo(QPDFObjectHandle image,
                  const std::function<std::optional<Bytes>(ByteView)>& visit);

}  // namespace orvan::redact
