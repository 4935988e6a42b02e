#pragma once

#include "page_values.h"

namespace orvan {

// A box on one page, for a signature or a drawing, as fractions of the visible page as it is shown.
struct SignatureRect {
    std::uint64_t page = 0;  // from 0
    NormRect area;
    bool operator==(const SignatureRect&) const = default;
};

// Throws ValueError.
SignatureRect read_signature_rect(const nlohmann::json& value);
void write_signature_rect(JsonWriter& json, const SignatureRect& rect);

}  // namespace orvan
