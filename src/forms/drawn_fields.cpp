#include "drawn_fields.h"

#include "appearance.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/form_fields.h"

namespace orvan::forms {

SharedBytes with_drawn_fields(const SharedBytes& file) {
    try {
        const auto document = pdfobj::Document::open(file, {.leave_attachments_locked = true});
        QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
        QPDFObjectHandle flag = pdfobj::entry_of(form, "/NeedAppearances");
        if (!flag.isBool() || !flag.getBoolValue()) return file;
        pdfobj::state_parents(document);
        AppearanceWriter(document).draw_stale();
        form.removeKey("/NeedAppearances");
        return share(pdfobj::write_document(document));
    } catch (const pdfobj::PdfError&) {
        return file;  // whoever takes its pages tells what is wrong with it
    }
}

}  // namespace orvan::forms
