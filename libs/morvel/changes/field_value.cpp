/*
 * Compares what a form field holds with what its appearance shows, and tells whether it was filled
 * in. Type, flags and value may come from the field's parents, while state and caption are read
 * from the given dictionary itself. A value is first turned into the label that its list has for
 * it, and texts are then compared without their blanks. The answers depend on the kind of field,
 * so signatures and push buttons are sorted out before the rest. Nothing in the document is
 * changed.
 */
#include "field_value.h"

#include <algorithm>

#include "base/unicode.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"
#include "plain_writing.h"

namespace morvel {

using orvan::pdfobj::inherited;

namespace {

using Option = orvan::pdfobj::FormFieldOption;

// Bits count from 1, as in the PDF standard: bit 17 is shifted by 16, so flags of 65536 have it.
// Missing flags count as none set.
bool has_flag(QPDFObjectHandle field, int bit) {
    QPDFObjectHandle flags = inherited(field, "/Ff");
    return flags.isInteger() && (flags.getIntValue() >> (bit - 1) & 1);
}

constexpr int push_button = 17, drop_down = 18;  // which shows only what was chosen

bool says_something(QPDFObjectHandle value) {
    // The length is given because the first blank is a zero byte, at which a plain literal would
    // end.
    constexpr std::string_view blanks("\0\t\n\f\r ", 6);
    if (value.isString())
        return value.getUTF8Value().find_first_not_of(blanks) != std::string::npos;
    // Buttons have names for values, and this one means that none is on.
    if (value.isName()) return value.getName() != "/Off";
    if (value.isArray()) return value.getArrayNItems() > 0;
    return !value.isNull();
}

bool has_value(QPDFObjectHandle field) {
    return says_something(inherited(field, "/V"));
}

std::string value_text(QPDFObjectHandle field) {
    return orvan::pdfobj::pdf_object_text(inherited(field, "/V")).value_or("");
}

// Lists have a label for it.
std::string shown_value(QPDFObjectHandle field) {
    // An option with export value "de" and label "Germany" turns "de" into "Germany". The first
    // match counts, and a value that no option has is shown as it is.
    const auto options = orvan::pdfobj::read_field_options(field).value_or(std::vector<Option>());
    const auto chosen = std::ranges::find(options, value_text(field), &Option::export_value);
    return chosen == options.end() ? value_text(field) : chosen->label;
}

// And neither options nor a caption.
bool shows_value_only(QPDFObjectHandle widget) {
    QPDFObjectHandle type = inherited(widget, "/FT");
    return type.isNameAndEquals("/Tx") ||
           (type.isNameAndEquals("/Ch") && has_flag(widget, drop_down));
}

// Than its value: some viewers go by the place of an option.
bool is_another_chosen(QPDFObjectHandle widget) {
    if (!inherited(widget, "/FT").isNameAndEquals("/Ch")) return false;
    const auto options = orvan::pdfobj::read_field_options(widget);
    const auto places = orvan::pdfobj::read_selected_options(widget, {});
    // Only the first chosen place is compared. With options "a" and "b", place 0 and the value "b"
    // disagree; a place beyond the list tells nothing.
    return options && !places.empty() && places[0] < options->size() &&
           (*options)[places[0]].export_value != value_text(widget);
}

std::string without_blanks(std::string text) {
    // Letters are compared as unsigned, or the bytes of letters outside ASCII could be negative
    // and would vanish as well.
    std::erase_if(text, [](unsigned char letter) { return letter <= ' '; });
    return text;
}

bool is_push_button(QPDFObjectHandle widget) {
    return inherited(widget, "/FT").isNameAndEquals("/Btn") && has_flag(widget, push_button);
}

std::string caption(QPDFObjectHandle button) {
    QPDFObjectHandle text = button.getKey("/MK").getKeyIfDict("/CA");
    return orvan::pdfobj::pdf_object_text(text).value_or("");
}

// What has no look is drawn by all viewers.
bool shows(QPDFObjectHandle widget, const std::string& text) {
    QPDFObjectHandle look = orvan::pdfobj::shown_look(widget);
    // A look can break the line where the text has a space, so blanks do not count.
    return look.isNull() ||
           without_blanks(orvan::pdfobj::text_in_look(look)) == without_blanks(text);
}

// Also true for what cannot be read. Readers differ in what they make of an odd beginning, so that
// what draws nothing has nothing but blanks and comments, to its last byte.
bool draws_something(QPDFObjectHandle appearance) {
    constexpr std::size_t largest_appearance = 1 << 20;
    // A dictionary of looks for several states counts as drawing, whatever is in it; only a
    // missing one draws nothing.
    if (!appearance.isStream()) return !appearance.isNull();
    orvan::Bytes content;
    // This includes content of more than 1,048,576 bytes.
    if (!orvan::pdfobj::append_decoded_data(content, appearance, largest_appearance)) return true;
    const std::string_view text = orvan::as_text(content);
    return !is_plain_comment(text) || orvan::pdfobj::skip_space(text, 0) < text.size();
}

}  // namespace

std::string field_name(QPDFObjectHandle field) {
    return orvan::pdfobj::qualified_field_name(field).value_or("");
}

std::string quoted_name(std::string_view name) {
    std::string seen = orvan::seen_text(name);
    // A quotation mark within the name could seem to end it: a"b is told as "a'b".
    std::ranges::replace(seen, '"', '\'');
    return '"' + seen + '"';
}

bool is_filled_in(QPDFObjectHandle field) {
    // Lists can begin with a choice that is none. What has a look shows that in all viewers.
    const bool is_blank = field.hasKey("/AP") && inherited(field, "/V").isString() &&
                          orvan::is_all_white_space(shown_value(field));
    // A value "0" whose label is a blank is no answer yet if the field has a look, but is one
    // without. Calculated fields are left out here.
    if (has_value(field)) return !is_blank && inherited(field, "/AA").getKeyIfDict("/C").isNull();
    // Without a value, a push button still counts as filled in, and so does another button whose
    // own state is on.
    return is_push_button(field) ||
           (inherited(field, "/FT").isNameAndEquals("/Btn") && says_something(field.getKey("/AS")));
}

bool says_other_than_its_value(QPDFObjectHandle widget) {
    QPDFObjectHandle value = inherited(widget, "/V");
    // Push buttons have to come first, as the next line would answer false for them.
    if (is_push_button(widget)) return !shows(widget, caption(widget));
    if (!shows_value_only(widget) || value.isNull()) return false;
    // This is told even of fields with scripts, which are let off only below, where texts are
    // compared.
    if (!value.isString() || is_another_chosen(widget)) return true;
    QPDFObjectHandle looks = widget.getKey("/AP");
    if (!looks.isDictionary() || !inherited(widget, "/AA").isNull()) return false;
    const std::string expected = without_blanks(shown_value(widget));
    // Every look is checked, also those for a pressed button or a pointer above it. One without
    // text is passed over, since it contradicts nothing.
    return std::ranges::any_of(looks.getDictAsMap(), [&](const auto& look) {
        const std::string shown = without_blanks(orvan::pdfobj::text_in_look(look.second));
        return !shown.empty() && shown != expected;
    });
}

// Each kind of field is answered in turn, and what is left at the end, such as a list that shows
// all its options, gets false.
bool shows_its_value(QPDFObjectHandle widget) {
    if (is_signature_field(widget)) return true;
    if (is_push_button(widget)) return shows(widget, caption(widget));
    if (shows_value_only(widget))
        return !is_another_chosen(widget) && shows(widget, shown_value(widget));
    if (!inherited(widget, "/FT").isNameAndEquals("/Btn")) return false;
    const std::string off = "/Off";
    // A missing state or value is the same as "/Off", so a box that was never touched agrees with
    // itself.
    const auto name_of = [&](QPDFObjectHandle state) {
        return state.isNull() ? off : state.unparseResolved();
    };
    const std::string state = name_of(widget.getKey("/AS")),
                      value = name_of(inherited(widget, "/V"));
    // Of several buttons all but one are off.
    return state == value ||
           (state == off &&
            !widget.getKey("/AP").getKeyIfDict("/N").getKeyIfDict(value).isStream());
}

bool has_all_looks(const orvan::pdfobj::Document& document) {
    return std::ranges::all_of(orvan::pdfobj::collect_widgets(document),
                               [](const orvan::pdfobj::FieldWidget& field) {
                                   // A document without fields passes. A push button without a
                                   // look does not, as viewers would draw its caption.
                                   return !orvan::pdfobj::shown_look(field.widget).isNull() ||
                                          shows_nothing_without_look(field.widget);
                               });
}

bool shows_nothing_without_look(QPDFObjectHandle widget) {
    if (is_signature_field(widget)) return true;
    // A value of nothing but blanks counts as none.
    return shows_value_only(widget) && !has_value(widget);
}

bool is_signature_field(QPDFObjectHandle field) {
    return inherited(field, "/FT").isNameAndEquals("/Sig");
}

bool has_blank_look(QPDFObjectHandle widget) {
    QPDFObjectHandle appearances = widget.getKeyIfDict("/AP");
    // A missing entry is blank; anything else that is no dictionary is not.
    if (!appearances.isDictionary()) return appearances.isNull();
    return std::ranges::none_of(appearances.getDictAsMap(), [](auto entry) {
        // Others may make something of an object that cannot be read here.
        const bool is_unknown = entry.second.isIndirect() && entry.second.isNull();
        // A reference that leads to nothing needs its own test, because it reads as null, which by
        // itself counts as drawing nothing.
        return is_unknown || draws_something(entry.second);
    });
}

}  // namespace morvel
