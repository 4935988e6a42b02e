#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "pdfobj/document.h"

namespace orvan::redact {

// Answers what takes the place of a text in UTF-8; none when it stays.
using ChangeText = std::function<std::optional<std::string>(const std::string&)>;

// A packet of metadata in UTF-8, whichever of the encodings that they may have it is stored in.
std::string packet_text(QPDFObjectHandle stream);

// Calls `change` for the words between the tags of a packet of metadata and in the values of its
// attributes, and puts in their place what it answers. None when nothing changes. Programs' names
// go as a whole: a gap in one that everybody knows would tell the word.
std::optional<std::string> changed_metadata(std::string_view packet, const ChangeText& change);

// What a packet tells people: names of its entries, such as "dc:title", and what they say.
std::vector<std::pair<std::string, std::string>> read_metadata(std::string_view packet);

// Without the pictures of pages that some programs put there; none when it has none.
std::optional<std::string> without_previews(std::string_view packet);

}  // namespace orvan::redact
