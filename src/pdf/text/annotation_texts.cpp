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
    return !resources.isDictionary() || resources.hasKey("/Font") || resources.hasKey("/XObject");
}

std::u32string without_blanks(std::u32string text) {
    std::erase_if(text, is_white_space);
    return text;
}

// Lines, links and notes in their windows show none, and are far more frequent.
bool is_of_kind_with_text(FPDF_ANNOTATION annotation) {
    constexpr std::array kinds{FPDF_ANNOT_WIDGET, FPDF_ANNOT_FREETEXT, FPDF_ANNOT_STAMP,
                               FPDF_ANNOT_WATERMARK};
    return std::ranges::find(kinds, FPDFAnnot_GetSubtype(annotation)) != kinds.end();
}

class Reading {
  public:
    Reading(const pdfobj::Document& objects, CharBoxes boxes) : objects_(objects), boxes_(boxes) {}

    std::vector<AnnotationText> run(std::size_t first, std::size_t end) {
        const std::vector<QPDFObjectHandle> pages = pdfobj::read_pages(objects_);
        end = std::min(end, pages.size());
        bool has_fields = false;
        for (std::size_t index = first; index < end; ++index) {
            pdfobj::make_objects_of_annotations(objects_, pages[index]);
            for (const auto& [position, object] : pdfobj::page_annot_refs(pages[index]))
                has_fields |= is_kind(object, "/Widget");
        }
        if (has_fields) pdfobj::state_parents(objects_);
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
        AnnotationText text;
        text.page = index;
        text.told = told_by(annotation);
        if (!can_join_page(annotation)) {
            const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page);
            text.whole =
                pdfobj::pdf_rect_to_norm(frame, place->normalised().intersected(frame.box));
        }
        const auto shown = pdfobj::shown_appearance(annotation);
        if (shown && is_kind(annotation, "/Widget")) read_choice(text, annotation);
        if (shown && can_show_text(shown->form)) {
            stages_.push_back(stage_of(objects_, page, *shown));
            staged_.push_back(found_.size());
        } else if (shown ? !text.is_on : text.told.empty()) {
            return;
        }
        found_.push_back(std::move(text));
    }

    // Lists that open show what is chosen alone.
    static void read_choice(AnnotationText& text, QPDFObjectHandle widget) {
        constexpr long long opens = 1 << 17;
        QPDFObjectHandle state = widget.getKey("/AS");
        QPDFObjectHandle type = pdfobj::inherited_field_attribute(widget, "/FT");
        QPDFObjectHandle flags = pdfobj::inherited_field_attribute(widget, "/Ff");
        text.is_on =
            type.isNameAndEquals("/Btn") && state.isName() && !state.isNameAndEquals("/Off");
        if (!type.isNameAndEquals("/Ch") || (flags.isInteger() && (flags.getIntValue() & opens)))
            return;
        const auto options = pdfobj::read_field_options(widget);
        if (!options) return;
        for (const pdfobj::FormFieldOption& option : *options)
            text.options.push_back({.letters = without_blanks(code_points(option.label))});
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
            if (flags.isInteger() && (flags.getIntValue() & password) != 0) return {};
            words = pdfobj::inherited_field_attribute(annotation, "/V");
        } else if (!is_kind(annotation, "/FreeText") || can_join_page(annotation)) {
            return {};
        }
        return words.isString() ? pdfobj::decode_text(words.getStringValue()) : "";
    }

    void read_stages() {
        pdfobj::set_pages(objects_, stages_);
        QPDFObjectHandle catalog = objects_.catalog();
        for (const std::string& key : catalog.getKeys())
            if (key != "/Type" && key != "/Pages") catalog.removeKey(key);

        const auto document = PdfiumDocument::load(share(pdfobj::write_document(objects_)));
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

// Cells and stretched lines part the letters of what was filled in: people read it as it was typed.
// None when it can be read as it is drawn, or says something else, such as an amount with its
// currency.
std::optional<TextBlock> read_as_told(const AnnotationText& shown) {
    std::u32string drawn;
    std::vector<NormRect> boxes;
    for (const TextBlock& block : shown.drawn) {
        if (!drawn.empty()) drawn += U' ';
        for (const TextCharacter& letter : build_character_table(block.runs)) {
            drawn += letter.code;
            if (!is_white_space(letter.code)) boxes.push_back(letter.box.value_or(block.bbox));
        }
    }
    const std::u32string told = code_points(shown.told);
    const auto blanks_in = [](const std::u32string& text) {
        return std::ranges::count_if(text, is_white_space);
    };
    if (boxes.empty() || blanks_in(drawn) <= blanks_in(told) ||
        without_blanks(drawn) != without_blanks(told)) {
        return std::nullopt;
    }
    TextBlock block = shown.drawn.front();
    block.runs.resize(1);
    block.place.lines.resize(1);
    TextRun& run = block.runs.front();
    run.text = shown.told;
    run.char_boxes.clear();
    std::size_t next = 0;
    for (const char32_t letter : told) {
        // Blanks take no room of their own.
        const bool is_blank = is_white_space(letter);
        NormRect box = boxes[is_blank ? std::max<std::size_t>(next, 1) - 1 : next++];
        if (is_blank) box.width = 0;
        run.char_boxes.push_back(box);
    }
    for (const TextBlock& other : shown.drawn)
        block.bbox = united(block.bbox, other.bbox);
    return block;
}

void tick_row(TextRun& run) {
    run.text.insert(run.text.starts_with('\n') ? 1 : 0, std::string(tick) + " ");
    if (run.char_boxes.empty()) return;
    NormRect place = run.char_boxes.front();
    place.width = 0;
    run.char_boxes.insert(run.char_boxes.begin(), 2, place);
}

// A list shows its options in their order.
void tick_chosen(PageTextLayout& rows, std::span<const AnnotationText::Option> options) {
    for (TextBlock& block : rows) {
        for (auto run = block.runs.begin(), end = run; run != block.runs.end(); run = end) {
            std::string text = run->text;
            for (++end; end != block.runs.end() && !end->text.starts_with('\n'); ++end)
                text += end->text;
            const std::u32string row = without_blanks(code_points(text));
            const auto option = std::ranges::find(options, row, &AnnotationText::Option::letters);
            if (option == options.end()) continue;
            if (option->is_chosen) tick_row(*run);
            options = {option + 1, options.end()};
        }
    }
}

// Each form has a sign of its own for a button that is on, or draws one.
void tick_button(AnnotationText& button) {
    const bool has_words = std::ranges::any_of(
        button.drawn, [](const TextBlock& block) { return block_text(block).size() > 1; });
    if (has_words) return tick_row(button.drawn.front().runs.front());
    button.drawn.clear();
    button.told = tick;
}

PageTextLayout blocks_of(AnnotationText shown) {
    tick_chosen(shown.drawn, shown.options);
    if (shown.is_on) tick_button(shown);
    if (std::optional<TextBlock> told = read_as_told(shown)) return {std::move(*told)};
    if (!shown.drawn.empty() || shown.told.empty()) return std::move(shown.drawn);
    TextBlock block;
    block.bbox = shown.whole.value_or(NormRect());
    TextRun& run = block.runs.emplace_back();
    run.text = std::move(shown.told);
    // Nobody knows more of the places of its letters.
    run.char_boxes.assign(code_points(run.text).size(), block.bbox);
    for (std::size_t i = 0; i < run.char_boxes.size(); ++i) {
        NormRect& box = run.char_boxes[i];
        box.width /= static_cast<float>(run.char_boxes.size());
        box.x += box.width * static_cast<float>(i);
    }
    block.place.lines.emplace_back();
    return {std::move(block)};
}

// By rows, and from left to right in them. What was filled in differs in height, its fields don't.
std::pair<long, float> place_in_reading(const AnnotationText& shown) {
    constexpr float rows = 150;  // on a page of any size
    NormRect place = shown.whole.value_or(NormRect());
    if (!shown.whole && !shown.drawn.empty()) place = shown.drawn.front().bbox;
    return {std::lround((place.y + place.height / 2) * rows), place.x};
}

}  // namespace

bool can_join_page(QPDFObjectHandle annotation) {
    static constexpr std::array kinds{"/FreeText", "/Stamp", "/Watermark"};
    QPDFObjectHandle kind = entry_of(annotation, "/Subtype");
    return kind.isName() && std::ranges::find(kinds, kind.getName()) != kinds.end() &&
           pdfobj::shown_appearance(annotation).has_value();
}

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
    return document.qpdf().makeIndirectObject(stage);
}

bool has_annotation_texts(const Page& page) {
    for (int i = 0; page && i < FPDFPage_GetAnnotCount(page.get()); ++i) {
        const Annotation annotation(FPDFPage_GetAnnot(page.get(), i));
        if (annotation && is_of_kind_with_text(annotation.get())) return true;
    }
    return false;
}

std::vector<AnnotationText> read_annotation_texts(const pdfobj::Document& document,
                                                  std::size_t first, std::size_t end,
                                                  CharBoxes boxes) {
    return Reading(document, boxes).run(first, end);
}

PageTextLayout annotation_blocks(std::vector<AnnotationText> annotations) {
    std::ranges::stable_sort(annotations, {}, place_in_reading);
    PageTextLayout blocks;
    std::uint64_t next_id = first_annotation_id;
    for (AnnotationText& annotation : annotations) {
        for (TextBlock& block : blocks_of(std::move(annotation))) {
            block.id = next_id;
            block.object_ids.assign(block.runs.size(), 0);
            for (std::uint64_t& id : block.object_ids)
                id = next_id++;
            blocks.push_back(std::move(block));
        }
    }
    return blocks;
}

std::optional<Neighbour> neighbour_of(std::span<const NormRect> texts, const NormRect& place) {
    std::optional<Neighbour> found;
    double nearest = INFINITY;
    const double middle = place.y + place.height / 2;
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const NormRect& text = texts[i];
        if (text.width <= 0) continue;
        const double bottom = text.y + text.height, right = text.x + text.width;
        const bool is_beside = text.y < middle && bottom > middle;
        if (!is_beside && bottom > middle) continue;
        // What is beside it comes first, then what is right above, then all else above.
        const double gap = std::max({0.0, place.x - right, double{text.x} - place.x - place.width});
        const double distance = is_beside ? gap : (gap > 0 ? 2 : 1) + middle - bottom;
        if (distance > nearest) continue;
        nearest = distance;
        const bool is_behind = text.x >= place.x + place.width / 2;
        found = {i, !is_beside  ? Neighbour::Side::Above
                    : is_behind ? Neighbour::Side::Right
                                : Neighbour::Side::Left};
    }
    return found;
}

PageTextLayout with_annotation_texts(PageTextLayout page, std::vector<AnnotationText> annotations) {
    for (TextBlock& block : annotation_blocks(std::move(annotations))) {
        std::vector<NormRect> places;
        for (const TextBlock& other : page)
            places.push_back(other.bbox);
        std::ptrdiff_t before = 0;
        if (const auto neighbour = neighbour_of(places, block.bbox)) {
            const bool is_behind = neighbour->side == Neighbour::Side::Right;
            before = static_cast<std::ptrdiff_t>(neighbour->text) + (is_behind ? 0 : 1);
        }
        page.insert(page.begin() + before, std::move(block));
    }
    return page;
}

}  // namespace orvan::pdf
