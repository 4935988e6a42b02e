#include "form_registration.h"

#include <set>

#include "../changes/field_value.h"
#include "../core/errors.h"
#include "../inspect/signature_inventory.h"
#include "pdfobj/page_tree.h"

namespace morvel {

namespace {

using orvan::pdfobj::Array;
using orvan::pdfobj::Dictionary;
using orvan::pdfobj::Document;
using orvan::pdfobj::id_of;
using orvan::pdfobj::ObjectId;
using orvan::pdfobj::Value;

// The elements of an array that stands inside its owner or in an object of its own; empty for
// anything else.
Array array_items(QPDFObjectHandle owner, const std::string& key) {
    const Value value = orvan::pdfobj::from_qpdf(owner.getKey(key));
    const Array* items = value.as<Array>();
    return items ? *items : Array();
}

// Some programs put a signature's widget on its page and leave the form alone. Readers that go by
// the form would lose sight of these signatures once there is one. A form that others have signed
// takes none of them: it would no longer be what they signed.
void add_forgotten_fields(const Document& document, Array& fields) {
    const bool has_form = !document.catalog().getKey("/AcroForm").isNull();
    std::set<ObjectId> listed;
    for (const Value& field : fields) {
        if (const ObjectId* id = field.as<ObjectId>()) listed.insert(*id);
    }
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document)) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (!annotations.isArray()) continue;
        for (QPDFObjectHandle annotation : annotations.getArrayAsVector()) {
            if (!annotation.isIndirect() || !annotation.isDictionary()) continue;
            if (!annotation.getKey("/FT").isNameAndEquals("/Sig")) continue;
            if (annotation.hasKey("/Parent")) continue;  // the form has it by that field
            if (has_form && annotation.hasKey("/V")) continue;
            if (listed.insert(id_of(annotation)).second) fields.push_back(id_of(annotation));
        }
    }
}

}  // namespace

ChangedObject register_signature_field(const Document& document, Dictionary& catalog,
                                       std::optional<ObjectId> new_field, ObjectId new_form) {
    QPDFObjectHandle old_form = document.catalog().getKey("/AcroForm");
    if (old_form.isNull()) {
        catalog.set("AcroForm", new_form);
        Array fields;
        add_forgotten_fields(document, fields);
        if (new_field) fields.push_back(*new_field);
        return {new_form, {{"Fields", std::move(fields)}, {"SigFlags", 3}}};
    }
    if (!old_form.isDictionary()) {
        throw CoreError::acro_form("AcroForm entry is neither a reference nor a dictionary");
    }
    Array fields = array_items(old_form, "/Fields");
    add_forgotten_fields(document, fields);
    if (new_field) fields.push_back(*new_field);

    QPDFObjectHandle entries = old_form.shallowCopy();
    // The next signer saw what others had signed, and no value that a viewer draws in place of it.
    if (has_signatures(document) && has_all_looks(document)) entries.removeKey("/NeedAppearances");
    ChangedObject form{old_form.isIndirect() ? id_of(old_form) : new_form,
                       *orvan::pdfobj::from_qpdf(entries).as<Dictionary>()};
    form.dictionary.set("SigFlags", 3);
    form.dictionary.set("Fields", std::move(fields));
    catalog.set("AcroForm", form.id);
    return form;
}

ChangedObject add_widget_to_page(const Document& document, std::uint32_t page_index,
                                 ObjectId field) {
    const std::vector<QPDFObjectHandle> pages =
        orvan::pdfobj::read_pages(document, std::size_t{page_index} + 1);
    if (page_index >= pages.size()) {
        throw CoreError::acro_form("page " + std::to_string(page_index) + " (1-indexed: " +
                                   std::to_string(std::uint64_t{page_index} + 1) + ") not found");
    }
    QPDFObjectHandle page = pages[page_index];
    if (!page.isIndirect()) {
        throw CoreError::acro_form(
            "failed to get page object: the page is not an object of its own");
    }
    ChangedObject changed{id_of(page), *orvan::pdfobj::from_qpdf(page).as<Dictionary>()};
    Array annotations = array_items(page, "/Annots");
    annotations.push_back(field);
    changed.dictionary.set("Annots", std::move(annotations));
    return changed;
}

}  // namespace morvel
