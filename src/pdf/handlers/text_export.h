#pragma once

#include <string>

#include "pdf/engine.h"

namespace orvan::pdf {

// The text of all pages, each ended by a line feed, with a form feed and a line feed between them.
std::string export_document_text(Engine& engine, const std::string& document_id);

}  // namespace orvan::pdf
