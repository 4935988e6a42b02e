#pragma once

#include "base/json_writer.h"
#include "signed_file.h"

namespace orvan::sign {

// What the file's signatures say of themselves. Nothing of it is proven. None also for a file that
// cannot be read.
void write_signature_summaries(JsonWriter& json, const SignedFile& file);

// Where each signature can be seen, and whether it is later than the first one, seen or not.
// Invisible ones have no place. Throws AppError.
void write_signature_widgets(JsonWriter& json, const SignedFile& file);

}  // namespace orvan::sign
