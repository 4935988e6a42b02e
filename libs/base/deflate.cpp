#include "deflate.h"

#include <libdeflate.h>

#include <algorithm>
#include <memory>
#include <new>

namespace orvan {

Bytes deflate(ByteView data, int level) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!compressor) throw std::bad_alloc();
    Bytes out(libdeflate_zlib_compress_bound(compressor.get(), data.size()));
    out.resize(libdeflate_zlib_compress(compressor.get(), data.data(), data.size(), out.data(),
                                        out.size()));
    return out;
}

std::optional<Bytes> inflate(ByteView data, std::size_t most, std::size_t expected) {
    const std::unique_ptr<libdeflate_decompressor, decltype(&libdeflate_free_decompressor)>
        decompressor(libdeflate_alloc_decompressor(), libdeflate_free_decompressor);
    if (!decompressor) throw std::bad_alloc();
    // The size is not known before; no deflate data grows more than 1032 times.
    most = std::min(most, data.size() * 1032 + 64);
    if (expected == 0) expected = data.size() * 5 + 1024;
    for (std::size_t room = std::min(most, expected);; room = std::min(most, room * 3 + 64)) {
        Bytes out(room);
        std::size_t size = 0;
        const auto result = libdeflate_zlib_decompress(decompressor.get(), data.data(), data.size(),
                                                       out.data(), out.size(), &size);
        if (result == LIBDEFLATE_SUCCESS) {
            out.resize(size);
            return out;
        }
        if (result != LIBDEFLATE_INSUFFICIENT_SPACE || room == most) return std::nullopt;
    }
}

}  // namespace orvan
