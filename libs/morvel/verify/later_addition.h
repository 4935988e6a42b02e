#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace morvel {

// Stands for what is no text that people can read.
inline constexpr std::string_view unread = "…";

// What came as it was allowed. People have to know of it: whatever brought it, it can say anything.
struct LaterAddition {
    enum class Kind : std::uint8_t { Comment, Field, Signature };
    Kind kind = Kind::Comment;
    std::string field_name = {};
    std::optional<std::size_t> page = {};  // none: it is seen on no page
    std::string words = {};                // that people read
    bool draws = false;  // more than these; with neither it only takes away what was there
    std::vector<std::string> lines = {};  // that it touches, or else stands beside
    bool is_on_lines = false;
    bool has_place = false;     // the signer saw a line, a box or the like there
    bool is_unclear = false;    // other programs may show something else there
    bool alters_print = false;  // words or digits that were signed, or what a field showed
};

}  // namespace morvel
