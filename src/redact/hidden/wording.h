#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "finding.h"
#include "pdfobj/document.h"

namespace orvan::redact {

// How the report words what it has found.

// On one line, and cut off behind this many characters.
std::string shortened(std::string_view text, std::size_t most_characters = 48);

// The first four, and a sign that there are more.
std::string sample_list(const std::vector<std::string>& items);

// "3 layers (A, B, C)" and what follows it, or that there is nothing.
HiddenDataFinding found_items(HiddenDataCategory category, const std::vector<std::string>& items,
                              const char* one, const char* several, const char* rest);

// "1 layer", "3 layers".
std::string counted(std::size_t count, const char* one, const char* several);

std::string quoted(const std::string& text);

// The text of a string or name in which there is anything to read.
std::optional<std::string> readable_text(QPDFObjectHandle object);

// A key or name as people may read it, without its slash.
std::string shown_name(const std::string& name);

}  // namespace orvan::redact
