#pragma once

#include <string>

#include "base/main_process.h"
#include "pdfobj/full_writer.h"
#include "support/pdf_builder.h"

namespace orvan::pdf {

// These tests read pages wherever they are, as they made them themselves.
inline const bool are_pages_read_everywhere = (MainProcess::allow_anything(), true);

// Opens with the password "open sesame" only.
inline SharedBytes protected_pdf() {
    const auto document = pdfobj::Document::open(share(text_pdf({"secret"})));
    const auto protection = pdfobj::Protection::create("open sesame", "owner", {});
    return share(pdfobj::write_document(document, {.protection = &protection}));
}

// One page with a text field, whose field tree and further objects the test gives: object 1 is the
// catalog, 2 the page tree, 3 the page, 4 the widget; `fields` names its top.
inline SharedBytes form_pdf(const std::string& fields, const std::vector<std::string>& more = {}) {
    std::vector<std::string> objects = {
        "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[" + fields + "]>>>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1>>",
        "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]/Annots[4 0 R]>>",
        "<</Type/Annot/Subtype/Widget/FT/Tx/T(name)/Rect[10 10 190 90]/F 4/MK<</BG[1 0 0]>>"
        "/AP<</N 5 0 R>>>>",
        stream_object("1 0 0 rg 0 0 180 80 re f", "/Type/XObject/Subtype/Form/BBox[0 0 180 80]")};
    objects.insert(objects.end(), more.begin(), more.end());
    return share(build_pdf(objects));
}

// As far as this program looks: a field whose value names the bytes that it covers.
inline SharedBytes signed_pdf() {
    return form_pdf("4 0 R 6 0 R",
                    {"<</FT/Sig/T(signature)/V 7 0 R>>",
                     "<</Type/Sig/ByteRange[0 10 20 30]/Contents<00>>>", "<</Title(Contract)>>"});
}

}  // namespace orvan::pdf
