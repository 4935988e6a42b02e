#include "drawn_fields.h"

#include "appearance.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::forms {

bool draw_fields(const pdfobj::Document& document) {
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    QPDFObjectHandle flag = pdfobj::entry_of(form, "/NeedAppearances");
    if (!flag.isBool() || !flag.getBoolValue()) return false;
    pdfobj::state_parents(document);
    AppearanceWriter(document).draw_stale();
    form.removeKey("/NeedAppearances");
    return true;
}

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        return draw_fields(document) ? share(pdfobj::write_document(document)) : file;
    } catch (const pdfobj::PdfError&) {
        return file;  // whoever takes its pages tells what is wrong with it
    }
}

}  // namespace orvan::forms
