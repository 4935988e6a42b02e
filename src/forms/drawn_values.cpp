#include "drawn_values.h"

#include <algorithm>

#include "base/unicode.h"
#include "behaviours.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/shown_text.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/text_string.h"
#include "shown_value.h"

namespace orvan::forms {

namespace {

// Lines may be broken anywhere, letters spread over cells, and Hebrew drawn from its end.
std::u32string letters_in(std::string_view text) {
    std::u32string letters = code_points(text);
    std::erase_if(letters, [](char32_t letter) {
        return letter == 0xA0 || letter <= ' ' || letter == 0xFEFF;
    });
    std::ranges::sort(letters);
    return letters;
}

// Within a text nothing is to be saved. Some programs do, and viewers go on at different places.
bool is_ambiguous(std::string_view content) {
    bool is_in_text = false, saves_in_text = false;
    pdfobj::for_each_operation(content, [&](const pdfobj::Operation& operation) {
        if (operation.name == "BT" || operation.name == "ET") is_in_text = operation.name == "BT";
        saves_in_text = is_in_text && operation.name == "q";
        return !saves_in_text;
    });
    return saves_in_text;
}

// What is left of a text in a font that lacks some of its letters, with or without signs in their
// place.
bool is_rest_of(std::u32string drawn, std::u32string_view text) {
    std::erase_if(drawn, [&](char32_t letter) {
        const bool is_stand_in = letter == U'\u00B7' || letter == U'?' || letter == U'\uFFFD';
        return is_stand_in && text.find(letter) == text.npos;
    });
    return std::ranges::includes(text, drawn);
}

bool has_own_format(QPDFObjectHandle widget) {
    const auto format = read_field_behaviours(pdfobj::field_of_widget(widget)).format;
    return format && std::holds_alternative<Unrecognised>(*format);
}

}  // namespace

DrawnValues::DrawnValues(bool is_draft)
    : is_draft_(is_draft), fonts_([](const std::string&, char32_t) { return 0.5; }) {}

bool DrawnValues::shows_value(QPDFObjectHandle widget, FormFieldKind kind) {
    const std::string value =
        pdfobj::pdf_object_text(pdfobj::inherited_field_attribute(widget, "/V")).value_or("");
    if (value.empty() && !is_draft_) return true;
    QPDFObjectHandle look = pdfobj::entry_of(pdfobj::entry_of(widget, "/AP"), "/N");
    if (!look.isStream()) return value.empty();
    constexpr std::size_t most_bytes = 1 << 20;  // of a text that somebody could have typed
    Bytes data;
    if (!pdfobj::append_decoded_data(data, look, most_bytes)) return true;
    if (is_ambiguous(as_text(data))) return false;

    const pdfobj::PagePainting painting =
        pdfobj::read_painting(look.getDict(), as_text(data), fonts_);
    const bool shows_forms = std::ranges::any_of(
        painting.shapes, [](const pdfobj::PaintedShape& shape) { return shape.name == "Do"; });
    std::string text;
    for (const pdfobj::PaintedText& shown : painting.texts)
        text += pdfobj::letters_of(shown);
    const std::u32string letters = letters_in(text);
    if (shows_forms || (!letters.empty() && has_own_format(widget))) return true;
    const std::u32string typed = letters_in(value);
    const std::u32string wanted = letters_in(read_shown_value(widget, kind).text);
    if (letters == typed || letters == wanted) return true;
    return !is_draft_ && !is_rest_of(letters, typed) && !is_rest_of(letters, wanted);
}

}  // namespace orvan::forms
