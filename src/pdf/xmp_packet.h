#pragma once

#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace orvan::pdf {

// Entries of the Info dictionary ("/Title", "/Author", "/Subject", "/Keywords") and their texts. An
// empty one for standards_claim takes out that the document keeps to PDF/A or PDF/UA.
using InfoTexts = std::map<std::string, std::string, std::less<>>;

constexpr std::string_view standards_claim = "standards";

// The XMP packet of a document whose Info dictionary says something else now: most programs show
// what the packet says. Empty texts go. All else stays as it stands, to the last byte. None for
// what is no packet.
std::optional<std::string> changed_xmp(std::string_view packet, const InfoTexts& texts);

}  // namespace orvan::pdf
