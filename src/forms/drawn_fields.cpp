#include "drawn_fields.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "appearance.h"
#include "behaviours.h"
#include "field_flags.h"
#include "field_fonts.h"
#include "form_edit.h"
#include "morvel/inspect/signature_inventory.h"
#include "new_button.h"
#include "pdf/object_edit.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_painting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/shown_text.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/text_string.h"
#include "shown_value.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

constexpr const char* drawing_failure = "Could not draw the form's fields.";

// Within a text nothing is to be saved, and it moves by numbers. Some programs save, or move by
// "Infinity", and viewers go on at different places.
bool is_ambiguous(std::string_view content) {
    bool is_in_text = false, is_found = false;
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        if (operation.name == "BT" || operation.name == "ET") is_in_text = operation.name == "BT";
        is_found = (operation.name == "q" && is_in_text) ||
                   (operation.name == "Td" && operation.operands.size() < 2);
        return !is_found;
    });
    return is_found;
}

// Formats write "0%" where nothing is filled in, and other scripts whatever they like.
bool may_differ(QPDFObjectHandle widget, bool is_empty) {
    const auto format = read_field_behaviours(pdfobj::field_of_widget(widget)).format;
    return format && (is_empty || std::holds_alternative<Unrecognised>(*format));
}

// Whether people see the letters, and not a part of them. Some programs begin outside of a field
// that is turned, low or too narrow. Of labels, which are often longer, the beginning is enough.
bool shows_letters(QPDFObjectHandle look, const pdfobj::PagePainting& painting, bool is_label) {
    const Rect box = pdfobj::read_rect(look.getDict().getKey("/BBox")).value_or(Rect());
    for (const pdfobj::PaintedText& text : painting.texts) {
        if (letters_in(pdfobj::letters_of(text)).empty()) continue;
        const Matrix matrix = text.matrix.then(text.state->matrix);
        const double size = text.state->font_size;
        const Rect letters = matrix.bounds({0, 0, is_label ? 0 : text.advance, size / 2});
        const double air = std::abs(size) * std::hypot(matrix.c, matrix.d) / 10;
        const Rect seen = text.state->seen.intersected(box);
        const bool is_inside = letters.left > seen.left - air && letters.right < seen.right + air &&
                               letters.bottom > seen.bottom - air && letters.top < seen.top + air;
        if (!is_inside || is_label) return is_inside;
    }
    return true;
}

// Whether all viewers show its letters, and in the same places.
bool is_clear(QPDFObjectHandle look, std::string_view content,
              const pdfobj::PagePainting& painting) {
    QPDFObjectHandle fonts =
        pdfobj::entry_of(pdfobj::entry_of(look.getDict(), "/Resources"), "/Font");
    return !is_ambiguous(content) &&
           std::ranges::all_of(painting.texts, [&](const pdfobj::PaintedText& text) {
               const std::string_view font = text.state->font_name;
               return font.empty() || !pdfobj::entry_of(fonts, std::string(font)).isNull();
           });
}

// Of a text field or combo box that somebody has drawn. True where nobody can tell what it has to
// show. With `is_believed` the value counts where the drawing says something else.
bool shows_value(QPDFObjectHandle widget, FormFieldKind kind, bool is_believed,
                 pdfobj::FontTable& fonts) {
    const std::string value = value_text(widget);
    QPDFObjectHandle look = pdfobj::entry_of(pdfobj::entry_of(widget, "/AP"), "/N");
    if (!look.isStream()) return value.empty();
    constexpr std::size_t most_bytes = 1 << 20;  // of a text that somebody could have typed
    Bytes data;
    if (!pdfobj::append_decoded_data(data, look, most_bytes)) return true;

    const pdfobj::PagePainting painting =
        pdfobj::read_painting(look.getDict(), as_text(data), fonts);
    const bool shows_forms = std::ranges::any_of(
        painting.shapes, [](const pdfobj::PaintedShape& shape) { return shape.name == "Do"; });
    const pdfobj::ReadLetters drawn = pdfobj::letters_in(painting);
    const bool are_all = drawn.are_all && !shows_forms;
    const std::u32string letters = letters_in(drawn.known);
    const auto fits = [&](const std::string& text) {
        const std::u32string expected = letters_in(text);
        return are_all ? letters == expected : std::ranges::includes(expected, letters);
    };
    const bool is_value = kind == FormFieldKind::Text && fits(value);
    if (is_value || fits(read_shown_value(widget, kind).text)) {
        if (!is_believed && !are_all) return true;
        const bool is_label = kind == FormFieldKind::ComboBox ||
                              (read_field_flags(widget).value_or(0) & flag::read_only);
        return is_clear(look, as_text(data), painting) &&
               (!is_believed || shows_letters(look, painting, is_label));
    }
    return !is_believed || (!letters.empty() && may_differ(widget, value.empty()));
}

// Those in which people can't read what the file gives as their value. Other programs leave out
// letters that their font lacks, change a value and not its drawing, or leave all drawing to
// viewers. The fields have to state their parents.
std::vector<QPDFObjectHandle> stale_widgets(const pdfobj::Document& document) {
    // What was signed is what people saw, whatever value stands behind it, and whoever is to draw.
    const bool is_believed = !morvel::has_signatures(document);
    pdfobj::FontTable fonts(standard_width);
    const auto is_stale = [&](const pdfobj::Glance& widget) {
        const FormFieldKind kind = kind_of_field(widget);
        if (kind == FormFieldKind::Signature || kind == FormFieldKind::Unknown) return false;
        const bool has_text = kind == FormFieldKind::Text || kind == FormFieldKind::ComboBox;
        if (!has_appearance(widget)) {
            return !has_text || !value_text(widget).empty() || read_mk_colour(widget, "/BG") ||
                   read_mk_colour(widget, "/BC");
        }
        if (has_text) return !shows_value(widget.object(), kind, is_believed, fonts);
        // What people click in a list is what they see there.
        if (kind == FormFieldKind::ListBox) return is_believed;
        return is_believed && mend_for(widget.object());
    };
    std::vector<QPDFObjectHandle> stale;
    for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(document)) {
        if (is_stale({shown.widget, document.stored()})) stale.push_back(shown.widget);
    }
    return stale;
}

bool is_settled(const pdfobj::Document& document) {
    return pdfobj::states_parents(document) && !pdfobj::lets_viewers_draw(document) &&
           stale_widgets(document).empty();
}

void settle(const pdfobj::Document& document) {
    pdfobj::state_parents(document);
    AppearanceWriter(document).draw(stale_widgets(document));
    pdfobj::form_of(document).removeKey("/NeedAppearances");
}

void draw_opened(pdf::EngineDocument& document) {
    const pdfobj::Document objects = pdf::read_objects(document, drawing_failure, true);
    if (!is_settled(objects)) {
        pdf::amend_objects(document, drawing_failure, settle);
        return;
    }
    pdf::note_redaction_marks(document, objects);
    document.leave_unchanged();
}

}  // namespace

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        const bool has_form = document.catalog().getKey("/AcroForm").isDictionary();
        if (!has_form || is_settled(document)) return file;
        settle(document);
        return share(pdfobj::write_document(document));
    } catch (const pdfobj::PdfError&) {
        return file;  // whoever takes its pages tells what is wrong with it
    }
}

void draw_opened_fields(pdf::Engine& engine, const std::string& document_id) {
    constexpr int no_form = 0;
    bool is_damaged = false;  // then its file is no copy of it, however it is drawn
    const bool is_to_be_drawn = engine.request(
        pdf::RequestKind::ReadDocument, document_id, [&](pdf::EngineDocument& document) {
            is_damaged = document.is_file_stale();
            return !is_full_xfa(document) &&
                   pdf::FPDF_GetFormType(document.pdfium().get()) != no_form;
        });
    if (!is_to_be_drawn) return;
    try {
        engine.change_soon(pdf::RequestKind::DrawFields, document_id, draw_opened);
        engine.request(pdf::RequestKind::ReadDocument, document_id,
                       [&](pdf::EngineDocument& document) {
                           if (is_damaged) return document.set_written(document.version());
                           document.count_as_opened();
                       });
    } catch (const AppError&) {
        // A form that is too broken for it can be read all the same, as its file shows it.
    }
}

}  // namespace orvan::forms
