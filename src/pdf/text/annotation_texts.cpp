/*
 * Gathers what the annotations on a range of pages say: the text they draw, the values they hold
 * and the choices made in them. Each appearance that may show text is put on a page of its own, a
 * stage; the document is then written out with the stages as its only pages, and PDFium reads them
 * back in order. For this the pages and the catalog of the passed document are altered whenever
 * there is a stage, so callers cannot count on its original pages afterwards. A quick look at the
 * annotation kinds through PDFium tells beforehand whether a page is worth it.
 */
#include "annotation_texts.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/unicode.h"
#include "letters/folding.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/page_order.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"
#include "search/line_rects.h"
#include "search/matching.h"

namespace orvan::pdf {

namespace {

using pdfobj::entry_of;

bool is_kind(QPDFObjectHandle annotation, const char* kind) {
    return entry_of(annotation, "/Subtype").isNameAndEquals(kind);
}

// Lines and icons are drawn without, and there may be thousands of them.
bool can_show_text(QPDFObjectHandle form) {
    QPDFObjectHandle resources = form.getDict().getKey("/Resources");
    // Without a resource dictionary nothing rules text out, so the form counts as able to show it.
    // An XObject may be a nested form that has fonts of its own.
    return !resources.isDictionary() || resources.hasKey("/Font") || resources.hasKey("/XObject");
}

// Lines, links and notes in their windows show none, and are far more frequent.
bool is_of_kind_with_text(FPDF_ANNOTATION annotation) {
    constexpr std::array kinds{FPDF_ANNOT_WIDGET, FPDF_ANNOT_FREETEXT, FPDF_ANNOT_STAMP,
                               FPDF_ANNOT_WATERMARK};
    return std::ranges::find(kinds, FPDFAnnot_GetSubtype(annotation)) != kinds.end();
}

// Good for one run: the results are moved out at the end, and the stages are not cleared.
class Reading {
  public:
    Reading(const pdfobj::Document& objects, CharBoxes boxes) : objects_(objects), boxes_(boxes) {}

    std::vector<AnnotationText> run(std::size_t first, std::size_t end) {
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects_);
        // The end is exclusive and may lie beyond the last page; a first page at or after it gives
        // an empty result.
        end = std::min(end, pages.size());
        bool has_fields = false;
        for (std::size_t index = first; index < end; ++index) {
            pdfobj::make_objects_of_annotations(objects_, pages[index]);
            for (const auto& [position, object] : pdfobj::page_annot_refs(pages[index]))
                has_fields |= is_kind(object, "/Widget");
        }
        // Done once for the whole range and before any annotation is read, as type, flags and
        // value of a widget may be inherited from a parent field.
        if (has_fields) pdfobj::state_parents(objects_);
        for (std::size_t index = first; index < end; ++index) {
            for (const auto& [position, object] : pdfobj::page_annot_refs(pages[index]))
                add(index, pages[index], object);
        }
        // With no stage, the document keeps its pages and catalog, and PDFium need not load
        // anything.
        if (!stages_.empty()) read_stages();
        return std::move(found_);
    }

  private:
    void add(std::size_t index, QPDFObjectHandle page, QPDFObjectHandle annotation) {
        if (!annotation.isDictionary() || is_kind(annotation, "/Popup") ||
            is_kind(annotation, "/Redact")) {
            return;
        }
        const std::optional<Rect> place = pdfobj::read_rect(annotation.getKey("/Rect"));
        if (!place || pdfobj::is_hidden(annotation)) return;
        AnnotationText text;
        text.page = index;
        text.told = told_by(annotation);
        // Only annotations that cannot join the page get their whole place, cut to the visible
        // part of the page and normalised to it.
        if (!can_join_page(annotation)) {
            const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
            text.whole =
                pdfobj::pdf_rect_to_norm(frame, place->normalised().intersected(frame.box));
        }
        const auto shown = pdfobj::shown_appearance(annotation);
        if (is_kind(annotation, "/Widget")) read_choice(text, annotation);
        // The stage notes the index that this entry is about to get, so nothing may return or add
        // to the results between here and the last line. Without a stage, an entry stays if it is
        // a button that is on, or if it has no appearance but a value to tell. An appearance that
        // cannot show text drops the others, even when they hold a value.
        if (shown && can_show_text(shown->form)) {
            stages_.push_back(stage_of(objects_, page, *shown));
            staged_.push_back(found_.size());
        } else if (!text.is_on && (shown || text.told.empty())) {
            return;
        }
        found_.push_back(std::move(text));
    }

    // Lists that open show what is chosen alone.
    static void read_choice(AnnotationText& text, QPDFObjectHandle widget) {
        // Bits of /Ff, which PDF numbers from 1: a value of 131072 is bit 18 and marks a list that
        // opens, 65536 is bit 17 and marks a button that keeps no state.
        constexpr long long opens = 1 << 17, only_pressed = 1 << 16;
        QPDFObjectHandle state = widget.getKey("/AS");
        QPDFObjectHandle type = pdfobj::inherited_field_attribute(widget, "/FT");
        QPDFObjectHandle flags = pdfobj::inherited_field_attribute(widget, "/Ff");
        const long long flag = flags.isInteger() ? flags.getIntValue() : 0;
        // A check box or radio button is on when /AS names any state but /Off; without /AS it
        // counts as off.
        if (type.isNameAndEquals("/Btn") && (flag & only_pressed) == 0)
            text.is_on = state.isName() && !state.isNameAndEquals("/Off");
        if (!type.isNameAndEquals("/Ch") || (flag & opens) != 0) return;
        const auto options = pdfobj::read_field_options(widget);
        if (!options) return;
        for (const pdfobj::FormFieldOption& option : *options)
            text.options.push_back({.label = option.label});
        // Chosen indexes come from the file and may point past the options; those are skipped.
        for (const std::uint32_t index : pdfobj::read_selected_options(widget, options))
            if (index < text.options.size()) text.options[index].is_chosen = true;
    }

    // Fields may part the letters of their values into boxes, and viewers write out themselves what
    // was typed without a drawing.
    static std::string told_by(QPDFObjectHandle annotation) {
        constexpr long long password = 1 << 13;
        QPDFObjectHandle words = annotation.getKey("/Contents");
        if (is_kind(annotation, "/Widget")) {
            QPDFObjectHandle flags = pdfobj::inherited_field_attribute(annotation, "/Ff");
            // What was typed into a password field is never passed on, whatever else the field
            // holds.
            if (flags.isInteger() && (flags.getIntValue() & password) != 0) return {};
            words = pdfobj::inherited_field_attribute(annotation, "/V");
        } else if (!is_kind(annotation, "/FreeText") || can_join_page(annotation)) {
            return {};
        }
        // Values that are no strings, such as the name that a check box has as its value, give an
        // empty text.
        return words.isString() ? pdfobj::decode_text(words.getStringValue()) : "";
    }

    // Alters the document for good, so it has to come after all annotations are read.
    void read_stages() {
        pdfobj::set_pages(objects_, stages_);
        QPDFObjectHandle catalog = objects_.catalog();
        // Only the stages are to be read: forms, outlines and whatever else hangs on the catalog
        // is cut off before writing. The keys are a copy, so removing while looping is fine.
        for (const std::string& key : catalog.getKeys())
            if (key != "/Type" && key != "/Pages") catalog.removeKey(key);

        const auto document = PdfiumDocument::load(share(pdfobj::write_document(objects_)));
        // Stages became pages in the order in which they were added, so the stage number is the
        // page number. If the second of three entries had no stage, the list is 0, 2 and page 1
        // belongs to entry 2.
        for (std::size_t stage = 0; stage < staged_.size(); ++stage) {
            found_[staged_[stage]].drawn =
                inspect_page_text(document, stage, TextReading::AsSaid, boxes_);
        }
    }

    const pdfobj::Document& objects_;
    const CharBoxes boxes_;
    std::vector<AnnotationText> found_;
    std::vector<QPDFObjectHandle> stages_;
    std::vector<std::size_t> staged_;  // what was found on each stage
};

}  // namespace

// The kind is tested first, so that appearances are looked up for these three alone. A free text
// without an appearance cannot join, and its /Contents are told instead.
bool can_join_page(QPDFObjectHandle annotation) {
    static constexpr std::array kinds{"/FreeText", "/Stamp", "/Watermark"};
    QPDFObjectHandle kind = entry_of(annotation, "/Subtype");
    return kind.isName() && std::ranges::find(kinds, kind.getName()) != kinds.end() &&
           pdfobj::shown_appearance(annotation).has_value();
}

// The stage has the visible box and the rotation of the real page, so what is drawn on it lands in
// the same place, and positions read from it hold for the page too. It is added to the document as
// an object, but not to its page tree.
QPDFObjectHandle stage_of(const pdfobj::Document& document, QPDFObjectHandle page,
                          const pdfobj::ShownAppearance& shown) {
    QPDFObjectHandle stage = QPDFObjectHandle::parse("<</Type/Page/Resources<</XObject<<>>>>>>");
    QPDFObjectHandle box = pdfobj::rect_array_object(pdfobj::visible_box(page));
    for (const char* key : {"/MediaBox", "/CropBox"})
        stage.replaceKey(key, box);
    stage.replaceKey("/Rotate", QPDFObjectHandle::newInteger(pdfobj::quarter_turns(page) * 90));
    stage.getKey("/Resources").getKey("/XObject").replaceKey("/Shown", shown.form);
    stage.replaceKey("/Contents",
                     pdfobj::new_stream(document, as_bytes(pdfobj::drawing_of(shown, "/Shown"))));
    // Page trees refer to their pages, so the stage must be an indirect object.
    return document.qpdf().makeIndirectObject(stage);
}

// True means only that there may be text: a widget counts even when it is empty. A page that
// failed to load has none.
bool has_annotation_texts(const Page& page) {
    for (int i = 0; page && i < FPDFPage_GetAnnotCount(page.get()); ++i) {
        const Annotation annotation(FPDFPage_GetAnnot(page.get(), i));
        if (annotation && is_of_kind_with_text(annotation.get())) return true;
    }
    return false;
}

// Page numbers in the result count from the start of the document, not from the first page asked
// for.
std::vector<AnnotationText> read_annotation_texts(const pdfobj::Document& document,
                                                  std::size_t first, std::size_t end,
                                                  CharBoxes boxes) {
    return Reading(document, boxes).run(first, end);
}

}  // namespace orvan::pdf
