/*
 * Makes a copy of an image with black pixels where marks lie on it, or says why that would change
 * more than the marked part. ImageBlanking::treat first asks for reasons in the dictionaries, from
 * page_reason or image_reason, then in the stored samples. After that it turns the marks into
 * pixel rectangles, decodes the picture, blackens them and encodes a new stream. The reason for a
 * page is worked out once and kept for its other images. The original stream is not changed;
 * putting the copy in its place is left to the caller.
 */
#include "image_blanking.h"

#include <algorithm>
#include <cmath>

#include "base/images/jpeg.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/pictures/png_rows.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

// Pixels from the top left; the ends are exclusive.
struct PixelRect {
    std::uint32_t left, top, right, bottom;
};

// Everything that a mark touches, widened to whole pixels.
std::vector<PixelRect> pixel_rects(const Boxes& marks, const Matrix& matrix,
                                   const pdfobj::PixelSize& size) {
    // The inverse matrix brings each mark into the unit square of the image, whose y runs upwards,
    // hence 1 - top for the first row. In an image of 200 by 100 pixels, a part from left 0.101 to
    // right 0.25 and from top 0.75 down to bottom 0.5 becomes columns 20 to 49 and rows 25 to 49.
    // The result is empty when the matrix has no inverse or no mark reaches the image.
    std::vector<PixelRect> rects;
    const std::optional<Matrix> to_image = pdfobj::inverse_of(matrix);
    if (!to_image) return rects;
    // Start edges are rounded down and end edges up, so a pixel that a mark touches in part is
    // blackened whole. Clamping comes before the cast, as a negative double must not be turned
    // into an unsigned number.
    const auto pixel = [](double part, std::uint32_t length, double (*round)(double)) {
        return static_cast<std::uint32_t>(
            std::clamp(round(part * length), 0.0, static_cast<double>(length)));
    };
    const auto down = [](double value) { return std::floor(value); };
    const auto up = [](double value) { return std::ceil(value); };
    for (const Rect& mark : marks) {
        // A rotated or skewed image gets the upright bounds of the mark in its own square, which
        // may cover more than the mark but not less.
        const Rect part = to_image->bounds(mark);
        const PixelRect rect{
            pixel(part.left, size.width, down), pixel(1 - part.top, size.height, down),
            pixel(part.right, size.width, up), pixel(1 - part.bottom, size.height, up)};
        // Marks beside the image are clamped to one of its edges, which leaves no width or height.
        if (rect.left < rect.right && rect.top < rect.bottom) rects.push_back(rect);
    }
    return rects;
}

// Sets each channel to zero, which is black in grey and RGB samples. The rectangle must lie within
// the image, as pixel_rects ensures by clamping to the size that treat compares with the decoded
// one.
void blacken(Image& image, const PixelRect& rect) {
    for (std::size_t y = rect.top; y < rect.bottom; ++y) {
        const auto row =
            image.pixels.begin() + static_cast<std::ptrdiff_t>(y * image.width * image.channels);
        std::fill(row + static_cast<std::ptrdiff_t>(std::size_t{rect.left} * image.channels),
                  row + static_cast<std::ptrdiff_t>(std::size_t{rect.right} * image.channels),
                  std::uint8_t{0});
    }
}

// Plain means absent, or pairs of 0 and 1 such as [0 1 0 1]. [1 0] inverts the samples and fails
// at its first number; [0 255] fails at its second. Empty arrays, odd lengths and items that are
// not numbers fail too.
bool has_plain_decoding(QPDFObjectHandle image) {
    QPDFObjectHandle decode = image.getKey("/Decode");
    if (decode.isNull()) return true;
    if (!decode.isArray() || decode.getArrayNItems() == 0 || decode.getArrayNItems() % 2 != 0) {
        return false;
    }
    for (int i = 0; i < decode.getArrayNItems(); ++i) {
        if (pdfobj::number_of(decode.getArrayItem(i)) != i % 2) return false;
    }
    return true;
}

// The first thing about an image that a changed copy could get wrong.
std::string image_reason(QPDFObjectHandle image) {
    if (image.hasKey("/SMask")) {
        return "An image on this page carries a soft mask (/SMask), which is a second image this "
               "pass cannot see.";
    }
    if (image.hasKey("/Mask")) {
        return "An image on this page carries a stencil mask (/Mask), which is a second image this "
               "pass cannot see.";
    }
    // The presence of the key decides, whatever its value.
    if (image.hasKey("/ImageMask")) {
        return "An image on this page is a stencil (/ImageMask), where a blanked sample means the "
               "opposite thing.";
    }
    if (image.hasKey("/OC")) {
        return "An image on this page belongs to an optional-content layer (/OC), and a "
               "replacement would carry no layer at all — content the document hides would become "
               "visible.";
    }
    if (!has_plain_decoding(image)) {
        return "An image on this page carries a /Decode array that remaps its samples, so blanking "
               "one would paint white where black was meant.";
    }
    return {};
}

// Of all images that the resources lead to, through forms too.
std::string resources_reason(QPDFObjectHandle resources) {
    // Forms may share objects or lead back to themselves; by remembering ids, each object is
    // looked at once and the search ends.
    pdfobj::ObjectSet seen;
    std::vector<QPDFObjectHandle> open{resources};
    while (!open.empty()) {
        QPDFObjectHandle objects = entry_of(open.back(), "/XObject");
        open.pop_back();
        if (!objects.isDictionary()) continue;
        for (auto& [name, object] : objects.getDictAsMap()) {
            if (!object.isStream() || !seen.insert(pdfobj::id_of(object)).second) continue;
            QPDFObjectHandle entries = object.getDict();
            QPDFObjectHandle kind = entries.getKey("/Subtype");
            // Forms are put on the list to be searched in their turn, so the depth of nesting
            // doesn't matter.
            if (kind.isNameAndEquals("/Form")) open.push_back(entries.getKey("/Resources"));
            if (!kind.isNameAndEquals("/Image")) continue;
            if (std::string reason = image_reason(entries); !reason.empty()) return reason;
        }
    }
    return {};
}

// Whether a graphics state leaves what is drawn as it is: no opacity below 1, no soft mask, no
// blending. Missing keys count as harmless, but a value that can't be read as a number is taken as
// 0, and a state that is no dictionary is refused.
bool is_opaque(QPDFObjectHandle state) {
    if (!state.isDictionary()) return false;
    for (const char* key : {"/ca", "/CA"}) {
        QPDFObjectHandle opacity = state.getKey(key);
        if (!opacity.isNull() && pdfobj::number_of(opacity).value_or(0) < 1) return false;
    }
    QPDFObjectHandle mask = state.getKey("/SMask");
    if (!mask.isNull() && !mask.isNameAndEquals("/None")) return false;
    const auto is_normal = [](QPDFObjectHandle mode) {
        return mode.isNameAndEquals("/Normal") || mode.isNameAndEquals("/Compatible");
    };
    QPDFObjectHandle mode = state.getKey("/BM");
    // Of a list of blend modes a viewer takes the first that it knows, so all of them have to be
    // normal.
    if (mode.isArray()) return std::ranges::all_of(mode.getArrayAsVector(), is_normal);
    return mode.isNull() || is_normal(mode);
}

bool has_hidden_ranges(QPDFObjectHandle page) {
    bool has_any = false;
    pdfobj::for_each_operation(
        pdfobj::page_content(page).text, [&](const pdfobj::Operation& operation) {
            // Set anew at each operation, so the answer depends on the walk ending at the first
            // match, which the false returned below asks for.
            has_any = operation.name == "BDC" && !operation.operands.empty() &&
                      operation.operands.front() == "/OC";
            return !has_any;
        });
    return has_any;
}

// Filters, depth and colours that would not come back as they were.
std::string samples_reason(const pdfobj::PackedStream& image) {
    for (const pdfobj::StreamFilter& filter : image.filters) {
        const std::string name = QPDFObjectHandle(filter.name).isName()
                                     ? QPDFObjectHandle(filter.name).getName().substr(1)
                                     : "";
        if (name == "JPXDecode") {
            return "An image on this page is " + name +
                   " (JPEG 2000). Blanking part of it would mean re-encoding the whole image as "
                   "JPEG, throwing away the fidelity that format was chosen for.";
        }
        if (name == "JBIG2Decode" || name == "CCITTFaxDecode") {
            return "An image on this page is a 1-bit " + name +
                   " scan. Blanking part of it means putting it back, and the only format "
                   "available for that is JPEG, which would blur every letter on the page and "
                   "multiply the file size.";
        }
    }
    // Without an entry, 8 bits are assumed and the image passes.
    if (pdfobj::number_of(pdfobj::entry(image.entries, "/BitsPerComponent")).value_or(8) < 8) {
        return "An image on this page stores under 8 bits per pixel, and the only way to put a "
               "blanked copy back is as an 8-bit JPEG, which would blur it.";
    }
    QPDFObjectHandle space = pdfobj::entry(image.entries, "/ColorSpace");
    if (space.isNull()) {
        return "An image on this page does not report a colour space, so a blanked copy could not "
               "be put back faithfully.";
    }
    // A colour space with parameters is an array that begins with its family, so [/ICCBased
    // stream] is judged as ICCBased. What has no name there becomes "Unknown" and is refused.
    QPDFObjectHandle family =
        space.isArray() && space.getArrayNItems() > 0 ? space.getArrayItem(0) : space;
    const std::string name = family.isName() ? family.getName().substr(1) : "Unknown";
    // The short names are those that PDF allows for images written into the content.
    constexpr std::string_view usable[] = {
        "DeviceGray", "DeviceRGB", "CalGray", "CalRGB", "ICCBased", "Indexed", "G", "RGB", "I"};
    if (std::ranges::find(usable, name) == std::end(usable)) {
        return "An image on this page is " + name +
               ", and putting a blanked copy back would convert it to RGB — a colour change, not a "
               "redaction.";
    }
    return {};
}

// Builds a new stream from a copy of the stored entries, so the old object stays intact for
// whatever else refers to it. Width and height are taken over unchanged, which holds because treat
// refuses samples of another size.
QPDFObjectHandle encode(const pdfobj::Document& document, pdfobj::PackedStream image,
                        const pdfobj::Picture& picture) {
    const Image& samples = picture.samples;
    // Depth and colours must describe the decoded samples, which may differ from what the original
    // stored.
    image.entries["/BitsPerComponent"] = QPDFObjectHandle::newInteger(8);
    image.entries["/ColorSpace"] = picture.color_space;
    for (const char* key :
         {"/Metadata", "/Alternates", "/PieceInfo", "/Measure", "/PtData", "/Name", "/OPI"})
        image.entries.erase(key);  // may hold what the picture showed
    // What came from a JPEG goes back as a fine JPEG, since its samples are lossy already;
    // everything else is packed in rows.
    if (picture.from_jpeg) {
        constexpr int quality = 95;
        image.data =
            encode_jpeg({samples.width, samples.height, samples.channels,
                         std::size_t{samples.width} * samples.channels, samples.pixels.data()},
                        quality);
        image.filters = {pdfobj::make_filter("/DCTDecode")};
    } else {
        pdfobj::pack_rows(image, samples);
    }
    // Has to come before the dictionary is made, because /Filter and /DecodeParms are read from it
    // again below when the data is set.
    pdfobj::store_filters(image.entries, image.filters);
    QPDFObjectHandle stream = QPDFObjectHandle::newStream(&document.qpdf());
    stream.replaceDict(QPDFObjectHandle::newDictionary(image.entries));
    QPDFObjectHandle dictionary = stream.getDict();
    stream.replaceStreamData(std::string(as_text(image.data)), dictionary.getKey("/Filter"),
                             dictionary.getKey("/DecodeParms"));
    return stream;
}

}  // namespace

// A page may leave /Resources to a node above it in the page tree, so they are looked up with
// inheritance.
ImageBlanking::ImageBlanking(const pdfobj::Document& document, QPDFObjectHandle page,
                             const Boxes& marks)
    : document_(document),
      page_(page),
      resources_(pdfobj::inherited(page, "/Resources")),
      marks_(marks) {}

// The first reason found on the page, or an empty string, holds for all images that ask for it. It
// looks at everything the page's resources offer, even if the marked image doesn't use it. The
// result is kept from the first call on, so later changes to the page don't alter it.
const std::string& ImageBlanking::page_reason() {
    if (page_reason_) return *page_reason_;
    // Filled in place: from here on the empty string already stands for "no reason", and each
    // return below hands out the stored one.
    std::string& reason = page_reason_.emplace();
    if (has_hidden_ranges(page_)) {
        reason =
            "An image on this page is drawn inside an optional-content range (/OC … BDC), and the "
            "replacement would be written outside it — content the document hides would become "
            "visible.";
        return reason;
    }
    QPDFObjectHandle states = entry_of(resources_, "/ExtGState");
    if (states.isDictionary()) {
        for (const auto& [name, state] : states.getDictAsMap()) {
            if (is_opaque(state)) continue;
            reason =
                "An image on this page may be drawn under a transparency setting (/ca, /CA, /BM or "
                "a soft mask), and a replacement image would come back fully opaque over whatever "
                "is beneath it.";
            return reason;
        }
    }
    reason = resources_reason(resources_);
    return reason;
}

// A verdict without a copy means that the image goes as a whole; a message is added where there is
// a reason to tell. The checks run from cheap to costly, so the picture is decoded last.
ImageVerdict ImageBlanking::treat(const MarkedImage& marked) {
    QPDFObjectHandle image = marked.image;
    if ((marked.is_clipped && !marked.is_inner) || !image.isStream()) return {};
    // An inner image is judged by its own dictionary alone, any other by the whole page.
    const std::string reason = marked.is_inner ? image_reason(image.getDict()) : page_reason();
    if (!reason.empty()) return {std::nullopt, reason};
    const std::optional<pdfobj::PackedStream> stored = pdfobj::read_stream(image);
    const auto size = stored ? pdfobj::pixel_size(stored->entries) : std::nullopt;
    if (!size) return {};
    if (std::string unfit = samples_reason(*stored); !unfit.empty()) {
        return {std::nullopt, std::move(unfit)};
    }
    const std::vector<PixelRect> rects = pixel_rects(marks_, marked.matrix, *size);
    // One rectangle has to cover the image by itself. Two marks that cover half each don't count
    // here, and the copy comes out fully black.
    const bool is_covered = std::ranges::any_of(rects, [&](const PixelRect& rect) {
        return rect.left == 0 && rect.top == 0 && rect.right == size->width &&
               rect.bottom == size->height;
    });
    if (rects.empty() || is_covered) return {};
    std::optional<pdfobj::Picture> picture = pdfobj::decode_picture(*stored, *size);
    // The rectangles were computed from the size in the dictionary, so samples of another size
    // would be blackened in the wrong place or past their end. Four channels are refused, as zero
    // is not black in CMYK but the absence of ink.
    const bool is_usable = picture && picture->samples.channels != 4 &&
                           picture->samples.width == size->width &&
                           picture->samples.height == size->height;
    if (!is_usable) return {};
    for (const PixelRect& rect : rects)
        blacken(picture->samples, rect);
    return {encode(document_, *stored, *picture), {}};
}

}  // namespace orvan::redact
