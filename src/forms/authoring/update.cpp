/*
 * Applies a patch of optional properties to a form field and to the one widget it was addressed
 * through. PropertyEdit first collects the field's widgets and their pages. Its apply then writes
 * what the patch sets, draws a button whose look has changed and answers the widgets that look
 * different, which edit_form receives. The pages go to the caller.
 */
#include <algorithm>

#include "authoring.h"
#include "base/app_error.h"
#include "base/unicode.h"
#include "button_drawing.h"
#include "forms/button_appearance.h"
#include "forms/default_appearance.h"
#include "forms/field_flags.h"
#include "forms/form_edit.h"
#include "forms/new_button.h"
#include "forms/option_list.h"
#include "forms/widget_look.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

// Properties of the field, which all its widgets share.

void rename(QPDFObjectHandle field, const std::string& text) {
    // A name qualified by its parent is accepted too: under the parent "order", both "total" and
    // "order.total" give "total". The second trim removes blanks behind the dot, so "order. " is
    // refused as empty.
    std::string_view name = trimmed(text);
    const auto group = pdfobj::qualified_field_name(field.getKey("/Parent"));
    if (group && name.starts_with(*group + ".")) name = trimmed(name.substr(group->size() + 1));
    if (name.empty()) throw AppError("The field name can't be empty.");
    pdfobj::set_field_name(field, std::string(name));
}

void set_text(QPDFObjectHandle field, const char* key, const std::string& text) {
    // Emptying a text removes its entry instead of storing an empty string.
    if (text.empty()) return field.removeKey(key);
    field.replaceKey(key, pdfobj::text_object(text));
}

void set_flags(QPDFObjectHandle field, const FormFieldPropsPatch& patch) {
    const std::pair<std::optional<bool>, std::int64_t> changes[] = {
        {patch.required, flag::required},
        {patch.read_only, flag::read_only},
        {patch.multiline, flag::multiline},
        {patch.password, flag::password},
        {patch.comb, flag::comb},
        {patch.editable_combo, flag::edit},
        {patch.multi_select, flag::multi_select},
    };
    for (const auto& [wanted, bit] : changes) {
        // An unset option leaves its bit alone, whereas false clears it.
        if (!wanted) continue;
        // Read again for each change, because an earlier round may have written /Ff. Flags from
        // before the loop would undo that.
        const std::int64_t flags = read_field_flags(field).value_or(0);
        field.replaceKey("/Ff", QPDFObjectHandle::newInteger(*wanted ? flags | bit : flags & ~bit));
    }
}

// The field keeps what of its value is still on offer.
void set_options(QPDFObjectHandle field, const std::vector<FormFieldOption>& options) {
    field.replaceKey("/Opt", option_entries(options));
    // Old indexes mean nothing in the new list. They are found again from the texts in /V: if A
    // and C were chosen and the new options are B and C, /I becomes [1] and /V keeps only C.
    field.removeKey("/I");
    if (!field.hasKey("/V")) return;
    QPDFObjectHandle kept =
        selected_option_indexes(pdfobj::value_texts(field.getKey("/V")), options);
    field.replaceKey("/I", kept);
    std::vector<std::string> texts;
    for (QPDFObjectHandle index : kept.aitems())
        texts.push_back(options[index.getUIntValueAsUInt()].export_value);
    // When no chosen option is left, the value goes as well.
    if (texts.empty()) return field.removeKey("/V");
    field.replaceKey("/V", text_string_objects(texts));
}

// Properties of one widget.

void set_text_look(const pdfobj::Document& document, QPDFObjectHandle widget,
                   const FormFieldPropsPatch& patch) {
    // The whole /DA string is built anew, so the font name, size and colour that the patch doesn't
    // set are first read from the present one.
    const std::string da = read_field_da(document, widget);
    const DaFont font = parse_da_font(da);
    std::optional<DrawnColor> colour = parse_da_colour(da);
    if (patch.text_color) {
        const std::vector<float>& parts = *patch.text_color;
        colour.reset();
        // Three parts make a colour. Another count, such as an empty list, leaves the string
        // without one.
        if (parts.size() == 3) colour = {parts[0], parts[1], parts[2]};
    }
    // Falls back to the present size and then to 0, which in PDF stands for a size fitted to the
    // field.
    const float size = patch.font_size_pt.value_or(font.size.value_or(0));
    widget.replaceKey(
        "/DA", QPDFObjectHandle::newString(build_da(font.name.value_or(usual_font), size, colour)));
}

void set_caption(QPDFObjectHandle widget, const std::string& caption) {
    if ((read_field_flags(widget).value_or(0) & flag::push_button) == 0) {
        throw AppError("Only buttons have captions.");
    }
    // A caption leads to draw_button later in apply, so a bad rectangle is refused before the
    // caption is written.
    if (!pdfobj::read_rect(widget.getKey("/Rect"))) {
        throw AppError("The button has no valid rectangle.");
    }
    set_mk_caption(widget, caption.empty() ? "Button" : caption);
}

// Buttons with a picture keep it.
bool shows_changed_look(QPDFObjectHandle widget, const FormFieldPropsPatch& patch) {
    switch (kind_of_field(widget)) {
        case FormFieldKind::Checkbox:
        case FormFieldKind::RadioButton:
            // The font size isn't asked about here, as it is for push buttons.
            return patch.text_color || patch.border_color || patch.fill_color;
        case FormFieldKind::PushButton:
            // A new caption is enough by itself. Other changes count only for a button that has a
            // caption and no /I in its /MK.
            if (patch.caption) return true;
            return (patch.text_color || patch.border_color || patch.fill_color ||
                    patch.font_size_pt) &&
                   read_mk_caption(widget) && !widget.getKey("/MK").hasKey("/I");
        default:
            return false;
    }
}

class PropertyEdit {
  public:
    // Keeps the document by reference, so it has to outlive this object. The widgets and pages are
    // gathered here, before the patch changes something.
    PropertyEdit(const pdfobj::Document& document, const AddressedWidget& addressed)
        : document_(document), widget_(addressed.widget), field_(addressed.field) {
        for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(document)) {
            // Handles are compared by object id, which tells whether they lead to the same field.
            if (pdfobj::id_of(shown.field) != pdfobj::id_of(field_)) continue;
            widgets_.push_back(shown.widget);
            // Looking at the last page is enough to list a page once, as long as the widgets come
            // page by page.
            if (pages_.empty() || pages_.back() != shown.page_index) {
                pages_.push_back(shown.page_index);
            }
        }
    }

    const AffectedPages& pages() const { return pages_; }

    // Answers the widgets that look different.
    std::vector<QPDFObjectHandle> apply(const FormFieldPropsPatch& patch) {
        if (patch.name) rename(field_, *patch.name);
        if (patch.tooltip) set_text(field_, "/TU", *patch.tooltip);
        set_flags(field_, patch);
        if (patch.max_len) set_max_len(*patch.max_len);
        if (patch.font_size_pt || patch.text_color) set_text_look(document_, widget_, patch);
        if (patch.border_color) set_mk_colour(widget_, "/BC", *patch.border_color);
        if (patch.fill_color) set_mk_colour(widget_, "/BG", *patch.fill_color);
        if (patch.caption) set_caption(widget_, *patch.caption);
        if (patch.alignment) {
            // The values 0, 1 and 2 stand for left, centred and right; larger ones are cut to 2.
            field_.replaceKey("/Q",
                              QPDFObjectHandle::newInteger(std::min<int>(*patch.alignment, 2)));
        }
        if (patch.options) set_options(field_, *patch.options);
        if (patch.default_value) set_text(field_, "/DV", *patch.default_value);
        // Must come before the default state, which reads the on state from the widget and would
        // otherwise store the old name.
        if (patch.export_value) rename_on_state(widget_, field_, *patch.export_value);
        if (patch.checked_by_default) set_default_state(*patch.checked_by_default);

        // Drawn only after all entries are written, so that the drawing can use the new ones.
        if (shows_changed_look(widget_, patch)) draw_button(document_, widget_);
        // Changes that show in all widgets of the field answer all of them, and a change of font,
        // border or fill only the addressed one. A new name or tooltip alone answers none.
        const bool concerns_all = patch.multiline || patch.password || patch.comb ||
                                  patch.max_len || patch.alignment || patch.options ||
                                  patch.checked_by_default;
        if (concerns_all) return widgets_;
        const bool concerns_one =
            patch.font_size_pt || patch.text_color || patch.border_color || patch.fill_color;
        return concerns_one ? std::vector{widget_} : std::vector<QPDFObjectHandle>();
    }

  private:
    void set_max_len(std::uint32_t length) {
        // Zero lifts the limit by removing the entry.
        if (length == 0) return field_.removeKey("/MaxLen");
        field_.replaceKey("/MaxLen", QPDFObjectHandle::newInteger(length));
    }

    // The present state follows the default one.
    void set_default_state(bool is_checked) {
        // A widget without an on state of its own is ticked under the name "Yes".
        const std::string state =
            is_checked ? pdfobj::widget_on_state(widget_).value_or("Yes") : "Off";
        for (const char* key : {"/DV", "/V"})
            field_.replaceKey(key, QPDFObjectHandle::newName("/" + state));
        // All widgets of the field are brought in line with the new value, not just the addressed
        // one.
        for (const QPDFObjectHandle& widget : widgets_)
            tick_for(widget, state);
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle widget_;
    QPDFObjectHandle field_;
    std::vector<QPDFObjectHandle> widgets_;
    AffectedPages pages_;
};

}  // namespace

AffectedPages update_form_field(pdf::EngineDocument& document, std::size_t page,
                                std::size_t annot_index, const FormFieldPropsPatch& patch) {
    AffectedPages pages;
    edit_form(document, [&](const pdfobj::Document& objects) {
        PropertyEdit edit(objects, widget_at(objects, page, annot_index));
        // Copied out here because the edit object ends with the callback.
        pages = edit.pages();
        return edit.apply(patch);
    });
    return pages;
}

}  // namespace orvan::forms
