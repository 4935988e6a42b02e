#include "appearance.h"

#include <algorithm>

#include "drawn_values.h"
#include "field_drawing.h"
#include "field_flags.h"
#include "new_button.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/text_string.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::entry_of;

bool has_appearance(QPDFObjectHandle widget) {
    return !entry_of(entry_of(widget, "/AP"), "/N").isNull();
}

bool has_text_to_fill(FormFieldKind kind) {
    return kind == FormFieldKind::Text || kind == FormFieldKind::ComboBox;
}

// Whether it shows anything at all, drawn by whomever.
bool has_something_to_show(QPDFObjectHandle widget, FormFieldKind kind) {
    if (!has_text_to_fill(kind)) return true;
    const std::string value =
        pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(widget, "/V")).value_or("");
    return !value.empty() || read_mk_colour(widget, "/BG") || read_mk_colour(widget, "/BC");
}

}  // namespace

bool lets_viewers_draw(const pdfobj::Document& document) {
    QPDFObjectHandle flag = entry_of(entry_of(document.catalog(), "/AcroForm"), "/NeedAppearances");
    return flag.isBool() && flag.getBoolValue();
}

std::vector<QPDFObjectHandle> stale_widgets(const pdfobj::Document& document) {
    const bool is_draft = lets_viewers_draw(document);
    DrawnValues values(is_draft);
    std::vector<QPDFObjectHandle> stale;
    for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(document)) {
        const FormFieldKind kind = kind_of_field(shown.widget);
        if (kind == FormFieldKind::Signature || kind == FormFieldKind::Unknown) continue;
        bool is_stale = false;
        if (!has_appearance(shown.widget)) {
            is_stale = has_something_to_show(shown.widget, kind);
        } else if (has_text_to_fill(kind)) {
            is_stale = !values.shows_value(shown.widget, kind);
        } else if (kind == FormFieldKind::ListBox) {
            is_stale = is_draft;
        } else {
            is_stale = has_nameless_state(shown.widget);
        }
        if (is_stale) stale.push_back(shown.widget);
    }
    return stale;
}

class AppearanceWriter::Impl {
  public:
    explicit Impl(const pdfobj::Document& document) : document_(document), drafts_(document) {}

    void draw(const std::vector<QPDFObjectHandle>& widgets) {
        for (const QPDFObjectHandle& widget : widgets)
            draw(widget);
        write();
    }

    void finish(const std::vector<QPDFObjectHandle>& changed) {
        pdfobj::remove_xfa(pdfobj::form_of(document_));
        draw(changed);
    }

    const std::vector<FieldMessage>& shortcomings() const { return shortcomings_; }

  private:
    void draw(QPDFObjectHandle widget) {
        if (!pdfobj::is_widget(widget) || pdfobj::field_of_widget(widget).isNull()) return;
        const FormFieldKind kind = kind_of_field(widget);
        const bool is_button = kind == FormFieldKind::PushButton ||
                               kind == FormFieldKind::Checkbox ||
                               kind == FormFieldKind::RadioButton;
        if (has_appearance(widget) && is_button) {
            if (has_nameless_state(widget)) name_state(widget);
            return;
        }
        if (!drawn_.insert(pdfobj::id_of(widget)).second) return;
        switch (kind) {
            case FormFieldKind::Text:
            case FormFieldKind::ComboBox:
            case FormFieldKind::ListBox:
            case FormFieldKind::PushButton:
                drawings_.push_back(drafts_.draft(widget, kind));
                return;
            case FormFieldKind::Checkbox:
            case FormFieldKind::RadioButton:
                return draw_new_states(document_, widget, kind);
            case FormFieldKind::Signature:
            case FormFieldKind::Unknown:
                return;
        }
    }

    void write() {
        drafts_.write(drawings_);
        for (const FieldDrawing& drawing : drawings_) {
            if (drawing.shortcoming) note(drawing.widget, *drawing.shortcoming);
        }
        drawings_.clear();
        drawn_.clear();
    }

    // Several widgets of a field may have the same.
    void note(QPDFObjectHandle widget, const std::string& shortcoming) {
        const auto name = pdfobj::qualified_field_name(pdfobj::field_of_widget(widget));
        const bool is_known = std::ranges::any_of(shortcomings_, [&](const FieldMessage& other) {
            return other.field_name == name && other.message == shortcoming;
        });
        if (name && !is_known) shortcomings_.push_back({*name, shortcoming});
    }

    const pdfobj::Document& document_;
    FieldDrafts drafts_;
    pdfobj::ObjectSet drawn_;
    std::vector<FieldDrawing> drawings_;
    std::vector<FieldMessage> shortcomings_;
};

AppearanceWriter::AppearanceWriter(const pdfobj::Document& document)
    : impl_(std::make_unique<Impl>(document)) {}
AppearanceWriter::~AppearanceWriter() = default;

void AppearanceWriter::draw(const std::vector<QPDFObjectHandle>& widgets) {
    impl_->draw(widgets);
}
void AppearanceWriter::finish(const std::vector<QPDFObjectHandle>& changed) {
    impl_->finish(changed);
}
const std::vector<FieldMessage>& AppearanceWriter::shortcomings() const {
    return impl_->shortcomings();
}

}  // namespace orvan::forms
