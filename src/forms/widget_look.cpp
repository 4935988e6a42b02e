/*
 * Reads and changes what a widget says about its look: its appearance stream and the colours and
 * caption in /MK. The setters go through own_dictionary(), so a change to one widget doesn't
 * spread to others that share its /MK.
 */
#include "widget_look.h"

#include "base/numbers.h"
#include "pdfobj/appearances/free_text.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"

namespace orvan::forms {

// The copy replaces the entry in the holder, and what comes back is that new entry, ready for
// changes. It is shallow: values inside that are objects of their own remain shared, so replace
// them rather than change them.
QPDFObjectHandle own_dictionary(QPDFObjectHandle holder, const char* key) {
    QPDFObjectHandle shared = holder.getKey(key);
    return holder.replaceKeyAndGetNew(
        key, shared.isDictionary() ? shared.shallowCopy() : QPDFObjectHandle::newDictionary());
}

bool has_appearance(const pdfobj::Glance& widget) {
    QPDFObjectHandle look = pdfobj::entry_of(widget.entry("/AP"), "/N");
    // /N is either one stream or a dictionary with a stream for each state. Of the latter, the
    // state that means "on" has to be drawn.
    if (!look.isDictionary()) return look.isStream();
    const std::string state = pdfobj::widget_on_state(widget.object()).value_or("");
    return pdfobj::entry_of(look, "/" + state).isStream();
}

std::optional<DrawnColor> read_mk_colour(const pdfobj::Glance& widget, const char* key) {
    return pdfobj::color_of(pdfobj::numbers_in(pdfobj::entry_of(widget.entry("/MK"), key)));
}

std::optional<std::string> read_mk_caption(const pdfobj::Glance& widget) {
    return pdfobj::pdf_object_text(pdfobj::entry_of(widget.entry("/MK"), "/CA"));
}

void set_mk_colour(QPDFObjectHandle widget, const char* key, const std::vector<float>& colour) {
    QPDFObjectHandle characteristics = own_dictionary(widget, "/MK");
    // No colour is expressed by a missing key, which draw_widget_frame() takes as no ground or no
    // visible line.
    if (colour.empty()) return characteristics.removeKey(key);
    QPDFObjectHandle list = QPDFObjectHandle::newArray();
    for (const float part : colour) {
        std::string number;
        append_pdf_real(number, part);
        list.appendItem(QPDFObjectHandle::newReal(number));
    }
    characteristics.replaceKey(key, list);
}

void set_mk_caption(QPDFObjectHandle widget, const std::string& caption) {
    own_dictionary(widget, "/MK").replaceKey("/CA", pdfobj::text_object(caption));
}

}  // namespace orvan::forms
