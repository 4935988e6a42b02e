#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace orvan::pdf {

// Entries of the Info dictionary ("/Title", "/Author", "/Subject", "/Keywords") and their texts.
using InfoTexts = std::map<std::string, std::string, std::less<>>;

// The XMP packet of a document whose Info dictionary says something else now: most programs show
// what the packet says. Empty texts go. All else stays as it stands, to the last byte. None for
// what is no packet.
std::optional<std::string> changed_xmp(std::string_view packet, const InfoTexts& texts);

}  // namespace orvan::pdf
