#include "typing_fonts.h"

#include <algorithm>
#include <functional>
#include <iterator>
#include <map>
#include <set>

#include "base/fonts/outline_font.h"
#include "base/json_writer.h"
#include "base/unicode.h"
#include "edit_fonts.h"
#include "edited_page.h"
#include "pdf/letter_outlines.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/standard_fonts.h"
#include "pdf/text/text_style.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"
#include "text_below.h"
#include "typesetting.h"

namespace orvan::edit {

namespace {

constexpr const char* inspection_failure = "Could not inspect page text.";

// What people type in European languages and Hebrew; other letters come from the texts.
constexpr std::pair<char32_t, char32_t> usual_letters[] = {
    {0x20, 0x7E},     {0xA0, 0x24F},    {0x300, 0x36F},   {0x370, 0x52F},   {0x5D0, 0x5EA},
    {0x1E00, 0x1EFF}, {0x2010, 0x2044}, {0x20A0, 0x20BF}, {0x2100, 0x2122}, {0x2190, 0x2193},
    {0x2212, 0x2212}, {0x2260, 0x2265}, {0x25A0, 0x25FF}, {0xFB00, 0xFB06},
};

// Of these, the ones that are worth bringing along for every font that lacks them: Latin, Greek and
// Cyrillic of living languages, and punctuation.
bool is_frequent(char32_t c) {
    return c < 0x180 || (c >= 0x384 && c < 0x460) || (c >= 0x2010 && c < 0x20C0);
}

// What the texts of one font have in common. The handle is set anew for each text, the flags only
// by texts that have a run, so the last one to set them counts.
struct FontUse {
    pdf::FPDF_FONT handle = nullptr;
    std::vector<std::uint64_t> objects;
    pdf::FontFlags flags;
};

// A text without a known font object has a null pointer here and gets "sans"; similar_fallback
// must not be reached then, as it takes a reference.
const char* stand_in_name(const pdfobj::FontCodes* font, const pdf::FontFlags& flags) {
    switch (font ? similar_fallback(*font, flags) : FallbackClass::Sans) {
        case FallbackClass::Serif:
            return "serif";
        case FallbackClass::SansMono:
            return "mono";
        default:
            return "sans";
    }
}

// The letters that the font lacks, as they will be written.
std::vector<fonts::LetterOutline> stand_in_letters(const pdfobj::FontCodes& font,
                                                   pdf::FontFlags flags,
                                                   const std::set<char32_t>& missing) {
    flags.bold |= pdf::is_bold_font_name(font.name());
    flags.italic |= pdf::is_italic_font_name(font.name());
    // A face of the same design is tried first and taken without a size; only when there is none
    // does a similar one come in, with a size to match the font.
    if (const auto face = pdf::same_design(font, flags, flags, U""))
        return pdf::letter_outlines(*face, {}, missing);
    const FallbackClass similar = pdf::similar_fallback(font, flags);
    const std::optional<pdf::Percent> size = pdf::similar_size(font, similar);
    if (!size) return {};
    return pdf::letter_outlines(pdf::carried_face(similar, flags.italic), *size, missing);
}

// Writes one entry for each distinct font object, however many texts use it. Letters are collected
// from all the texts before any font is drawn, so a letter found in one text is also tried in the
// fonts of the others.
void describe_fonts(JsonWriter& json, const pdf::Page& page, const EditedPage& edited,
                    const std::vector<std::uint64_t>& object_ids) {
    std::set<char32_t> candidates;
    for (const auto& [first, last] : usual_letters) {
        for (char32_t character = first; character <= last; ++character)
            candidates.insert(character);
    }
    const pdf::PageObjects drawn = pdf::read_page_objects(page);
    std::map<const pdfobj::FontCodes*, FontUse> uses;
    for (const std::uint64_t id : object_ids) {
        const std::size_t text = edited.text_with_id(id);
        FontUse& use = uses[edited.painting().texts[text].state->font.get()];
        const pdf::DrawnObject* object = drawn.text_with_id(id);
        use.handle = object ? pdf::FPDFTextObj_GetFont(object->handle) : nullptr;
        use.objects.push_back(id);
        if (const pdf::TextRun* run = edited.read(id).run) {
            use.flags = run->font_flags;
            for (const char32_t character : code_points(run->text))
                candidates.insert(character);
        }
    }
    json.begin_array();
    for (const auto& [codes, use] : uses) {
        // Three things are needed: the font object, codes that are known, and a handle to draw
        // from. The first is tested first, since the second goes through the pointer.
        const bool can_write = codes && codes->is_known() && use.handle;
        std::vector<fonts::LetterOutline> letters =
            can_write ? pdf::letter_outlines(use.handle, *codes, candidates)
                      : std::vector<fonts::LetterOutline>();
        std::string characters;
        std::set<char32_t> missing;
        std::ranges::copy_if(candidates, std::inserter(missing, missing.end()), is_frequent);
        for (const fonts::LetterOutline& letter : letters) {
            append_utf8(characters, letter.character);
            missing.erase(letter.character);
        }
        if (can_write) {
            std::ranges::move(stand_in_letters(*codes, use.flags, missing),
                              std::back_inserter(letters));
            std::ranges::sort(letters, {}, &fonts::LetterOutline::character);
        }
        json.begin_object().key("objects").list(use.objects);
        json.key("letters").value(characters);
        json.key("standIn").value(stand_in_name(codes, use.flags));
        // A font that cannot be written with has no letters here, and its entry still has all four
        // keys.
        json.key("program").value(base64_encode(fonts::make_font(letters))).end_object();
    }
    json.end_array();
}

// The texts that end with the first half of a word.
void describe_broken_words(JsonWriter& json, EditedPage& page,
                           const std::vector<std::uint64_t>& object_ids) {
    // Both lists grow together: last_texts[i] is the last text read on lines[i]. They begin with
    // one line, so back() is valid from the start.
    std::vector<std::u32string> lines(1);
    std::vector<std::uint64_t> last_texts(1);
    for (const std::uint64_t id : object_ids) {
        const pdf::TextRun* run = page.read(id).run;
        if (!run) continue;
        std::u32string text = code_points(run->text);
        // A leading line break marks a new line and is no part of its words. Runs "exam-" and
        // "\nple" give the lines "exam-" and "ple", and if they are judged one broken word, the id
        // of the first run is written.
        if (text.starts_with(U'\n')) {
            text.erase(0, 1);
            lines.emplace_back();
            last_texts.emplace_back();
        }
        lines.back() += text;
        last_texts.back() = id;
    }
    json.begin_array();
    for (std::size_t i = 1; i < lines.size(); ++i) {
        if (page.words().is_broken(lines[i - 1], lines[i])) json.value(last_texts[i - 1]);
    }
    json.end_array();
}

// As people see it, also where lines are read from the right.
const char* alignment_name(const BlockText& block) {
    using pdf::TextAnchor;
    if (block.place.is_justified) return "justified";
    if (block.place.anchor == TextAnchor::Centre) return "middle";
    // Left and right change places when lines are read from the right: there an anchor of Left
    // gives "rightEdge", and one on the other side gives "leftEdge".
    return (block.place.anchor != TextAnchor::Left) != block.right_to_left ? "rightEdge"
                                                                           : "leftEdge";
}

// How the paragraph is set, and what follows it when it grows.
void describe_place(JsonWriter& json, EditedPage& page,
                    const std::vector<std::uint64_t>& object_ids) {
    // The ids must not be empty, as at(0) throws then; the caller checks this.
    const BlockText block = read_block(page, {object_ids.at(0), object_ids});
    json.key("alignment").value(alignment_name(block));
    json.key("flowingOn").begin_array();
    for (const BlockPiece& piece : block.pieces) {
        // A line is known by the break that joins its first piece to the one before. Testing for a
        // line above 0 also keeps the index piece.line - 1 in range.
        const bool begins_line = piece.line > 0 && piece.joint == U"\n";
        if (begins_line && block.lines[piece.line - 1].flows_on)
            json.value(page.text_id(piece.text));
    }
    json.end_array();
    json.key("below");
    if (const std::optional<Rect> below = area_below(page, block)) {
        const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
        write_norm_rect(json, pdf_rect_to_norm(frame, *below));
    } else {
        json.null();
    }
}

}  // namespace

std::string typing_fonts(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                         const std::vector<std::uint64_t>& object_ids) {
    const Bytes answer = engine.request_apart(
        pdf::RequestKind::ExtractTextLayout, document_id, inspection_failure,
        [](pdf::EngineDocument& document, std::size_t index, std::vector<std::uint64_t> ids) {
            const pdfobj::Document objects = pdf::read_objects(document, inspection_failure);
            pdf::StandardFonts standard_fonts(document.pdfium());
            // The table keeps a pointer to standard_fonts for asking widths, so that object has to
            // be declared before it and outlive it.
            pdfobj::FontTable table(std::bind_front(&pdf::StandardFonts::width, &standard_fonts));
            PageReading reading = read_page(document.pdfium(), index);
            EditedPage edited(objects, pdfobj::page_at(objects, index), reading, table, ids);
            JsonWriter json;
            json.begin_object().key("fonts");
            describe_fonts(json, document.pdfium().load_page(index), edited, ids);
            json.key("brokenWords");
            describe_broken_words(json, edited, ids);
            // Without ids there is no block to describe: the answer then has only "fonts" and
            // "brokenWords", both empty lists.
            if (!ids.empty()) describe_place(json, edited, ids);
            json.end_object();
            return to_bytes(json.text());
        },
        page, object_ids);
    return std::string(as_text(answer));
}

}  // namespace orvan::edit
