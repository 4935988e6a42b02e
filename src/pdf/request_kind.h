#pragma once

#include <cstdint>

namespace orvan::pdf {

enum class RequestKind : std::uint8_t {
#define REQUEST(name, effect, documents) name,
#include "request_kinds.inc"
#undef REQUEST
};

// Changes the document: runs inside the changing frame (see Engine::request).
bool is_changing(RequestKind kind);

// Refused on a document that carried signatures when it was loaded.
bool refuses_signed(RequestKind kind);

}  // namespace orvan::pdf
