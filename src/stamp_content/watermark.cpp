/*
 * Stamps a text or a picture over chosen pages in two stages. prepare_watermark() checks the spec
 * and decodes the picture without touching the document, and keeps a failure as text in its
 * result; apply_watermark() then checks the page indexes, throws that kept failure and edits the
 * pages. A stamp is laid out on the page as displayed, turned about its centre and only then
 * mapped to the page's own coordinates.
 */
#include "watermark.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "base/app_error.h"
#include "base/json_records.h"
#include "base/unicode.h"
#include "pdf/object_edit.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/pictures/new_picture.h"
#include "pdfobj/resources.h"
#include "pdfobj/structure/marked_content.h"
#include "pdfobj/structure/page_frame.h"
#include "stamped_text.h"

namespace orvan::stamp_content {

namespace {

constexpr const char* text_failure = "Could not place the watermark.";

Bytes read_watermark_file(const std::string& base64) {
    try {
        return base64_decode(base64);
    } catch (const std::invalid_argument&) {
        throw AppError("The watermark image is not valid base64.");
    }
}

Image decode_watermark_picture(ByteView file) {
    try {
        Image image = decode_image(file);
        // stamp_picture() divides by the width, so an empty picture has to be stopped here.
        if (image.width == 0 || image.height == 0) throw AppError("The watermark image is empty.");
        return image;
    } catch (const ImageError&) {
        throw AppError("Could not read the watermark image.");
    }
}

// Turns what has its centre at `from` and puts it with its centre at `to`.
Matrix turned(float degrees, Point from, Point to) {
    // Of 450 degrees 90 remain: c is 0 and s is 1, and a point 1 to the right of `from` lands 1
    // above `to`.
    const double angle = std::fmod(degrees, 360.0) * std::numbers::pi / 180;
    const double c = std::cos(angle), s = std::sin(angle);
    return Matrix{1, 0, 0, 1, -from.x, -from.y}.then({c, s, -s, c, to.x, to.y});
}

float text_size(const WatermarkSpec& spec, const pdfobj::PageFrame& page) {
    // An eighth of the shorter side, within 24 to 144: a page of 595 by 842 gets 74.4.
    const double by_page = std::clamp(std::min(page.width(), page.height()) * 0.125, 24.0, 144.0);
    const double base = spec.font_size.value_or(0) > 0 ? *spec.font_size : by_page;
    // The scale works on a given font size as well, and the limits come last: 100 points at scale
    // 5 end at 400, not 500.
    return static_cast<float>(std::clamp(base * std::max(spec.scale, 0.01f), 4.0, 400.0));
}

// Where the copies of a text have their centres.
std::vector<Point> text_centres(const WatermarkSpec& spec, const pdfobj::PageFrame& page,
                                const Rect& box, double size) {
    if (spec.placement != "tile") return {{page.width() / 2, page.height() / 2}};
    // The steps grow with the text and are at least its size, which text_size() keeps at 4 or
    // more, so the loops below end. A box 100 wide at size 20 gives columns of 130, with centres
    // at 65, 195 and 325 on a page 400 wide.
    const double column = std::max(box.width() + 1.5 * size, size);
    const double row = std::max(box.height() + 2.5 * size, size);
    constexpr double most_copies = 1e6;  // an A0 page takes a tenth of it; files claim any size
    // Estimated before the loops, so that a huge page fails before memory fills with centres.
    if (page.width() / column * (page.height() / row) > most_copies) throw AppError(text_failure);
    std::vector<Point> centres;
    for (double y = row / 2; y < page.height(); y += row) {
        for (double x = column / 2; x < page.width(); x += column)
            centres.push_back({x, y});
    }
    return centres;
}

// So that others can tell it from what the page says.
const std::string begin_mark =
    std::string("q\n") + pdfobj::artifact_mark + " <</Type /Pagination /Subtype /Watermark>> BDC\n";
// Undoes begin_mark in reverse: BDC was opened inside q, so EMC has to come before Q. The Q keeps
// the stamp's colour, opacity and matrix from what is painted later.
constexpr const char* end_mark = "EMC\nQ\n";

void stamp_text(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages,
                const WatermarkSpec& spec) {
    // For a watermark from prepare_watermark() the text is there: without one it has a problem, on
    // which apply_watermark() throws first.
    const std::string text = one_line(std::string(trimmed(*spec.text)));
    RgbaColor color = spec.color.value_or(RgbaColor{200, 200, 200, 0});
    // The spec's opacity replaces that of the colour; 0.5 becomes 128. Without the clamp, values
    // outside 0 to 1 would not fit the byte.
    color.a = static_cast<std::uint8_t>(std::lround(std::clamp(spec.opacity, 0.0f, 1.0f) * 255));
    StampedText writer(document, color);
    pdfobj::PageStamps stamps(document);
    for (const std::uint16_t index : spec.pages) {
        QPDFObjectHandle page = pages[index];
        const pdfobj::PageFrame shown = pdfobj::displayed_visible_frame(page);
        const float size = text_size(spec, shown);
        const Rect box = writer.measure(text, size);
        // The text begins at 0 0, but its box may reach below the baseline; turning about the
        // box's middle keeps it centred at any angle.
        const Point middle{(box.left + box.right) / 2, (box.bottom + box.top) / 2};
        std::vector<Matrix> places;
        for (const Point& centre : text_centres(spec, shown, box, size))
            places.push_back(turned(spec.rotation_deg, middle, centre).then(shown.to_page()));
        stamps.append(page, begin_mark + writer.color(page) +
                                writer.text(page, text, size, places) + end_mark);
    }
    writer.finish();
}

void stamp_picture(const pdfobj::Document& document, const std::vector<QPDFObjectHandle>& pages,
                   const Watermark& watermark) {
    const WatermarkSpec& spec = watermark.spec;
    // Made once before the loop, so that the pages share one picture object.
    QPDFObjectHandle picture =
        pdfobj::new_picture_from_file(document, watermark.file, watermark.picture);
    const QPDFObjectHandle opacity = opacity_state(document, std::clamp(spec.opacity, 0.0f, 1.0f));
    pdfobj::PageStamps stamps(document);
    for (const std::uint16_t index : spec.pages) {
        QPDFObjectHandle page = pages[index];
        const pdfobj::PageFrame shown = pdfobj::displayed_visible_frame(page);
        // The braces matter: this form of minmax returns copies, while the one with two arguments
        // returns references, which could be to temporaries that are gone after this line.
        const auto [shorter, longer] = std::minmax({shown.width(), shown.height()});
        // On tiny pages the largest width is below the smallest: it has to fit.
        const double width =
            std::min(std::max(std::max(spec.scale, 0.01f) * 0.4 * shorter, 8.0), 2 * longer);
        // At scale 1 a page of 595 by 842 gives a width of 238, and a picture of 800 by 400 pixels
        // is then 119 high.
        const double height = width * watermark.picture.height / watermark.picture.width;
        // A picture is painted into a square of side 1, so the first matrix gives it its size; its
        // centre is then at half of both.
        const Matrix place = Matrix{width, 0, 0, height, 0, 0}
                                 .then(turned(spec.rotation_deg, {width / 2, height / 2},
                                              {shown.width() / 2, shown.height() / 2}))
                                 .then(shown.to_page());
        stamps.append(page, begin_mark + pdfobj::add_resource(page, "/ExtGState", opacity) +
                                " gs " + pdfobj::matrix_operands(place) + "cm " +
                                pdfobj::add_resource(page, "/XObject", picture) + " Do\n" +
                                end_mark);
    }
}

}  // namespace

WatermarkSpec read_watermark_spec(const nlohmann::json& value) {
    return read_record(
        value, "struct WatermarkSpec",
        {"kind", "text", "imageBase64", "fontSize", "color", "opacity", "rotationDeg", "scale",
         "placement", "behind", "pages"},
        [](const Record& record) {
            WatermarkSpec spec;
            spec.kind = read_text(record.required("kind"));
            spec.text = record.optional_text("text");
            spec.image_base64 = record.optional_text("imageBase64");
            spec.font_size = read_unless_null(record.optional("fontSize"), read_f32);
            spec.color = read_unless_null(record.optional("color"), read_rgba_color);
            spec.opacity = read_f32(record.required("opacity"));
            spec.rotation_deg = read_f32(record.required("rotationDeg"));
            spec.scale = read_f32(record.required("scale"));
            spec.placement = read_text(record.required("placement"));
            read_flag(record.required("behind"));  // makes no difference: stamps stand on top
            spec.pages = read_list(record.required("pages"), read_u16);
            return spec;
        });
}

Watermark prepare_watermark(WatermarkSpec spec) {
    Watermark watermark{std::move(spec), {}, {}, {}};
    const WatermarkSpec& wanted = watermark.spec;
    // Without pages even a wrong kind is no problem: apply_watermark() returns at once too.
    if (wanted.pages.empty()) return watermark;
    if (wanted.kind == "text") {
        if (trimmed(wanted.text.value_or("")).empty()) {
            watermark.problem = "A text watermark needs some text.";
        }
    } else if (wanted.kind != "image") {
        watermark.problem = "Unknown watermark kind: " + wanted.kind;
    } else if (!wanted.image_base64) {
        watermark.problem = "An image watermark needs image data.";
    } else {
        try {
            watermark.file = read_watermark_file(*wanted.image_base64);
            watermark.picture = decode_watermark_picture(watermark.file);
        } catch (const AppError& error) {
            watermark.problem = error.what();
        }
    }
    return watermark;
}

void apply_watermark(pdf::EngineDocument& document, const Watermark& watermark) {
    const WatermarkSpec& spec = watermark.spec;
    if (spec.pages.empty()) return;
    // The stamping functions index `pages` without a check of their own and rely on this one. A
    // bad page is reported before a problem with the text or picture.
    require_pages(spec.pages, static_cast<std::size_t>(document.pdfium().page_count()));
    if (!watermark.problem.empty()) throw AppError(watermark.problem);
    const bool is_text = spec.kind == "text";
    pdf::edit_objects(document, is_text ? text_failure : "Could not place the watermark image.",
                      [&](const pdfobj::Document& objects) {
                          const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
                          if (is_text) {
                              stamp_text(objects, pages, spec);
                          } else {
                              stamp_picture(objects, pages, watermark);
                          }
                      });
}

}  // namespace orvan::stamp_content
