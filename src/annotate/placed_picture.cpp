#include "placed_picture.h"

#include <cmath>
#include <numbers>

#include "base/image.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/pictures/new_picture.h"
#include "pdfobj/stream_data.h"

namespace orvan::annotate {

using pdfobj::drawn_number;

namespace {

QPDFObjectHandle new_image(const pdfobj::Document& document, const Image& image) {
    QPDFObjectHandle object = pdfobj::new_stream(document, image.pixels);
    pdfobj::describe_picture(object, image.width, image.height, image.channels);
    return object;
}

// The colours, with what shines through in a mask of its own.
QPDFObjectHandle new_masked_image(const pdfobj::Document& document, const Image& image,
                                  float opacity) {
    const std::size_t count = std::size_t{image.width} * image.height;
    Image colors{image.width, image.height, 3, Bytes(count * 3)};
    Image mask{image.width, image.height, 1, Bytes(count)};
    const bool is_gray = image.channels == 1;
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint8_t* pixel = image.pixels.data() + i * image.channels;
        for (std::size_t part = 0; part < 3; ++part)
            colors.pixels[i * 3 + part] = pixel[is_gray ? 0 : part];
        const int alpha = image.channels == 4 ? pixel[3] : 255;
        mask.pixels[i] =
            static_cast<std::uint8_t>(std::lround(opacity * static_cast<float>(alpha)));
    }
    QPDFObjectHandle object = new_image(document, colors);
    object.getDict().replaceKey("/SMask", new_image(document, mask));
    return object;
}

std::string matrix_operator(const Matrix& m) {
    std::string text;
    for (const double number : {m.a, m.b, m.c, m.d, m.e, m.f})
        text += drawn_number(number);
    return text + "cm ";
}

}  // namespace

PlacedPicture place_picture(const pdfobj::Document& document, ByteView file,
                            const PicturePlace& place, float opacity) {
    const Image image = decode_image(file);
    const double angle = std::fmod(place.angle, 360) * std::numbers::pi / 180;
    const double cosine = std::cos(angle), sine = std::sin(angle);

    const bool is_sideways = place.page_quarter_turns % 2 == 1;
    const double width = is_sideways ? place.box.height() : place.box.width();
    const double height = is_sideways ? place.box.width() : place.box.height();
    // From the middle of the box to its sides, and to those of the box around the turned picture.
    const Matrix turn{cosine, sine, -sine, cosine, 0, 0};
    const Rect turned = turn.bounds({-width / 2, -height / 2, width / 2, height / 2});
    const double half_width = (is_sideways ? turned.height() : turned.width()) / 2;
    const double half_height = (is_sideways ? turned.width() : turned.height()) / 2;
    const double x = (place.box.left + place.box.right) / 2;
    const double y = (place.box.bottom + place.box.top) / 2;
    const Rect rect{x - half_width, y - half_height, x + half_width, y + half_height};

    const std::string content =
        "q " +
        pdfobj::upright_operation({{0, 0, rect.width(), rect.height()}, place.page_quarter_turns}) +
        matrix_operator({1, 0, 0, 1, turned.width() / 2, turned.height() / 2}) +
        matrix_operator(turn) + matrix_operator({width, 0, 0, height, -width / 2, -height / 2}) +
        "/Im0 Do Q";
    QPDFObjectHandle images = QPDFObjectHandle::newDictionary();
    images.replaceKey("/Im0", new_masked_image(document, image, opacity));
    QPDFObjectHandle resources = QPDFObjectHandle::newDictionary();
    resources.replaceKey("/XObject", images);
    return {rect,
            pdfobj::new_form_xobject(document, resources, content, static_cast<float>(rect.width()),
                                     static_cast<float>(rect.height()))};
}

}  // namespace orvan::annotate
