#include "appearance.h"

#include <algorithm>

#include "base/fonts/dejavu.h"
#include "base/text_order.h"
#include "base/unicode.h"
#include "default_appearance.h"
#include "field_flags.h"
#include "field_text.h"
#include "new_button.h"
#include "option_list.h"
#include "pdfobj/embedded_font.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/object_set.h"
#include "shown_value.h"
#include "widget_frame.h"
#include "widget_look.h"

namespace orvan::forms {

namespace {

using pdfobj::drawn_number;
using pdfobj::entry_of;

constexpr const char* carried_font_name = "OrvanSans";

// A letter is at least so wide; more cells than this are no comb.
constexpr std::uint32_t most_cells = 1000;

// A widget that is laid out, but whose letters are not written yet.
struct Drawing {
    QPDFObjectHandle widget;
    WidgetFrame frame;
    Rect area;         // nothing is drawn outside of it
    std::string back;  // content behind the letters
    std::string colour;
    TextDrawing text;
};

bool is_text_or_choice(FormFieldKind kind) {
    return kind == FormFieldKind::Text || kind == FormFieldKind::ComboBox ||
           kind == FormFieldKind::ListBox;
}

bool has_appearance(QPDFObjectHandle widget) {
    return !entry_of(entry_of(widget, "/AP"), "/N").isNull();
}

bool lets_viewers_draw(const pdfobj::Document& document) {
    QPDFObjectHandle flag = entry_of(entry_of(document.catalog(), "/AcroForm"), "/NeedAppearances");
    return flag.isBool() && flag.getBoolValue();
}

std::string cell_dividers(const WidgetFrame& frame, const Rect& area, std::uint32_t cells) {
    if (frame.line_colour.empty()) return {};
    std::string lines = frame.line_colour + drawn_number(frame.border) + "w ";
    for (std::uint32_t i = 1; i < cells; ++i) {
        const double x = area.left + area.width() * i / cells;
        lines += drawn_number(x) + drawn_number(area.bottom) + "m " + drawn_number(x) +
                 drawn_number(area.top) + "l S ";
    }
    return lines;
}

}  // namespace

class AppearanceWriter::Impl {
  public:
    explicit Impl(const pdfobj::Document& document) : document_(document), fonts_(document) {}

    void draw(const std::vector<QPDFObjectHandle>& widgets) {
        for (const QPDFObjectHandle& widget : widgets)
            draw(widget, true);
        write();
    }

    void finish(const std::vector<QPDFObjectHandle>& changed) {
        const bool were_drawn_by_viewers = lets_viewers_draw(document_);
        const std::vector<pdfobj::FieldWidget> widgets = pdfobj::collect_widgets(document_);
        const bool viewers_lose_text = std::ranges::any_of(
            widgets, [this](const auto& shown) { return would_be_lost(shown.widget); });
        pdfobj::set_need_appearances(document_, !viewers_lose_text);
        for (const QPDFObjectHandle& widget : changed)
            draw(widget, true);
        if (viewers_lose_text) draw_all(widgets, were_drawn_by_viewers);
        write();
    }

    void draw_stale() {
        draw_all(pdfobj::collect_widgets(document_), lets_viewers_draw(document_));
        write();
    }

  private:
    void draw_all(const std::vector<pdfobj::FieldWidget>& widgets, bool also_drawn_ones) {
        for (const pdfobj::FieldWidget& shown : widgets)
            draw(shown.widget, also_drawn_ones);
    }

    void draw(QPDFObjectHandle widget, bool also_drawn_one) {
        if (!pdfobj::is_widget(widget) || pdfobj::field_of_widget(widget).isNull()) return;
        const FormFieldKind kind = kind_of_field(widget);
        const bool is_to_draw =
            !has_appearance(widget) || (also_drawn_one && is_text_or_choice(kind));
        if (!is_to_draw || !drawn_.insert(pdfobj::id_of(widget)).second) return;
        switch (kind) {
            case FormFieldKind::Text:
            case FormFieldKind::ComboBox:
                return draw_value(widget, kind);
            case FormFieldKind::ListBox:
                return draw_list(widget);
            case FormFieldKind::PushButton:
                return draw_caption(widget);
            case FormFieldKind::Checkbox:
            case FormFieldKind::RadioButton:
                return draw_new_states(document_, widget, kind);
            case FormFieldKind::Signature:
            case FormFieldKind::Unknown:
                return;
        }
    }

    // Whether viewers that draw the field themselves would show something else.
    bool would_be_lost(QPDFObjectHandle widget) {
        const FormFieldKind kind = kind_of_field(widget);
        const auto lacks = [&](std::string_view text) {
            return !font_of(widget)->covers(letters_of(text));
        };
        if (kind == FormFieldKind::PushButton) return lacks(read_mk_caption(widget).value_or(""));
        if (kind == FormFieldKind::ListBox) {
            const auto options = pdfobj::read_field_options(widget);
            return options && std::ranges::any_of(*options, [&](const FormFieldOption& option) {
                       return lacks(option.label);
                   });
        }
        if (!is_text_or_choice(kind)) return false;
        if (read_field_flags(widget).value_or(0) & flag::password) return false;
        const ShownValue value = read_shown_value(widget, kind);
        return value.is_formatted || lacks(value.text);
    }

    // As they are drawn.
    static std::u32string letters_of(std::string_view text) {
        return visual_order(drawable_text(text));
    }

    std::shared_ptr<const FieldFont> font_of(QPDFObjectHandle widget) {
        const DaFont font = parse_da_font(read_field_da(document_, widget).value_or(usual_da));
        return fonts_.find(font.name.value_or(usual_font));
    }

    TextStyle style_of(QPDFObjectHandle widget, std::string_view text) {
        const std::string da = read_field_da(document_, widget).value_or(usual_da);
        TextStyle style{.font = font_of(widget),
                        .size = std::clamp<double>(parse_da_font(da).size.value_or(0), 0, 1000)};
        if (!style.font->covers(letters_of(text))) style.font = FieldFont::carried_along();
        QPDFObjectHandle form = entry_of(document_.catalog(), "/AcroForm");
        const auto own = read_integer_attribute(widget, "/Q");
        const auto alignment = own ? own : read_integer_attribute(form, "/Q");
        style.alignment =
            static_cast<TextAlignment>(std::clamp<std::int64_t>(alignment.value_or(0), 0, 2));
        return style;
    }

    Drawing new_drawing(QPDFObjectHandle widget) {
        Drawing drawing{
            .widget = widget,
            .frame = draw_widget_frame(widget),
            .area = {},
            .back = {},
            .colour = colour_operator_of(read_field_da(document_, widget).value_or(usual_da)),
            .text = {}};
        drawing.area = drawing.frame.inside(drawing.frame.border);
        return drawing;
    }

    void draw_value(QPDFObjectHandle widget, FormFieldKind kind) {
        const std::string text = read_shown_value(widget, kind).text;
        const TextStyle style = style_of(widget, text);
        const std::int64_t flags =
            kind == FormFieldKind::Text ? read_field_flags(widget).value_or(0) : 0;
        Drawing drawing = new_drawing(widget);
        const std::int64_t cells = read_integer_attribute(widget, "/MaxLen").value_or(0);
        // As much again as the border, and some air where that is thin.
        const Rect inside =
            drawing.frame.inside(drawing.frame.border + std::max(drawing.frame.border, 1.0));
        if (is_comb(flags) && cells > 0 && cells <= most_cells) {
            const auto count = static_cast<std::uint32_t>(cells);
            drawing.back = cell_dividers(drawing.frame, drawing.area, count);
            drawing.text = lay_out_comb(drawable_text(text), count, style, drawing.area);
        } else if (flags & flag::multiline) {
            drawing.text = lay_out_paragraphs(text, style, inside);
        } else {
            const Rect line{inside.left, drawing.area.bottom, inside.right, drawing.area.top};
            drawing.text = lay_out_line(drawable_text(text), style, line);
        }
        drawings_.push_back(std::move(drawing));
    }

    void draw_caption(QPDFObjectHandle widget) {
        const std::string caption = read_mk_caption(widget).value_or("");
        TextStyle style = style_of(widget, caption);
        style.alignment = TextAlignment::Centre;
        Drawing drawing = new_drawing(widget);
        const std::u32string letters = drawable_text(caption);
        if (style.size <= 0) {
            // Not as large as fits: buttons need air around their caption.
            const double widest = drawing.area.width() / std::max(style.font->width(letters), 0.1);
            style.size = std::clamp(std::min(drawing.frame.height * 0.6, widest), 4.0, 12.0);
        }
        drawing.text = lay_out_line(letters, style, drawing.area);
        drawings_.push_back(std::move(drawing));
    }

    void draw_list(QPDFObjectHandle widget) {
        const auto options = pdfobj::read_field_options(widget);
        const std::vector<std::uint32_t> selected = read_selected_options(widget, options);
        const auto first = static_cast<std::size_t>(
            std::max<std::int64_t>(read_integer_attribute(widget, "/TI").value_or(0), 0));
        std::string all;
        for (const FormFieldOption& option : options.value_or(std::vector<FormFieldOption>()))
            all += option.label;
        const TextStyle style = style_of(widget, all);
        Drawing drawing = new_drawing(widget);
        drawing.text = {.font = style.font, .size = style.size > 0 ? style.size : 12, .runs = {}};
        const double height = drawing.text.size * style.font->height() * 1.15;
        double top = drawing.area.top;
        for (std::size_t i = first; options && i < options->size() && top > drawing.area.bottom;
             ++i, top -= height) {
            const Rect line{drawing.area.left, top - height, drawing.area.right, top};
            if (std::ranges::find(selected, i) != selected.end()) {
                drawing.back += "0.6 0.757 0.855 rg " + drawn_number(line.left) +
                                drawn_number(line.bottom) + drawn_number(line.width()) +
                                drawn_number(height) + "re f ";
            }
            const Rect room{line.left + 2, line.bottom, line.right - 2, line.top};
            const TextStyle sized{style.font, drawing.text.size, style.alignment};
            const TextDrawing label = lay_out_line(drawable_text((*options)[i].label), sized, room);
            drawing.text.runs.push_back(label.runs.front());
        }
        drawings_.push_back(std::move(drawing));
    }

    // All texts in the same font share one in the file.
    void write() {
        std::string carried_text;
        for (const Drawing& drawing : drawings_) {
            if (!drawing.text.font->is_carried_along()) continue;
            for (const TextRun& run : drawing.text.runs) {
                for (const char32_t letter : run.text)
                    append_utf8(carried_text, letter);
            }
        }
        pdfobj::SubsetFont carried;
        QPDFObjectHandle carried_object;
        if (!carried_text.empty()) {
            carried =
                pdfobj::subset_font_for_text(fonts::dejavu_sans(), carried_font_name, carried_text);
            carried_object = pdfobj::add_font(document_, carried);
        }
        for (const Drawing& drawing : drawings_)
            write(drawing, carried, carried_object);
        drawings_.clear();
    }

    void write(const Drawing& drawing, const pdfobj::SubsetFont& carried,
               QPDFObjectHandle carried_object) {
        const FieldFont& font = *drawing.text.font;
        const bool is_carried = font.is_carried_along();
        const std::string name = is_carried ? std::string("/") + carried_font_name : font.name();
        std::string letters;
        for (const TextRun& run : drawing.text.runs) {
            if (run.text.empty()) continue;
            std::string utf8;
            for (const char32_t letter : run.text)
                append_utf8(utf8, letter);
            letters += "1 0 0 1 " + drawn_number(run.at.x) + drawn_number(run.at.y) + "Tm " +
                       (is_carried ? pdfobj::encode_text_as_glyph_hex(utf8, carried.char_map)
                                   : font.encode(run.text)) +
                       " Tj ";
        }
        // These marks tell where a viewer that changes the value has to write it.
        std::string content = drawing.frame.content + "/Tx BMC q ";
        content += drawn_number(drawing.area.left) + drawn_number(drawing.area.bottom) +
                   drawn_number(drawing.area.width()) + drawn_number(drawing.area.height()) +
                   "re W n " + drawing.back;
        QPDFObjectHandle resources = QPDFObjectHandle::newDictionary();
        if (!letters.empty()) {
            content += "BT " + drawing.colour + written_name(name) + " " +
                       drawn_number(drawing.text.size) + "Tf " + letters + "ET ";
            QPDFObjectHandle fonts = QPDFObjectHandle::newDictionary();
            fonts.replaceKey(name, is_carried ? carried_object : font.object());
            resources.replaceKey("/Font", fonts);
        }
        pdfobj::set_appearance(drawing.widget, new_widget_form(document_, drawing.frame, resources,
                                                               content + "Q EMC"));
    }

    static std::string written_name(const std::string& name) {
        return QPDFObjectHandle::newName(name).unparse();
    }

    const pdfobj::Document& document_;
    FieldFonts fonts_;
    pdfobj::ObjectSet drawn_;
    std::vector<Drawing> drawings_;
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
void AppearanceWriter::draw_stale() {
    impl_->draw_stale();
}

}  // namespace orvan::forms
