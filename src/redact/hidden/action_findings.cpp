/*
 * Describes the links of a document, and those of its actions that run scripts or reach outside of
 * it, as one finding with a count and a sentence. ActionList gathers the descriptions from the
 * document itself, its pages, its bookmarks and its annotations, in this order, and keeps track of
 * what it has already listed. Links are gathered separately, by their targets. Nothing in the
 * document is changed.
 */
#include <map>
#include <set>

#include "finding.h"
#include "findings.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/name_tree.h"
#include "pdfobj/structure/outline.h"
#include "pdfobj/structure/widgets.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

// What sets off an action, by its key in /AA.
using TriggerLabels = std::map<std::string, std::string>;

// Pages need a table of their own, because a key can mean different things: /C is "calculate" for
// a field, but "close" for a page.
const TriggerLabels annotation_triggers{
    {"/E", "mouse-enter"}, {"/X", "mouse-exit"}, {"/D", "mouse-down"}, {"/U", "mouse-up"},
    {"/Fo", "focus"},      {"/Bl", "blur"},      {"/K", "keystroke"},  {"/F", "format"},
    {"/V", "validate"},    {"/C", "calculate"}};
const TriggerLabels page_triggers{{"/O", "open"}, {"/C", "close"}};

// Goes by the script and not by the kind in /S, so an action of another kind that carries /JS
// counts as JavaScript too.
bool is_script(QPDFObjectHandle action) {
    return action.isDictionary() && action.hasKey("/JS");
}

// Only of what can do harm: jumping about in the document can't.
std::optional<std::string> kind_of_action(QPDFObjectHandle action) {
    if (!action.isDictionary()) return std::nullopt;
    if (is_script(action)) return "JavaScript";
    // Names keep their slash, so /S is compared with "/Launch", while the description gets
    // "Launch". A web address under /URI is none of these; link_target reads it for links.
    for (const char* kind : {"GoToR", "SubmitForm", "ImportData", "Launch"}) {
        if (action.getKey("/S").isNameAndEquals('/' + std::string(kind))) return kind;
    }
    return std::nullopt;
}

class ActionList {
  public:
    explicit ActionList(const pdfobj::Document& document) : document_(document) {}

    void add_document() {
        QPDFObjectHandle catalog = document_.catalog();
        if (is_script(catalog.getKey("/OpenAction"))) {
            add(catalog, "/OpenAction", "document open action (JavaScript)");
        }
        // No labels are given for the document's triggers, so add_scripts falls back on shown_name
        // for their keys.
        add_scripts(catalog, {}, [](const std::string& trigger) {
            return "document " + trigger + " action (JavaScript)";
        });
        for (const auto& [name, script] : pdfobj::read_names(document_, "/JavaScript")) {
            // The name comes as plain bytes from the tree, and is wrapped in a string object
            // because readable_text takes one. If it can't be read, the script is still listed,
            // without its name.
            const auto text = readable_text(QPDFObjectHandle::newString(name));
            add(script, "/JS",
                text ? "document script " + quoted(*text) + " (JavaScript)"
                     : "named document script (JavaScript)");
        }
    }

    void add_pages() {
        std::size_t page_number = 0;
        for (const QPDFObjectHandle& page : pdfobj::read_pages(document_)) {
            const std::string place = "page " + std::to_string(++page_number) + ' ';
            add_scripts(page, page_triggers, [&](const std::string& trigger) {
                return place + trigger + " action (JavaScript)";
            });
        }
    }

    void add_bookmarks() {
        for (QPDFObjectHandle& item : pdfobj::read_outline_items(document_)) {
            // A bookmark that merely jumps within the document has no kind here and is left out.
            const auto kind = kind_of_action(item.getKey("/A"));
            if (!kind) continue;
            const auto title = readable_text(item.getKey("/Title"));
            add(item, "/A",
                "bookmark " + (title ? quoted(shortened(*title)) + ' ' : "") + *kind + " action");
        }
    }

    void add_annotation(const ListedAnnotation& annotation) {
        QPDFObjectHandle object = annotation.object;
        const std::string place = "page " + std::to_string(annotation.page_number) + " annotation ";
        if (const auto kind = kind_of_action(object.getKey("/A"))) {
            add(object, "/A", place + *kind + " action");
        }
        const bool has_scripts =
            add_scripts(object, annotation_triggers, [&](const std::string& trigger) {
                // A script is described by its field if that has a name, otherwise by the page of
                // the annotation. This runs only for triggers that have a script.
                const auto field = pdfobj::qualified_field_name(pdfobj::field_of_widget(object));
                return (field ? "field " + quoted(*field) + ' ' : place) + trigger +
                       " script (JavaScript)";
            });
        // Set once a widget has a script, and never taken back by later annotations. It decides
        // about the note on calculated fields at the end of the finding.
        has_field_scripts_ |= has_scripts && annotation.kind == AnnotationKind::Widget;
    }

    const std::vector<std::string>& descriptions() const { return descriptions_; }
    bool has_field_scripts() const { return has_field_scripts_; }

  private:
    // Each action once, however often the object that has it is listed.
    void add(QPDFObjectHandle owner, const std::string& key, std::string description) {
        // An action is known by its owner's id and its key, so a widget listed on two pages counts
        // once, while its /A and its /U count as two. Direct objects have no id to tell them apart
        // by, and are listed each time.
        const bool is_new = !owner.isIndirect() || known_.emplace(pdfobj::id_of(owner), key).second;
        if (is_new) descriptions_.push_back(std::move(description));
    }

    // Calls `describe(label)` for each trigger that runs a script.
    template <typename Describe>
    bool add_scripts(QPDFObjectHandle owner, const TriggerLabels& labels, Describe describe) {
        QPDFObjectHandle actions = entry_of(owner, "/AA");
        bool has_any = false;
        if (!actions.isDictionary()) return has_any;
        for (const auto& [key, action] : actions.getDictAsMap()) {
            if (!is_script(action)) continue;
            // Triggers that the table doesn't know are listed too, under their key.
            const auto label = labels.find(key);
            add(owner, key, describe(label != labels.end() ? label->second : shown_name(key)));
            has_any = true;
        }
        return has_any;
    }

    const pdfobj::Document& document_;
    std::vector<std::string> descriptions_;
    std::set<std::pair<pdfobj::ObjectId, std::string>> known_;
    bool has_field_scripts_ = false;
};

std::string link_target(QPDFObjectHandle link) {
    const auto address = readable_text(entry_of(link.getKey("/A"), "/URI"));
    return address ? shortened(*address, 64) : "link to a place in this document";
}

}  // namespace

HiddenDataFinding find_links_and_actions(const pdfobj::Document& document,
                                         const std::vector<ListedAnnotation>& annotations) {
    std::vector<std::string> links;
    ActionList list(document);
    list.add_document();
    list.add_pages();
    list.add_bookmarks();
    for (const ListedAnnotation& annotation : annotations) {
        // A link is listed here and also handed to the list of actions. With three links, one of
        // which launches a program, there are three links and one action, and the count is 4.
        // Unlike actions, links aren't checked for repetition.
        if (annotation.kind == AnnotationKind::Link)
            links.push_back(link_target(annotation.object));
        list.add_annotation(annotation);
    }
    const std::vector<std::string>& actions = list.descriptions();
    HiddenDataFinding finding{HiddenDataCategory::LinksActionsJavaScript};
    // With nothing found, the finding goes back with only its category set.
    if (links.empty() && actions.empty()) return finding;
    finding.count = links.size() + actions.size();
    finding.detail = "";
    if (!links.empty()) {
        finding.detail = counted(links.size(), "link", "links") + " (" + sample_list(links) + ")";
    }
    if (!actions.empty()) {
        // The separator is needed only if links stand before it; the full stop follows after both
        // parts, and the note on fields after that.
        if (!links.empty()) finding.detail += "; ";
        finding.detail +=
            counted(actions.size(), "JavaScript or launch action", "JavaScript or launch actions") +
            " (" + sample_list(actions) + ")";
    }
    finding.detail += ".";
    if (list.has_field_scripts()) {
        finding.detail +=
            " Removing field actions also removes calculated fields: a form that adds up its own "
            "totals will stop doing so.";
    }
    return finding;
}

}  // namespace orvan::redact
