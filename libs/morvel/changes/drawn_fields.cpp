#include "drawn_fields.h"

#include <algorithm>

#include "field_value.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/operand.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "places.h"

namespace morvel {

using orvan::pdfobj::Document;

namespace {

// What viewers take from the form for a text that they set themselves.
struct FormSettings {
    explicit FormSettings(const Document& document) {
        QPDFObjectHandle form = document.catalog().getKeyIfDict("/AcroForm");
        QPDFObjectHandle flag = form.getKeyIfDict("/NeedAppearances");
        QPDFObjectHandle list = form.getKeyIfDict("/DR").getKeyIfDict("/Font");
        QPDFObjectHandle own_style = form.getKeyIfDict("/DA");
        if (own_style.isString()) style = own_style.getStringValue();
        alignment = form.getKeyIfDict("/Q").unparseResolved();
        if (list.isDictionary()) fonts = list.getKeys();
        draws_all_fields = flag.isBool() && flag.getBoolValue();
    }
    bool operator==(const FormSettings&) const = default;

    std::string style, alignment;
    std::set<std::string> fonts;
    bool draws_all_fields = false;
};

class Comparison {
  public:
    Comparison(const Document& before, const Document& after) : before_(before), after_(after) {}

    bool finds_difference() const { return before_ != after_; }

    bool is_drawn_otherwise(QPDFObjectHandle annotation) const {
        QPDFObjectHandle look = annotation.getKey("/AP").getKeyIfDict("/N");
        if (is_look_drawn_otherwise(look)) return true;
        QPDFObjectHandle style = inherited_entry(annotation, "/DA");
        if (!is_field(annotation)) return look.isNull() && is_other_style(style);  // a note
        if (shows_nothing_without_look(annotation)) return false;
        // This window draws values anew where the form asks for it, which pictures show.
        if (!look.isNull() && before_.draws_all_fields != after_.draws_all_fields) {
            return has_caption(annotation);
        }
        if (!look.isNull() && !before_.draws_all_fields) return false;
        if (inherited_entry(annotation, "/Q").isNull() && before_.alignment != after_.alignment)
            return true;
        return is_other_style(style);
    }

  private:
    // "/Helv" in "/Helv 12 Tf 0 g". Only new fonts may come, so one that was there is still the
    // same.
    bool finds_other_fonts(std::string_view content, QPDFObjectHandle own_fonts) const {
        bool found = false;
        orvan::pdfobj::for_each_operation(content, [&](const orvan::pdfobj::Operation& operation) {
            if (operation.name != "Tf" || operation.operands.empty()) return true;
            const std::string name = orvan::pdfobj::name_operand(operation.operands.front());
            found = own_fonts.getKeyIfDict(name).isNull() &&
                    before_.fonts.contains(name) != after_.fonts.contains(name);
            return !found;
        });
        return found;
    }
    // What has no style gets that of the form.
    bool is_other_style(QPDFObjectHandle style) const {
        if (style.isNull() && before_.style != after_.style) return true;
        return finds_other_fonts(style.isString() ? style.getStringValue() : before_.style,
                                 QPDFObjectHandle::newNull());
    }

    // An appearance that lacks a font gets it from the form.
    bool is_look_drawn_otherwise(QPDFObjectHandle look) const {
        constexpr std::size_t largest_appearance = 1 << 20;
        if (look.isDictionary()) {
            return std::ranges::any_of(look.getKeys(), [&](const std::string& state) {
                QPDFObjectHandle one = look.getKey(state);
                return one.isStream() && is_look_drawn_otherwise(one);
            });
        }
        orvan::Bytes content;
        return look.isStream() &&
               orvan::pdfobj::append_decoded_data(content, look, largest_appearance) &&
               finds_other_fonts(orvan::as_text(content),
                                 look.getDict().getKey("/Resources").getKeyIfDict("/Font"));
    }

    FormSettings before_, after_;
};

}  // namespace

bool are_values_drawn_otherwise(const Document& before, const Document& after) {
    const Comparison comparison(before, after);
    if (!comparison.finds_difference()) return false;
    return std::ranges::any_of(orvan::pdfobj::read_pages(before), [&](QPDFObjectHandle page) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        return annotations.isArray() &&
               std::ranges::any_of(annotations.getArrayAsVector(),
                                   [&](QPDFObjectHandle annotation) {
                                       return annotation.isDictionary() &&
                                              comparison.is_drawn_otherwise(annotation);
                                   });
    });
}

}  // namespace morvel
