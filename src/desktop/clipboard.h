#pragma once

#include <optional>

#include "base/bytes.h"

namespace orvan::desktop {

// The file of the picture that was copied last, in whatever format its program offers; none when
// something else was copied. From any thread but that of the window. Throws AppError.
std::optional<Bytes> read_clipboard_picture();

}  // namespace orvan::desktop
