/*
 * Answers the commands that read, search and change the text of a document's pages. Each command
 * reads its arguments first, then calls the pdf, find or edit code with the engine and writes what
 * comes back as JSON, except for the one that returns the bytes of a font. The three commands that
 * change text go through change_texts, which also carries the caller's drawings through the edit
 * and reports their new places. The write_ helpers nest: a layout is written block by block, a
 * block run by run, with fonts looked up by object id.
 */
#include <nlohmann/json.hpp>

#include "annotate/typed_texts.h"
#include "base/fonts/dejavu.h"
#include "command.h"
#include "edit/empty_cells.h"
#include "edit/text_edits.h"
#include "edit/typing.h"
#include "find/find_text.h"
#include "pdf/text/annotation_texts.h"
#include "pdf/text/page_texts.h"

namespace orvan::commands {

namespace {

using pdf::RequestKind;

// The names stand in the order of the enum's values, and the value is the index with no check of
// its range: value 2 gives "fillStroke". A mode that is added or moved in the enum has to be added
// or moved here too.
const char* name_of(pdf::TextRenderMode mode) {
    constexpr const char* names[] = {"fill", "stroke", "fillStroke", "invisible", "other"};
    return names[static_cast<std::size_t>(mode)];
}

// Depends on the enum's order in the same way: value 0 gives "running" and value 8, the last that
// has a name, "footer".
const char* name_of(pdf::TextKind kind) {
    constexpr const char* names[] = {"running", "item", "cell",   "label", "entry",
                                     "note",    "mark", "header", "footer"};
    return names[static_cast<std::size_t>(kind)];
}

// The family is built from what follows the last hyphen of the id, so "p3-f7" gives "OrvanPDF-f7".
// An id without a hyphen is used whole, because npos + 1 wraps round to 0. Font files with
// PostScript outlines begin with "OTTO", which decides the MIME type.
void write_font(JsonWriter& json, const pdf::TextFont& font) {
    const bool is_open_type = as_text(font.program).starts_with("OTTO");
    json.object({{"id", font.id},
                 {"family", "OrvanPDF-" + font.id.substr(font.id.rfind('-') + 1)},
                 {"mimeType", is_open_type ? "font/otf" : "font/ttf"},
                 {"dataBase64", base64_encode(font.program)}});
}

// By the ids of the texts that are set in them.
using FontIds = std::unordered_map<std::uint64_t, std::string>;

void write_run(JsonWriter& json, const pdf::TextRun& run, std::uint64_t object_id,
               const FontIds& font_ids) {
    // An id that is not listed itself is tried again as its remainder by next_cell_id, so ids that
    // lie whole multiples of that step above a listed one find its font. If the step were 1000,
    // 3007 would fall back to 7.
    const auto own = font_ids.find(object_id);
    const auto font = own != font_ids.end() ? own : font_ids.find(object_id % pdf::next_cell_id);
    const auto write_flags = [](JsonWriter& out, const pdf::FontFlags& flags) {
        out.object({{"bold", flags.bold},
                    {"italic", flags.italic},
                    {"serif", flags.serif},
                    {"monospace", flags.monospace}});
    };
    // fontResourceId has no value when neither lookup found a font, which is so for every run when
    // the caller asked for no fonts.
    json.object(
        {{"text", run.text},
         {"fontName", run.font_name},
         {"fontResourceId", font != font_ids.end() ? std::optional(font->second) : std::nullopt},
         {"fontFlags", run.font_flags, write_flags},
         {"size", run.size},
         {"color", run.color, write_rgba_color},
         {"renderMode", name_of(run.render_mode)},
         {"charBoxes", run.char_boxes, write_norm_rect}});
}

void write_table_cell(JsonWriter& json, const pdf::TableCell& cell) {
    json.object({{"rows", std::array{cell.rows.first, cell.rows.last}},
                 {"columns", std::array{cell.columns.first, cell.columns.last}}});
}

// What the block is on its page, for those who select in it.
void write_place(JsonWriter& json, const pdf::TextBlock& block) {
    // Adds to the object that write_block left open, so it has to run after that and before the
    // object is ended.
    json.members({{"kind", name_of(block.place.kind)},
                  {"flowsOn", block.place.lines | std::views::transform(&pdf::LinePlace::flows_on)},
                  {"cell", block.cell, write_norm_rect},
                  {"inTable", block.place.in_table, write_table_cell},
                  {"beforeCharacter", block.before_character}});
}

// Leaves the block's object open on return, so that the caller can add members; the caller must
// end it.
void write_block(JsonWriter& json, const pdf::TextBlock& block, const FontIds& font_ids) {
    json.begin_object().members(
        {{"id", block.id}, {"objectIds", block.object_ids}, {"bbox", block.bbox, write_norm_rect}});
    json.key("runs").begin_array();
    // Runs and object ids are parallel lists: the id at i belongs to the run at i, so there must
    // be at least as many ids as runs.
    for (std::size_t i = 0; i < block.runs.size(); ++i)
        write_run(json, block.runs[i], block.object_ids[i], font_ids);
    json.end_array().members(
        {{"editable", !pdf::is_of_annotation(block)},  // as far as is known before trying
         {"overImage", block.over_image},
         {"direction", block.right_to_left ? "rtl" : "ltr"}});
}

// Who keeps drawings beside the document gives them along, and learns where they belong now.
template <typename Change>
Answer change_texts(const Arguments& arguments, Change change) {
    // Whether the argument is there decides the form of the answer, not whether it holds anything:
    // an empty list still gets the wrapped form.
    const bool given = arguments.optional_json("drawings") != nullptr;
    auto drawings = arguments.optional_list("drawings", edit::read_held_drawing);
    JsonWriter json;
    // With drawings the answer becomes {"answer": ..., "drawings": ...}, without them it is the
    // bare value. Either way change must write exactly one JSON value.
    if (given) json.begin_object().key("answer");
    change(json, drawings);
    if (given) {
        // Written after change has run, since the edit alters the drawings in place.
        edit::write_places(json.key("drawings"), drawings);
        json.end_object();
    }
    return json_answer(json);
}

}  // namespace

// Reads the layout first and the fonts second, because the fonts are looked up for the blocks of
// that layout. Blocks of annotations are left in only when places are asked for.
Answer extract_text_layout(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t page = arguments.unsigned_number("page");
    // Who only marks and copies text does without the fonts, which outweigh it by far.
    const bool with_fonts = arguments.read_optional("fonts", read_flag).value_or(true);
    const bool with_places = arguments.optional_flag("places");
    constexpr RequestKind kind = RequestKind::ReadDocument;
    pdf::PageTextLayout layout = pdf::read_page_text(state.engine, kind, document_id, page);
    // Done before the fonts are read, so that read_page_fonts gets only the blocks that will be in
    // the answer.
    if (!with_places) std::erase_if(layout, pdf::is_of_annotation);
    std::vector<pdf::TextFont> fonts;
    if (with_fonts) fonts = pdf::read_page_fonts(state.engine, kind, document_id, page, layout);
    FontIds font_ids;
    for (const pdf::TextFont& font : fonts) {
        // emplace keeps the first entry, so an object that two fonts list stays with the earlier
        // one.
        for (const std::uint64_t id : font.object_ids)
            font_ids.emplace(id, font.id);
    }
    const auto write = [&](JsonWriter& json, const pdf::TextBlock& block) {
        write_block(json, block, font_ids);
        if (with_places) write_place(json, block);
        json.end_object();
    };
    return object_answer({{"page", page}, {"fonts", fonts, write_font}, {"blocks", layout, write}});
}

// Searches the document's own text and then the typed text with the same query, and merges both
// into one list before either form of answer is written.
Answer find_text(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string words = arguments.text("query");
    const bool match_case = arguments.flag("matchCase");
    const bool whole_word = arguments.flag("wholeWord");
    const bool in_columns = arguments.optional_flag("columns");
    const pdf::TextQuery query(words, match_case, whole_word, pdf::Scripts::Any);
    std::vector<find::FindMatch> matches = find::find_text(state.engine, document_id, query);
    // What was typed onto the pages, and is no part of the document yet.
    const auto drawings = arguments.optional_list("drawings", annotate::read_annotation_input);
    for (const auto& [page, text] :
         annotate::read_typed_texts(state.engine, document_id, drawings)) {
        // Typed matches go behind the document's own on the same page: with matches on pages 1, 3,
        // 3 and 5, those typed on page 3 land before the 5. The search for the place needs the
        // list to be in page order, and inserting there keeps it so. It is searched anew for each
        // text, since an insertion can invalidate iterators.
        const auto next = std::ranges::upper_bound(matches, page, {}, &find::FindMatch::page);
        const auto typed = find::find_on_page(page, text, query);
        matches.insert(next, typed.begin(), typed.end());
    }
    JsonWriter json;
    if (in_columns) {
        find::write_find_columns(json, matches);
        return json_answer(json);
    }
    json.begin_array();
    for (const find::FindMatch& match : matches)
        find::write_find_match(json, match);
    return json_answer(json.end_array());
}

Answer apply_text_edit(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t page = arguments.unsigned_number("page");
    const edit::TextEdit edit = arguments.read("edit", edit::read_text_edit);
    return change_texts(arguments, [&](JsonWriter& json, std::vector<edit::HeldDrawing>& drawings) {
        // Declared outside apply because it is filled there and read after change_apart has
        // returned. It is handed over together with the drawings, the other thing that apply
        // changes.
        edit::TextEditResult result;
        const auto apply = [&](pdf::EngineDocument& document) {
            result = edit::apply_text_edit(document, page, edit, drawings);
        };
        state.engine.change_apart(RequestKind::ChangeContents, document_id, apply, result,
                                  drawings);
        edit::write_text_edit_result(json, result);
    });
}

Answer replace_match(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const find::FindMatch match = arguments.read("m", find::read_find_match);
    const std::string replacement = arguments.text("replacement");
    // Filled by position, so the order here has to follow the order of the fields in FoundPlace.
    const edit::FoundPlace place{match.page,     match.block_id, match.run_index, match.char_start,
                                 match.char_len, match.prefix,   match.suffix};
    return change_texts(arguments, [&](JsonWriter& json, std::vector<edit::HeldDrawing>& drawings) {
        edit::write_text_edit_result(
            json, edit::replace_match(state.engine, document_id, place, replacement, drawings));
    });
}

// The answer is the bare number of replacements unless withReason is set; then it is an object
// that also tells what was left, why and where. Either form is wrapped once more when drawings are
// given.
Answer replace_all(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::string words = arguments.text("query");
    const std::string replacement = arguments.text("replacement");
    const bool match_case = arguments.flag("matchCase");
    const bool whole_word = arguments.flag("wholeWord");
    const bool with_reason = arguments.optional_flag("withReason");
    return change_texts(arguments, [&](JsonWriter& json, std::vector<edit::HeldDrawing>& drawings) {
        const edit::Replacements result = edit::replace_all(
            state.engine, document_id, {words, match_case, whole_word}, replacement, drawings);
        if (!with_reason) {
            json.value(result.made);
            return;
        }
        json.object({{"replaced", result.made},
                     {"left", result.left},
                     {"reason", result.reason},
                     {"leftOn", result.left_on}});
    });
}

Answer typing_fonts(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t page = arguments.unsigned_number("page");
    const auto object_ids = arguments.list("objectIds", read_u64);
    // What the edit code returns here is JSON text already, so it becomes the answer as it is,
    // without a JsonWriter.
    return JsonText{edit::typing_fonts(state.engine, document_id, page, object_ids), {}};
}

Answer typed_lines(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t page = arguments.unsigned_number("page");
    arguments.read("edit", edit::read_text_edit);  // or the failure names no argument
    // typed_lines takes the edit as text, so the caller's JSON is passed on; the parsed form from
    // the check above is dropped.
    const std::string edit = arguments.json("edit").dump();
    return JsonText{edit::typed_lines(state.engine, document_id, page, edit), {}};
}

Answer empty_cells(AppState& state, const Arguments& arguments) {
    const std::string document_id = arguments.text("documentId");
    const std::uint64_t page = arguments.unsigned_number("page");
    return JsonText{edit::empty_cells(state.engine, document_id, page), {}};
}

// A name that is not in the list is no failure: it gets the plain sans font, as "sans" itself
// does.
Answer program_font(AppState&, const Arguments& arguments) {
    const std::string name = arguments.text("name");
    const ByteView font = name == "serif"        ? fonts::dejavu_serif()
                          : name == "serif-bold" ? fonts::dejavu_serif_bold()
                          : name == "mono"       ? fonts::dejavu_sans_mono()
                          : name == "mono-bold"  ? fonts::dejavu_sans_mono_bold()
                          : name == "sans-bold"  ? fonts::dejavu_sans_bold()
                                                 : fonts::dejavu_sans();
    // The answer gets its own copy of the bytes that the view looks at.
    return Bytes(font.begin(), font.end());
}

}  // namespace orvan::commands
