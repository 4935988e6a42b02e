/*
 * Builds the rights from qpdf's answers about the encryption. Two of them are widened: annotate
 * brings fill_forms with it, and modify brings assemble.
 */
#include "permissions.h"

namespace orvan::pdfobj {

Permissions permissions_of(const Document& document) {
    QPDF& qpdf = document.qpdf();
    // For the owner no single right is asked for.
    if (qpdf.ownerPasswordMatched()) return {};
    const bool modify = qpdf.allowModifyOther();
    const bool annotate = qpdf.allowModifyAnnotation();
    return {.print = qpdf.allowPrintLowRes(),
            .copy = qpdf.allowExtractAll(),
            .modify = modify,
            .annotate = annotate,
            .fill_forms = annotate || qpdf.allowModifyForm(),
            .assemble = modify || qpdf.allowModifyAssembly()};
}

}  // namespace orvan::pdfobj
