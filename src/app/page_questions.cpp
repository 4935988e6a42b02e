/*
 * Answers what the page asks about documents, fonts and signatures. find_page_question looks a
 * path up in a fixed table, and the function found there takes the state and a JSON argument and
 * gives back JSON text or raw bytes. Two templates fit functions with plain parameters to that one
 * signature, so that they can stand in the table directly. Questions about the content of a
 * document are put to the engine in the state, by the document's id.
 */
#include "page_questions.h"

#include <algorithm>
#include <array>

#include "base/fonts/dejavu.h"
#include "commands/annotations.h"
#include "commands/comments.h"
#include "commands/protect.h"
#include "commands/redact.h"
#include "commands/stamps.h"
#include "edit/typing_fonts.h"
#include "forms/field_frames.h"
#include "pages/page_places.h"
#include "sign/signature_card.h"

namespace orvan::app {

using commands::Answer;
using commands::AppState;
using nlohmann::json;

namespace {

// For questions that name a document and nothing else.
template <Answer (*answer)(AppState&, const std::string& document_id)>
Answer about_document(AppState& state, const json& argument) {
    // The argument is the id itself as JSON text, not an object with members. Since `answer` is a
    // template parameter, each use is a plain function whose address fits PageQuestion.
    return answer(state, read_text(argument));
}

Answer page_places(AppState& state, const std::string& document_id) {
    return JsonText{pages::page_places(state.engine, document_id), {}};
}

Answer field_frames(AppState& state, const std::string& document_id) {
    return JsonText{forms::field_frames(state.engine, document_id), {}};
}

Answer is_signed(AppState& state, const std::string& document_id) {
    const bool is_signed = state.engine.request(
        pdf::RequestKind::ReadDocument, document_id,
        [](pdf::EngineDocument& document) { return document.has_signatures(); });
    return JsonText{is_signed ? "true" : "false", {}};
}

// Of the file as it was opened or last saved.
Answer missing_part(AppState& state, const std::string& document_id) {
    const pdf::FileLoss loss =
        state.engine.request(pdf::RequestKind::ReadDocument, document_id,
                             [](pdf::EngineDocument& document) { return document.file_loss(); });
    // Indexed by the value of FileLoss, so the order must follow that enum, and a value added
    // there needs an entry here. The quotes belong to the entries because they go out as finished
    // JSON: the first is a bare null, the others are strings.
    const char* const names[]{"null", R"("end")", R"("pages")", R"("parts")"};
    return JsonText{names[static_cast<int>(loss)], {}};
}

// What the owner of the document allows here.
Answer permissions(AppState& state, const std::string& document_id) {
    struct Rights {
        pdfobj::Permissions allowed;
        bool are_all;
    };
    // Both are read in one request, so they describe the same moment of the document, and they
    // leave it as values.
    const Rights rights = state.engine.request(
        pdf::RequestKind::ReadDocument, document_id, [](pdf::EngineDocument& document) {
            return Rights{document.permissions(), !document.is_restricted()};
        });
    JsonWriter json;
    json.begin_object();
    // Taken from is_restricted and not worked out from the flags below, so the two are independent
    // facts for the page.
    json.key("all").value(rights.are_all);
    json.key("print").value(rights.allowed.print);
    json.key("copy").value(rights.allowed.copy);
    json.key("modify").value(rights.allowed.modify);
    json.key("annotate").value(rights.allowed.annotate);
    json.key("fillForms").value(rights.allowed.fill_forms);
    json.key("assemble").value(rights.allowed.assemble);
    json.end_object();
    return JsonText{json.text(), {}};
}

Answer check_unlocking(AppState&, const json& argument) {
    // Goes by the path of a file and not by a document id, and needs nothing from the state.
    return commands::check_unlocking(read_path(required_member(argument, "path")),
                                     read_text(required_member(argument, "password")));
}

Answer typing_fonts(AppState& state, const json& argument) {
    return JsonText{
        edit::typing_fonts(state.engine, read_text(required_member(argument, "document")),
                           read_u64(required_member(argument, "page")),
                           read_list(required_member(argument, "objects"), read_u64)),
        {}};
}

Answer stand_in_font(AppState&, const json& argument) {
    const std::string name = read_text(argument);
    // A name not listed falls through to the regular sans, so the page gets a font in every case:
    // "mono-bold" finds its own, while "sans" and an unknown "cursive" both get the last one.
    const ByteView font = name == "serif"        ? fonts::dejavu_serif()
                          : name == "serif-bold" ? fonts::dejavu_serif_bold()
                          : name == "mono"       ? fonts::dejavu_sans_mono()
                          : name == "mono-bold"  ? fonts::dejavu_sans_mono_bold()
                          : name == "sans-bold"  ? fonts::dejavu_sans_bold()
                                                 : fonts::dejavu_sans();
    // The fonts are views, and the answer carries bytes of its own, hence the copy.
    return Bytes(font.begin(), font.end());
}

// What a visible signature of this size, in points, would show.
Answer signature_card(AppState&, const json& argument) {
    const auto text = [&](const char* name) { return read_text(required_member(argument, name)); };
    const sign::SignatureCard card = sign::lay_out_card(
        sign::card_texts_now(text("name"), text("reason"), text("location"), text("language")),
        sign::CardFonts(), read_f32(required_member(argument, "width")),
        read_f32(required_member(argument, "height")));
    JsonWriter json;
    json.begin_object();
    json.key("width").value(card.width);
    json.key("height").value(card.height);
    json.key("margin").value(card.margin);
    json.key("split").value(card.split);
    json.key("logo").begin_array();
    // Each polygon becomes one flat list of alternating x and y, not a list of pairs: the corners
    // (0, 0), (4, 0) and (0, 3) go out as the six numbers 0, 0, 4, 0, 0, 3. The page has to read
    // them back two at a time.
    for (const auto& polygon : card.logo) {
        json.begin_array();
        for (const auto& [x, y] : polygon)
            json.value(x).value(y);
        json.end_array();
    }
    json.end_array();
    json.key("texts").begin_array();
    // Joins what the text is (its wording, weight and gray) with the size and place that the
    // layout gave it, in one flat object.
    for (const auto& [item, size, x, y] : card.texts) {
        json.begin_object();
        json.key("text").value(item.text);
        json.key("isBold").value(item.bold);
        json.key("gray").value(item.gray);
        json.key("size").value(size);
        json.key("x").value(x);
        json.key("y").value(y);
        json.end_object();
    }
    json.end_array();
    json.end_object();
    return JsonText{json.text(), {}};
}

// What the page has drawn is no part of the document: commands that take no drawings need one that
// has them.
template <Answer (*answer)(AppState&, const std::string& document_id,
                           const std::vector<annotate::AnnotationInput>& drawings)>
Answer with_drawings(AppState& state, const json& argument) {
    // Unlike about_document, this takes an object, with the id under "document" and the drawings
    // beside it.
    return answer(
        state, read_text(required_member(argument, "document")),
        read_list(required_member(argument, "drawings"), annotate::read_annotation_input));
}

// A new question needs only a line here, as the array counts its own entries. Paths are compared
// whole, so their order does not matter, but of two equal paths only the first would ever be
// found.
constexpr auto questions = std::to_array<PageQuestion>({
    {"/places", about_document<page_places>},
    {"/markup", about_document<commands::list_markup>},
    {"/field-frames", about_document<field_frames>},
    {"/signed", about_document<is_signed>},
    {"/missing", about_document<missing_part>},
    {"/permissions", about_document<permissions>},
    {"/unlocking/check", check_unlocking},
    {"/font/typing", typing_fonts},
    {"/font/stand-in", stand_in_font},
    {"/signature/card", signature_card},
    {"/drawings/lay", with_drawings<commands::lay_drawings>},
    {"/drawings/copy", with_drawings<commands::copy_with_drawings>},
    {"/redaction/obstacles", about_document<commands::redaction_obstacles>},
    {"/redaction/delete", about_document<commands::delete_redaction_obstacles>},
    {"/redaction/pages", about_document<commands::refusing_pages>},
    {"/redaction/attachments", about_document<commands::unsearched_attachments>},
});

}  // namespace

// The match is exact: "/places" is found, "/places/" is not. The pointer leads into the constant
// table, so it stays valid for as long as the program runs.
const PageQuestion* find_page_question(std::string_view path) {
    const auto* question = std::ranges::find(questions, path, &PageQuestion::path);
    return question == questions.end() ? nullptr : question;
}

}  // namespace orvan::app
