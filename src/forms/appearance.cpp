#include "appearance.h"

#include <algorithm>

#include "field_drawing.h"
#include "field_flags.h"
#include "new_button.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/object_set.h"

namespace orvan::forms {

namespace {

using pdfobj::entry_of;

bool has_appearance(QPDFObjectHandle widget) {
    return !entry_of(entry_of(widget, "/AP"), "/N").isNull();
}

bool lets_viewers_draw(const pdfobj::Document& document) {
    QPDFObjectHandle flag = entry_of(entry_of(document.catalog(), "/AcroForm"), "/NeedAppearances");
    return flag.isBool() && flag.getBoolValue();
}

}  // namespace

class AppearanceWriter::Impl {
  public:
    explicit Impl(const pdfobj::Document& document) : document_(document), drafts_(document) {}

    void draw(const std::vector<QPDFObjectHandle>& widgets) {
        for (const QPDFObjectHandle& widget : widgets)
            draw(widget, true);
        write();
    }

    void finish(const std::vector<QPDFObjectHandle>& changed) {
        QPDFObjectHandle form = pdfobj::form_of(document_);
        pdfobj::remove_xfa(form);
        if (changed.empty()) return;
        for (const QPDFObjectHandle& widget : changed)
            draw(widget, true);
        if (lets_viewers_draw(document_)) {
            form.removeKey("/NeedAppearances");
            draw_all(pdfobj::collect_widgets(document_), true);
        }
        write();
    }

    void draw_stale() {
        draw_all(pdfobj::collect_widgets(document_), lets_viewers_draw(document_));
        write();
    }

    const std::vector<FieldMessage>& shortcomings() const { return shortcomings_; }

  private:
    void draw_all(const std::vector<pdfobj::FieldWidget>& widgets, bool also_drawn_ones) {
        for (const pdfobj::FieldWidget& shown : widgets)
            draw(shown.widget, also_drawn_ones);
    }

    void draw(QPDFObjectHandle widget, bool also_drawn_one) {
        if (!pdfobj::is_widget(widget) || pdfobj::field_of_widget(widget).isNull()) return;
        const FormFieldKind kind = kind_of_field(widget);
        const bool is_button = kind == FormFieldKind::PushButton ||
                               kind == FormFieldKind::Checkbox ||
                               kind == FormFieldKind::RadioButton;
        if (has_appearance(widget) && (is_button || !also_drawn_one)) return;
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
void AppearanceWriter::draw_stale() {
    impl_->draw_stale();
}

}  // namespace orvan::forms
