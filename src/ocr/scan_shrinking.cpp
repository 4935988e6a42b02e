#include "scan_shrinking.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/shrinking.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::ocr {

namespace {

constexpr int jpeg_quality = 85;

// What the content paints, also within its forms.
void collect_pictures(std::string_view content, QPDFObjectHandle resources, bool is_form,
                      std::vector<QPDFObjectHandle>& pictures) {
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        if (operation.name != "Do" || operation.operands.empty()) return true;
        QPDFObjectHandle object =
            pdfobj::resource(resources, "/XObject", operation.operands.front());
        if (object.isImage(false)) {
            pictures.push_back(object);
        } else if (Bytes form; !is_form && object.isFormXObject() &&
                               pdfobj::append_decoded_data(form, object)) {
            collect_pictures(as_text(form), object.getDict().getKey("/Resources"), true, pictures);
        }
        return true;
    });
}

void replace(QPDFObjectHandle picture, pdfobj::PackedStream shrunk) {
    pdfobj::store_filters(shrunk.entries, shrunk.filters);
    QPDFObjectHandle entries = QPDFObjectHandle::newDictionary(shrunk.entries);
    picture.replaceDict(entries);
    picture.replaceStreamData(std::string(as_text(shrunk.data)), entries.getKey("/Filter"),
                              entries.getKey("/DecodeParms"));
}

}  // namespace

void shrink_scan(QPDFObjectHandle page, float dpi) {
    std::vector<QPDFObjectHandle> pictures;
    collect_pictures(pdfobj::page_content(page).text, pdfobj::inherited(page, "/Resources"), false,
                     pictures);
    if (pictures.size() != 1) return;
    const auto stored = pdfobj::read_stream(pictures.front());
    const auto size = stored ? pdfobj::pixel_size(stored->entries) : std::nullopt;
    if (!size || pdfobj::is_bilevel(stored->entries) ||
        !pdfobj::entry(stored->entries, "/SMask").isNull() ||
        !pdfobj::entry(stored->entries, "/Mask").isNull()) {
        return;
    }
    // Scans fill their page, before it is turned.
    const Rect box = pdfobj::visible_box(page);
    const double present = std::max(size->width / std::max(box.width() / 72, 0.01),
                                    size->height / std::max(box.height() / 72, 0.01));
    constexpr double tolerance = 1.15;
    if (present <= tolerance * dpi) return;
    const auto reduced = [&](std::uint32_t length) {
        return static_cast<std::uint32_t>(std::max(1.0, std::round(length * dpi / present)));
    };
    auto shrunk = pdfobj::shrink_image(
        *stored, {{reduced(size->width), reduced(size->height)}, jpeg_quality});
    if (shrunk) replace(pictures.front(), std::move(*shrunk));
}

}  // namespace orvan::ocr
