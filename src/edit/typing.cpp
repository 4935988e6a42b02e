#include "typing.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <iterator>
#include <map>
#include <nlohmann/json.hpp>
#include <numbers>
#include <set>
#include <utility>

#include "base/app_error.h"
#include "base/fonts/outline_font.h"
#include "base/json_writer.h"
#include "base/unicode.h"
#include "block_edit.h"
#include "empty_cells.h"
#include "pdf/letter_outlines.h"
#include "pdf/object_edit.h"
#include "pdf/page_objects.h"
#include "pdf/standard_fonts.h"
#include "pdf/text/letters/text_style.h"
#include "pdf/text/page_inspection.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr const char* failure = "Could not inspect page text.";

// With all that the edit needs, which is not made.
struct TypedPage {
    // The members are made in the order in which they are declared below, not in the order of this
    // list. in_cell() needs `reading`, and `page` and `fonts` need `edit`, so moving a declaration
    // would hand them something that is not made yet.
    TypedPage(pdf::EngineDocument& document, std::size_t index, TextEdit asked)
        : objects(pdf::read_objects(document, failure)),
          table(pdf::standard_widths(document.pdfium())),
          reading(read_page(document, index)),
          edit(in_cell(document.pdfium(), index, std::move(asked))),
          page(objects, pdfobj::page_at(objects, index), reading, table, block_object_ids(edit)),
          fonts(objects, table, all_new_text(edit)) {}

    // Runs while `edit` is being made, so it must not touch `edit`, `page` or `fonts`. It works on
    // its own copy, which lets `edit` be const afterwards.
    TextEdit in_cell(const pdf::PdfiumDocument& document, std::size_t index, TextEdit asked) {
        begin_cell(document, index, reading, asked);
        return asked;
    }

    const pdfobj::Document objects;
    pdfobj::FontTable table;
    PageReading reading;
    const TextEdit edit;
    EditedPage page;
    EditFonts fonts;
};

// What people type in European languages and Hebrew; other letters come from the texts.
constexpr std::pair<char32_t, char32_t> usual_letters[] = {
    {0x20, 0x7E},     {0xA0, 0x24F},    {0x300, 0x36F},   {0x370, 0x52F},   {0x5D0, 0x5EA},
    {0x1E00, 0x1EFF}, {0x2010, 0x2044}, {0x20A0, 0x20BF}, {0x2100, 0x2122}, {0x2190, 0x2193},
    {0x2212, 0x2212}, {0x2260, 0x2265}, {0x25A0, 0x25FF}, {0xFB00, 0xFB06},
};

// Of these, the ones that are worth bringing along for every font that lacks them: Latin, Greek and
// Cyrillic of living languages, and punctuation.
bool is_frequent(char32_t c) {
    // The upper bounds are not included. U+0416 is brought along; Hebrew U+05D0 is not, though it
    // is among the usual letters and is asked of the fonts themselves.
    return c < 0x180 || (c >= 0x384 && c < 0x460) || (c >= 0x2010 && c < 0x20C0);
}

// What the listed texts share that are written with the same font. The handle is null if the
// page's drawn objects do not have the text, and then no letters can be taken from the font.
struct FontUse {
    pdf::FPDF_FONT handle = nullptr;
    std::vector<std::uint64_t> objects;
    pdf::FontFlags flags;
};

// A text without a font, and classes other than serif and mono, get "sans".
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
    // The name may tell of bold or italic where the flags do not, so it can only add to them.
    flags.bold |= pdf::is_bold_font_name(font.name());
    flags.italic |= pdf::is_italic_font_name(font.name());
    if (const auto face = pdf::same_design(font, flags, flags, U""))
        return pdf::letter_outlines(*face, {}, missing);
    const FallbackClass similar = pdf::similar_fallback(font, flags);
    const std::optional<pdf::Percent> size = pdf::similar_size(font, similar);
    if (!size) return {};
    return pdf::letter_outlines(pdf::carried_face(similar, flags.italic), *size, missing);
}

// First gathers the letters to ask for and the texts of each font, then writes one entry per font.
// The letters of all listed texts are gathered before, so each font is asked for what was written
// in the others, too.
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
        // Keyed by the address of the font, so texts that share it share an entry. The key may be
        // null, which the loop below checks for.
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
        json.object({{"objects", use.objects},
                     {"letters", characters},
                     {"standIn", stand_in_name(codes, use.flags)},
                     {"program", base64_encode(fonts::make_font(letters))}});
    }
    json.end_array();
}

// As people see it, also where lines are read from the right.
const char* alignment_name(const BlockText& block) {
    using pdf::TextAnchor;
    // Lines read from the right have their sides swapped: a block anchored left is at the
    // "rightEdge" then, and one anchored right at the "leftEdge". An anchor at the decimal point
    // counts as right.
    if (block.place.is_justified) return "justified";
    if (block.place.anchor == TextAnchor::Centre) return "middle";
    return (block.place.anchor != TextAnchor::Left) != block.right_to_left ? "rightEdge"
                                                                           : "leftEdge";
}

// How the paragraph is set, and what its lines end with.
void describe_lines(JsonWriter& json, EditedPage& page, const TextEdit& edit) {
    // Puts together the text of each line first, because whether a word is broken shows only from
    // the end of one line and the beginning of the next. The id given is that of the last text in
    // the line where the word begins.
    const BlockText block = read_block(page, edit);
    std::vector<std::u32string> lines(block.lines.size());
    for (const BlockPiece& piece : block.pieces)
        lines[piece.line] += (piece.joint == U" " ? U" " : U"") + piece.shown.text;
    std::vector<std::uint64_t> broken;
    for (std::size_t i = 1; i < block.pieces.size(); ++i) {
        const std::size_t line = block.pieces[i].line, before = block.pieces[i - 1].line;
        if (line == before) continue;
        if (page.words().is_broken(lines[before], lines[line]))
            broken.push_back(page.text_id(block.pieces[i - 1].text));
    }
    json.members({{"brokenWords", broken}, {"alignment", alignment_name(block)}});
}

// The point of the displayed page, in points from its upper left corner.
Point displayed(const pdfobj::PageFrame& frame, Point point) {
    // A rectangle without size goes through the conversion for rectangles. It gives fractions of
    // the page, so 0.25 on a page 600 wide is 150.
    const NormRect place = pdf_rect_to_norm(frame, {point.x, point.y, point.x, point.y});
    return {place.x * frame.width(), place.y * frame.height()};
}

void write_origin(JsonWriter& json, const EditedPage& page, const BlockText& block, double shift) {
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(page.page());
    const Point origin{block.edges().left, block.lines.front().baseline + shift};
    const Point begin = displayed(frame, block.to_page.apply(origin));
    // A second point 100 further along the line shows which way it runs on the displayed page,
    // with the page's own turn included.
    const Point next = displayed(frame, block.to_page.apply({origin.x + 100, origin.y}));
    // In a block read from the right, x grows to the left. An upright line would give (-100, 0)
    // and a turn of 180; the sign makes it (100, 0) and 0.
    const double along = block.right_to_left ? -1 : 1;
    // On the displayed page y grows downwards, so the angle is clockwise: a line running straight
    // down gives (0, 100) and 90. It is rounded to hundredths below.
    const double turn = std::atan2(along * (next.y - begin.y), along * (next.x - begin.x));
    json.key("origin").object({{"x", begin.x / frame.width()}, {"y", begin.y / frame.height()}});
    json.key("turn").value(std::round(turn * 180 / std::numbers::pi * 100) / 100);
}

SetBlock set_typed(TypedPage& typed, const TextEdit& edit) {
    SetBlock set = set_block(typed.page, typed.fonts, edit);
    for (NewLine& line : set.lines) {
        // Who has begun a line is about to write there.
        if (line.pieces.empty() && set.lines.size() > 1)
            line.pieces.push_back({.start = line.left});
    }
    return set;
}

// Where a page or a column is full, the last lines go to the next one.
std::size_t count_lines_here(const pdf::PdfiumDocument& document, std::size_t index,
                             TypedPage& typed, TextEdit edit, const SetBlock& set) {
    // Gives the number of lines that stay in this block. It is smaller than the number set only if
    // lines were added, the block's last line flows on, a rest is found in the next column or
    // page, and the words can be shared out with it. With 5 lines before and 6 now, it is 5.
    const std::size_t count = set.old_block.lines.size();
    const pdf::TextBlock* own = typed.page.read(edit.block_id).block;
    if (set.lines.size() <= count || !own || !own->place.lines.back().flows_on)
        return set.lines.size();
    // Declared out here because `rest` may point into it until the end.
    pdf::PageTextLayout next_page;
    const pdf::TextBlock* rest = rest_in_column(typed.reading.blocks, *own);
    if (!rest && std::cmp_less(index + 1, document.page_count())) {
        next_page = pdf::inspect_page_text(document, index + 1);
        rest = rest_on_next_page(next_page, *own);
    }
    if (!rest) return set.lines.size();
    // This and the copy of `edit` are only there to try whether sharing out succeeds; what it does
    // to them is dropped.
    TextEdit rest_edit = unchanged(*rest);
    return even_out_ends(typed.page, typed.fonts, edit, *rest, rest_edit) ? count
                                                                          : set.lines.size();
}

struct TypedText {
    std::u32string text;
    double start = 0;
    // Without the blanks that hang over at the end.
    double end = 0;
    double rise = 0;  // above its line
    // In points along the line, no longer in the units of the text.
    double spacing = 0;
    double size = 0;
    double line_size = 0;
};

// Where texts are read from right to left, each letter may be one, and numbers run against them:
// the window orders and joins the letters itself.
std::vector<TypedText> texts_of(const NewLine& line, const BlockText& block) {
    std::vector<TypedText> texts;
    for (const NewPiece& piece : line.pieces) {
        const BlockPiece& old = block.pieces[piece.piece];
        // The empty piece of a line that was only begun has no font, so its size stays that of the
        // old text.
        const double growth = piece.state.font ? piece.state.font_size / old.state->font_size : 1;
        TypedText text{piece.text,
                       piece.start,
                       piece.start + piece.width - piece.hang,
                       old.baseline - block.lines[old.line].baseline,
                       piece.state.char_spacing * piece.state.scale * old.unit,
                       old.size * growth,
                       old.line_size * growth};
        // Joins only what stands equally high and is equally large, so a raised number stays a
        // text of its own. Spacing and line size are those of the first piece.
        const bool goes_on = block.right_to_left && !texts.empty() &&
                             texts.back().rise == text.rise && texts.back().size == text.size;
        if (goes_on) {
            TypedText& all = texts.back();
            all.text += text.text;
            // The next piece may stand before or behind, so the range grows both ways: 20 to 26
            // and 10 to 20 become 10 to 26.
            all.start = std::min(all.start, text.start);
            all.end = std::max(all.end, text.end);
        } else {
            texts.push_back(std::move(text));
        }
    }
    return texts;
}

// Baselines grow upwards on the page but are written as distances down from the origin: with the
// origin at 700, a line at 686 is written as 14.
void write_lines(JsonWriter& json, const SetBlock& set, Point origin) {
    const auto write_text = [&](JsonWriter& list, const TypedText& text) {
        list.object({{"text", utf8_of(text.text)},
                     {"start", text.start - origin.x},
                     {"width", text.end - text.start},
                     {"rise", text.rise},
                     {"letterSpacing", text.spacing},
                     {"size", text.size},
                     {"lineSize", text.line_size}});
    };
    json.list(set.lines, [&](JsonWriter& list, const NewLine& line) {
        list.object({{"baseline", origin.y - line.baseline},
                     {"texts", texts_of(line, set.old_block), write_text}});
    });
}

// Once the text was written, the next column has its last words already.
std::string set_lines(const pdf::PdfiumDocument& document, std::size_t index, TypedPage& typed,
                      bool is_written) {
    TextEdit edit = typed.edit;
    // Read before anything is set, so the origin is where the block began before the edit. The
    // lines of later columns are measured from it as well.
    const BlockText own = read_block(typed.page, edit);
    Point origin{own.edges().left, own.lines.front().baseline};
    const pdf::TextBlock* block = typed.page.read(edit.block_id).block;
    std::vector<std::uint64_t> next_columns;
    JsonWriter json;
    json.begin_object().key("columns").begin_array();
    // Each turn shares out the words between this column and the next on the page, writes this
    // one, and goes on with the rest. It ends where the text does not flow on, no column follows,
    // or the sharing fails; what is left in `edit` is set below.
    while (!is_written && block && block->place.lines.back().flows_on) {
        block = rest_in_column(typed.reading.blocks, *block);
        TextEdit rest = block ? unchanged(*block) : TextEdit();
        if (!block || !even_out_ends(typed.page, typed.fonts, edit, *block, rest)) break;
        write_lines(json, set_typed(typed, edit), origin);
        edit = std::move(rest);
        next_columns.push_back(edit.block_id);
    }
    // Only the last one gets longer or shorter.
    const SetBlock set = set_typed(typed, edit);
    BlockChange change{set};
    // Only the lines that stay here need others to make way. `set` keeps them all, so with 6 lines
    // of which 5 stay, 6 are written and "here" is 5.
    change.lines.resize(count_lines_here(document, index, typed, edit, set));
    // A later column may have given up all its words. The typed block itself does not count as
    // gone, even when it is empty.
    change.is_gone = !next_columns.empty() && edit.new_runs.front().text.empty();
    const MadeWay way = find_way(typed.page, change);
    if (!next_columns.empty()) origin.y -= way.own_shift;
    write_lines(json, set, origin);
    json.end_array().key("here").value(change.lines.size()).key("nextColumns").list(next_columns);
    json.key("room").list(std::array{own.column().left - origin.x, own.column().right - origin.x});
    write_origin(json, typed.page, own, next_columns.empty() ? way.own_shift : 0);
    const pdfobj::PageFrame frame = pdfobj::displayed_visible_frame(typed.page.page());
    // Shifts are upwards in the page's own points and downwards for the window, hence the sign.
    json.key("moved").list(way.areas, [&](JsonWriter& list, const MovedArea& area) {
        list.object({{"place", pdf_rect_to_norm(frame, area.place), write_norm_rect},
                     {"shift", -area.shift}});
    });
    json.end_object();
    return json.text();
}

}  // namespace

std::string typing_fonts(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                         const std::vector<std::uint64_t>& object_ids) {
    // Checked before the engine is asked, as the first id also names the block whose lines are
    // described.
    if (object_ids.empty()) throw AppError("That text was not found on the page.");
    return engine.request_apart(
        pdf::RequestKind::ReadDocument, document_id, failure,
        [](pdf::EngineDocument& document, std::size_t index, std::vector<std::uint64_t> ids) {
            TypedPage typed(document, index, {ids.at(0), ids});
            JsonWriter json;
            json.begin_object().key("fonts");
            describe_fonts(json, document.pdfium().load_page(index), typed.page, ids);
            describe_lines(json, typed.page, typed.edit);
            json.end_object();
            return json.text();
        },
        page, object_ids);
}

// The JSON is read inside the request, so text that cannot be parsed throws there. Without
// "isWritten" the text counts as not yet written, and its words are still shared out among the
// columns.
std::string typed_lines(pdf::Engine& engine, const std::string& document_id, std::size_t page,
                        const std::string& asked) {
    return engine.request_apart(
        pdf::RequestKind::ReadDocument, document_id, failure,
        [](pdf::EngineDocument& document, std::size_t index, std::string text) {
            const nlohmann::json edit = nlohmann::json::parse(text);
            TypedPage typed(document, index, read_text_edit(edit));
            const bool is_written = edit.value("isWritten", false);
            return set_lines(document.pdfium(), index, typed, is_written);
        },
        page, asked);
}

}  // namespace orvan::edit
