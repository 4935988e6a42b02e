/*
 * Finds the stream that an annotation shows in its present state and the matrix that fits it into
 * the annotation's rectangle. shown_appearance() builds on shown_look(), and drawing_of() turns
 * its result into page operators. text_in_look() reads the letters of such a stream instead of
 * placing it.
 */
#include "shown.h"

#include "../operand.h"
#include "../page_painting.h"
#include "../page_tree.h"
#include "../resources.h"
#include "../shown_text.h"
#include "../stream_data.h"
#include "../structure/dictionary_parts.h"
#include "../structure/widgets.h"

namespace orvan::pdfobj {

QPDFObjectHandle shown_look(QPDFObjectHandle annotation) {
    QPDFObjectHandle normal = entry_of(annotation.getKey("/AP"), "/N");
    if (normal.isStream() || !normal.isDictionary()) return normal;
    // A box that is not ticked often has no drawing for that.
    QPDFObjectHandle state = annotation.getKey("/AS");
    if (!state.isName()) state = inherited_field_attribute(annotation, "/V");
    if (state.isName()) return normal.getKey(state.getName());
    const auto states = normal.getDictAsMap();
    // Without a state a single drawing leaves no doubt; of several none is picked.
    return states.size() == 1 ? states.begin()->second : QPDFObjectHandle::newNull();
}

std::optional<ShownAppearance> shown_appearance(QPDFObjectHandle widget) {
    if (is_hidden(widget)) return std::nullopt;
    const std::optional<Rect> place = read_rect(widget.getKey("/Rect"));
    QPDFObjectHandle form = shown_look(widget);
    if (!place || !form.isStream()) return std::nullopt;
    QPDFObjectHandle dictionary = form.getDict();
    const std::optional<Rect> box = read_rect(dictionary.getKey("/BBox"));
    if (!box) return std::nullopt;
    const Rect drawn = matrix_of(dictionary.getKey("/Matrix")).bounds(*box);
    // Both lengths are divisors below, so a flat box has to be turned away first.
    constexpr double smallest = 1e-7;
    if (drawn.width() < smallest || drawn.height() < smallest) return std::nullopt;
    // Viewers draw appearances that do not say what they are, but not as part of a page.
    dictionary.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));

    const Rect target = place->normalised();
    // A drawn box from 10 to 110 and a target from 200 to 250 give x = 0.5 and a shift of 200 -
    // 0.5 * 10 = 195, which takes 10 to 200 and 110 to 250.
    const double x = target.width() / drawn.width(), y = target.height() / drawn.height();
    return ShownAppearance{
        form, {x, 0, 0, y, target.left - x * drawn.left, target.bottom - y * drawn.bottom}};
}

std::string drawing_of(const ShownAppearance& appearance, const std::string& name) {
    return "q " + matrix_operands(appearance.place) + "cm " + name + " Do Q\n";
}

std::string text_in_look(QPDFObjectHandle look) {
    if (!look.isStream()) return {};
    constexpr std::size_t largest_look = 1 << 24;
    Bytes content;
    if (!append_decoded_data(content, look, largest_look)) return {};
    FontTable fonts([](const std::string&, char32_t) { return 0.5; });
    const ReadLetters letters = letters_in(read_painting(look.getDict(), as_text(content), fonts));
    // One letter that cannot be told empties the whole result, so callers never get text with
    // gaps.
    return letters.are_all ? letters.known : std::string();
}

}  // namespace orvan::pdfobj
