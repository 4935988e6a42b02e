#pragma once

#include <span>
#include <string>

#include "cross_reference.h"

namespace morvel {

// Whether these object streams hold just the objects that `rows` list in them, each at its index:
// readers go by one or by the other. What is wrong, or an empty text.
std::string check_object_streams(const orvan::pdfobj::Document& document,
                                 std::span<const std::uint32_t> streams,
                                 std::span<const std::pair<std::uint32_t, CrossReference>> rows);

}  // namespace morvel
