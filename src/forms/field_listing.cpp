/*
 * Turns the widgets of a page into rows that describe their fields: value, flags, look, list rows
 * and actions. list_page_fields() fills each row by a chain of readers whose order matters, since
 * later ones use what earlier ones stored: the kind steers several of them, read_rows() needs the
 * options, selection and font size, and read_actions() needs the value. Each row's text is then
 * charged against a budget that the caller holds, and the finished rows are sorted for tabbing.
 */
#include "field_listing.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "base/app_error.h"
#include "base/unicode.h"
#include "behaviours.h"
#include "default_appearance.h"
#include "field_flags.h"
#include "field_text.h"
#include "list_rows.h"
#include "new_button.h"
#include "option_list.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"
#include "value_format.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::entry_of;
using pdfobj::inherited_field_attribute;
using pdfobj::pdf_object_text;

// -5 becomes 0, and anything above 4294967295 becomes that.
std::uint32_t to_length(std::int64_t number) {
    constexpr std::int64_t most = std::numeric_limits<std::uint32_t>::max();
    return static_cast<std::uint32_t>(std::clamp<std::int64_t>(number, 0, most));
}

void read_value(FormFieldRow& row, const pdfobj::Glance& widget) {
    row.value = pdf_object_text(inherited_field_attribute(widget, "/V"));
    row.default_value = pdf_object_text(inherited_field_attribute(widget, "/DV"));
    switch (row.kind) {
        case FormFieldKind::Checkbox:
        case FormFieldKind::RadioButton:
            row.on_state = pdfobj::widget_on_state(widget.object());
            // The comparison uses the name's raw bytes, so it has to come before the repair below
            // changes them.
            row.checked = row.on_state && has_state(widget, *row.on_state);
            // Names are bytes; some programs write them in an encoding of their own.
            if (row.on_state) row.on_state = repaired_utf8(*row.on_state);
            break;
        case FormFieldKind::ComboBox:
        case FormFieldKind::ListBox:
            row.options = pdfobj::read_field_options(widget.object());
            // The selection is read against the options, so these come first.
            row.selected = read_selected_options(widget.object(), row.options);
            break;
        default:
            break;
    }
}

void read_flags(FormFieldRow& row, const pdfobj::Glance& widget) {
    const std::int64_t flags = read_field_flags(widget).value_or(0);
    row.required = flags & flag::required;
    row.read_only = flags & flag::read_only;
    row.multiline = flags & flag::multiline;
    row.password = flags & flag::password;
    row.comb = is_comb(flags);
    // The bit counts only for combo boxes; other kinds report false whatever it says.
    row.editable_combo = row.kind == FormFieldKind::ComboBox && (flags & flag::edit);
    row.multi_select = flags & flag::multi_select;
}

void read_look(FormFieldRow& row, const pdfobj::Glance& widget,
               const std::optional<std::string>& form_da) {
    // The field's own /DA replaces the form's as a whole: if it names no font, the form's font
    // isn't taken instead.
    const auto own_da = pdf_object_text(inherited_field_attribute(widget, "/DA"));
    if (const std::optional<std::string>& da = own_da ? own_da : form_da) {
        const DaFont font = parse_da_font(*da);
        row.font_name = font.name;
        row.font_size_pt = font.size;
        row.text_color = parse_da_colour(*da);
    }
    // A missing /Q counts as 0, and stray numbers go to the nearer end: -1 to 0, 7 to 2.
    row.alignment = static_cast<int>(
        std::clamp<std::int64_t>(read_integer_attribute(widget, "/Q").value_or(0), 0, 2));
    row.caption = read_mk_caption(widget);
    row.border_color = read_mk_colour(widget, "/BC");
    row.fill_color = read_mk_colour(widget, "/BG");
}

void read_rows(FormFieldRow& row, const pdfobj::Glance& widget, const pdfobj::PageFrame& page) {
    if (row.kind != FormFieldKind::ListBox) return;
    const WidgetFrame frame = draw_widget_frame(widget.object());
    // With a size of 0, or none, the list is laid out in the usual size.
    const double size = row.font_size_pt.value_or(0);
    row.rows = rows_of_list(widget, frame, size > 0 ? size : usual_size,
                            row.options ? row.options->size() : 0,
                            row.selected.value_or(std::vector<std::uint32_t>()));
    for (double* const length : {&row.rows->size, &row.rows->height, &row.rows->top})
        *length *= frame.scale;
    // Adding 4 keeps the difference from going below 0: an upright page with a field turned once
    // gives (0 + 4 - 1) % 4 = 3.
    row.rows->quarter_turns = (page.quarter_turns + 4 - frame.quarter_turns) % 4;
}

void read_actions(FormFieldRow& row, const pdfobj::Glance& widget, const pdfobj::Glance& field) {
    // Behaviours come from the field, the reset action from the widget itself. A format without a
    // value leaves display_value unset.
    const FieldBehaviourSet behaviours = read_field_behaviours(field);
    row.calculated = behaviours.calculate.has_value();
    if (behaviours.format && row.value) {
        row.display_value = format_field_value(*behaviours.format, *row.value);
    }
    row.reset_button = row.kind == FormFieldKind::PushButton &&
                       entry_of(widget.entry("/A"), "/S").isNameAndEquals("/ResetForm");
}

// Rows and columns are as the page is shown; what is less than a hundredth apart stands in one.
void sort_for_tabbing(std::vector<FormFieldRow>& rows, QPDFObjectHandle order) {
    // Places 0.118 and 0.122 both round to 12 and share a line, within which the other coordinate
    // decides. Equal ones keep the order of the page's list, and any other /Tabs leaves that order
    // as it is.
    const auto line_of = [](float place) { return std::round(place * 100); };
    if (order.isNameAndEquals("/R")) {
        std::ranges::stable_sort(rows, {}, [&](const FormFieldRow& row) {
            return std::pair(line_of(row.rect.y), row.rect.x);
        });
    } else if (order.isNameAndEquals("/C")) {
        std::ranges::stable_sort(rows, {}, [&](const FormFieldRow& row) {
            return std::pair(line_of(row.rect.x), row.rect.y);
        });
    }
}

}  // namespace

std::size_t text_size(const FormFieldRow& row) {
    std::size_t size = row.field_name.size();
    for (const std::optional<std::string>* text : {&row.value, &row.default_value})
        size += *text ? (*text)->size() : 0;
    if (!row.options) return size;
    // The size of the option itself is counted too, so that a great many empty options use up the
    // budget as well.
    for (const FormFieldOption& option : *row.options)
        size += sizeof option + option.label.size() + option.export_value.size();
    return size;
}

std::vector<FormFieldRow> list_page_fields(const pdfobj::Glance& page, std::size_t page_index,
                                           const std::optional<std::string>& form_da,
                                           std::size_t& text_left) {
    std::vector<FormFieldRow> rows;
    const pdfobj::PageFrame frame = pdfobj::displayed_media_frame(page);
    const std::vector<pdfobj::PageAnnotation> annotations = pdfobj::page_annot_refs(page);
    for (std::size_t index = 0; index < annotations.size(); ++index) {
        const pdfobj::Glance widget = page.beside(annotations[index].object);
        const std::optional<pdfobj::WidgetSummary> summary = pdfobj::read_widget_summary(widget);
        // Skipped annotations still count in index, so annot_index is the place in the page's
        // whole list, and sorting doesn't change it.
        if (!summary) continue;
        FormFieldRow& row = rows.emplace_back();
        row.page = page_index;
        row.annot_index = index;
        row.field_name = summary->field_name;
        row.kind = kind_of_field(widget);
        row.rect = pdfobj::pdf_rect_to_norm(frame, summary->rect);
        row.tooltip = pdf_object_text(summary->field.entry("/TU"));
        if (const auto length = read_integer_attribute(widget, "/MaxLen")) {
            row.max_len = to_length(*length);
        }
        read_value(row, widget);
        read_flags(row, widget);
        read_look(row, widget, form_da);
        read_rows(row, widget, frame);
        read_actions(row, widget, summary->field);
        const std::size_t size = text_size(row);
        // Tested before the subtraction, since text_left is unsigned and would wrap round. What is
        // left goes back to the caller, who can pass it on to the next page and so hold one limit
        // for several.
        if (size > text_left) throw AppError("The form holds too much text to be listed.");
        text_left -= size;
    }
    sort_for_tabbing(rows, page.entry("/Tabs"));
    return rows;
}

}  // namespace orvan::forms
