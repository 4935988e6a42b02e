/*
 * Creates a form field with one widget on a page, or adds a radio button to a group.
 * FieldCreation's constructor prepares a widget with place, border and rotation; create() then
 * gives it a name and the entries of its kind, draws it if it is a button, and enters it in the
 * page and the form. The widget stays a direct object until place_widget(), which has to run
 * before append_field(), so that page and form refer to the same object.
 */
#include <algorithm>
#include <map>
#include <set>

#include "authoring.h"
#include "base/app_error.h"
#include "button_drawing.h"
#include "form_defaults.h"
#include "forms/button_appearance.h"
#include "forms/field_flags.h"
#include "forms/form_edit.h"
#include "forms/widget_look.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

namespace {

// The number of a FormFieldKind is the index into new_fields, so the rows must stay in the order
// of that enum. create() turns Unknown away before any lookup.
struct NewField {
    const char* name;  // a number follows
    const char* entries;
};

// By kind. Of radio buttons it is the group: they have no entries of their own.
constexpr NewField new_fields[] = {
    {"Text", "<</FT/Tx/DA(/Helv 0 Tf 0 g)>>"},
    {"Check Box", "<</FT/Btn/V/Off/DA(/ZaDb 0 Tf 0 g)>>"},
    {"Radio Button", "<</FT/Btn/Ff 32768/V/Off/Kids[]>>"},
    {"Combo Box", "<</FT/Ch/DA(/Helv 0 Tf 0 g)/Opt[]/Ff 131072>>"},
    {"List Box", "<</FT/Ch/DA(/Helv 0 Tf 0 g)/Opt[]>>"},
    {"Button", "<</FT/Btn/Ff 65536/DA(/Helv 0 Tf 0 g)>>"},
    {"Signature", "<</FT/Sig>>"},
};

// Free among all names in the file, whatever they name.
std::string unique_field_name(const pdfobj::Document& document, FormFieldKind kind) {
    // Gathers every /T in the file, also of objects that are no fields, then counts up to the
    // first free number. With Text1 and Text2 taken the answer is Text3.
    std::set<std::string> taken;
    for (const pdfobj::ObjectId& id : document.listed()) {
        QPDFObjectHandle object = document.object(id);
        const auto name = pdfobj::pdf_object_text(pdfobj::entry_of(object, "/T"));
        if (name) taken.insert(*name);
    }
    for (int number = 1;; ++number) {
        std::string name = new_fields[static_cast<std::size_t>(kind)].name + std::to_string(number);
        if (!taken.contains(name)) return name;
    }
}

// A radio button that is field and widget in one has no /Kids and is no group that others could
// join. An empty /Kids, as new groups have it, does count. The type is read from the field itself,
// not from its parents.
bool is_radio_group(QPDFObjectHandle field) {
    QPDFObjectHandle kids = field.getKey("/Kids");
    const bool has_kids = !kids.isNull() || kids.isIndirect();  // or refers to none
    return has_kids && field.getKey("/FT").isNameAndEquals("/Btn") &&
           (read_field_flags(field).value_or(0) & flag::radio) != 0;
}

// Null when there is none. Pages may show groups that the form does not list.
QPDFObjectHandle find_radio_group(const pdfobj::Document& document, const std::string& name) {
    // Keyed by id, so a field that both the form and a page lead to is looked at once. If several
    // groups have the name, the one with the lowest id is taken.
    std::map<pdfobj::ObjectId, QPDFObjectHandle> fields;
    QPDFObjectHandle form = pdfobj::entry_of(document.catalog(), "/AcroForm");
    for (const pdfobj::FieldNode& node : pdfobj::read_field_tree(form.getKey("/Fields")))
        fields.emplace(pdfobj::id_of(node.object), node.object);
    for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(document))
        fields.emplace(pdfobj::id_of(shown.field), shown.field);
    for (const auto& [id, field] : fields) {
        if (is_radio_group(field) && pdfobj::qualified_field_name(field) == name) return field;
    }
    return QPDFObjectHandle::newNull();
}

// The state comes without its slash: "Off" is written as /Off.
void set_state(QPDFObjectHandle widget, const std::string& state) {
    widget.replaceKey("/AS", QPDFObjectHandle::newName("/" + state));
}

// Serves for a single field, since create() uses up the widget that the constructor has made.
class FieldCreation {
  public:
    FieldCreation(const pdfobj::Document& document, std::size_t page, const NormRect& rect)
        : document_(document),
          page_(pdfobj::page_at(document, page)),
          widget_(QPDFObjectHandle::parse(
              "<</Type/Annot/Subtype/Widget/F 4/MK<</BC[0]>>/BS<</W 1/S/S>>>>")),
          form_(ensure_acroform_defaults(document).form) {
        // The given rectangle is relative to the page as it is displayed, so the frame is needed
        // to bring it into PDF coordinates.
        const pdfobj::PageFrame frame = pdfobj::displayed_media_frame(page_);
        widget_.replaceKey("/Rect",
                           pdfobj::rect_array_object(pdfobj::norm_rect_to_pdf(frame, rect)));
        widget_.replaceKey("/P", page_);
        // On a page that is shown turned the text would lie on its side.
        if (frame.quarter_turns != 0) {
            // One quarter turn is written as 90, three as 270.
            widget_.getKey("/MK").replaceKey(
                "/R", QPDFObjectHandle::newInteger(90 * frame.quarter_turns));
        }
    }

    QPDFObjectHandle create(FormFieldKind kind, const FormFieldCreateOpts& opts) {
        if (kind == FormFieldKind::Unknown) throw AppError("This field type can't be created.");
        const bool has_states =
            kind == FormFieldKind::Checkbox || kind == FormFieldKind::RadioButton;
        // Checked before a name is given or a group made, so that a bad value fails early.
        if (has_states && opts.export_value) check_export_value(*opts.export_value);
        if (kind == FormFieldKind::RadioButton) return create_radio_button(opts);

        add_entries(widget_, kind, unique_field_name(document_, kind));
        if (kind == FormFieldKind::PushButton) set_mk_caption(widget_, "Button");
        // While the widget has no appearance, draw_button() takes the name of the ticked state
        // from /AS. Only after drawing may it become Off, which is how the new button starts.
        if (has_states) set_state(widget_, opts.export_value.value_or("Yes"));
        if (has_states || kind == FormFieldKind::PushButton) draw_button(document_, widget_);
        if (has_states) set_state(widget_, "Off");
        place_widget();
        append_field(form_, "/Fields", widget_);
        return widget_;
    }

  private:
    QPDFObjectHandle create_radio_button(const FormFieldCreateOpts& opts) {
        QPDFObjectHandle group = opts.radio_group ? find_radio_group(document_, *opts.radio_group)
                                                  : QPDFObjectHandle::newNull();
        // A name that no group has yet is no error: it becomes the name of a new group. Only a new
        // group is added to /Fields.
        if (group.isNull()) {
            group = document_.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
            add_entries(group, FormFieldKind::RadioButton,
                        opts.radio_group
                            ? *opts.radio_group
                            : unique_field_name(document_, FormFieldKind::RadioButton));
            append_field(form_, "/Fields", group);
        }
        // Has to come before the drawing: the widget has no /FT of its own, so its kind can only
        // be found through the group.
        widget_.replaceKey("/Parent", group);
        set_state(widget_, opts.export_value ? *opts.export_value : free_on_state(group));
        draw_button(document_, widget_);
        set_state(widget_, "Off");
        place_widget();
        append_field(group, "/Kids", widget_);
        return widget_;
    }

    static void add_entries(QPDFObjectHandle field, FormFieldKind kind, const std::string& name) {
        pdfobj::set_field_name(field, name);
        // Parsed anew on each call, so that no two fields share an array such as /Opt or /Kids.
        QPDFObjectHandle entries =
            QPDFObjectHandle::parse(new_fields[static_cast<std::size_t>(kind)].entries);
        for (const auto& [key, value] : entries.ditems())
            field.replaceKey(key, value);
    }

    void place_widget() {
        // From here on widget_ is a reference, and this is what the page, the form or the group,
        // and the caller receive.
        widget_ = document_.qpdf().makeIndirectObject(widget_);
        pdfobj::append_page_annots(page_, widget_);
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle page_;
    QPDFObjectHandle widget_;
    QPDFObjectHandle form_;
};

}  // namespace

AffectedPages create_form_field(pdf::EngineDocument& document, std::size_t page,
                                const NormRect& rect, FormFieldKind kind,
                                const FormFieldCreateOpts& opts) {
    // The new widget is handed back to edit_form(). create() itself draws only buttons, so text
    // and choice fields leave it without an appearance.
    edit_form(document, [&](const pdfobj::Document& objects) {
        return std::vector{FieldCreation(objects, page, rect).create(kind, opts)};
    });
    return {page};
}

}  // namespace orvan::forms
