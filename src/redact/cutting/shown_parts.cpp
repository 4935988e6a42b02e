/*
 * Finds out which parts of images and forms the pages show. Survey reads what a page paints, notes
 * each object with the area that clips leave of it, and goes on into the content of forms with the
 * matrix and that area carried along. Results are gathered by object id, so an object drawn in
 * several places has one entry with all its parts. One Survey serves all pages, and its byte count
 * runs on from page to page.
 */
#include "shown_parts.h"

#include <cmath>

#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"

namespace orvan::redact {

namespace {

class Survey {
  public:
    // `holder` has the resources, `matrix` leads to the page, and `seen` is what clips leave there.
    void visit(QPDFObjectHandle holder, const std::string& content, const Matrix& matrix,
               const Rect& seen, std::size_t page_number, int depth = 0) {
        // The depth also ends forms that draw themselves. Beyond either limit the visit returns
        // quietly, and what is drawn there is not noted.
        constexpr int deepest = 8;
        constexpr std::size_t most_bytes = 1 << 28;  // forms can draw each other many times over
        constexpr Rect everywhere{-1e6, -1e6, 1e6, 1e6};
        bytes_ += content.size();
        if (depth > deepest || bytes_ > most_bytes) return;
        QPDFObjectHandle resources = pdfobj::inherited(holder, "/Resources");
        for (const pdfobj::PaintedShape& shape :
             pdfobj::read_painting(holder, content, fonts_).shapes) {
            QPDFObjectHandle object = pdfobj::resource(resources, "/XObject", shape.object);
            if (!object.isStream()) continue;
            QPDFObjectHandle entries = object.getDict();
            const Matrix place =
                pdfobj::matrix_of(entries.getKey("/Matrix")).then(shape.matrix.then(matrix));
            // Limited before the matrix is applied, since an infinite side times a zero in the
            // matrix would give NaN.
            const Rect left = seen.intersected(matrix.bounds(shape.seen.intersected(everywhere)));
            const std::optional<Rect> box = pdfobj::read_rect(entries.getKey("/BBox"));
            add(object, box ? box->normalised() : Rect{0, 0, 1, 1}, place, left, page_number);
            Bytes data;
            const bool is_form = entries.getKey("/Subtype").isNameAndEquals("/Form");
            if (!is_form || !pdfobj::append_decoded_data(data, object)) continue;
            // Such a form takes its names from whatever draws it. They go into a copy, so the
            // document's own dictionary stays as it is.
            if (!entries.hasKey("/Resources")) {
                entries = entries.shallowCopy();
                entries.replaceKey("/Resources", resources);
            }
            visit(entries, std::string(as_text(data)), place, left, page_number, depth + 1);
        }
    }

    ShownObjects objects;

  private:
    void add(QPDFObjectHandle object, const Rect& box, const Matrix& place, const Rect& seen,
             std::size_t page_number) {
        // The visible area is led back into the object's own space. Without an inverse the whole
        // box counts as shown.
        const std::optional<Matrix> to_object = pdfobj::inverse_of(place);
        const Rect part = to_object ? to_object->bounds(seen).intersected(box) : box;
        ShownParts& known = objects[pdfobj::id_of(object)];
        known.object = object;
        known.pages.insert(page_number);
        known.width = std::hypot(place.a, place.b) * box.width();
        known.height = std::hypot(place.c, place.d) * box.height();
        // The entry stays even so: an object without parts is drawn but not seen.
        if (part.empty()) return;
        // As a share of the box: with a left side at 100 and a width of 200, 150 becomes 0.25. The
        // part is not empty here, so there is no division by zero.
        const auto across = [&](double x) { return (x - box.left) / box.width(); };
        const auto up = [&](double y) { return (y - box.bottom) / box.height(); };
        const Rect shown{across(part.left), up(part.bottom), across(part.right), up(part.top)};
        if (!lies_within(shown, known.parts)) known.parts.push_back(shown);
    }

    pdfobj::FontTable fonts_{[](const std::string&, char32_t) { return 0.5; }};
    std::size_t bytes_ = 0;
};

}  // namespace

ShownObjects shown_objects(const std::vector<QPDFObjectHandle>& pages,
                           const std::function<Rect(QPDFObjectHandle page)>& seen_on) {
    Survey survey;
    std::size_t page_number = 0;
    for (const QPDFObjectHandle& page : pages)
        survey.visit(page, pdfobj::page_content(page).text, Matrix(), seen_on(page), ++page_number);
    return std::move(survey.objects);
}

}  // namespace orvan::redact
