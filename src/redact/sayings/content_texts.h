#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "redact/traces/metadata_packet.h"

namespace orvan::redact {

// What the content of a page or form says besides its letters: comments, and descriptions of
// pictures and the like for screen readers. Calls `visit` for each in UTF-8, and leaves those out
// for which it answers anything. None when all of them stay.
std::optional<std::string> changed_notes(std::string_view content, const ChangeText& visit);

// Nobody sees what stands in a layer that is off, until somebody switches it on. Calls `visit` for
// every word there, in UTF-8, and takes out those for which it answers anything.
void visit_hidden_layers(const pdfobj::Document& document, const ChangeText& visit);

// Whether it is JSON, in which programs keep records of their own.
bool is_record(const std::string& text);

// Calls `change` for the texts of a record, and puts in their place what it answers; none when
// nothing changes. What programs find their things by stays: the names of members, and keys.
std::optional<std::string> changed_record(const std::string& record, const ChangeText& change);

}  // namespace orvan::redact
