/*
 * Builds the content text and the dictionaries that appearances consist of. The drawn_ functions
 * return operands and operators that end in a blank, so they can be strung together.
 * new_form_xobject packs such text into a stream, and set_appearance hangs the stream on an
 * annotation. Content and resources must agree on names: what calls "/GS0 gs" needs the resources
 * of opacity_ext_gstate_resources.
 */
#include "form.h"

#include <algorithm>
#include <cmath>

#include "../structure/page_frame.h"
#include "base/deflate.h"
#include "base/numbers.h"

namespace orvan::pdfobj {

std::string drawn_number(double value) {
    std::string text;
    // What is not finite becomes zero rather than being left out, so the operator still finds all
    // its operands.
    append_fixed(text, std::isfinite(value) ? value : 0, 3);
    return text + ' ';
}

std::string drawn_color(const DrawnColor& color, const char* operation) {
    return drawn_number(color[0]) + drawn_number(color[1]) + drawn_number(color[2]) + operation +
           ' ';
}

std::string drawn_rectangle(const Rect& rect) {
    // The operator takes a corner and a size: 10 20 110 32 becomes 10 20 100 12.
    return drawn_number(rect.left) + drawn_number(rect.bottom) + drawn_number(rect.width()) +
           drawn_number(rect.height()) + "re ";
}

QPDFObjectHandle new_form_xobject(const Document& document, QPDFObjectHandle resources,
                                  const std::string& content, float width, float height) {
    const Bytes packed = deflate(as_bytes(content));
    // The stream gets the packed bytes as they are, so /Filter below has to name the same
    // compression.
    QPDFObjectHandle form = document.qpdf().newStream(std::string(as_text(packed)));
    QPDFObjectHandle entries = form.getDict();
    entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
    entries.replaceKey("/FormType", QPDFObjectHandle::newInteger(1));
    entries.replaceKey("/BBox", rect_array_object({0, 0, width, height}));
    entries.replaceKey("/Resources", resources);
    entries.replaceKey("/Filter", QPDFObjectHandle::newName("/FlateDecode"));
    return form;
}

QPDFObjectHandle opacity_ext_gstate_resources(float opacity, const char* blend_mode) {
    const std::string value = pdf_real(opacity);
    QPDFObjectHandle state = QPDFObjectHandle::parse("<</Type/ExtGState>>");
    // /CA is for strokes, /ca for fills; both are set so that either is drawn with the opacity.
    state.replaceKey("/CA", QPDFObjectHandle::newReal(value));
    state.replaceKey("/ca", QPDFObjectHandle::newReal(value));
    if (blend_mode) {
        state.replaceKey("/BM", QPDFObjectHandle::newName("/" + std::string(blend_mode)));
    }
    const QPDFObjectHandle states = QPDFObjectHandle::newDictionary({{"/GS0", state}});
    return QPDFObjectHandle::newDictionary({{"/ExtGState", states}});
}

QPDFObjectHandle border_style_dict(float width) {
    QPDFObjectHandle style = QPDFObjectHandle::parse("<</Type/Border>>");
    // Tested before std::max, which would hand NaN on. A negative width becomes 0, which means no
    // border.
    const float drawn = std::isfinite(width) ? std::max(width, 0.0f) : 0.0f;
    style.replaceKey("/W", QPDFObjectHandle::newReal(pdf_real(drawn)));
    return style;
}

QPDFObjectHandle new_highlight_form(const Document& document, const Rect& rect,
                                    const std::vector<Rect>& areas, const DrawnColor& color,
                                    float opacity) {
    std::string content = "/GS0 gs " + drawn_color(color, "rg");
    // Page positions become positions in the form, whose box begins at 0 0: with rect at 100 700,
    // an area from 110 702 to 150 712 is drawn as 10 2 40 10.
    for (const Rect& area : areas)
        content += drawn_rectangle({area.left - rect.left, area.bottom - rect.bottom,
                                    area.right - rect.left, area.top - rect.bottom});
    // One fill for all: where areas overlap the colour is no deeper.
    return new_form_xobject(document, opacity_ext_gstate_resources(opacity, "Multiply"),
                            content + "f", static_cast<float>(rect.width()),
                            static_cast<float>(rect.height()));
}

void set_appearance(QPDFObjectHandle annotation, QPDFObjectHandle form) {
    // The whole /AP is replaced, so looks for other states go as well.
    annotation.replaceKey("/AP", QPDFObjectHandle::newDictionary({{"/N", form}}));
    annotation.removeKey("/AS");  // chose among several appearances
}

}  // namespace orvan::pdfobj
