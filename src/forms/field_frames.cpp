/*
 * Lists as JSON how widgets are turned, bordered and lettered, leaving out those that look as
 * usual. write_frames() walks the pages and their annotations, takes turn and border from
 * draw_widget_frame() and the typeface from Typefaces, which follows the widget's /DA to a font
 * name and remembers the answer by that name. field_frames() has the engine run this on the
 * document. Nothing is drawn, so FieldFonts is only asked for the line of a font and finish()
 * isn't called.
 */
#include "field_frames.h"

#include <map>

#include "base/json_writer.h"
#include "default_appearance.h"
#include "field_fonts.h"
#include "pdf/object_edit.h"
#include "pdf/pdfium_fonts.h"
#include "pdf/text/letters/text_style.h"
#include "pdfobj/fonts/system_fonts.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/widgets.h"
#include "widget_frame.h"

namespace orvan::forms {

namespace {

using pdfobj::entry_of;

constexpr const char* reading_failure = "Could not read the document.";

struct Typeface {
    const char* kind = "sans";
    std::string family;  // of this computer; empty for the kind's usual one
    bool is_bold = false;
    bool is_italic = false;
    LetterReach line;
};

// Of the font that a name in /DA leads to, whatever the name itself promises.
class Typefaces {
  public:
    explicit Typefaces(const pdfobj::Document& document)
        : document_(document),
          listed_(entry_of(entry_of(entry_of(document.catalog(), "/AcroForm"), "/DR"), "/Font")),
          fonts_(document) {}

    const Typeface& of(QPDFObjectHandle widget) {
        // A widget for which no /DA is found, or whose /DA names no font, falls back to the usual
        // one. The reference returned stays valid while others are added, as a map doesn't move
        // its entries.
        const std::string da = read_field_da(document_, widget).value_or(usual_da);
        const std::string name = parse_da_font(da).name.value_or(usual_font);
        const auto [known, is_new] = known_.try_emplace(name);
        if (is_new) known->second = read(name);
        return known->second;
    }

  private:
    Typeface read(const std::string& name) {
        QPDFObjectHandle stated = entry_of(entry_of(listed_, "/" + name), "/BaseFont");
        const std::string font =
            stated.isName() ? pdf::normalize_font_name(stated.getName().substr(1)) : "";
        // The letter a is only a sample: a font that has it is returned as itself, so the line is
        // what that font states.
        Typeface typeface{pdf::is_typewriter_font_name(font) ? "mono"
                          : pdf::is_serif_font_name(font)    ? "serif"
                                                             : "sans",
                          "", pdf::is_bold_font_name(font), pdf::is_italic_font_name(font),
                          fonts_.find(name, U"a")->line()};
        // An empty family leaves the choice to the kind: for a name that leads nowhere, for fonts
        // that brings_along() accepts and where no replacement is found.
        if (font.empty() || pdf::brings_along(font)) return typeface;
        if (const auto face = pdfobj::replacement_for(pdfobj::family_in(font), typeface.is_bold,
                                                      typeface.is_italic))
            typeface.family = face->family;
        return typeface;
    }

    const pdfobj::Document& document_;
    QPDFObjectHandle listed_;
    FieldFonts fonts_;
    std::map<std::string, Typeface> known_;
};

// Comparing doubles exactly works here, as stated_reach() hands back these same constants when a
// font states nothing credible. A stated ascent of 718 gives 0.718, so that font is listed.
bool is_usual(const Typeface& typeface) {
    return std::string_view(typeface.kind) == "sans" && typeface.family.empty() &&
           !typeface.is_bold && !typeface.is_italic && typeface.line.bottom == -0.22 &&
           typeface.line.top == 0.75;
}

Bytes write_frames(pdf::EngineDocument& document) {
    JsonWriter json;
    json.begin_array();
    const pdfobj::Document objects = pdf::read_objects(document, reading_failure);
    const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects);
    Typefaces typefaces(objects);
    for (std::size_t page = 0; page < pages.size(); ++page) {
        const std::vector<pdfobj::PageAnnotation> annotations =
            pdfobj::page_annot_refs(pages[page]);
        // Counts all annotations, not just widgets: after a link in first place, the first field
        // has annotIndex 1.
        for (std::size_t index = 0; index < annotations.size(); ++index) {
            const QPDFObjectHandle widget = annotations[index].object;
            if (!pdfobj::is_widget(widget)) continue;
            const WidgetFrame frame = draw_widget_frame(widget);
            const Typeface& typeface = typefaces.of(widget);
            // A field is left out only if all three are usual; a single turn or a border of 2 is
            // enough to list it.
            if (frame.quarter_turns == 0 && frame.border == 1 && is_usual(typeface)) continue;
            json.begin_object();
            json.key("page").value(page);
            json.key("annotIndex").value(index);
            json.key("quarterTurns").value(frame.quarter_turns);
            json.key("border").value(frame.border);
            json.key("typeface").value(typeface.kind);
            json.key("family").value(typeface.family);
            json.key("isBold").value(typeface.is_bold);
            json.key("isItalic").value(typeface.is_italic);
            json.key("ascent").value(typeface.line.top);
            json.key("descent").value(typeface.line.bottom);
            json.end_object();
        }
    }
    json.end_array();
    return to_bytes(json.text());
}

}  // namespace

std::string field_frames(pdf::Engine& engine, const std::string& document_id) {
    return std::string(as_text(engine.request_apart(pdf::RequestKind::ReadDocument, document_id,
                                                    reading_failure, write_frames)));
}

}  // namespace orvan::forms
