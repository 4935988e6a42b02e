#pragma once

#include <string>
#include <string_view>

namespace orvan::redact {

struct RtfText {
    std::string words;          // in UTF-8, with those of notes, authors and the like
    bool has_pictures = false;  // or other things within that are no text
};

// Of a file that begins with "{\rtf".
RtfText read_rtf(std::string_view data);

}  // namespace orvan::redact
