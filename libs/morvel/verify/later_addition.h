#pragma once

#include <cstdint>
#include <optional>
#include <string>

namespace morvel {

// What came as it was allowed. It can say anything, which nobody reads from the file: fonts and
// looks lie. People see it marked on its page.
struct LaterAddition {
    enum class Kind : std::uint8_t { Comment, Field, Signature };
    Kind kind = Kind::Comment;
    std::string field_name = {};
    std::optional<std::size_t> page = {};  // none: it is seen on no page
    bool is_unclear = false;               // other programs may show something else there

    bool operator==(const LaterAddition&) const = default;
};

}  // namespace morvel
