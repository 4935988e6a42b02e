/*
 * Builds the PDF drawing operators for check boxes, radio buttons and push buttons, and keeps the
 * names of their states consistent. Check box and radio content comes out as plain text, to be
 * wrapped by zadb_appearance_xobject; a push button is drawn and wrapped in one step. The
 * resources must list the font under the key that the content selects, /ZaDb or /Helv, or the text
 * has no font. State names pass in and out without a slash, which is added only for work on the
 * PDF objects.
 */
#include "button_appearance.h"

#include <algorithm>
#include <set>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/widgets.h"
#include "widget_frame.h"

namespace orvan::forms {

namespace {

void append_numbers(std::string& out, std::initializer_list<float> numbers) {
    for (const float number : numbers) {
        append_fixed(out, number, 2);
        out += ' ';
    }
}

// A stroke lies half on each side of its path, so the rectangle starts half a point in and is one
// point smaller: 100 by 20 gives 99 by 19, and the line ends at the widget's edge. The q and Q
// keep colour and line width from what is appended later.
std::string border(float width, float height) {
    std::string content = "q 0 G 1 w 0.5 0.5 ";
    append_numbers(content, {width - 1, height - 1});
    return content + "re s Q";
}

// The text between the brackets of a PDF string. None when Windows' Latin letters do not do.
std::optional<std::string> caption_string(const std::string& caption) {
    const std::optional<std::string> bytes = encoded(caption, "windows-1252");
    if (!bytes) return std::nullopt;
    std::string text;
    for (const char c : *bytes) {
        const auto byte = static_cast<std::uint8_t>(c);
        // Five codes stand for no letter; the converter knows them all the same.
        const bool is_letter = byte >= 0x20 && byte != 0x7F && byte != 0x81 && byte != 0x8D &&
                               byte != 0x8F && byte != 0x90 && byte != 0x9D;
        // Control characters count here too: a single line break gives up the whole caption.
        if (!is_letter) return std::nullopt;
        if (byte < 0x80) {
            if (c == '(' || c == ')' || c == '\\') text += '\\';
            text += c;
        } else {
            // Three octal digits keep the content plain ASCII: 0xE9 becomes \351.
            text += '\\';
            for (const int shift : {6, 3, 0})
                text += static_cast<char>('0' + (byte >> shift & 7));
        }
    }
    return text;
}

QPDFObjectHandle appearance_xobject(const pdfobj::Document& document, const std::string& content,
                                    const char* font_key, QPDFObjectHandle font, float width,
                                    float height) {
    const QPDFObjectHandle fonts = QPDFObjectHandle::newDictionary({{font_key, font}});
    return pdfobj::new_form_xobject(document, QPDFObjectHandle::newDictionary({{"/Font", fonts}}),
                                    content, width, height);
}

// Only an exact match is replaced, so a field value that names another button of the group stays.
void rename_value(QPDFObjectHandle holder, const char* key, const std::string& old_name,
                  const std::string& name) {
    if (holder.getKey(key).isNameAndEquals(old_name)) {
        holder.replaceKey(key, QPDFObjectHandle::newName(name));
    }
}

}  // namespace

std::string checkbox_appearance_content(bool on, float width, float height) {
    std::string content = border(width, height);
    if (!on) return content;
    content += " q BT /ZaDb ";
    // A box of 20 by 10 gets a tick of 7.2 points, placed at 3.6 and 2. Tiny boxes still get 4
    // points.
    append_numbers(content, {std::max(std::min(width, height) * 0.72f, 4.0f)});
    content += "Tf 0 g ";
    append_numbers(content, {width * 0.18f, height * 0.2f});
    return content + "Td (4) Tj ET Q";  // a tick
}

std::string radio_appearance_content(bool on, float width, float height) {
    const Point centre{width * 0.5, height * 0.5};
    // At 20 by 20 the ring has a radius of 9.5, so that its stroke stays inside, and the dot one
    // of 4.2.
    const double radius = std::min(width, height) * 0.5;
    const std::string ring = "q 0 G 1 w " + circle_path(centre, radius - 0.5, 2) + "s Q";
    return on ? ring + " q 0 g " + circle_path(centre, radius * 0.42, 2) + "f Q" : ring;
}

QPDFObjectHandle zadb_appearance_xobject(const pdfobj::Document& document,
                                         const std::string& content, QPDFObjectHandle font,
                                         float width, float height) {
    return appearance_xobject(document, content, "/ZaDb", font, width, height);
}

QPDFObjectHandle push_button_appearance_xobject(const pdfobj::Document& document,
                                                const std::string& caption, QPDFObjectHandle font,
                                                float width, float height, float font_size) {
    std::string content = border(width, height);
    if (const std::optional<std::string> text = caption_string(caption)) {
        // No font metrics are read: a letter is taken to be half the font size wide. Three letters
        // at size 10 in a width of 65 start at 25. A caption too wide starts 2 points from the
        // left and runs on to the right.
        const auto letters = static_cast<float>(code_points(caption).size());
        content += " q BT /Helv ";
        append_numbers(content, {font_size});
        content += "Tf 0 g ";
        append_numbers(content, {std::max((width - font_size * 0.5f * letters) * 0.5f, 2.0f),
                                 std::max(font_size * 0.2f + (height - font_size) * 0.5f, 2.0f)});
        content += "Td (" + *text + ") Tj ET Q";
    }
    return appearance_xobject(document, content, "/Helv", font, width, height);
}

void check_export_value(const std::string& on_state) {
    if (on_state == "Off") throw AppError("\"Off\" can't be used as an export value.");
}

std::string free_on_state(QPDFObjectHandle group) {
    std::set<std::string> taken;
    for (const QPDFObjectHandle& button : pdfobj::values_under(group, "/Kids"))
        taken.insert(pdfobj::widget_on_state(button).value_or(""));
    // With Choice1 and Choice3 left, the count suggests Choice3, which is taken, so the answer is
    // Choice4.
    for (std::size_t number = pdfobj::kids_len(group) + 1;; ++number) {
        std::string name = "Choice" + std::to_string(number);
        if (!taken.contains(name)) return name;
    }
}

void rename_on_state(QPDFObjectHandle widget, QPDFObjectHandle field, const std::string& name) {
    // Comes before the first change, so a refused name leaves the widget as it was.
    check_export_value(name);
    const std::string old_name = "/" + pdfobj::widget_on_state(widget).value_or("Yes");
    const std::string new_name = "/" + name;
    if (new_name == old_name) return;
    QPDFObjectHandle states = pdfobj::entry_of(widget.getKey("/AP"), "/N");
    QPDFObjectHandle on = pdfobj::entry_of(states, old_name);
    if (!on.isNull()) {
        QPDFObjectHandle renamed = QPDFObjectHandle::newDictionary();
        renamed.replaceKey(new_name, on);
        if (states.hasKey("/Off")) renamed.replaceKey("/Off", states.getKey("/Off"));
        // The new /AP holds only /N, with the ticked state and /Off where there was one; other
        // looks are not carried over.
        widget.replaceKey("/AP", QPDFObjectHandle::newDictionary({{"/N", renamed}}));
    }
    // /AS has to name a key of /N, or the widget has no look to show.
    rename_value(widget, "/AS", old_name, new_name);
    rename_value(field, "/V", old_name, new_name);
    rename_value(field, "/DV", old_name, new_name);
}

}  // namespace orvan::forms
