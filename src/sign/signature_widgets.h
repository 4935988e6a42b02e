#pragma once

#include "base/json_writer.h"
#include "signed_file.h"

namespace orvan::sign {

// Where each signature can be seen, and whether it is later than the first one, seen or not.
// Invisible ones have no place. Throws AppError.
void write_signature_widgets(JsonWriter& json, const SignedFile& file);

}  // namespace orvan::sign
