/*
 * Finds orientation, resolution and signs of a place in photo files without decoding the picture,
 * and can cut such notes out of JPEG and JPEG 2000 files. Both kinds are first split into
 * segments, which reading and cutting share. Exif notes are laid out like a TIFF file, so
 * read_tiff serves them as well as real TIFF files. Numbers beyond the end of the data read as 0,
 * and the parsers rely on that to stop or to ignore what is damaged.
 */
#include "photo_marks.h"

#include <algorithm>
#include <string_view>
#include <vector>

namespace orvan::images {

namespace {

// Numbers out of a file in either order of bytes; 0 beyond its end.
class Reader {
  public:
    Reader(ByteView data, bool big_endian) : data_(data), big_endian_(big_endian) {}

    std::uint32_t number(std::size_t at, std::size_t size) const {
        // Written so that a wild offset from the file can't overflow the sum of `at` and `size`.
        if (at > data_.size() || size > data_.size() - at) return 0;
        std::uint32_t value = 0;
        for (std::size_t i = 0; i < size; ++i)
            value = value << 8 | data_[big_endian_ ? at + i : at + size - 1 - i];
        return value;
    }

  private:
    ByteView data_;
    bool big_endian_;
};

// Both directions must be plausible or neither is taken. Values of 0, which stand for an unknown
// unit or a missing number, fall below the least and are refused. As an example, 118 pixels to the
// centimetre times 2.54 make 299.72 to the inch.
std::optional<PhotoMarks::Resolution> resolution(double x, double y, double units_per_inch) {
    constexpr double least = 10, most = 20'000;
    x *= units_per_inch;
    y *= units_per_inch;
    if (!(x >= least && x <= most && y >= least && y <= most)) return std::nullopt;
    return PhotoMarks::Resolution{x, y};
}

// A TIFF file, or the part of a JPEG that looks like one.
PhotoMarks read_tiff(ByteView data) {
    PhotoMarks marks;
    const std::string_view order = as_text(data.first(std::min<std::size_t>(data.size(), 2)));
    if (order != "II" && order != "MM") return marks;
    const Reader reader(data, order == "MM");
    const std::size_t directory = reader.number(4, 4);
    // A ratio doesn't fit into its entry, which holds the offset of two 4-byte numbers instead:
    // 3000 and 10 give 300. A divisor of 0 gives 0, which resolution() refuses.
    const auto ratio = [&](std::size_t entry) {
        const std::size_t at = reader.number(entry + 8, 4);
        const double divisor = reader.number(at + 4, 4);
        return divisor == 0 ? 0 : reader.number(at, 4) / divisor;
    };
    // Inches are the unit when the file names none.
    double x = 0, y = 0, units_per_inch = 1;
    for (std::uint32_t i = 0; i < reader.number(directory, 2); ++i) {
        // Entries of 12 bytes follow the 2-byte count: tag at 0, type at 2, number of values at 4,
        // value or offset at 8.
        const std::size_t entry = directory + 2 + std::size_t{12} * i;
        const std::uint32_t value = reader.number(entry + 8, 2);
        switch (reader.number(entry, 2)) {
            case 0x112:
                if (value >= 1 && value <= 8) marks.orientation = static_cast<int>(value);
                break;
            case 0x11A:
                x = ratio(entry);
                break;
            case 0x11B:
                y = ratio(entry);
                break;
            case 0x8825:  // where the entries of the place begin
                // An empty directory doesn't count as a place.
                marks.tells_place = reader.number(reader.number(entry + 8, 4), 2) > 0;
                break;
            case 0x128:
                units_per_inch = value == 3 ? 2.54 : value == 2 ? 1 : 0;
                break;
            default:
                break;
        }
    }
    // Only after the loop, because the entry with the unit can come behind those with the numbers.
    marks.resolution = resolution(x, y, units_per_inch);
    return marks;
}

// A part of a photo's file besides the picture itself.
struct Segment {
    std::uint32_t kind = 0;
    std::size_t begin = 0, end = 0;
    ByteView content;
};

constexpr std::uint32_t notes = 0xE1;  // Exif and XMP

bool is_jpeg2000(ByteView file) {
    // The length is given because the text begins with zero bytes, which would otherwise end it at
    // once.
    return as_text(file).substr(0, 8) == std::string_view("\0\0\0\x0CjP  ", 8);
}

// Those with notes of a JPEG 2000 file.
std::vector<Segment> boxes_of(ByteView file) {
    std::vector<Segment> boxes;
    const Reader reader(file, true);
    for (std::size_t at = 0; at + 8 <= file.size();) {
        const std::size_t size = reader.number(at, 4);
        if (size < 8 || size > file.size() - at) break;  // the picture, up to the end
        const std::string_view kind = as_text(file.subspan(at + 4, 4));
        // Filed under the same kind as the notes of a JPEG, so that read_jpeg and without_notes
        // treat them alike.
        if (kind == "uuid" || kind == "xml " || kind == "uinf")
            boxes.push_back({notes, at, at + size, file.subspan(at + 8, size - 8)});
        at += size;
    }
    return boxes;
}

std::vector<Segment> segments_of(ByteView file) {
    if (is_jpeg2000(file)) return boxes_of(file);
    std::vector<Segment> segments;
    const Reader reader(file, true);
    // Starts behind the two bytes that open a JPEG. The size counts its own two bytes but not the
    // marker: at 2 with a size of 16, the content is the 14 bytes from 6 on, and the next segment
    // begins at 20.
    for (std::size_t at = 2; reader.number(at, 1) == 0xFF;) {
        const std::uint32_t kind = reader.number(at + 1, 1);
        const std::size_t size = reader.number(at + 2, 2);
        // A size of 2 or more proves that its bytes lie within the file, so the subtraction can't
        // go below 0.
        const bool is_picture = kind == 0xDA || size < 2 || size > file.size() - at - 2;
        if (is_picture) break;
        segments.push_back({kind, at, at + 2 + size, file.subspan(at + 4, size - 2)});
        at += 2 + size;
    }
    return segments;
}

PhotoMarks read_jpeg(ByteView file) {
    PhotoMarks marks;
    for (const Segment& segment : segments_of(file)) {
        const ByteView part = segment.content;
        const std::string_view text = as_text(part);
        if (segment.kind == 0xE0 && text.starts_with("JFIF") && part.size() >= 12) {
            const Reader reader(part, true);
            const std::uint32_t unit = reader.number(7, 1);
            // A unit of 1 is the inch and 2 the centimetre. With others the two numbers give only
            // the shape of the pixels, and the factor 0 has them refused.
            marks.resolution = resolution(reader.number(8, 2), reader.number(10, 2),
                                          unit == 1   ? 1
                                          : unit == 2 ? 2.54
                                                      : 0);
        }
        if (segment.kind != notes) continue;
        // XMP is plain text, so the name of the property is enough.
        marks.tells_place |= text.find("GPSLatitude") != text.npos;
        // The length of what stands before the TIFF data: "Exif" and two zero bytes in a JPEG, or
        // the 16-byte identifier of a uuid box in a JPEG 2000 file.
        const std::size_t head = text.starts_with("Exif")          ? 6
                                 : text.starts_with("JpgTiffExif") ? 16
                                                                   : 0;
        if (head == 0) continue;
        const ByteView noted = part.subspan(std::min(part.size(), head));
        const PhotoMarks camera = read_tiff(noted);
        marks.orientation = camera.orientation;
        marks.tells_place |= camera.tells_place;
        // A resolution found before, as in the JFIF segment, goes first.
        if (!marks.resolution) marks.resolution = camera.resolution;
        // The small copy can have notes of its own.
        const std::size_t copy = as_text(noted).find("\xFF\xD8\xFF");
        // Each nested call gets a shorter part of the data, so this ends.
        if (copy != text.npos) marks.tells_place |= read_jpeg(noted.subspan(copy)).tells_place;
    }
    return marks;
}

PhotoMarks read_png(ByteView file) {
    PhotoMarks marks;
    const Reader reader(file, true);
    // Chunks follow the 8-byte signature: length, kind, content and checksum, which makes 12 bytes
    // besides the content.
    for (std::size_t at = 8; at + 12 <= file.size();) {
        const std::string_view kind = as_text(file.subspan(at + 4, 4));
        if (kind == "IDAT") break;
        // A unit of 1 is the metre: 11811 pixels to the metre times 0.0254 make 300 to the inch,
        // nearly.
        if (kind == "pHYs" && reader.number(at + 16, 1) == 1) {
            marks.resolution =
                resolution(reader.number(at + 8, 4), reader.number(at + 12, 4), 0.0254);
        }
        at += std::size_t{12} + reader.number(at, 4);
    }
    return marks;
}

}  // namespace

PhotoMarks read_photo_marks(ByteView file) {
    const std::string_view text = as_text(file);
    if (text.starts_with("\xFF\xD8") || is_jpeg2000(file)) return read_jpeg(file);
    if (text.starts_with("\x89PNG")) return read_png(file);
    // Data that starts with neither byte order comes back with the default marks.
    return read_tiff(file);
}

// Copies the stretches between the segments to be dropped, then everything behind the last of
// them, the picture data included. `copied` is where the next stretch begins. It stays 0 only when
// nothing was dropped, since a segment can't end at 0.
std::optional<Bytes> without_notes(ByteView photo) {
    constexpr std::uint32_t of_programs = 0xED, comment = 0xFE;
    Bytes out;
    std::size_t copied = 0;
    for (const Segment& segment : segments_of(photo)) {
        if (segment.kind != notes && segment.kind != of_programs && segment.kind != comment)
            continue;
        append(out, photo.subspan(copied, segment.begin - copied));
        copied = segment.end;
    }
    if (copied == 0) return std::nullopt;
    append(out, photo.subspan(copied));
    return out;
}

}  // namespace orvan::images
