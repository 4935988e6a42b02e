#include <algorithm>
#include <array>
#include <bit>

#include "decoders.h"

namespace orvan::images {

namespace {

constexpr std::size_t info_offset = 14;  // of the second header
constexpr std::size_t masks_offset = info_offset + 40;

enum Compression : std::uint32_t {
    Plain = 0,
    Rle8 = 1,
    Rle4 = 2,
    BitFields = 3,
    AlphaBitFields = 6
};

std::uint32_t little_endian(ByteView file, std::size_t offset, std::size_t count) {
    if (offset > file.size() || count > file.size() - offset) {
        throw ImageError("the BMP file is cut off");
    }
    std::uint32_t value = 0;
    for (std::size_t i = count; i-- > 0;)
        value = value << 8 | file[offset + i];
    return value;
}

// Where one colour lies in a 16 or 32 bit pixel.
struct Channel {
    std::uint32_t mask = 0;

    std::uint8_t of(std::uint32_t pixel) const {
        const int shift = std::countr_zero(mask);
        const std::uint64_t most = mask >> shift;
        return static_cast<std::uint8_t>(((pixel & mask) >> shift) * 255ull / most);
    }
};

struct Header {
    std::size_t pixels_offset = 0;
    std::int64_t width = 0;
    std::int64_t height = 0;
    bool top_down = false;
    std::uint32_t bits = 0;
    std::uint32_t compression = Plain;
    std::array<Channel, 4> channels;  // red, green, blue, alpha
    std::vector<std::array<std::uint8_t, 3>> palette;
};

void read_palette(ByteView file, std::size_t offset, std::size_t entry_size, std::size_t count,
                  Header& header) {
    // Pixels may name colours beyond a short table; these are black.
    header.palette.resize(std::size_t{1} << header.bits);
    for (std::size_t i = 0; i < std::min(count, header.palette.size()); ++i) {
        const std::uint32_t bgr = little_endian(file, offset + i * entry_size, 3);
        header.palette[i] = {static_cast<std::uint8_t>(bgr >> 16),
                             static_cast<std::uint8_t>(bgr >> 8), static_cast<std::uint8_t>(bgr)};
    }
}

void read_masks(ByteView file, std::uint32_t info_size, Header& header) {
    if (header.compression == Plain) {
        if (header.bits == 16) {
            header.channels = {Channel{0x7C00}, Channel{0x03E0}, Channel{0x001F}, Channel{}};
        } else {
            header.channels = {Channel{0xFF0000}, Channel{0xFF00}, Channel{0xFF}, Channel{}};
        }
        return;
    }
    const bool has_alpha = header.compression == AlphaBitFields || info_size >= 56;
    for (std::size_t i = 0; i < (has_alpha ? 4 : 3); ++i) {
        header.channels[i].mask = little_endian(file, masks_offset + i * 4, 4);
        if (i < 3 && header.channels[i].mask == 0) throw ImageError("a BMP colour mask is empty");
    }
}

Header read_header(ByteView file) {
    Header header;
    header.pixels_offset = little_endian(file, 10, 4);
    const std::uint32_t info_size = little_endian(file, info_offset, 4);
    const bool core = info_size == 12;
    if (!core && info_size < 40) throw ImageError("an unknown kind of BMP file");

    std::size_t colors = 0;
    if (core) {
        header.width = little_endian(file, 18, 2);
        header.height = little_endian(file, 20, 2);
        header.bits = little_endian(file, 24, 2);
    } else {
        header.width = static_cast<std::int32_t>(little_endian(file, 18, 4));
        header.height = static_cast<std::int32_t>(little_endian(file, 22, 4));
        header.bits = little_endian(file, 28, 2);
        header.compression = little_endian(file, 30, 4);
        colors = little_endian(file, 46, 4);
    }
    header.top_down = header.height < 0;
    if (header.top_down) header.height = -header.height;
    if (header.width <= 0) throw ImageError("the picture is empty");

    switch (header.bits) {
        case 1:
        case 4:
        case 8:
            if (colors == 0) colors = std::size_t{1} << header.bits;
            read_palette(file, info_offset + info_size, core ? 3 : 4, colors, header);
            break;
        case 16:
        case 32:
            read_masks(file, info_size, header);
            break;
        case 24:
            break;
        default:
            throw ImageError("an unknown kind of BMP file");
    }
    const std::uint32_t c = header.compression;
    const bool known = c == Plain || (c == Rle8 && header.bits == 8) ||
                       (c == Rle4 && header.bits == 4) ||
                       ((c == BitFields || c == AlphaBitFields) && header.bits >= 16);
    if (!known) throw ImageError("an unknown kind of BMP compression");
    return header;
}

// The file's rows run from the bottom up unless it says otherwise.
std::uint8_t* row(Image& image, const Header& header, std::size_t y) {
    const std::size_t from_top = header.top_down ? y : image.height - 1 - y;
    return image.pixels.data() + from_top * image.width * image.channels;
}

void read_row(ByteView data, const Header& header, const Image& image, std::uint8_t* out) {
    for (std::size_t x = 0; x < image.width; ++x, out += image.channels) {
        if (header.bits <= 8) {
            const std::size_t bit = x * header.bits;
            const std::size_t shift = 8 - header.bits - bit % 8;
            const std::size_t index = data[bit / 8] >> shift & (header.palette.size() - 1);
            std::copy_n(header.palette[index].data(), 3, out);
        } else if (header.bits == 24) {
            std::reverse_copy(&data[x * 3], &data[x * 3] + 3, out);
        } else {
            const std::size_t size = header.bits / 8;
            const std::uint32_t pixel = little_endian(data, x * size, size);
            for (std::size_t c = 0; c < image.channels; ++c)
                out[c] = header.channels[c].of(pixel);
        }
    }
}

// Bytes of one row in the file.
std::size_t row_size(const Header& header) {
    return (static_cast<std::size_t>(header.width) * header.bits + 31) / 32 * 4;
}

void read_plain(ByteView file, const Header& header, Image& image) {
    const std::size_t stride = row_size(header);
    for (std::size_t y = 0; y < image.height; ++y) {
        const ByteView data = file.subspan(header.pixels_offset + y * stride, stride);
        read_row(data, header, image, row(image, header, y));
    }
}

// Run-length data: pairs of a count and a value; a count of 0 opens an escape.
class RunReader {
  public:
    RunReader(ByteView file, const Header& header, Image& image)
        : file_(file), header_(header), image_(image), position_(header.pixels_offset) {}

    void read() {
        while (y_ < image_.height) {
            const std::uint32_t count = next();
            const std::uint32_t value = next();
            if (count > 0) {
                for (std::uint32_t i = 0; i < count; ++i)
                    put(half_or_whole(value, i));
            } else if (value == 0) {
                x_ = 0;
                ++y_;
            } else if (value == 1) {
                return;
            } else if (value == 2) {
                x_ += next();
                y_ += next();
            } else {
                read_literals(value);
            }
        }
    }

  private:
    std::uint32_t next() { return little_endian(file_, position_++, 1); }

    // In 4-bit files a byte holds two pixels that take turns.
    std::uint32_t half_or_whole(std::uint32_t value, std::uint32_t i) const {
        if (header_.bits == 8) return value;
        return i % 2 == 0 ? value >> 4 : value & 15;
    }

    void read_literals(std::uint32_t count) {
        const std::size_t begin = position_;
        std::uint32_t value = 0;
        for (std::uint32_t i = 0; i < count; ++i) {
            if (header_.bits == 8 || i % 2 == 0) value = next();
            put(half_or_whole(value, i));
        }
        position_ += (position_ - begin) % 2;
    }

    void put(std::uint32_t index) {
        if (x_ >= image_.width) return;
        std::copy_n(header_.palette[index].data(), 3, row(image_, header_, y_) + x_ * 3);
        ++x_;
    }

    ByteView file_;
    const Header& header_;
    Image& image_;
    std::size_t position_;
    std::size_t x_ = 0;
    std::size_t y_ = 0;
};

}  // namespace

Image decode_bmp(ByteView file) {
    const Header header = read_header(file);
    const bool runs = header.compression == Rle8 || header.compression == Rle4;
    const std::size_t data_size =
        file.size() - std::min<std::size_t>(header.pixels_offset, file.size());
    if (!runs && data_size / row_size(header) < static_cast<std::size_t>(header.height)) {
        throw ImageError("the BMP file is cut off");
    }
    const bool rgba = header.channels[3].mask != 0;
    Image image = make_image(static_cast<std::uint64_t>(header.width),
                             static_cast<std::uint64_t>(header.height), rgba ? 4 : 3);
    if (runs) {
        RunReader(file, header, image).read();
    } else {
        read_plain(file, header, image);
    }
    return image;
}

}  // namespace orvan::images
