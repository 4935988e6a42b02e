#pragma once

#include "base/json_values.h"
#include "base/json_writer.h"
#include "pdfobj/structure/outline.h"

namespace orvan::commands {

// Outlines as the page in the window gives and gets them. Throws ValueError.
std::vector<pdfobj::BookmarkNode> read_bookmarks(const nlohmann::json& value);

void write_bookmarks(JsonWriter& json, const std::vector<pdfobj::BookmarkNode>& nodes);

}  // namespace orvan::commands
