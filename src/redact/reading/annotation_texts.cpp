#include "annotation_texts.h"

#include <algorithm>

#include "annotation_stage.h"
#include "base/packed_values.h"
#include "base/unicode.h"
#include "forms/appearance.h"
#include "pdf/object_edit.h"
#include "pdf/text/packed_layout.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_annotations.h"
#include "pdfobj/structure/page_frame.h"
#include "pdfobj/structure/widgets.h"
#include "pdfobj/text_string.h"

namespace orvan::redact {

namespace {

constexpr const char* reading_failure = "Could not inspect page text.";

// Far above those of a page's own texts, and apart for each annotation.
constexpr std::uint64_t ids_for_each = std::uint64_t{1} << 40;

struct PackedText {
    std::uint64_t page = 0;
    Bytes drawn;       // a layout
    std::string told;  // by the file, where that is easier to read than what is drawn
    std::optional<NormRect> whole;
};

}  // namespace

}  // namespace orvan::redact

template <>
inline constexpr auto orvan::packed_members<orvan::redact::PackedText> =
    std::tuple(&orvan::redact::PackedText::page, &orvan::redact::PackedText::drawn,
               &orvan::redact::PackedText::told, &orvan::redact::PackedText::whole);

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

bool is_kind(QPDFObjectHandle annotation, const char* kind) {
    return entry_of(annotation, "/Subtype").isNameAndEquals(kind);
}

// Lines and icons are drawn without, and there may be thousands of them.
bool can_show_text(QPDFObjectHandle form) {
    QPDFObjectHandle resources = form.getDict().getKey("/Resources");
    return !resources.isDictionary() || resources.hasKey("/Font") || resources.hasKey("/XObject");
}

class Reading {
  public:
    explicit Reading(const pdfobj::Document& objects) : objects_(objects) {}

    std::vector<PackedText> run(std::optional<std::size_t> only) {
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects_);
        const std::size_t first = only.value_or(0);
        const std::size_t end = only ? std::min(first + 1, pages.size()) : pages.size();
        bool has_fields = false;
        for (std::size_t index = first; index < end; ++index) {
            pdfobj::make_objects_of_annotations(objects_, pages[index]);
            for (const auto& [position, object] : pdfobj::page_annot_refs(pages[index]))
                has_fields |= is_kind(object, "/Widget");
        }
        if (has_fields) {
            // Viewers draw fields themselves where the file has no drawing, or an old one.
            pdfobj::state_parents(objects_);
            forms::AppearanceWriter(objects_).draw_stale();
        }
        for (std::size_t index = first; index < end; ++index) {
            for (const auto& [position, object] : pdfobj::page_annot_refs(pages[index]))
                add(index, pages[index], object);
        }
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
        PackedText text;
        text.page = index;
        text.told = told_by(annotation);
        if (!is_mere_drawing(annotation)) {
            const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
            text.whole =
                pdfobj::pdf_rect_to_norm(frame, place->normalised().intersected(frame.box));
        }
        if (const auto shown = pdfobj::shown_appearance(annotation)) {
            if (!can_show_text(shown->form)) return;
            stages_.push_back(stage_of(objects_, page, *shown));
            staged_.push_back(found_.size());
        } else if (text.told.empty()) {
            return;
        }
        found_.push_back(std::move(text));
    }

    // Fields may part the letters of their values into boxes, and viewers write out themselves what
    // was typed without a drawing.
    static std::string told_by(QPDFObjectHandle annotation) {
        constexpr long long password = 1 << 13;
        QPDFObjectHandle words = annotation.getKey("/Contents");
        if (is_kind(annotation, "/Widget")) {
            QPDFObjectHandle flags = pdfobj::inherited_field_attribute(annotation, "/Ff");
            if (flags.isInteger() && (flags.getIntValue() & password) != 0) return {};
            words = pdfobj::inherited_field_attribute(annotation, "/V");
        } else if (!is_kind(annotation, "/FreeText") || is_mere_drawing(annotation)) {
            return {};
        }
        return words.isString() ? pdfobj::decode_text(words.getStringValue()) : "";
    }

    void read_stages() {
        const pdf::PdfiumDocument document = load_stages(objects_, stages_);
        for (std::size_t stage = 0; stage < staged_.size(); ++stage) {
            found_[staged_[stage]].drawn = pdf::pack_layout(pdf::inspect_page_text(
                document, stage, pdf::TextReading::AsSaid, pdf::CharBoxes::Room));
        }
    }

    const pdfobj::Document& objects_;
    std::vector<PackedText> found_;
    std::vector<QPDFObjectHandle> stages_;
    std::vector<std::size_t> staged_;  // what was found on each stage
};

// In a copy of the process.
Bytes read_texts(pdf::EngineDocument& document, std::optional<std::size_t> page) {
    Bytes packed;
    pack(packed, Reading(pdf::read_objects(document, reading_failure)).run(page));
    return packed;
}

}  // namespace

std::vector<AnnotationText> read_annotation_texts(pdf::Engine& engine, pdf::RequestKind kind,
                                                  const std::string& document_id,
                                                  std::optional<std::size_t> page) {
    const Bytes answer = engine.request_apart(kind, document_id, reading_failure, read_texts, page);
    std::vector<AnnotationText> texts;
    for (const PackedText& packed : Unpacker(answer).take<std::vector<PackedText>>()) {
        AnnotationText text{packed.page, {}, packed.whole};
        if (!packed.drawn.empty()) text.text = pdf::unpack_layout(packed.drawn);
        if (!packed.told.empty()) {
            pdf::TextBlock told;
            told.id = ids_for_each - 1;
            told.runs.emplace_back().text = packed.told;
            text.text.insert(text.text.begin(), std::move(told));
        }
        for (pdf::TextBlock& block : text.text)
            block.id += ids_for_each * (texts.size() + 1);
        texts.push_back(std::move(text));
    }
    return texts;
}

}  // namespace orvan::redact
