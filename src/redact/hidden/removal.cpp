/*
 * Reports what a document hides and removes the chosen categories of it. inspect() surveys the
 * objects and gathers the findings; find_hidden_data() runs it beside the engine and adds the
 * words that find_unseen_words() reports. remove_hidden_data() takes the categories from the
 * choice or, without one, from inspect(), and has them removed in a single edit whose steps run in
 * a fixed order. Cuts into page content share one RemovedContent, which clears up after them at
 * the end.
 */
#include "removal.h"

#include <algorithm>
#include <set>

#include "annotation_census.h"
#include "base/app_error.h"
#include "earlier_versions.h"
#include "entry_removal.h"
#include "findings.h"
#include "layers.h"
#include "pdf/drawn_fonts.h"
#include "pdf/object_edit.h"
#include "pdfobj/amendment.h"
#include "pdfobj/appearances/shown.h"
#include "pdfobj/page_stamps.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/destinations.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/form_fields.h"
#include "pdfobj/structure/outline.h"
#include "pdfobj/structure/page_annotations.h"
#include "pictures.h"
#include "redact/marks/marked_annotations.h"
#include "redact/traces/private_copies.h"
#include "unseen_words.h"

namespace orvan::redact {

namespace {

using pdf::EngineDocument;
using pdfobj::entry_of;
using Category = HiddenDataCategory;

// The name comes from the object id, so a form keeps its name when it is added again, and two
// forms in the same resources do not clash: object 12 of generation 0 becomes /OrvanFlat12_0.
std::string add_to_resources(QPDFObjectHandle page, QPDFObjectHandle form) {
    const pdfobj::ObjectId id = pdfobj::id_of(form);
    const std::string name =
        "/OrvanFlat" + std::to_string(id.number) + '_' + std::to_string(id.generation);
    // Inherited resources are used where they stand, so the new name also appears for other pages
    // that share them. The page gets a dictionary of its own only when it finds none.
    QPDFObjectHandle resources = pdfobj::inherited(page, "/Resources");
    if (!resources.isDictionary()) resources = pdfobj::dictionary_in(page, "/Resources");
    pdfobj::dictionary_in(resources, "/XObject").replaceKey(name, form);
    return name;
}

// Paints what the fields of the form show into the pages, and takes the form away with all values
// and scripts. What can't be drawn goes without a trace.
void flatten_form(const pdfobj::Document& document) {
    pdfobj::state_parents(document);
    const pdfobj::ObjectSet unseen = pdfobj::ids_of(hidden_layers(document));
    pdfobj::PageStamps stamps(document);
    pdfobj::ObjectSet removed;
    for (QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        std::string content;
        // The drawings are joined in the order of the page's annotations, so a widget that covered
        // an earlier one still does.
        for (const auto& [position, widget] : pdfobj::page_annot_refs(page)) {
            if (kind_of(widget) != AnnotationKind::Widget) continue;
            removed.insert(pdfobj::id_of(widget));
            const auto shown = pdfobj::shown_appearance(widget);
            // A widget in a hidden layer is not painted; as plain page content it would come into
            // view.
            if (shown && !unseen.contains(pdfobj::id_of(pdfobj::entry_of(widget, "/OC"))))
                content += pdfobj::drawing_of(*shown, add_to_resources(page, shown->form));
        }
        if (!content.empty()) stamps.append(page, content);
    }
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
        pdfobj::remove_annots_from_page(page, removed);
    // Buttons elsewhere may still name fields, and these hold what was filled in.
    QPDFObjectHandle form = entry_of(document.catalog(), "/AcroForm");
    for (const pdfobj::FieldNode& field : pdfobj::read_field_tree(entry_of(form, "/Fields")))
        removed.insert(pdfobj::id_of(field.object));
    removed.erase(pdfobj::ObjectId());  // fields that are no objects of their own
    pdfobj::erase_objects(document, removed);
    // Comes last, as the field tree above is read from it.
    document.catalog().removeKey("/AcroForm");
}

constexpr const char* reading_failure = "Could not read the document.";

// The earlier states of the document that saving it now would write along.
std::optional<HiddenDataFinding> find_saved_versions(EngineDocument& document) {
    const auto protection = document.protection();
    // An up-to-date file is examined as it stands, and so needs its key when it is protected.
    // Otherwise a snapshot of the present state takes its place.
    if (!document.is_file_stale()) {
        return find_earlier_versions(document.file(),
                                     protection ? std::optional(protection->key()) : std::nullopt);
    }
    const SharedBytes bytes = document.snapshot(reading_failure);
    // These are written anew, as all are that get a protection.
    if (protection || pdfobj::is_amended(*bytes)) return std::nullopt;
    // No key is needed here, as protected documents have returned above.
    return find_earlier_versions(bytes, std::nullopt);
}

// A finding for each category, in their order. What can't be read has nothing to tell.
std::vector<HiddenDataFinding> inspect(EngineDocument& document) {
    const std::optional<HiddenDataFinding> versions = find_saved_versions(document);
    const auto objects = pdf::read_objects(document, reading_failure);
    // Document information that is still pending goes into these objects first, so the report
    // tells of it as well.
    if (!document.pending_info().empty()) pdf::set_info(objects, document.pending_info());
    pdfobj::FontTable fonts(pdf::drawn_letters);
    const std::vector<ListedAnnotation> annotations = list_annotations(objects);
    std::vector<PageSurvey> surveys;
    // One surveyor serves all pages, as it remembers the forms it has read. It takes a page from
    // the objects and its index from 0 for PDFium, so both must have the same pages in the same
    // order.
    PageSurveyor surveyor(document.pdfium(), fonts);
    for (const QPDFObjectHandle& page : pdfobj::read_pages(objects))
        surveys.push_back(surveyor.survey(page, surveys.size()));

    std::vector<HiddenDataFinding> findings{
        find_metadata(objects),     find_attachments(objects),
        find_bookmarks(objects),    find_search_index(objects),
        find_comments(annotations), find_form_fields(objects, annotations)};
    // Hidden text can give several findings. They stay next to each other, which
    // find_hidden_data() relies on when it adds to them.
    std::ranges::move(find_hidden_text(surveys), std::back_inserter(findings));
    findings.push_back(find_hidden_layers(objects));
    findings.push_back(find_cropped_content(objects, surveys));
    findings.push_back(find_links_and_actions(objects, annotations));
    findings.push_back(overlapping_objects());
    // Earlier versions and descriptions are listed only when there are some; the categories above
    // have their entry in any case.
    if (versions) findings.push_back(*versions);
    if (const auto descriptions = find_descriptions(objects)) findings.push_back(*descriptions);
    return findings;
}

std::set<Category> removable_categories(EngineDocument& document) {
    std::set<Category> categories;
    for (const HiddenDataFinding& finding : inspect(document)) {
        // One removable finding is enough for its category, even when another of the same category
        // has to stay.
        if (finding.count > 0 && finding.removable) categories.insert(finding.category);
    }
    return categories;
}

// Lists the annotations anew at each call, as an earlier step may have taken some away.
void remove_annotations_of(const pdfobj::Document& document, AnnotationKind kind) {
    pdfobj::ObjectSet removed;
    for (const ListedAnnotation& annotation : list_annotations(document)) {
        if (annotation.kind == kind) removed.insert(pdfobj::id_of(annotation.object));
    }
    remove_annotations(document, pdfobj::read_pages(document), std::move(removed));
}

// Removes whole name trees from the catalog's /Names; trees that are not asked for, such as
// /Dests, stay. A key that is missing does no harm.
void remove_names(const pdfobj::Document& document, std::initializer_list<const char*> keys) {
    QPDFObjectHandle names = pdfobj::entry_of(document.catalog(), "/Names");
    if (!names.isDictionary()) return;
    for (const char* key : keys)
        names.removeKey(key);
}

void remove_links_and_actions(const pdfobj::Document& document) {
    remove_annotations_of(document, AnnotationKind::Link);
    document.catalog().removeKey("/OpenAction");
    remove_names(document, {"/JavaScript", "/Renditions", "/IDS", "/URLS"});
    // Annotations other than links stay on the page and lose just their action.
    for (ListedAnnotation& annotation : list_annotations(document))
        annotation.object.removeKey("/A");
    // Bookmarks stay as well, and those with a /Dest still lead to their place.
    for (QPDFObjectHandle& item : pdfobj::read_outline_items(document))
        item.removeKey("/A");
    // Additional actions can stand in the catalog, in pages, fields and annotations, hence the
    // search through everything.
    remove_entries_everywhere(document, {"/AA"});
}

void remove_attachments(const pdfobj::Document& document) {
    remove_names(document, {"/EmbeddedFiles"});
    remove_annotations_of(document, AnnotationKind::Media);
    // Whatever else names an attached file keeps its name only.
    remove_entries_everywhere(document, {"/AF", "/EF"});
    // Whatever the trailer refers to counts as part of the document, so an unknown entry there
    // could keep a file in it.
    remove_unknown_entries(document.trailer());
}

// Links and bookmarks go on leading there.
void remove_names_of_places(const pdfobj::Document& document) {
    pdfobj::Destinations destinations(document);
    if (destinations.names().empty()) return;
    // The pages have to be stated before the names go, since afterwards there would be nothing
    // left to look a name up in.
    for_each_dictionary(
        document, [&](QPDFObjectHandle dictionary) { destinations.state_page_in(dictionary); });
    destinations.remove_names();
}

void remove_metadata(const pdfobj::Document& document) {
    document.trailer().removeKey("/Info");
    // Metadata streams may hang on pages, images or fonts as well as on the catalog.
    remove_entries_everywhere(document, {"/Metadata"});
    remove_notes_of_pictures(document);
    for_each_dictionary(document, [](QPDFObjectHandle dictionary) {
        for (const std::string& key : information_entries(dictionary))
            dictionary.removeKey(key);
    });
    remove_names_of_places(document);
}

void remove_bookmarks(const pdfobj::Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    catalog.removeKey("/Outlines");
    // Otherwise viewers would be told to open a bookmark panel that has nothing to show. Other
    // page modes stay.
    if (catalog.getKey("/PageMode").isNameAndEquals("/UseOutlines")) catalog.removeKey("/PageMode");
}

void remove_hidden_text(PageSurveyor surveyor, const pdfobj::Document& document,
                        RemovedContent& removed) {
    std::size_t page_number = 0;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document)) {
        // The survey wants the index from 0, the removal below the number from 1: the first page
        // is surveyed as 0 and, after the increment, cut as 1.
        const PageSurvey survey = surveyor.survey(page, page_number++);
        // Refused when the page breaks off; recognised text stays.
        const bool has_any = survey.own.count > 0 && !survey.is_scan;
        // Only the page's own text decides here; invisible text in the forms it draws does not
        // start a cut.
        if (has_any || !survey.is_whole) removed.remove_invisible_text(page, page_number);
    }
}

// In this order, as the later steps read what the earlier ones have left.
void remove(const pdf::PdfiumDocument& shown, const pdfobj::Document& document,
            const std::set<Category>& categories, pdfobj::FontTable& fonts) {
    const auto has = [&](Category category) { return categories.contains(category); };
    if (has(Category::Comments)) remove_annotations_of(document, AnnotationKind::Comment);
    // Fields are painted into the pages before the cuts below, which then treat them like any
    // other page content.
    if (has(Category::FormFields)) flatten_form(document);
    if (has(Category::LinksActionsJavaScript)) remove_links_and_actions(document);
    if (has(Category::FileAttachments)) remove_attachments(document);
    if (has(Category::Metadata)) remove_metadata(document);
    if (has(Category::Bookmarks)) remove_bookmarks(document);
    if (has(Category::EarlierVersions)) pdfobj::erase_objects(document, deleted_pages(document));
    if (has(Category::SearchIndex)) remove_entries_everywhere(document, {"/PieceInfo", "/Thumb"});

    if (has(Category::Descriptions)) remove_descriptions(document);

    // Shared by all cuts, because the fonts and structure numbers they collect are needed together
    // in remove_traces().
    RemovedContent removed(document, fonts);
    if (has(Category::HiddenLayers)) remove_hidden_layers(document, removed, fonts);
    // The surveyor starts without remembered forms, so it reads them as the steps above have left
    // them.
    if (has(Category::HiddenText)) remove_hidden_text({shown, fonts}, document, removed);
    if (has(Category::DeletedOrCroppedContent)) {
        remove_cropped_parts(document);
        std::size_t page_number = 0;
        for (const QPDFObjectHandle& page : pdfobj::read_pages(document))
            removed.remove_cropped_content(page, ++page_number);
    }
    // Traces are cleared only after steps that can change what pages draw. Removing metadata or
    // bookmarks alone leaves the listed images and forms as they are.
    const bool changes_pages = has(Category::Comments) || has(Category::FormFields) ||
                               has(Category::HiddenLayers) || has(Category::HiddenText) ||
                               has(Category::DeletedOrCroppedContent);
    if (changes_pages) removed.remove_traces();
}

void remove(EngineDocument& document, const std::set<Category>& categories) {
    pdfobj::FontTable fonts(pdf::drawn_letters);
    // All steps run inside one edit. A page that can't be read throws out of it with a message
    // that the document was left unchanged, so no step may be moved outside.
    pdf::edit_objects(document, "Could not save the sanitized document.",
                      [&](const pdfobj::Document& objects) {
                          remove(document.pdfium(), objects, categories, fonts);
                      });
}

}  // namespace

std::vector<HiddenDataFinding> find_hidden_data(pdf::Engine& engine,
                                                const std::string& document_id) {
    std::vector<HiddenDataFinding> findings =
        engine.request_apart(pdf::RequestKind::ReadDocument, document_id, reading_failure, inspect);
    // Tells find_unseen_words() whether the report already speaks of content beyond a crop.
    const bool has_crops = std::ranges::any_of(findings, [](const HiddenDataFinding& finding) {
        return finding.category == Category::DeletedOrCroppedContent && finding.count > 0;
    });
    const OffPage off_page = has_crops ? OffPage::Told : OffPage::Untold;
    if (auto unseen = find_unseen_words(engine, document_id, off_page)) {
        const auto is_text = [](const HiddenDataFinding& finding) {
            return finding.category == Category::HiddenText;
        };
        // Relies on the report having at least one finding for hidden text, as find_hidden_text()
        // promises; the result is used without a check.
        auto place = std::ranges::find_if(findings, is_text);
        const bool is_nothing = place->count == 0;
        // An entry that found nothing gives way to the new one, which takes its place when no
        // other text finding follows. With entries that count something, the new one goes behind
        // the last of them and before the hidden layers.
        if (is_nothing) place = findings.erase(place);
        findings.insert(std::find_if_not(place, findings.end(), is_text), std::move(*unseen));
    }
    return findings;
}

bool remove_hidden_data(EngineDocument& document, const ChosenCategories& chosen) {
    // An empty choice is not the same as none: it leads to no categories and so to no change,
    // while none stands for all that the report can remove.
    const std::set<Category> categories = chosen
                                              ? std::set<Category>(chosen->begin(), chosen->end())
                                              : removable_categories(document);
    // Refused before anything is changed, even when other categories were chosen along with it.
    if (categories.contains(Category::OverlappingObjects)) {
        throw AppError(
            "OrvanPDF cannot remove overlapping objects: OrvanPDF does not check for them, because "
            "deciding that one object hides another needs paint order, opacity and blend mode, and "
            "a wrong answer would delete something you can see.");
    }
    if (categories.empty()) {
        document.leave_unchanged();
        return false;
    }
    remove(document, categories);
    if (!chosen) {
        // A damaged file can say more once it has been read whole.
        std::set<Category> more = removable_categories(document);
        // Categories already treated are not tried again, so what their removal deliberately
        // leaves can't cause another round. There is one further round at most.
        std::erase_if(more, [&](Category category) { return categories.contains(category); });
        if (!more.empty()) remove(document, more);
    }
    // Information that is set but not yet written would otherwise bring back what was just
    // removed.
    if (categories.contains(Category::Metadata)) document.forget_pending_info();
    return true;
}

}  // namespace orvan::redact
