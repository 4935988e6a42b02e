/*
 * Strips signed fields from a document in two passes, the pages before the form. The first drops
 * their widgets from each page's /Annots and, if wished, draws what they showed into the page's
 * content. The second walks the field tree for the signed fields and hands their ids to
 * remove_widgets(). If there were some, the remaining fields get values that agree with what their
 * widgets show.
 */
#include "signature_removal.h"

#include "../appearances/shown.h"
#include "../page_stamps.h"
#include "../resources.h"
#include "dictionary_parts.h"
#include "field_tree.h"
#include "form_fields.h"
#include "page_annotations.h"
#include "widgets.h"

namespace orvan::pdfobj {

namespace {

// Only the values of signature fields are dictionaries.
bool is_signed(QPDFObjectHandle field) {
    return inherited_field_attribute(field, "/V").isDictionary();
}

// Pages share resources, and others must not bring the picture along.
void own_forms(QPDFObjectHandle page) {
    // Copies two levels, the resources and their /XObject dictionary, so that a name added here
    // stays with this page. The pictures themselves are not copied.
    QPDFObjectHandle resources = page.getKey("/Resources");
    if (!resources.isDictionary()) return;
    resources = page.replaceKeyAndGetNew("/Resources", resources.shallowCopy());
    QPDFObjectHandle forms = resources.getKey("/XObject");
    if (forms.isDictionary()) resources.replaceKey("/XObject", forms.shallowCopy());
}

std::string draw(QPDFObjectHandle page, QPDFObjectHandle widget) {
    const std::optional<ShownAppearance> shown = shown_appearance(widget);
    if (!shown) return {};
    // Goes on being seen with its layer only.
    QPDFObjectHandle form = shown->form;
    if (widget.hasKey("/OC")) form.getDict().replaceKey("/OC", widget.getKey("/OC"));
    // Before add_resource(), which would otherwise write into a dictionary that other pages may
    // use too.
    own_forms(page);
    return drawing_of(*shown, add_resource(page, "/XObject", form));
}

// Values count again where nobody has signed. They must not bring up what the signed pages did not
// show.
void choose_what_is_seen(const std::vector<QPDFObjectHandle>& pages) {
    std::vector<QPDFObjectHandle> chosen;
    for (QPDFObjectHandle page : pages) {
        for (auto& [position, widget] : page_annot_refs(page)) {
            QPDFObjectHandle field = field_of_widget(widget);
            if (!is_widget(widget) || !field.isDictionary()) continue;
            QPDFObjectHandle state = widget.getKey("/AS");
            QPDFObjectHandle value = inherited_field_attribute(widget, "/V");
            // /I holds the chosen options of a choice field, which without a value would have
            // nothing to agree with.
            if (value.isNull()) field.removeKey("/I");
            if (!state.isName() || !value.isName()) continue;
            // Say a group has the value /A, but its widget for /A shows /Off and the one for /B is
            // on. The first sets the value to /Off, the second waits in `chosen`.
            if (!state.isNameAndEquals("/Off")) {
                chosen.push_back(widget);
            } else if (value.isNameAndEquals("/" + widget_on_state(widget).value_or(""))) {
                field.replaceKey("/V", state);
            }
        }
    }
    // After the loop, so that a widget that is on wins over /Off from a sibling, whatever their
    // order: the group above ends with /B.
    for (QPDFObjectHandle widget : chosen)
        field_of_widget(widget).replaceKey("/V", widget.getKey("/AS"));
}

}  // namespace

void remove_signatures(const Document& document, const std::vector<QPDFObjectHandle>& pages,
                       SignaturePictures pictures) {
    PageStamps stamps(document);
    for (QPDFObjectHandle page : pages) {
        QPDFObjectHandle annotations = page.getKey("/Annots");
        if (!annotations.isArray()) continue;
        std::vector<QPDFObjectHandle> kept;
        std::string content;
        for (const QPDFObjectHandle& annotation : annotations.aitems()) {
            if (!is_widget(annotation) || !is_signed(annotation)) {
                kept.push_back(annotation);
            } else if (pictures == SignaturePictures::Kept) {
                content += draw(page, annotation);
            }
        }
        // Nothing signed here, so the page stays untouched.
        if (static_cast<int>(kept.size()) == annotations.getArrayNItems()) continue;
        page.replaceKey("/Annots", QPDFObjectHandle::newArray(kept));
        if (!content.empty()) stamps.append(page, content);
    }

    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (!form.isDictionary()) return;
    form.removeKey("/SigFlags");
    ObjectSet fields;
    for (const FieldNode& node : read_field_tree(form.getKey("/Fields"))) {
        QPDFObjectHandle field = node.object;
        // The value may be inherited, so fields below a signed one count as well.
        if (is_signed(field)) {
            fields.insert(id_of(field));
        } else if (field.getKey("/FT").isNameAndEquals("/Sig")) {
            field.removeKey("/Lock");  // names fields that may be called otherwise from now on
        }
    }
    remove_widgets(document, fields);
    if (!fields.empty()) choose_what_is_seen(pages);
}

}  // namespace orvan::pdfobj
