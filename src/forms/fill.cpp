/*
 * Writes new values into form fields and answers which pages and widgets they touch.
 * fill_form_field takes the name of the addressed widget's field and lets one Filling store the
 * patch in each field of that name, while reset_form_fields goes through the whole index and puts
 * back the defaults of the fields that the action is for. Both clear the old value before they
 * write, so that no leftover entry contradicts the new one. Nothing is drawn here: buttons get
 * their state switched, and the answered widgets still need their appearance.
 */
#include "fill.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "field_flags.h"
#include "option_list.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

void clear_value(const ShownField& shown) {
    // The last ones are the option at the top of a list, and a formatted text beside the value.
    for (const char* key : {"/V", "/I", "/TI", "/RV"}) {
        // Copies of a handle refer to the same object, so the field changes although `shown` is
        // const.
        QPDFObjectHandle(shown.field).removeKey(key);
        // Some widgets repeat the value of their field, which nobody would see then.
        for (const pdfobj::FieldWidget& widget : shown.widgets)
            QPDFObjectHandle(widget.widget).removeKey(key);
    }
}

// The old value goes even when there is no new one: without texts the field ends up with neither
// /V nor /I. An empty `indexes` is not written either.
void store_texts(const ShownField& shown, const std::vector<std::string>& texts,
                 QPDFObjectHandle indexes) {
    clear_value(shown);
    QPDFObjectHandle field = shown.field;
    if (texts.empty()) return;
    field.replaceKey("/V", text_string_objects(texts));
    if (indexes.getArrayNItems() > 0) field.replaceKey("/I", indexes);
}

// Buttons show the state that has the name of their field's value.
void show_state(const ShownField& field, const std::string& state) {
    for (const pdfobj::FieldWidget& shown : field.widgets) {
        const std::string on_state = pdfobj::widget_on_state(shown.widget).value_or("Yes");
        QPDFObjectHandle widget = shown.widget;
        // With the state "b", a widget whose on state is "b" gets /AS /b and one with "a" gets
        // /Off. This is how choosing one radio button releases the others.
        widget.replaceKey("/AS",
                          QPDFObjectHandle::newName("/" + (on_state == state ? state : "Off")));
    }
}

class Filling {
    using Options = std::vector<FormFieldOption>;

  public:
    // The options and the on state come from the addressed widget, also when the value is then
    // stored in other fields of the same name.
    explicit Filling(QPDFObjectHandle widget)
        : widget_(widget), options_(pdfobj::read_field_options(widget)) {}

    void store(const ShownField& field, const TextValue& value) const {
        std::vector<std::string> texts;
        if (!value.text.empty()) texts.push_back(value.text);
        store_texts(field, texts, selected_option_indexes(texts, options_.value_or(Options())));
    }

    void store(const ShownField& field, const CheckedValue& value) const {
        const std::string state =
            value.checked ? pdfobj::widget_on_state(widget_).value_or("Yes") : "Off";
        clear_value(field);
        QPDFObjectHandle(field.field).replaceKey("/V", QPDFObjectHandle::newName("/" + state));
        show_state(field, state);
    }

    void store(const ShownField& field, const SelectedOptions& value) const {
        if (!options_) throw AppError("The field has no options.");
        std::vector<std::string> texts;
        // Not looked up by their texts: two options may store the same.
        QPDFObjectHandle indexes = QPDFObjectHandle::newArray();
        // The set sorts the indices and drops repeated ones, so the first that is too large ends
        // the loop. Of 5, 1, 1 with three options only 1 is stored.
        for (const std::uint32_t index : std::set(value.indices.begin(), value.indices.end())) {
            if (index >= options_->size()) break;
            texts.push_back((*options_)[index].export_value);
            indexes.appendItem(QPDFObjectHandle::newInteger(index));
        }
        store_texts(field, texts, indexes);
        if (kind_of_field(widget_) != FormFieldKind::ListBox) return;
        // This has to follow store_texts, which removes /TI with the rest of the old value. It is
        // written even when nothing is selected, so that the list keeps its place.
        QPDFObjectHandle(field.field).replaceKey("/TI", QPDFObjectHandle::newInteger(value.first));
    }

  private:
    QPDFObjectHandle widget_;
    std::optional<Options> options_;
};

void add_widgets(FieldChanges& changes, const ShownField& field) {
    for (const pdfobj::FieldWidget& shown : field.widgets) {
        changes.add_page(shown.page_index);
        changes.widgets.push_back(shown.widget);
    }
}

// /DV itself is not among the cleared entries, so a field can be reset any number of times.
// Without one the field is left empty, and buttons with states go to Off, as they do when the
// default is not a name.
void reset(const ShownField& shown, bool has_states) {
    QPDFObjectHandle field = shown.field;
    QPDFObjectHandle value = field.getKey("/DV");
    clear_value(shown);
    if (!value.isNull()) field.replaceKey("/V", value);
    if (has_states) show_state(shown, value.isName() ? pdfobj::name_text(value.getName()) : "Off");
}

// A button may name the fields that it is for, or those that stay, or groups of them.
bool is_reset_by(QPDFObjectHandle action, const ShownField& field) {
    QPDFObjectHandle list = pdfobj::entry_of(action, "/Fields");
    QPDFObjectHandle flags = pdfobj::entry_of(action, "/Flags");
    if (!list.isArray()) return true;
    bool is_named = false;
    for (QPDFObjectHandle entry : list.aitems()) {
        const auto name = entry.isString()
                              ? std::optional(pdfobj::decode_text(entry.getStringValue()))
                              : pdfobj::qualified_field_name(entry);
        // The added dots make only whole parts of a name match: "a" covers "a" and "a.b", but not
        // "ab".
        is_named |= name && field.name && (*field.name + ".").starts_with(*name + ".");
    }
    // The lowest bit turns the list round: the named fields then stay, and those that are not
    // named are reset. Without a list the flag is never looked at, and every field is reset.
    const bool names_others = flags.isInteger() && (flags.getIntValue() & 1) != 0;
    return is_named != names_others;
}

}  // namespace

void FieldChanges::add_page(std::size_t page) {
    if (std::ranges::find(pages, page) == pages.end()) pages.push_back(page);
}

void FieldChanges::add(const FieldChanges& later) {
    for (const std::size_t page : later.pages)
        add_page(page);
    widgets.insert(widgets.end(), later.widgets.begin(), later.widgets.end());
    std::ranges::copy(later.not_calculated, std::back_inserter(not_calculated));
}

FieldChanges fill_form_field(const FieldIndex& fields, QPDFObjectHandle widget,
                             const FormFieldPatch& patch) {
    const auto name = pdfobj::qualified_field_name(pdfobj::field_of_widget(widget));
    if (!name) throw AppError("The form field has no name.");
    const Filling filling(widget);
    FieldChanges changes;
    // Several fields may have the same whole name; they all get the value, so that they can't
    // differ afterwards.
    for (const std::size_t index : fields.named(*name)) {
        const ShownField& field = fields.fields()[index];
        std::visit([&](const auto& value) { filling.store(field, value); }, patch);
        add_widgets(changes, field);
    }
    // Pages were added in the order of the fields and are answered ascending.
    std::ranges::sort(changes.pages);
    return changes;
}

FieldChanges reset_form_fields(const FieldIndex& fields, QPDFObjectHandle action) {
    FieldChanges changes;
    for (const ShownField& field : fields.fields()) {
        if (!is_reset_by(action, field)) continue;
        const FormFieldKind kind = kind_of_field(field.field);
        add_widgets(changes, field);
        if (kind == FormFieldKind::PushButton || kind == FormFieldKind::Signature) continue;
        reset(field, kind == FormFieldKind::Checkbox || kind == FormFieldKind::RadioButton);
    }
    std::ranges::sort(changes.pages);
    return changes;
}

}  // namespace orvan::forms
