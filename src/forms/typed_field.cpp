/*
 * Draws a value that is being typed or chosen in a form field and answers with JSON: a picture of
 * the widget, its place on the page and the measures of its letters. The value goes into an
 * amended version of the document, which is loaded and rendered for this answer. Typed words are
 * drawn as text and measured on the way. Chosen options are filled into the field and drawn as its
 * own kind, and then only the border is measured. One DrawnWords carries the results from the
 * drawing to the JSON.
 */
#include "typed_field.h"

#include <algorithm>
#include <cmath>

#include "appearance.h"
#include "base/json_writer.h"
#include "behaviours.h"
#include "fill.h"
#include "form_edit.h"
#include "pdf/handlers/rendering.h"
#include "pdf/object_edit.h"
#include "pdf/text/letters/text_style.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

constexpr const char* drawing_failure = "Could not draw the form's fields.";

// Here left counts from the left edge of the widget and baseline from its top edge downwards.
struct DrawnWords {
    pdf::NewContents contents;
    NormRect place;
    int quarter_turns = 0;
    double border = 0, left = 0, baseline = 0, width = 0, size = 0, line_height = 0;
    std::string font;
    bool is_broken = false;
};

// As somebody else has drawn them.
void measure_letters(DrawnWords& drawn, QPDFObjectHandle look) {
    Bytes content;
    // This return and the next one leave the measures that draw_words has already taken from its
    // own drawing.
    if (!pdfobj::append_decoded_data(content, look)) return;
    pdfobj::FontTable fonts(standard_width);
    const pdfobj::PagePainting painting =
        pdfobj::read_painting(look.getDict(), as_text(content), fonts);
    const auto box = pdfobj::read_rect(look.getDict().getKey("/BBox"));
    if (painting.texts.empty() || !box) return;
    const auto matrix_of = [](const pdfobj::PaintedText& text) {
        return text.matrix.then(text.state->matrix);
    };
    const pdfobj::PaintedText& last = painting.texts.back();
    const Point begin = matrix_of(painting.texts.front()).apply({});
    // With a /BBox of 0 0 100 20 and a first text that begins at 2, 6, left is 2 and baseline 20 -
    // 6 = 14.
    drawn.left = begin.x - box->left;
    drawn.baseline = box->top - begin.y;
    drawn.width = matrix_of(last).apply({last.advance, 0}).x - begin.x;
    drawn.size = last.state->font_size * std::abs(matrix_of(last).d);
}

// Whatever kind of field it is, they are drawn as a text. What stands there already stays.
void draw_words(DrawnWords& drawn, const pdfobj::Document& objects, const pdfobj::PageFrame& page,
                const AddressedWidget& addressed, const std::string& words) {
    auto [widget, field] = addressed;
    const auto value = pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(widget, "/V"));
    QPDFObjectHandle look = pdfobj::entry_of(pdfobj::entry_of(widget, "/AP"), "/N");
    // Has to be asked before /AA and /V are changed below, since the answer depends on both. A
    // field with a format doesn't qualify: what it shows may differ from its value.
    const bool is_there = value == words && !read_field_behaviours(field).format && look.isStream();
    // A field's format scripts are kept in /AA; without them the words are drawn as typed.
    field.removeKey("/AA");
    widget.replaceKey("/V", pdfobj::text_object(words));
    AppearanceWriter writer(objects);
    const auto [frame, area, ground, colour, text, shortcoming] =
        writer.draw_text(widget, FormFieldKind::Text);
    writer.draw({});

    // The 4 keeps the difference from going below zero: an unturned page and a widget with one
    // turn give 3.
    drawn.quarter_turns = (page.quarter_turns + 4 - frame.quarter_turns) % 4;
    drawn.border = frame.border;
    drawn.baseline = frame.height - text.baseline;
    // Without letters, left and width stay 0, but baseline, size and line height are still filled
    // in.
    if (!text.runs.empty()) {
        drawn.left = text.runs.front().at.x;
        drawn.width = text.size * text.font->width(text.runs.front().text);
    }
    // Two typed lines that were drawn as three runs mean that one of them was broken to fit.
    drawn.is_broken = std::ranges::count(words, '\n') + 1 < std::ssize(text.runs);
    drawn.size = text.size;
    drawn.line_height = text.font->line().height() * line_spacing;
    drawn.font = pdf::normalize_font_name(text.font->design());
    if (is_there) {
        // The earlier appearance goes back in place of the new one, and its letters replace left,
        // baseline, width and size. Border, line height and font still come from the new drawing.
        pdfobj::set_appearance(widget, look);
        measure_letters(drawn, look);
    }
    // Comes last, so that it also scales what was measured in the earlier appearance.
    for (double* const length : {&drawn.border, &drawn.left, &drawn.baseline, &drawn.width,
                                 &drawn.size, &drawn.line_height})
        *length *= frame.scale;
}

// Typewriter fonts are asked for first, so a name that passes as serif too is still "mono".
void write_letters(JsonWriter& json, const DrawnWords& drawn) {
    json.members({{"quarterTurns", drawn.quarter_turns},
                  {"border", drawn.border},
                  {"left", drawn.left},
                  {"baseline", drawn.baseline},
                  {"width", drawn.width},
                  {"size", drawn.size},
                  {"lineHeight", drawn.line_height},
                  {"isBroken", drawn.is_broken},
                  {"isBold", pdf::is_bold_font_name(drawn.font)},
                  {"isItalic", pdf::is_italic_font_name(drawn.font)},
                  {"typeface", pdf::is_typewriter_font_name(drawn.font) ? "mono"
                               : pdf::is_serif_font_name(drawn.font)    ? "serif"
                                                                        : "sans"}});
}

// The whole pixels that lie under it, so that the picture fits into that of the page.
void write_picture(JsonWriter& json, pdf::PdfiumDocument document, std::size_t page, float scale,
                   const NormRect& place) {
    const pdf::PageSize size = document.page_size(page).value();
    const float width = std::max(std::round(size.width * scale), 1.0F);
    const float height = std::max(std::round(size.height * scale), 1.0F);
    // On a page 600 pixels wide, a place from 0.1012 to 0.3012 covers 60.72 to 180.72, which
    // becomes the pixels from 60 to 181. The place written below is that of these pixels, not of
    // the widget.
    const float left = std::floor(std::clamp(place.x, 0.0F, 1.0F) * width);
    const float top = std::floor(std::clamp(place.y, 0.0F, 1.0F) * height);
    const float right = std::ceil(std::min(place.x + place.width, 1.0F) * width);
    const float bottom = std::ceil(std::min(place.y + place.height, 1.0F) * height);
    const auto pixels = [](float count) { return static_cast<std::int32_t>(count); };
    const pdf::PixelArea area{pixels(left), pixels(top), pixels(right - left),
                              pixels(bottom - top)};
    const Bytes picture = encode_png(pdf::render_page(document, page, scale, area));
    json.key("picture").value(base64_encode(picture));
    json.key("place");
    write_norm_rect(json,
                    {left / width, top / height, (right - left) / width, (bottom - top) / height});
}

}  // namespace

std::string typed_field(pdf::Engine& engine, const std::string& document_id,
                        const TypedValue& typed) {
    // The lambda captures nothing and gets its values as the arguments at the end, so it holds no
    // reference to `typed`.
    return engine.request_apart(
        pdf::RequestKind::RenderPage, document_id, drawing_failure,
        [](pdf::EngineDocument& document, std::size_t page, std::size_t annot_index,
           std::string words, std::optional<SelectedOptions> chosen, float scale) {
            DrawnWords drawn;
            // Fills drawn while amended_document runs it, so the place and measures are ready when
            // the JSON is written.
            const auto draw = [&](const pdfobj::Document& objects, const pdfobj::Document& before) {
                const AddressedWidget addressed = widget_at(objects, page, annot_index);
                QPDFObjectHandle widget = addressed.widget;
                const pdfobj::PageFrame frame =
                    pdfobj::displayed_visible_frame(pdfobj::page_at(objects, page));
                const auto rect = pdfobj::read_rect(widget.getKey("/Rect")).value_or(Rect());
                drawn.place = pdfobj::pdf_rect_to_norm(frame, rect.normalised());
                if (!chosen) return draw_words(drawn, objects, frame, addressed, words);
                drawn.border = draw_widget_frame(widget).border;
                // The form is read from `before`, while the index and the filling work on
                // `objects`, which are being changed.
                const auto form = read_form(document.kept<KnownForm>(), before);
                fill_form_field(FieldIndex(objects, *form), widget, *chosen);
                AppearanceWriter(objects).draw({widget});
            };
            drawn.contents = pdf::amended_document(document, drawing_failure, draw).contents;
            JsonWriter json;
            json.begin_object();
            write_picture(json, document.load(drawn.contents), page, scale, drawn.place);
            write_letters(json, drawn);
            json.end_object();
            return json.text();
        },
        typed.page, typed.annot_index, typed.words, typed.chosen, typed.scale);
}

}  // namespace orvan::forms
