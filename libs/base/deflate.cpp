/*
 * Packs and unpacks zlib data. Whole buffers go through libdeflate, which needs room for the
 * entire result at once. inflate_pieces() uses zlib's stream reader instead, with one fixed
 * buffer, and judges from the end of the data and its checksum how sound it is.
 */
#include "deflate.h"

#include <libdeflate.h>
#include <zlib.h>

#include <algorithm>
#include <array>
#include <memory>
#include <new>

namespace orvan {

Bytes deflate(ByteView data, int level) {
    const std::unique_ptr<libdeflate_compressor, decltype(&libdeflate_free_compressor)> compressor(
        libdeflate_alloc_compressor(level), libdeflate_free_compressor);
    if (!compressor) throw std::bad_alloc();
    // The bound is the largest possible result, so compressing can't run out of room; afterwards
    // the buffer shrinks to the real size.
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
    // Each try starts from the beginning with about three times the room: 1000 bytes of data get
    // 6024, then 18136, and so on up to `most`. Only a lack of room leads to another try, and
    // failing at `most` is final.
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

Packed inflate_pieces(ByteView data, const std::function<bool(ByteView piece)>& take) {
    constexpr std::size_t header = 2, sum = 4;
    while (!data.empty() && (data[0] == '\r' || data[0] == '\n' || data[0] == ' '))
        data = data.subspan(1);  // which some makers put there
    if (data.size() <= header) return Packed::Unproven;
    std::array<std::uint8_t, 1 << 15> piece;
    z_stream reader{};
    // Negative window bits mean bare deflate data: zlib then checks neither header nor checksum,
    // so a wrong sum can't stop the unpacking. The header is skipped and the sum compared by hand.
    if (inflateInit2(&reader, -MAX_WBITS) != Z_OK) throw std::bad_alloc();
    reader.next_in = const_cast<Bytef*>(data.data()) + header;  // it only looks at the data
    reader.avail_in = static_cast<uInt>(data.size() - header);
    // Adler-32 starts at 1, not 0.
    std::uint32_t found = 1;
    int result = Z_OK;
    bool goes_on = true;
    while (result == Z_OK && goes_on) {
        reader.next_out = piece.data();
        reader.avail_out = piece.size();
        // When the input runs out before the end of the stream, a further call makes no progress
        // and returns Z_BUF_ERROR, which ends the loop.
        result = ::inflate(&reader, Z_NO_FLUSH);
        const ByteView unpacked(piece.data(), piece.size() - reader.avail_out);
        found = libdeflate_adler32(found, unpacked.data(), unpacked.size());
        goes_on = take(unpacked);
    }
    inflateEnd(&reader);
    // Here `take` has stopped the reading before the end was reached.
    if (result == Z_OK) return Packed::Unproven;
    if (result != Z_STREAM_END) {
        constexpr std::string_view end_of_pause("\0\0\xff\xff", 4);  // line ends may follow
        return as_text(data)
                       .substr(0, as_text(data).find_last_not_of("\r\n") + 1)
                       .ends_with(end_of_pause)
                   ? Packed::Unproven
                   : Packed::Broken;
    }
    std::uint32_t stated = 0;
    // The reader stands right behind the deflate data, where the sum follows with its highest byte
    // first. Fewer than four bytes count as a sum left out.
    for (std::size_t i = 0; i < std::min<std::size_t>(sum, reader.avail_in); ++i)
        stated = stated << 8 | reader.next_in[i];
    if (stated == found) return Packed::Whole;
    return reader.avail_in < sum || stated == 0 ? Packed::Unproven : Packed::WrongSum;
}

}  // namespace orvan
