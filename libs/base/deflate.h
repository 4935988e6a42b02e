#pragma once

#include <functional>
#include <optional>

#include "bytes.h"

namespace orvan {

// The data in zlib's form, as FlateDecode streams hold it. Level 12 is the smallest result, 6 a
// fast one that is hardly larger.
Bytes deflate(ByteView data, int level = 6);

// None for data that is damaged or larger than `most` bytes when unpacked. Fastest when the size is
// known about: `expected` is only a hint.
std::optional<Bytes> inflate(ByteView data, std::size_t most, std::size_t expected = 0);

// What packed data tells of itself.
enum class Packed {
    Whole,
    Unproven,  // nothing shows that it isn't: some makers leave out the checksum, or the end
    WrongSum,  // it unpacks to its end, but not to what was packed; or its maker can't count
    Broken,
};

// Unpacks it as far as it goes, piece by piece, while `take` answers true.
Packed inflate_pieces(ByteView data, const std::function<bool(ByteView piece)>& take);

}  // namespace orvan
