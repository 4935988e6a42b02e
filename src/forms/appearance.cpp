/*
 * Builds the content streams that show a widget's value, caption or options, and sets them as its
 * appearance. AppearanceWriter::draw() passes each widget of a field once to draw_one(), which
 * redraws text and choice fields and gives buttons a drawing only where they lack one. A drawing
 * takes two steps: a draft method fills a FieldDrawing with frame, area, ground, colour and laid
 * out text, then write_drawing() turns that into PDF operators. Fonts are picked while drafting
 * and shared through fonts_, which draw() finishes after its last widget. What can't be seen of a
 * value gathers in shortcomings_ on the way.
 */
#include "appearance.h"

#include <algorithm>
#include <set>

#include "base/text_order.h"
#include "base/unicode.h"
#include "default_appearance.h"
#include "field_flags.h"
#include "list_rows.h"
#include "new_button.h"
#include "option_list.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/object_set.h"
#include "shown_value.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::drawn_number;

// Gives the upright lines between the cells of a comb field, none at the outer edges: an area from
// 0 to 100 with 4 cells gets them at 25, 50 and 75. Without a line colour there is nothing to
// draw.
std::string cell_dividers(const WidgetFrame& frame, const Rect& area, std::size_t cells) {
    if (frame.line_colour.empty()) return {};
    std::string lines = frame.line_colour + drawn_number(frame.border) + "w ";
    for (std::size_t i = 1; i < cells; ++i) {
        const double x =
            area.left + area.width() * static_cast<double>(i) / static_cast<double>(cells);
        lines += drawn_number(x) + drawn_number(area.bottom) + "m " + drawn_number(x) +
                 drawn_number(area.top) + "l S ";
    }
    return lines;
}

// Each of them once.
std::string letters_without_font(const FieldFont& font, const std::u32string& text) {
    std::string missing;
    std::set<char32_t> seen;
    // When the font covers the whole text the loop runs over an empty string. Otherwise each
    // letter is asked for by itself; marks are passed over, so they are not reported even when the
    // font lacks them.
    for (const char32_t letter : font.covers(text) ? U"" : text) {
        if (is_mark(letter) || font.covers({&letter, 1}) || !seen.insert(letter).second) continue;
        missing += (missing.empty() ? "" : " ") + utf8_of({&letter, 1});
    }
    return missing;
}

// Only the first shortcoming that applies is told, so the order of the checks ranks them: missing
// characters, then cut text, then tiny letters, then length. A limit of 0 means that there is
// none. With a limit of 10, 10 letters pass and 12 are reported.
std::optional<std::string> shortcoming_of(const ShownValue& shown, const TextDrawing& drawing) {
    const std::string missing = letters_without_font(*drawing.font, drawable_text(shown.text));
    if (!missing.empty()) {
        return "No font on this computer has these characters, so boxes show in their place: " +
               missing;
    }
    if (!drawing.is_whole) return "The field has no room for all of this text.";
    if (!drawing.is_readable) return "The field is too small for letters that can be read.";
    if (shown.limit == 0 || shown.letters <= shown.limit) return std::nullopt;
    return "This is longer than the form allows here: " + std::to_string(shown.letters) +
           " characters instead of " + std::to_string(shown.limit) + ".";
}

// Nests the operators as marked content, then a saved graphics state with the area as clip, then
// the text. What is appended here has to keep the pairs BMC and EMC, q and Q, BT and ET closed in
// that order.
void write_drawing(const pdfobj::Document& document, QPDFObjectHandle widget,
                   const FieldDrawing& drawing) {
    const FieldFont& font = *drawing.text.font;
    std::string letters;
    for (const TextRun& run : drawing.text.runs) {
        if (run.text.empty()) continue;
        // Tm replaces the text matrix instead of adding to it, so every run stands at its own
        // place whatever came before it.
        letters += "1 0 0 1 " + drawn_number(run.at.x) + drawn_number(run.at.y) + "Tm " +
                   font.show(run.text, drawing.text.size);
    }
    // The marks tell viewers that change the value where to write it.
    std::string content = drawing.frame.content + "/Tx BMC q " +
                          pdfobj::drawn_rectangle(drawing.area) + "W n " + drawing.ground;
    QPDFObjectHandle resources = QPDFObjectHandle::newDictionary();
    // Without letters there is neither a text object nor a font in the resources, but frame,
    // ground and the marks are still written.
    if (!letters.empty()) {
        content += "BT " + drawing.colour + QPDFObjectHandle::newName(font.name()).unparse() + " " +
                   drawn_number(drawing.text.size) + "Tf " + letters + "ET ";
        QPDFObjectHandle fonts = QPDFObjectHandle::newDictionary();
        font.add_to(fonts, document);
        resources.replaceKey("/Font", fonts);
    }
    pdfobj::set_appearance(widget,
                           new_widget_form(document, drawing.frame, resources, content + "Q EMC"));
}

}  // namespace

void AppearanceWriter::draw(const std::vector<QPDFObjectHandle>& widgets) {
    pdfobj::ObjectSet drawn;
    for (const QPDFObjectHandle& widget : widgets) {
        const bool is_field =
            pdfobj::is_widget(widget) && !pdfobj::field_of_widget(widget).isNull();
        // The same widget may be listed twice; the set of ids lets only its first turn through.
        if (is_field && drawn.insert(pdfobj::id_of(widget)).second) draw_one(widget);
    }
    // Has to follow the loop, as each drawing may ask fonts_ for further letters. It also
    // completes the letters of earlier draw_text() calls.
    fonts_.finish();
}

void AppearanceWriter::finish(const std::vector<QPDFObjectHandle>& changed) {
    // XFA is a second description of the same form, which would no longer agree with the changed
    // fields.
    pdfobj::remove_xfa(pdfobj::form_of(document_));
    draw(changed);
}

// Text and choice fields are redrawn without a look at what they have. Buttons are first mended,
// then drawn only if they still have no appearance, so a design of their own survives.
void AppearanceWriter::draw_one(QPDFObjectHandle widget) {
    const FormFieldKind kind = kind_of_field(widget);
    const bool has_states = kind == FormFieldKind::Checkbox || kind == FormFieldKind::RadioButton;
    if (kind == FormFieldKind::Signature || kind == FormFieldKind::Unknown) return;
    if (!has_states && kind != FormFieldKind::PushButton)
        return note(widget, draw_text(widget, kind).shortcoming);
    // One may bring up the next.
    std::function<void()> mend = mend_for(widget);
    // mend_for() is asked again after each mend until it has nothing more to offer. The count ends
    // this after five rounds, even if mends keep bringing up others.
    for (int more = 5; mend && more > 0; --more, mend = mend_for(widget))
        mend();
    if (has_appearance(widget)) return;
    if (has_states) return draw_new_states(document_, widget, kind);
    note(widget, draw_text(widget, kind).shortcoming);
}

// Several widgets of a field may have the same shortcoming.
void AppearanceWriter::note(QPDFObjectHandle widget,
                            const std::optional<std::string>& shortcoming) {
    // Messages are told apart by the field's name and their words. Without a name or a shortcoming
    // nothing is kept.
    const auto name = pdfobj::qualified_field_name(pdfobj::field_of_widget(widget));
    const bool is_known = std::ranges::any_of(shortcomings_, [&](const FieldMessage& other) {
        return other.field_name == name && other.message == shortcoming;
    });
    if (name && shortcoming && !is_known) shortcomings_.push_back({*name, *shortcoming});
}

// Collects font, size and alignment for a text. The text is needed because the font is chosen by
// the letters it has to show, so callers must pass everything that they will lay out in this
// style.
TextStyle AppearanceWriter::style_of(QPDFObjectHandle widget, std::string_view text) {
    const std::string da = read_field_da(document_, widget);
    const auto [name, size] = parse_da_font(da);
    // A size of 0 leaves the choice to the layout or the draft method. A missing or negative size
    // becomes 0 as well, and one above 1000 becomes 1000.
    TextStyle style{.font = fonts_.find(name.value_or(usual_font), drawable_text(text)),
                    .size = std::clamp<double>(size.value_or(0), 0, 1000)};
    QPDFObjectHandle form = pdfobj::entry_of(document_.catalog(), "/AcroForm");
    const auto own = read_integer_attribute(widget, "/Q");
    // The form's /Q counts only when none is found for the widget. The clamp keeps the cast within
    // the enum: 7 is taken as 2, and -1 as 0.
    const auto alignment = own ? own : read_integer_attribute(form, "/Q");
    style.alignment =
        static_cast<TextAlignment>(std::clamp<std::int64_t>(alignment.value_or(0), 0, 2));
    return style;
}

FieldDrawing AppearanceWriter::new_drawing(QPDFObjectHandle widget) {
    FieldDrawing drawing;
    drawing.frame = draw_widget_frame(widget);
    drawing.area = drawing.frame.inside(drawing.frame.border);
    drawing.colour = colour_operator_of(read_field_da(document_, widget));
    return drawing;
}

FieldDrawing AppearanceWriter::draw_text(QPDFObjectHandle widget, FormFieldKind kind) {
    // The kind given by the caller decides, not the widget's own. Kinds other than push button and
    // list box, such as combo boxes, are drafted as a value.
    FieldDrawing drawing = kind == FormFieldKind::PushButton ? draft_caption(widget)
                           : kind == FormFieldKind::ListBox  ? draft_list(widget)
                                                             : draft_value(widget, kind);
    write_drawing(document_, widget, drawing);
    return drawing;
}

FieldDrawing AppearanceWriter::draft_value(QPDFObjectHandle widget, FormFieldKind kind) {
    const ShownValue shown = read_shown_value(widget, kind);
    const TextStyle style = style_of(widget, shown.text);
    // What the higher flag bits mean depends on the field type, so they are read for text fields
    // only. With 0 a combo box is laid out as a single line.
    const std::int64_t flags =
        kind == FormFieldKind::Text ? read_field_flags(widget).value_or(0) : 0;
    FieldDrawing drawing = new_drawing(widget);
    if (shown.is_red) drawing.colour = "1 0 0 rg ";
    // A border that nobody sees costs a line of a stated size nothing of its height.
    const bool is_line = (flags & flag::multiline) == 0;
    if (is_line && style.size > 0 && !drawing.frame.is_border_seen) {
        drawing.area.bottom = 0;
        drawing.area.top = drawing.frame.height;
    }
    // As much again as the border, and some air where that is thin.
    const Rect inside =
        drawing.frame.inside(drawing.frame.border + std::max(drawing.frame.border, 1.0));
    // A comb comes before the other layouts, even in a multiline field. Its cells share the whole
    // area without the extra air, so that letters and dividers agree.
    if (shown.cells > 0) {
        drawing.ground = cell_dividers(drawing.frame, drawing.area, shown.cells);
        drawing.text = lay_out_comb(drawable_text(shown.text), shown.cells, style, drawing.area);
    } else if (is_line) {
        // A line keeps the air only at its sides; its height is that of the area, which may have
        // been widened above.
        const Rect line{inside.left, drawing.area.bottom, inside.right, drawing.area.top};
        drawing.text = lay_out_line(drawable_text(shown.text), style, line);
    } else {
        drawing.text = lay_out_paragraphs(shown.text, style, inside, drawing.area.bottom);
    }
    if (!shown.text.empty()) drawing.shortcoming = shortcoming_of(shown, drawing.text);
    return drawing;
}

FieldDrawing AppearanceWriter::draft_caption(QPDFObjectHandle widget) {
    const std::string caption = read_mk_caption(widget).value_or("");
    TextStyle style = style_of(widget, caption);
    style.alignment = TextAlignment::Centre;
    FieldDrawing drawing = new_drawing(widget);
    const std::u32string letters = drawable_text(caption);
    if (style.size <= 0) {
        // Not as large as fits: buttons need air around their caption.
        const double widest = drawing.area.width() / std::max(style.font->width(letters), 0.1);
        // The size is the smaller of 0.6 times the height and what fits the width, but at least 4
        // and at most usual_size. A height of 10 gives 6, or 5 if only that fits the width; where
        // only 2 fits it is still 4. The 0.1 above keeps an empty caption from dividing by zero.
        style.size = std::clamp(std::min(drawing.frame.height * 0.6, widest), 4.0, usual_size);
    }
    drawing.text = lay_out_line(letters, style, drawing.area);
    return drawing;
}

FieldDrawing AppearanceWriter::draft_list(QPDFObjectHandle widget) {
    const std::vector<FormFieldOption> options =
        pdfobj::read_field_options(widget).value_or(std::vector<FormFieldOption>());
    const std::vector<std::uint32_t> selected = read_selected_options(widget, options);
    // All labels together choose the font, so that every row is written in the same one.
    std::string all;
    for (const FormFieldOption& option : options)
        all += option.label;
    TextStyle style = style_of(widget, all);
    if (style.size <= 0) style.size = usual_size;
    style.is_cut = true;
    FieldDrawing drawing = new_drawing(widget);
    drawing.text = {.font = style.font, .size = style.size, .runs = {}};
    const ListRows rows = rows_of_list(widget, drawing.frame, style.size, options.size(), selected);
    // Coordinates grow upwards, so rows are counted down from the top. With a height of 100,
    // rows.top 2 and rows 12 high, the first row reaches from 86 to 98 and the next from 74 to 86.
    const double top = drawing.frame.height - rows.top;
    Rect line{drawing.area.left, top - rows.height, drawing.area.right, top};
    // Ends at the first row that lies wholly below the area. A row that is partly inside is still
    // drawn, and the clip of write_drawing() cuts it.
    for (std::size_t i = rows.first; i < options.size() && line.top > drawing.area.bottom; ++i) {
        if (std::ranges::find(selected, i) != selected.end()) {
            drawing.ground += "0.6 0.757 0.855 rg " + pdfobj::drawn_rectangle(line) + "f ";
        }
        const Rect room{line.left + 2, line.bottom, line.right - 2, line.top};
        // Takes one run for each row, so lay_out_line() has to give at least one, for an empty
        // label too.
        TextRun run = lay_out_line(drawable_text(options[i].label), style, room).runs.front();
        // Replaces the height that the layout chose: a row from 86 to 98 has its middle at 92, and
        // the baseline goes below that by a share of the size.
        run.at.y = (line.bottom + line.top) / 2 - row_middle * style.size;
        drawing.text.runs.push_back(run);
        line.top = line.bottom;
        line.bottom -= rows.height;
    }
    return drawing;
}

}  // namespace orvan::forms
