/*
 * Counts what people wrote on pages and filled into forms, and puts each result into words. Both
 * public functions work from the finished list of annotations; the one for forms reads the field
 * tree first and uses the list only for fields that the tree did not yield. When there is nothing
 * to tell, they return a finding that has its category but no count set here.
 */
#include <algorithm>

#include "finding.h"
#include "findings.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/field_tree.h"
#include "pdfobj/structure/object_set.h"
#include "pdfobj/structure/widgets.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;

constexpr const char* xfa_remark =
    "This document also carries an XFA form. Like Acrobat, OrvanPDF cannot examine XFA data — the "
    "/XFA packet is reported as a carrier, and what is inside it was not read.";

// Fields without others below them, in the form's order, and then those that only pages know of.
std::vector<QPDFObjectHandle> list_fields(QPDFObjectHandle form,
                                          const std::vector<ListedAnnotation>& annotations) {
    const std::vector<pdfobj::FieldNode> nodes = pdfobj::read_field_tree(entry_of(form, "/Fields"));
    std::vector<bool> is_field(nodes.size()), is_group(nodes.size());
    pdfobj::ObjectSet known;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        const auto& [object, parent] = nodes[i];
        // A root is a field in any case. A node below another is one only if it has a /T of its
        // own and its parent is a field; without /T it is just a widget of the field above. The
        // parent's flag is read here, so parents have to come before their children in the nodes.
        // Example: root A has a child B with /T and a bare widget. B is a field, A becomes a
        // group, and only B is listed.
        is_field[i] = !parent || (QPDFObjectHandle(object).hasKey("/T") && is_field[*parent]);
        if (!is_field[i]) continue;
        // Groups are remembered too, so that a widget that leads to one does not add it to the
        // list later.
        known.insert(pdfobj::id_of(object));
        if (parent) is_group[*parent] = true;
    }
    std::vector<QPDFObjectHandle> fields;
    for (std::size_t i = 0; i < nodes.size(); ++i) {
        if (is_field[i] && !is_group[i]) fields.push_back(nodes[i].object);
    }
    for (const ListedAnnotation& annotation : annotations) {
        if (annotation.kind != AnnotationKind::Widget) continue;
        QPDFObjectHandle field = pdfobj::field_of_widget(annotation.object);
        // The insertion fails for an id that is known, so a field with several widgets on the
        // pages is added once.
        if (!field.isNull() && known.insert(pdfobj::id_of(field)).second) fields.push_back(field);
    }
    return fields;
}

// An empty string and the name /Off, the state of a box that is not ticked, count as no value.
// Anything else that is not null counts, such as the dictionary of a signature.
bool has_value(QPDFObjectHandle field) {
    QPDFObjectHandle value = field.getKey("/V");
    if (value.isString()) return !value.getStringValue().empty();
    return !value.isNull() && !value.isNameAndEquals("/Off");
}

}  // namespace

HiddenDataFinding find_comments(const std::vector<ListedAnnotation>& annotations) {
    std::size_t count = 0;
    std::vector<std::string> authors, contents;
    for (const ListedAnnotation& annotation : annotations) {
        QPDFObjectHandle object = annotation.object;
        // The window of a note goes with it and is none itself.
        if (annotation.kind != AnnotationKind::Comment ||
            object.getKey("/Subtype").isNameAndEquals("/Popup")) {
            continue;
        }
        ++count;
        if (const auto author = readable_text(object.getKey("/T"))) {
            const std::string name = shortened(*author);
            // Names are compared after they were shortened, so long ones that shorten to the same
            // text appear once. The contents below are not compared: two notes with the same text
            // give two entries.
            if (std::ranges::find(authors, name) == authors.end()) authors.push_back(name);
        }
        if (const auto text = readable_text(object.getKey("/Contents"))) {
            contents.push_back(quoted(shortened(*text)));
        }
    }
    HiddenDataFinding finding{HiddenDataCategory::Comments};
    if (count == 0) return finding;
    finding.count = count;
    finding.detail = counted(count, "comment", "comments and markups");
    if (!authors.empty()) finding.detail += " by " + sample_list(authors);
    if (!contents.empty()) finding.detail += " — " + sample_list(contents);
    finding.detail += ".";
    return finding;
}

HiddenDataFinding find_form_fields(const pdfobj::Document& document,
                                   const std::vector<ListedAnnotation>& annotations) {
    QPDFObjectHandle form = entry_of(document.catalog(), "/AcroForm");
    const bool has_xfa = form.isDictionary() && form.hasKey("/XFA");
    std::size_t values = 0, signatures = 0;
    std::vector<std::string> names;
    for (QPDFObjectHandle& field : list_fields(form, annotations)) {
        names.push_back(shortened(pdfobj::qualified_field_name(field).value_or("(unnamed)")));
        if (has_value(field)) ++values;
        if (field.getKey("/FT").isNameAndEquals("/Sig")) ++signatures;
    }
    HiddenDataFinding finding{HiddenDataCategory::FormFields};
    if (names.empty() && !has_xfa) return finding;
    // XFA data counts as one more item: 3 fields and an XFA packet give 4, while the text still
    // speaks of 3 form fields.
    finding.count = names.size() + (has_xfa ? 1 : 0);
    // With XFA alone nothing is assigned below, and the remark is appended to this empty text.
    finding.detail = "";
    if (!names.empty()) {
        finding.detail = counted(names.size(), "form field", "form fields") + " (" +
                         sample_list(names) + "), " + std::to_string(values) + " with a value.";
        if (signatures > 0) {
            finding.detail += " " + std::to_string(signatures) + " of them " +
                              (signatures == 1 ? "is" : "are") + " a signature field.";
        }
        if (has_xfa) finding.detail += " ";
    }
    if (has_xfa) finding.detail += xfa_remark;
    return finding;
}

}  // namespace orvan::redact
