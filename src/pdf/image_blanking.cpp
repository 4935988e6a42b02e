#include "image_blanking.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/forked_server.h"
#include "base/images/changed_jpeg.h"
#include "base/images/jpeg.h"
#include "fax_image.h"
#include "jpeg2000.h"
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
        corner = {part.x * size.width, (1 - part.y) * size.height};
    }
    const auto pixel = [](double place, std::uint32_t length) {
        return static_cast<std::uint32_t>(std::clamp(place, 0.0, static_cast<double>(length)));
    };
    // Of what lies between two heights.
    const auto rect_between = [&](double top, double bottom) {
        double left = size.width, right = 0;
        const auto add = [&](double x) {
            left = std::min(left, x);
            right = std::max(right, x);
        };
        for (std::size_t i = 0; i < 4; ++i) {
            const Point& from = corners[i];
            const Point& to = corners[(i + 1) % 4];
            if (from.y >= top && from.y <= bottom) add(from.x);
            for (const double height : {top, bottom}) {
                const bool crosses = (from.y < height) != (to.y < height);
                if (crosses) {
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
    if (!to_image) return pixels;
    for (const Rect& mark : marks) {
        std::uint64_t count = 0;
        for (const PixelRect& rect : pixels_under(mark, *to_image, size)) {
            count += std::uint64_t{rect.right - rect.left} * (rect.bottom - rect.top);
            pixels.rects.push_back(rect);
        }
        pixels.are_all |= count == std::uint64_t{size.width} * size.height;
    }
    return pixels;
}

bool has_plain_decoding(QPDFObjectHandle decode) {
    if (decode.isNull()) return true;
    if (!decode.isArray() || decode.getArrayNItems() == 0 || decode.getArrayNItems() % 2 != 0) {
        return false;
    }
    for (int i = 0; i < decode.getArrayNItems(); ++i) {
        if (pdfobj::number_of(decode.getArrayItem(i)) != i % 2) return false;
    }
    return true;
}

bool has_one_bit(const pdfobj::PackedStream& image) {
    QPDFObjectHandle stencil = pdfobj::entry(image.entries, "/ImageMask");
    QPDFObjectHandle depth = pdfobj::entry(image.entries, "/BitsPerComponent");
    return (stencil.isBool() && stencil.getBoolValue()) || pdfobj::number_of(depth) == 1;
}

// Why a copy would not look like the image beside the marks; empty when it would.
std::string reason_against(const pdfobj::PackedStream& image) {
    if (!has_one_bit(image) && !has_plain_decoding(pdfobj::entry(image.entries, "/Decode"))) {
        return "An image on this page carries a /Decode array that remaps its samples, so blanking "
               "one would paint white where black was meant.";
    }
    for (const pdfobj::StreamFilter& filter : image.filters) {
        QPDFObjectHandle name = filter.name;
        if (name.isNameAndEquals("/JPXDecode")) {
            return "An image on this page is JPXDecode (JPEG 2000). Blanking part of it would mean "
                   "re-encoding the whole image as JPEG, throwing away the fidelity that format "
                   "was chosen for.";
        }
        if (!name.isNameAndEquals("/DCTDecode")) continue;
        QPDFObjectHandle space = pdfobj::entry(image.entries, "/ColorSpace");
        if (space.isArray() && space.getArrayNItems() > 0) space = space.getArrayItem(0);
        const std::string family = space.isName() ? space.getName().substr(1) : "Unknown";
        constexpr std::string_view usable[] = {"DeviceGray", "DeviceRGB", "CalGray", "CalRGB",
                                               "ICCBased"};
        if (std::ranges::find(usable, family) == std::end(usable)) {
            return "An image on this page is " + family +
                   ", and putting a blanked copy back would convert it to RGB — a colour change, "
                   "not a redaction.";
        }
    }
    return {};
}

// What takes the place of samples. Soft masks are light where the image is to be seen.
enum class Shade : std::uint8_t { Dark, Light, Neighbours, Sides };

void cover(pdfobj::StoredSamples& samples, const std::vector<PixelRect>& rects, Shade shade,
           std::vector<std::uint32_t> darkest) {
    if (shade == Shade::Neighbours) return samples.spread_edges_over(rects);
    if (shade == Shade::Sides) {
        for (const PixelRect& rect : rects)
            samples.fill_like_sides(rect);
        return;
    }
    if (shade == Shade::Light) {
        for (std::uint32_t& sample : darkest)
            sample = (1u << samples.bits) - 1 - sample;
    }
    for (const PixelRect& rect : rects)
        samples.fill(rect, darkest);
}

bool cover_jpeg(pdfobj::PackedStream& image, pdfobj::PixelSize size,
                const std::vector<PixelRect>& rects, Shade shade) {
    std::optional<pdfobj::Picture> picture = pdfobj::decode_picture(image, size);
    if (!picture || !picture->from_jpeg) return false;
    Image& pixels = picture->samples;
    if (pixels.width != size.width || pixels.height != size.height) return false;
    pdfobj::StoredSamples samples{size, pixels.channels, 8, std::move(pixels.pixels)};
    cover(samples, rects, shade, std::vector<std::uint32_t>(samples.channels));
    pixels.pixels = std::move(samples.rows);
    std::vector<images::ChangedArea> areas;
    for (const PixelRect& rect : rects)
        areas.push_back({rect.left, rect.top, rect.right, rect.bottom});
    image.data =
        images::change_jpeg(pdfobj::unpack(image, pdfobj::Predictor::Keep)->data, pixels, areas);
    image.filters = {pdfobj::make_filter("/DCTDecode")};
    return true;
}

// False when the samples can't be read.
bool cover(pdfobj::PackedStream& image, pdfobj::PixelSize size, const std::vector<PixelRect>& rects,
           Shade shade) {
    std::optional<pdfobj::StoredSamples> samples = pdfobj::stored_samples(image, size);
    if (!samples) samples = read_fax_samples(image, size);
    if (!samples) return cover_jpeg(image, size, rects, shade);
    cover(*samples, rects, shade, pdfobj::darkest_pixel(image, *samples));
    pdfobj::pack_samples(image, std::move(*samples));
    return true;
}

QPDFObjectHandle store(const pdfobj::Document& document, pdfobj::PackedStream image) {
    for (const char* key :
         {"/Metadata", "/Alternates", "/PieceInfo", "/Measure", "/PtData", "/Name", "/OPI"})
        image.entries.erase(key);  // may hold what the picture showed
    pdfobj::store_filters(image.entries, image.filters);
    QPDFObjectHandle stream = QPDFObjectHandle::newStream(&document.qpdf());
    stream.replaceDict(QPDFObjectHandle::newDictionary(image.entries));
    QPDFObjectHandle dictionary = stream.getDict();
    stream.replaceStreamData(std::string(as_text(image.data)), dictionary.getKey("/Filter"),
                             dictionary.getKey("/DecodeParms"));
    return stream;
}

// What viewers see in a JPEG 2000 picture, as a fine JPEG, which can be changed in part.
void replace_jpeg2000(pdfobj::PackedStream& image, pdfobj::PixelSize size) {
    if (image.filters.empty() || !image.filters.back().name.isNameAndEquals("/JPXDecode")) return;
    const auto picture = pdfobj::decode_picture(image, size, decode_jpeg2000);
    if (!picture) return;
    const Image& samples = picture->samples;
    image.data =
        images::encode_jpeg({samples.width, samples.height, samples.channels,
                             std::size_t{samples.width} * samples.channels, samples.pixels.data()},
                            {.quality = 95});
    image.filters = {pdfobj::make_filter("/DCTDecode")};
    image.entries["/BitsPerComponent"] = QPDFObjectHandle::newInteger(8);
    image.entries.erase("/Decode");  // it does not count for these pictures
}

}  // namespace

std::optional<std::string> ImageBlanking::blank(pdfobj::PackedStream& picture,
                                                const MarkedImage& marked,
                                                bool is_soft_mask) const {
    const auto size = pdfobj::pixel_size(picture.entries);
    if (!size) return "";
    if (marked.has_to_stay) {
        replace_jpeg2000(picture, *size);
    } else if (std::string reason = reason_against(picture); !reason.empty()) {
        return reason;
    }
    const Shade shade = filling_ == Filling::Edge    ? Shade::Neighbours
                        : filling_ == Filling::Paper ? Shade::Sides
                        : is_soft_mask               ? Shade::Light
                                                     : Shade::Dark;
    const std::vector<PixelRect> rects = marked_pixels(marks_, marked.matrix, *size).rects;
    return cover(picture, *size, rects, shade) ? std::nullopt : std::optional<std::string>("");
}

ImageVerdict ImageBlanking::treat(const MarkedImage& marked) const {
    if (!QPDFObjectHandle(marked.image).isStream()) return {};
    std::optional<pdfobj::PackedStream> image = pdfobj::read_stream(marked.image);
    const auto size = image ? pdfobj::pixel_size(image->entries) : std::nullopt;
    if (!size) return {};
    const auto [rects, are_all] = marked_pixels(marks_, marked.matrix, *size);
    if (rects.empty() || are_all) return {};
    const std::uint64_t pixels = std::uint64_t{size->width} * size->height;
    // Large plans are unpacked, changed, and packed in two ways.
    ForkedServer::allow_memory(6 * (has_one_bit(*image) ? pixels / 8 : pixels * 4));
    if (auto reason = blank(*image, marked, false)) return {std::nullopt, std::move(*reason)};
    // What shines through can have the shape of what was there.
    for (const char* key : {"/SMask", "/Mask"}) {
        QPDFObjectHandle stream = pdfobj::entry(image->entries, key);
        if (!stream.isStream()) continue;
        std::optional<pdfobj::PackedStream> mask = pdfobj::read_stream(stream);
        if (!mask) return {};
        const bool is_soft = std::string_view(key) == "/SMask";
        if (auto reason = blank(*mask, marked, is_soft)) return {std::nullopt, std::move(*reason)};
        image->entries[key] = store(document_, std::move(*mask));
    }
    return {store(document_, std::move(*image)), {}};
}

}  // namespace orvan::pdf
