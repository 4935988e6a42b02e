/*
 * Removes what lies under marks from the images of a page and from their masks. treat() maps the
 * marks into pixels, lets cover() change the samples of the image and then of its /SMask and
 * /Mask, and stores new streams, unless nothing needed hiding or the image has to go as a whole.
 * cover() prefers the samples as they are stored, then changes a JPEG in the marked areas, and as
 * a last resort replaces the image by a JPEG of how it looks.
 */
#include "image_blanking.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/forked_server.h"
#include "base/images/changed_jpeg.h"
#include "base/images/jpeg.h"
#include "decoded_pictures.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/pictures/stored_samples.h"

namespace orvan::pdf {

namespace {

using pdfobj::PixelRect;

// What a mark touches of an image, widened to whole pixels: a row each where the image was turned a
// little, as crooked scans are put straight.
std::vector<PixelRect> pixels_under(const Rect& mark, const Matrix& to_image,
                                    const pdfobj::PixelSize& size) {
    std::array<Point, 4> corners{Point{mark.left, mark.bottom}, Point{mark.right, mark.bottom},
                                 Point{mark.right, mark.top}, Point{mark.left, mark.top}};
    for (Point& corner : corners) {
        const Point part = to_image.apply(corner);
        // The unit square counts upwards and pixel rows downwards: a corner at 0.75 in an image
        // 200 high lies at row 50.
        corner = {part.x * size.width, (1 - part.y) * size.height};
    }
    // Marks may reach beyond the image. The place is limited before the cast, as a negative one
    // has no unsigned value.
    const auto pixel = [](double place, std::uint32_t length) {
        return static_cast<std::uint32_t>(std::clamp(place, 0.0, static_cast<double>(length)));
    };
    // Of what lies between two heights.
    const auto rect_between = [&](double top, double bottom) {
        // Starts inside out, so when the mark does not touch this band, left stays beyond right
        // and the rect is dropped below.
        double left = size.width, right = 0;
        const auto add = [&](double x) {
            left = std::min(left, x);
            right = std::max(right, x);
        };
        // Within a band the four-sided shape is widest either at one of its corners or where a
        // side crosses the top or bottom of the band, so these places are enough.
        for (std::size_t i = 0; i < 4; ++i) {
            const Point& from = corners[i];
            const Point& to = corners[(i + 1) % 4];
            if (from.y >= top && from.y <= bottom) add(from.x);
            for (const double height : {top, bottom}) {
                // A level side has both ends on the same side of the height and never counts as
                // crossing, which keeps the division below from having a zero divisor.
                const bool crosses = (from.y < height) != (to.y < height);
                if (crosses) {
                    // A side from (10, 0) to (20, 40) crosses height 10 at 10 + 10 * 10 / 40 =
                    // 12.5, which as a left edge is widened to 12.
                    add(from.x + (to.x - from.x) * (height - from.y) / (to.y - from.y));
                }
            }
        }
        return PixelRect{pixel(std::floor(left), size.width), pixel(top, size.height),
                         pixel(std::ceil(right), size.width), pixel(bottom, size.height)};
    };
    const auto [lowest, highest] = std::ranges::minmax(corners, {}, &Point::y);
    const double top = std::clamp(std::floor(lowest.y), 0.0, 1.0 * size.height);
    const double bottom = std::clamp(std::ceil(highest.y), 0.0, 1.0 * size.height);
    // Also true for quarter turns, where only b and c are set. The mark is then a plain rectangle
    // in the image, and one step takes its full height.
    const bool is_upright =
        (to_image.b == 0 && to_image.c == 0) || (to_image.a == 0 && to_image.d == 0);
    std::vector<PixelRect> rects;
    const double step = is_upright ? bottom - top : 1;
    for (double y = top; y < bottom; y += step) {
        const PixelRect rect = rect_between(y, y + step);
        if (rect.left < rect.right) rects.push_back(rect);
    }
    return rects;
}

struct MarkedPixels {
    std::vector<PixelRect> rects;
    bool are_all = false;  // one mark covers the whole image
};

MarkedPixels marked_pixels(const Boxes& marks, const Matrix& matrix,
                           const pdfobj::PixelSize& size) {
    MarkedPixels pixels;
    const std::optional<Matrix> to_image = pdfobj::inverse_of(matrix);
    // A matrix without an inverse gives no rects, and treat() answers that by letting the image go
    // as a whole.
    if (!to_image) return pixels;
    for (const Rect& mark : marks) {
        // Counted for each mark by itself. Its rects do not overlap, but those of two marks may:
        // two that cover the same half of the image would otherwise add up to all of it.
        std::uint64_t count = 0;
        for (const PixelRect& rect : pixels_under(mark, *to_image, size)) {
            count += std::uint64_t{rect.right - rect.left} * (rect.bottom - rect.top);
            pixels.rects.push_back(rect);
        }
        pixels.are_all |= count == std::uint64_t{size.width} * size.height;
    }
    return pixels;
}

// Stencil masks have one bit per sample, even when they don't state a depth.
bool has_one_bit(const pdfobj::PackedStream& image) {
    QPDFObjectHandle stencil = pdfobj::entry(image.entries, "/ImageMask");
    QPDFObjectHandle depth = pdfobj::entry(image.entries, "/BitsPerComponent");
    return (stencil.isBool() && stencil.getBoolValue()) || pdfobj::number_of(depth) == 1;
}

// What takes the place of samples. Soft masks are light where the image is to be seen.
enum class Shade : std::uint8_t { Dark, Light, Neighbours, Sides };

QPDFObjectHandle store(const pdfobj::Document& document, pdfobj::PackedStream image) {
    for (const char* key :
         {"/Metadata", "/Alternates", "/PieceInfo", "/Measure", "/PtData", "/Name", "/OPI"})
        image.entries.erase(key);  // may hold what the picture showed
    pdfobj::store_filters(image.entries, image.filters);
    QPDFObjectHandle stream = QPDFObjectHandle::newStream(&document.qpdf());
    stream.replaceDict(QPDFObjectHandle::newDictionary(image.entries));
    QPDFObjectHandle dictionary = stream.getDict();
    // The data is already packed. The filters, written into the entries above, are handed over
    // with it, so that the stream goes on saying how to unpack it.
    stream.replaceStreamData(std::string(as_text(image.data)), dictionary.getKey("/Filter"),
                             dictionary.getKey("/DecodeParms"));
    return stream;
}

// Photos are rarely stored in such formats for every last bit.
void store_seen(pdfobj::PackedStream& image, const pdfobj::StoredSamples& seen) {
    const auto [width, height] = seen.size;
    image.data = images::encode_jpeg(
        {width, height, seen.channels, std::size_t{width} * seen.channels, seen.rows.data()},
        {.quality = 95});
    image.filters = {pdfobj::make_filter("/DCTDecode")};
    image.entries["/Width"] = QPDFObjectHandle::newInteger(width);
    image.entries["/Height"] = QPDFObjectHandle::newInteger(height);
    image.entries["/BitsPerComponent"] = QPDFObjectHandle::newInteger(8);
    image.entries["/ColorSpace"] =
        QPDFObjectHandle::newName(seen.channels == 1 ? "/DeviceGray" : "/DeviceRGB");
    // These speak of the samples that were replaced and would change how the new ones are shown.
    for (const char* key : {"/Decode", "/SMaskInData"})
        image.entries.erase(key);
}

// The colour of something that a mark just covers is to be seen nowhere else.
std::vector<PixelRect> with_surroundings(std::vector<PixelRect> rects, pdfobj::PixelSize size) {
    for (PixelRect& rect : rects) {
        // One pixel wider on each side, within the image: 3 to 7 becomes 2 to 8, while a left edge
        // at 0 stays there, since the numbers are unsigned and would wrap.
        rect = {rect.left - std::min(rect.left, 1u), rect.top - std::min(rect.top, 1u),
                std::min(rect.right + 1, size.width), std::min(rect.bottom + 1, size.height)};
    }
    return rects;
}

// Colours the parts, and answers whether they had anything to hide: where one colour lies all
// around a mark, it `may_stay`, and beyond a crop whatever differs from the edge by no more than
// `noise`.
bool fill(pdfobj::StoredSamples& samples, const std::vector<PixelRect>& rects, Shade shade,
          std::vector<std::uint32_t> darkest, bool may_stay, int noise) {
    if (shade == Shade::Neighbours) {
        // The edges are spread first and the result is then compared with the old samples. With a
        // noise of 24, a sample that went from 100 to 124 counts as unchanged, and one that went
        // to 125 does not.
        const Bytes before = samples.rows;
        samples.spread_edges_over(rects);
        const auto is_same = [&](int one, int other) { return std::abs(one - other) <= noise; };
        return !std::ranges::equal(before, samples.rows, is_same);
    }
    if (shade == Shade::Sides) {
        for (const PixelRect& rect : rects)
            samples.fill_like_sides(rect);
        return true;
    }
    if (may_stay && samples.are_plain(with_surroundings(rects, samples.size))) return false;
    if (shade == Shade::Light) {
        // Turns each value around within its depth: with 8 bits 0 becomes 255, with 1 bit it
        // becomes 1.
        for (std::uint32_t& sample : darkest)
            sample = (1u << samples.bits) - 1 - sample;
    }
    for (const PixelRect& rect : rects)
        samples.fill(rect, darkest);
    return true;
}

}  // namespace

// The new samples are put into `picture` only on the ways to Done and Redrawn; Needless and
// Impossible return before that. `original` is the stream that `picture` was read from, for the
// decoders that need the stream itself.
ImageBlanking::Cover ImageBlanking::cover(pdfobj::PackedStream& picture, QPDFObjectHandle original,
                                          const Matrix& matrix, bool may_stay,
                                          bool is_soft_mask) const {
    const auto size = pdfobj::pixel_size(picture.entries);
    if (!size) return Cover::Impossible;
    const Shade shade = filling_ == Filling::Edge    ? Shade::Neighbours
                        : filling_ == Filling::Paper ? Shade::Sides
                        : is_soft_mask               ? Shade::Light
                                                     : Shade::Dark;
    std::vector<PixelRect> rects = marked_pixels(marks_, matrix, *size).rects;
    std::optional<pdfobj::StoredSamples> samples = pdfobj::stored_samples(picture, *size);
    if (!samples) samples = read_fax_samples(original);
    if (samples) {
        // These samples are compared exactly, with a noise of 0, unlike decoded ones further down.
        if (!fill(*samples, rects, shade, pdfobj::darkest_pixel(picture, *samples), may_stay, 0))
            return Cover::Needless;
        pdfobj::pack_samples(picture, std::move(*samples));
        return Cover::Done;
    }
    std::optional<pdfobj::Picture> jpeg = pdfobj::decode_picture(picture, *size);
    // The rects were worked out for the size in the dictionary, so a JPEG is changed in place only
    // when its own size agrees. Otherwise it is redrawn like other formats.
    const bool is_jpeg = jpeg && jpeg->from_jpeg && jpeg->samples.width == size->width &&
                         jpeg->samples.height == size->height;
    // Other formats can't be changed in part: then the image becomes what viewers see of it.
    std::optional<Image> pixels =
        is_jpeg ? std::optional(std::move(jpeg->samples)) : decode_as_seen(original);
    if (!pixels) return Cover::Impossible;
    const pdfobj::PixelSize seen{pixels->width, pixels->height};
    // What was decoded may have another size than the dictionary says, and the marks are then
    // mapped again to those pixels.
    if (seen != *size) rects = marked_pixels(marks_, matrix, seen).rects;
    samples = {seen, pixels->channels, 8, std::move(pixels->pixels)};
    constexpr int noise = 24;  // of what a JPEG was filled with before
    // The new vector holds a 0 for each channel, which fill() turns into 255 for a light shade.
    if (!fill(*samples, rects, shade, std::vector<std::uint32_t>(samples->channels), may_stay,
              noise))
        return Cover::Needless;
    if (!is_jpeg) {
        store_seen(picture, *samples);
        return Cover::Redrawn;
    }
    // The samples were moved out for filling and have to go back, as the JPEG is changed from its
    // old data, the new pixels and the areas together.
    pixels->pixels = std::move(samples->rows);
    std::vector<images::ChangedArea> areas;
    for (const PixelRect& rect : rects)
        areas.push_back({rect.left, rect.top, rect.right, rect.bottom});
    picture.data =
        images::change_jpeg(pdfobj::unpack(picture, pdfobj::Predictor::Keep)->data, *pixels, areas);
    // The new data is a bare JPEG, so the whole list of filters is replaced, along with any that
    // were wrapped around the old one.
    picture.filters = {pdfobj::make_filter("/DCTDecode")};
    return Cover::Done;
}

ImageVerdict ImageBlanking::treat(const MarkedImage& marked) const {
    if (!QPDFObjectHandle(marked.image).isStream()) return {};
    std::optional<pdfobj::PackedStream> image = pdfobj::read_stream(marked.image);
    const auto size = image ? pdfobj::pixel_size(image->entries) : std::nullopt;
    if (!size) return {};
    const auto [rects, are_all] = marked_pixels(marks_, marked.matrix, *size);
    // Plain parts may stay only under black filling, and only when the image reaches beyond the
    // marks.
    const bool may_stay =
        filling_ == Filling::Black && !lies_within(marked.matrix.bounds({0, 0, 1, 1}), marks_);
    // An empty verdict means that the whole image goes: no pixel could be marked, or all are
    // covered and none may stay.
    if (rects.empty() || (are_all && !may_stay)) return {};
    // In 64 bits, as the product may not fit into 32. An image of 10000 by 10000 asks for 75 MB
    // with one bit per pixel, and for 2.4 GB otherwise.
    const std::uint64_t pixels = std::uint64_t{size->width} * size->height;
    // Large plans are unpacked, changed, and packed in two ways.
    ForkedServer::allow_memory(6 * (has_one_bit(*image) ? pixels / 8 : pixels * 4));
    Cover done = cover(*image, marked.image, marked.matrix, may_stay, false);
    bool is_plain = done == Cover::Needless, is_redrawn = done == Cover::Redrawn;
    // Settled before the masks are treated, so it depends on the image's own samples: fully
    // covered, with something to hide.
    const bool has_gone = are_all && !is_plain;
    // What shines through can have the shape of what was there.
    for (const char* key : {"/SMask", "/Mask"}) {
        QPDFObjectHandle stream = pdfobj::entry(image->entries, key);
        // /Mask can also be an array of colours, which has no samples to cover. After a failure
        // the rest is not worth treating, as the image goes anyway.
        if (!stream.isStream() || done == Cover::Impossible) continue;
        std::optional<pdfobj::PackedStream> mask = pdfobj::read_stream(stream);
        if (!mask) return {};
        const bool is_soft = std::string_view(key) == "/SMask";
        // A mask fills the same unit square as its image, so the same matrix serves, while cover()
        // takes the pixel size from the mask itself.
        done = cover(*mask, stream, marked.matrix, may_stay, is_soft);
        is_plain &= done == Cover::Needless;
        is_redrawn |= done == Cover::Redrawn;
        // Has to come before the image is stored below, since its new dictionary is made from
        // these entries.
        image->entries[key] = store(document_, std::move(*mask));
    }
    // Asked first: when neither the image nor a mask had anything to hide, the streams just made
    // are left unused and the original stays.
    if (is_plain) return {std::nullopt, true};
    if (done == Cover::Impossible || has_gone) return {};
    return {store(document_, std::move(*image)), false, is_redrawn};
}

}  // namespace orvan::pdf
