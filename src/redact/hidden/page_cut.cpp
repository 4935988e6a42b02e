/*
 * Rewrites page content streams so that invisible text, or what lies outside the crop, is cut from
 * the data. Both public calls go through rewrite, which reads a page, lets a callback make the new
 * content and stores it; changed does the shared work of parsing, editing and reporting to
 * RemovedContent. Cropping recurses: without_margin edits one stream, cut_object passes pictures
 * and forms that cross the edge to cut_image or cut_form, and cut_form calls without_margin again
 * for the form's own stream. Along the way has_unmeasured_ gathers whether something stayed that
 * may reach outside, which decides in the end whether the page's boxes shrink.
 */
#include "page_cut.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "base/numbers.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "redact/image_blanking.h"
#include "redact/patterns_under_marks.h"
#include "redact/text_cut.h"

namespace orvan::redact {

namespace {

using pdfobj::PaintedShape;
using pdfobj::PaintedText;

// A rectangle that merely touches the box is not outside, as the comparisons are strict.
bool is_outside(const Rect& rect, const Rect& box) {
    return rect.right < box.left || rect.left > box.right || rect.top < box.bottom ||
           rect.bottom > box.top;
}

// With room for letters that reach far beyond their places.
Rect widest_extent(const PaintedText& text) {
    const pdfobj::GraphicsState& state = *text.state;
    const double size = std::abs(state.font_size);
    // A horizontal scale below 1 does not narrow the room, since the factor is at least 1.
    const double across = size * std::max(std::abs(state.scale), 1.0);
    double left = std::min(0.0, text.advance), right = std::max(0.0, text.advance);
    double bottom = 0, top = 0;
    if (!state.font->is_known()) {  // nobody knows where its letters go: across or downwards
        // One font size for each byte of the operand, to both sides and downwards: 3 bytes at size
        // 10 give 30 each way, before the general room is added below.
        right = across * static_cast<double>(text.operand.size());
        left = -right;
        bottom = -size * static_cast<double>(text.operand.size());
    }
    // Size 10, scale 1, advance 50 and no rise give left -10, bottom -10, right 60, top 20 in text
    // space, which the two matrices then carry into the space of the content.
    return text.matrix.then(state.matrix)
        .bounds({left - across, state.rise + bottom - size, right + across,
                 state.rise + top + 2 * size});
}

// Where two lines meet at a sharp angle they reach out by several times their width.
Rect widest_extent(const PaintedShape& shape) {
    const double reach = 5 * shape.line_width;
    return {shape.bounds.left - reach, shape.bounds.bottom - reach, shape.bounds.right + reach,
            shape.bounds.top + reach};
}

bool is_form(QPDFObjectHandle object) {
    return object.isStream() && object.getDict().getKey("/Subtype").isNameAndEquals("/Form");
}

bool is_image(QPDFObjectHandle object) {
    return object.isStream() && object.getDict().getKey("/Subtype").isNameAndEquals("/Image");
}

// All around the crop, as marks.
Boxes margins_of(const Rect& crop, double room_across = 0, double room_up = 0) {
    constexpr double far = 1e6;
    const double left = crop.left - room_across, right = crop.right + room_across;
    const double bottom = crop.bottom - room_up, top = crop.top + room_up;
    // The left and right strips run the full height and the other two fill the gap between them,
    // so the four meet without overlapping. Room moves the strips away from the crop: with a right
    // side of 600 and 2 across, the right strip starts at 602.
    return {{-far, -far, left, far},
            {right, -far, far, far},
            {left, -far, right, bottom},
            {left, top, right, far}};
}

// What the operation paints by its name.
std::string_view operand_of(const PaintedShape& shape, std::string_view content) {
    // For "/Sh1 sh" this answers "/Sh1". The result is a view into content and must not outlive
    // it.
    const std::string_view operation = content.substr(shape.begin, shape.end - shape.begin);
    return operation.substr(0, operation.find_first_of(" \t\r\n"));
}

}  // namespace

template <typename Cut>
void PageCut::rewrite(QPDFObjectHandle page, std::size_t page_number, Cut cut) {
    try {
        const pdfobj::PageContent content = pdfobj::page_content(page);
        // The page is written only after cut has returned, so a PdfError thrown while cutting
        // leaves its contents as they were and ends in the AppError below. Content that was not
        // read whole never reaches cut.
        if (content.whole) return pdfobj::set_page_content(document_, page, {cut(content.text)});
    } catch (const pdfobj::PdfError&) {
        // Something can't be taken away without harm to the rest.
    }
    throw AppError(
        "OrvanPDF could not read the contents of page " + std::to_string(page_number) +
            ", so it cannot prove it removed everything hidden there. The document was left "
            "unchanged.",
        AppError::PageNotRead);
}

template <typename Change>
std::string PageCut::changed(QPDFObjectHandle holder, const std::string& content, Change change) {
    const pdfobj::PagePainting painting = pdfobj::read_painting(holder, content, fonts_);
    removed_.prepare(holder);
    pdfobj::PaintingChanges changes(document_, holder, content, painting);
    CutSequences sequences;
    change(painting, changes, [&](int mark) {
        // Cutting something also concerns the marked sequences around it, so the walk goes up to
        // the outermost. If mark 4 has parent 1, and 1 has parent -1, both 4 and 1 are noted; a
        // negative mark notes nothing.
        for (; mark >= 0; mark = painting.marks[static_cast<std::size_t>(mark)].parent)
            sequences.insert(static_cast<std::size_t>(mark));
    });
    return removed_.finish(holder, changes.content(), sequences);
}

void PageCut::remove_invisible_text(QPDFObjectHandle page, std::size_t page_number) {
    const auto change = [](const pdfobj::PagePainting& painting, auto& changes, auto note_cut) {
        for (std::size_t i = 0; i < painting.texts.size(); ++i) {
            if (!is_invisible(painting.texts[i])) continue;
            // An empty list of elements means that nothing remains of the text; an unset one would
            // leave it as written.
            changes.text(i).elements.emplace();
            note_cut(painting.texts[i].mark);
        }
    };
    rewrite(page, page_number,
            [&](const std::string& content) { return changed(page, content, change); });
}

std::string PageCut::without_margin(const std::string& content, const Place& place) {
    const auto is_cropped = [&](const Rect& extent) {
        // Extents are measured in the space of this content, the crop in that of the page, so
        // placement has to come first.
        return is_outside(place.placement.bounds(extent), place.crop);
    };
    QPDFObjectHandle resources = pdfobj::inherited(place.holder, "/Resources");
    const auto change = [&](const pdfobj::PagePainting& painting, auto& changes, auto note_cut) {
        for (std::size_t i = 0; i < painting.texts.size(); ++i) {
            const PaintedText& text = painting.texts[i];
            const Rect extent = widest_extent(text);
            // Letters that clip belong to what is seen through them.
            if (text.clips || lies_within(place.placement.bounds(extent), {place.crop})) continue;
            std::optional<std::vector<pdfobj::TextElement>> remaining;
            if (is_cropped(extent)) {
                remaining.emplace();
            } else if (text.state->font->is_known()) {
                // Text across the edge is split by letters, which needs a font whose letters can
                // be placed. If remaining has no value after this, the text stays as it is
                // written.
                remaining = letters_in(text, place.placement, place.crop);
            }
            if (!remaining) continue;
            changes.text(i).elements = std::move(remaining);
            note_cut(text.mark);
        }
        std::map<std::size_t, int> remaining;  // figures, by their path
        // Counted before the cutting starts, because the choice for a figure depends on how many
        // others of its path stay, including later ones.
        for (const PaintedShape& shape : painting.shapes)
            if (shape.is_figure && !is_cropped(widest_extent(shape))) ++remaining[shape.path];
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            const PaintedShape& shape = painting.shapes[i];
            const bool is_shading = shape.name == "sh";  // it fills whatever there is
            QPDFObjectHandle object =
                is_shading ? pdfobj::resource(resources, "/Shading", operand_of(shape, content))
                           : pdfobj::resource(resources, "/XObject", shape.object);
            // Asked first, because without a readable /BBox there is no extent to hold against the
            // crop. The form stays, and so do the page's boxes.
            if (is_form(object) && !pdfobj::read_rect(object.getDict().getKey("/BBox"))) {
                has_unmeasured_ = true;
            } else if (is_cropped(is_shading ? shape.seen : widest_extent(shape))) {
                // Viewers draw a rectangle in another way when it stands alone.
                const bool leaves_one = shape.is_figure && remaining[shape.path] == 1;
                // If a path fills three rectangles and two are outside, remaining is 1 and the
                // flag is set for both cuts. Stroked paths, with a line width above 0, don't set
                // it.
                changes.remove_shape(i, leaves_one && shape.line_width == 0);
                note_cut(shape.mark);
                removed_.take(object);
            } else if (is_shading) {
                const Matrix matrix = shape.matrix.then(place.placement);
                // A shading is not cut to the edge: it stays whole, and this records whether
                // picture_in finds something of it in the margins.
                has_unmeasured_ |= picture_in(object, matrix, margins_of(place.crop)).has_value();
            } else if (is_form(object) || is_image(object)) {
                const CutObject cut = cut_object(shape, object, place);
                has_unmeasured_ |= cut.has_unmeasured;
                // The same id means that nothing was cut, so the drawing operation stays as it is
                // written.
                if (pdfobj::id_of(cut.object) == pdfobj::id_of(object)) continue;
                changes.draw_instead(i, cut.object);
                removed_.take(object);
            }
        }
    };
    return changed(place.holder, content, change);
}

// A copy takes its place here; elsewhere it goes on being drawn as it is.
PageCut::CutObject PageCut::cut_object(const PaintedShape& shape, QPDFObjectHandle object,
                                       const Place& place) {
    // Bounds are taken without extra room here, as forms and images have no line width to add.
    if (lies_within(place.placement.bounds(shape.bounds), {place.crop})) return {object};
    const Matrix m = shape.matrix.then(place.placement);
    const auto& [left, bottom, right, top] = place.crop;
    const std::vector<double> use{static_cast<double>(pdfobj::id_of(object).number),
                                  m.a,
                                  m.b,
                                  m.c,
                                  m.d,
                                  m.e,
                                  m.f,
                                  left,
                                  bottom,
                                  right,
                                  top};
    const auto known = cut_objects_.find(use);
    // The key holds exact numbers, so another use shares the result only with the same matrix and
    // crop. The map outlives a page, so pages that draw a form alike share one copy, and
    // has_unmeasured comes back with it.
    if (known != cut_objects_.end()) return known->second;
    const CutObject cut =
        is_image(object) ? cut_image(object, m, place) : cut_form(object, m, place);
    cut_objects_.emplace(use, cut);
    return cut;
}

PageCut::CutObject PageCut::cut_form(QPDFObjectHandle form, const Matrix& matrix,
                                     const Place& place) {
    constexpr int most_nested = 20;
    // The copy lets /Resources be filled in below without touching the original form, which may be
    // drawn elsewhere.
    QPDFObjectHandle entries = form.getDict().shallowCopy();
    const Matrix placement = pdfobj::matrix_of(entries.getKey("/Matrix")).then(matrix);
    Bytes data;
    // Ends the recursion when forms draw themselves or nest too deeply: contents at depth 20 are
    // still read, but a form to be cut in them throws. bytes_left_ is one budget for the life of
    // this object, not for each form.
    if (place.depth == most_nested || !pdfobj::append_decoded_data(data, form, bytes_left_)) {
        throw pdfobj::PdfError(pdfobj::PdfError::Kind::Damaged, "a form can't be read");
    }
    bytes_left_ -= std::min(bytes_left_, data.size());
    if (!entries.hasKey("/Resources")) {
        // A form without resources of its own takes those of the content that draws it, and its
        // names must still be found once it is a separate copy.
        entries.replaceKey("/Resources", pdfobj::inherited(place.holder, "/Resources"));
    }
    CutObject cut{form};
    // The flag is set aside so that the nested call reports on this form alone, as its answer is
    // kept for later uses. A page already at true gets true back, even if the form reports false;
    // the caller then joins the two.
    const bool had_unmeasured = std::exchange(has_unmeasured_, false);
    const std::string content(as_text(data));
    const std::string remaining =
        without_margin(content, {entries, placement, place.crop, place.depth + 1});
    if (remaining != content) cut.object = new_form(document_, entries, remaining);
    cut.has_unmeasured = std::exchange(has_unmeasured_, had_unmeasured);
    return cut;
}

PageCut::CutObject PageCut::cut_image(QPDFObjectHandle image, const Matrix& matrix,
                                      const Place& place) {
    // Samples stay that the edge of the crop runs through.
    const auto part_of = [&](const char* count) {
        const double all = pdfobj::number_of(image.getDict().getKey(count)).value_or(1);
        // Slightly less than one sample of the unit square. With 100 samples drawn 200 wide, a
        // sample is 2 wide and the room 1.998, so one lying just outside the crop still overlaps
        // the margin by 0.002. A missing or zero count is taken as 1.
        return 0.999 / std::max(all, 1.0);
    };
    const Rect room = matrix.bounds({0, 0, part_of("/Width"), part_of("/Height")});
    const Boxes margins = margins_of(place.crop, room.width(), room.height());
    if (!overlaps(matrix.bounds({0, 0, 1, 1}), margins)) return {image};
    const ImageVerdict verdict =
        ImageBlanking(document_, margins, Filling::Edge).treat({image, matrix, true});
    // A picture that could not be blanked is kept and counts as unmeasured, so the page keeps its
    // boxes.
    return verdict.blanked ? CutObject{*verdict.blanked} : CutObject{image, true};
}

void PageCut::remove_cropped_content(QPDFObjectHandle page, std::size_t page_number) {
    const std::optional<Rect> crop = crop_of(page);
    if (!crop) return;
    // Starts afresh for each page, also after one that ended in an exception.
    has_unmeasured_ = false;
    rewrite(page, page_number, [&](const std::string& content) {
        return without_margin(content, {page, Matrix(), *crop});
    });
    // The cut content is already stored here; only the boxes stay, since shrinking them would
    // claim that nothing is left outside.
    if (has_unmeasured_) return;
    // To the last digit: the page would shift by a part of a pixel.
    QPDFObjectHandle box = QPDFObjectHandle::newArray();
    for (const double side : {crop->left, crop->bottom, crop->right, crop->top})
        box.appendItem(QPDFObjectHandle::newReal(pdf_real(side)));
    // Coordinates in the content don't move: a crop of 100 100 500 700 becomes the /MediaBox with
    // these same numbers.
    page.replaceKey("/MediaBox", box);
    // What the page would inherit in its place is larger than the page now, and counts for nothing.
    for (const char* key : {"/CropBox", "/BleedBox", "/TrimBox", "/ArtBox"})
        page.removeKey(key);
}

}  // namespace orvan::redact
