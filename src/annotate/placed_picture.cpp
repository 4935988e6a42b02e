/*
 * Makes a form that shows a picture turned about the middle of its box, and finds the rectangle
 * that this covers on the page. Width, height and angle are meant as the page is displayed, so the
 * page's quarter turns come in both when the box is measured and when the result is brought back
 * to page coordinates.
 */
#include "placed_picture.h"

#include <cmath>
#include <numbers>

#include "base/image.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/operand.h"
#include "pdfobj/pictures/new_picture.h"

namespace orvan::annotate {

using pdfobj::matrix_operands;

PlacedPicture place_picture(const pdfobj::Document& document, ByteView file,
                            const PicturePlace& place, float opacity) {
    const Image image = decode_image(file);
    const double angle = std::fmod(place.angle, 360) * std::numbers::pi / 180;
    const double cosine = std::cos(angle), sine = std::sin(angle);

    const pdfobj::PageFrame box{place.box, place.page_quarter_turns};
    const double width = box.width(), height = box.height();
    // From the middle of the box to its sides, and to those of the box around the turned picture.
    const Matrix turn{cosine, sine, -sine, cosine, 0, 0};
    // Centred on 0 0, about which the matrix turns. 100 by 50 becomes 50 by 100 at 90 degrees and
    // about 106 by 106 at 45.
    const Rect turned = turn.bounds({-width / 2, -height / 2, width / 2, height / 2});
    const pdfobj::PageFrame around{turned, place.page_quarter_turns};
    const double half_width = around.width() / 2, half_height = around.height() / 2;
    const double x = (place.box.left + place.box.right) / 2;
    const double y = (place.box.bottom + place.box.top) / 2;
    const Rect rect{x - half_width, y - half_height, x + half_width, y + half_height};

    // The matrices apply from the last to the first: the picture's unit square is stretched and
    // centred on 0 0, turned, moved into the form and set upright for the page.
    const std::string content =
        "q " +
        pdfobj::upright_operation({{0, 0, rect.width(), rect.height()}, place.page_quarter_turns}) +
        matrix_operands({1, 0, 0, 1, turned.width() / 2, turned.height() / 2}) + "cm " +
        matrix_operands(turn) + "cm " +
        matrix_operands({width, 0, 0, height, -width / 2, -height / 2}) + "cm /GS0 gs /Im0 Do Q";
    QPDFObjectHandle resources = pdfobj::opacity_ext_gstate_resources(opacity);
    resources.replaceKey("/XObject",
                         QPDFObjectHandle::newDictionary(
                             {{"/Im0", pdfobj::new_picture_from_file(document, file, image)}}));
    return {rect,
            pdfobj::new_form_xobject(document, resources, content, static_cast<float>(rect.width()),
                                     static_cast<float>(rect.height()))};
}

}  // namespace orvan::annotate
