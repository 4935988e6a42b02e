/*
 * Makes sure a document has a form that new fields can rely on, and appends fields to a list. The
 * form is settled first, then /DR and /Font inside it, then the two fonts, since each step stores
 * into the result of the one before. A usable form or font entry that is already there is kept.
 */
#include "form_defaults.h"

#include "base/app_error.h"
#include "forms/default_appearance.h"
#include "forms/widget_look.h"
#include "pdfobj/structure/dictionary_parts.h"

namespace orvan::forms {

namespace {

QPDFObjectHandle new_form(const pdfobj::Document& document) {
    QPDFObjectHandle form = QPDFObjectHandle::newDictionary();
    form.replaceKey("/Fields", document.qpdf().makeIndirectObject(QPDFObjectHandle::newArray()));
    form.replaceKey("/DA", QPDFObjectHandle::newString(usual_da));
    return document.qpdf().makeIndirectObject(form);
}

// Ends with an indirect form: an indirect dictionary is returned as it is, a direct one moves into
// an object of its own, and otherwise a new one is made.
QPDFObjectHandle ensure_form(const pdfobj::Document& document) {
    QPDFObjectHandle catalog = document.catalog();
    if (!catalog.isDictionary()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle form = catalog.getKey("/AcroForm");
    if (form.isIndirect() && form.isDictionary()) return form;
    // A reference to null counts as a missing form. A reference to something else, such as an
    // array, stops here before the catalog is changed.
    if (form.isIndirect() && !form.isNull()) throw AppError(AppError::InvalidPdf);
    return catalog.replaceKeyAndGetNew("/AcroForm", form.isDictionary()
                                                        ? document.qpdf().makeIndirectObject(form)
                                                        : new_form(document));
}

QPDFObjectHandle ensure_font_resource(const pdfobj::Document& document, QPDFObjectHandle fonts,
                                      const char* key, const char* font) {
    QPDFObjectHandle known = fonts.getKey(key);
    // A missing font, a reference to null and a direct dictionary all lead to a new object. What a
    // kept reference points to isn't looked at.
    if (known.isIndirect() && !known.isNull()) return known;
    return fonts.replaceKeyAndGetNew(
        key, document.qpdf().makeIndirectObject(QPDFObjectHandle::parse(font)));
}

}  // namespace

AcroFormDefaults ensure_acroform_defaults(const pdfobj::Document& document) {
    QPDFObjectHandle form = ensure_form(document);
    QPDFObjectHandle fonts = own_dictionary(own_dictionary(form, "/DR"), "/Font");
    QPDFObjectHandle helvetica = ensure_font_resource(document, fonts, "/Helv",
                                                      "<</Type/Font/Subtype/Type1/BaseFont"
                                                      "/Helvetica/Encoding/WinAnsiEncoding>>");
    QPDFObjectHandle zapf_dingbats = ensure_font_resource(
        document, fonts, "/ZaDb", "<</Type/Font/Subtype/Type1/BaseFont/ZapfDingbats>>");
    return {form, helvetica, zapf_dingbats};
}

void append_field(QPDFObjectHandle holder, const char* key, QPDFObjectHandle field) {
    QPDFObjectHandle list = pdfobj::entry_of(holder, key);
    // Appending changes the list itself, so the holder needn't be written again.
    if (list.isArray()) return list.appendItem(field);
    if (!list.isNull()) throw AppError(AppError::InvalidPdf);
    holder.replaceKey(key, QPDFObjectHandle::newArray(std::vector{field}));
}

}  // namespace orvan::forms
