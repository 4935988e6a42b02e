/*
 * Finds the form fields of a signed document that were empty and that no signature locks, and
 * marks the answers put into them since. The names are worked out from the document's file on the
 * first request and then kept with the document, so a later answer doesn't take its field off the
 * list. Marking compares that kept set with the widgets as they are now.
 */
#include "left_open.h"

#include <algorithm>

#include "field_flags.h"
#include "morvel/changes/field_value.h"
#include "morvel/verify/signature_fields.h"
#include "pdf/handlers/signed_look.h"
#include "pdf/object_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::forms {

namespace {

std::set<std::string> find_left_open(const SharedBytes& file) {
    const auto document = pdfobj::Document::open(file);
    const std::vector<morvel::ExtractedSignature> signatures =
        morvel::signatures_in_order(morvel::read_signature_fields(document).records);
    std::set<std::string> names;
    if (signatures.empty()) return names;
    for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(document)) {
        const auto name = pdfobj::qualified_field_name(shown.field);
        // What stands in a list was drawn by others, whose rows may not be those of a click.
        if (kind_of_field(shown.widget) == FormFieldKind::ListBox) continue;
        // A field without a name counts as locked. There is at least one signature here, so the
        // test does run, and *name below is reached only when there is a name.
        const bool is_locked = std::ranges::any_of(signatures, [&](const auto& signature) {
            return !name || signature.limits.no_changes || signature.limits.locks_field(*name);
        });
        if (!is_locked && !morvel::is_filled_in(shown.widget)) names.insert(*name);
    }
    return names;
}

// Holds nothing until the first request. An empty set is an answer too and isn't worked out again.
struct LeftOpen {
    std::optional<std::set<std::string>> names;
};

}  // namespace

const std::set<std::string>& fields_left_open(pdf::EngineDocument& document) {
    std::optional<std::set<std::string>>& names = document.choice<LeftOpen>().names;
    if (names) return *names;
    try {
        names = find_left_open(document.file());
    } catch (const pdfobj::PdfError&) {
        names.emplace();  // a protected file can't be continued
    }
    return *names;
}

void show_filled_in(pdf::EngineDocument& document) {
    const pdfobj::Document objects =
        pdf::read_objects(document, "Could not draw the form's fields.");
    const std::set<std::string>& open = fields_left_open(document);
    std::vector<pdf::PagePlace> places;
    for (const pdfobj::FieldWidget& shown : pdfobj::collect_widgets(objects)) {
        const auto name = pdfobj::qualified_field_name(shown.field);
        if (!name || !open.contains(*name) || !morvel::is_filled_in(shown.widget)) continue;
        // A widget without a readable /Rect gets an empty one and still takes its place in the
        // list.
        const Rect rect =
            pdfobj::read_rect(pdfobj::entry_of(shown.widget, "/Rect")).value_or(Rect());
        const auto frame =
            pdfobj::displayed_visible_frame(pdfobj::page_at(objects, shown.page_index));
        places.push_back({shown.page_index, pdfobj::pdf_rect_to_norm(frame, rect.normalised())});
    }
    pdf::show_added(document, pdf::Added::Answers, std::move(places));
}

}  // namespace orvan::forms
