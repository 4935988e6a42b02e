#pragma once

#include <cstdint>

#include "pdfobj/protection.h"

namespace orvan::pdf {

enum class RequestKind : std::uint8_t {
#define REQUEST(name, effect, documents, right) name,
#include "request_kinds.inc"
#undef REQUEST
};

// Changes the document: runs inside the changing frame (see Engine::request).
bool is_changing(RequestKind kind);

// A change that reads or draws the contents of pages, so that a copy of the process has to make it
// (see Engine::change_apart).
bool is_made_apart(RequestKind kind);

// Refused on a document that carried signatures when it was loaded.
bool refuses_signed(RequestKind kind);

bool is_allowed(RequestKind kind, const pdfobj::Permissions& permissions);

}  // namespace orvan::pdf
