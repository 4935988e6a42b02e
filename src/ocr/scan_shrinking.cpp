/*
 * Reduces the resolution of the widest picture on a page. A survey of the page tells how large
 * each picture is shown, from which the present pixels to the inch follow. If these clearly exceed
 * the wanted number, the picture is packed again with fewer pixels and stored in its old object,
 * so that whatever refers to it stays valid.
 */
#include "scan_shrinking.h"

#include <algorithm>
#include <cmath>

#include "pdfobj/pictures/shrinking.h"
#include "pdfobj/usage.h"

namespace orvan::ocr {

namespace {

constexpr int jpeg_quality = 85;

void replace(QPDFObjectHandle picture, pdfobj::PackedStream shrunk) {
    // Has to come before the dictionary is made, from which the filters are read again below.
    pdfobj::store_filters(shrunk.entries, shrunk.filters);
    QPDFObjectHandle entries = QPDFObjectHandle::newDictionary(shrunk.entries);
    picture.replaceDict(entries);
    picture.replaceStreamData(std::string(as_text(shrunk.data)), entries.getKey("/Filter"),
                              entries.getKey("/DecodeParms"));
}

}  // namespace

void shrink_scan(const pdfobj::Document& document, QPDFObjectHandle page, float dpi) {
    pdfobj::Usage usage;
    pdfobj::UsageSurvey(usage).add_page(page);
    // Annotations may have small ones.
    const auto largest = std::ranges::max_element(
        usage.images, {}, [](const auto& image) { return image.second.largest.width; });
    if (largest == usage.images.end()) return;
    const Size place = largest->second.largest;
    QPDFObjectHandle picture = document.object({largest->first, 0});
    if (!picture.isStream()) return;
    const auto stored = pdfobj::read_stream(picture);
    const auto size = stored ? pdfobj::pixel_size(stored->entries) : std::nullopt;
    if (!size || pdfobj::is_bilevel(stored->entries) ||
        !pdfobj::entry(stored->entries, "/SMask").isNull() ||
        !pdfobj::entry(stored->entries, "/Mask").isNull()) {
        return;
    }
    // The denser direction counts, and the 0.01 inch keeps a picture without extent from dividing
    // by zero. 2480 pixels across 595 points are about 300 to the inch; for a dpi of 150, reduced
    // gives 1240.
    const double present = std::max(size->width / std::max(place.width / 72, 0.01),
                                    size->height / std::max(place.height / 72, 0.01));
    // Up to 15 percent too many pixels are left alone: for 150 dpi, anything up to 172.5.
    constexpr double tolerance = 1.15;
    if (present <= tolerance * dpi) return;
    const auto reduced = [&](std::uint32_t length) {
        return static_cast<std::uint32_t>(std::max(1.0, std::round(length * dpi / present)));
    };
    auto shrunk = pdfobj::shrink_image(
        *stored, {{reduced(size->width), reduced(size->height)}, jpeg_quality});
    if (shrunk) replace(picture, std::move(*shrunk));
}

}  // namespace orvan::ocr
