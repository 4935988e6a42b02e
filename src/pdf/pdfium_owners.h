#pragma once

#include <memory>
#include <type_traits>

#include "pdfium.h"

namespace orvan::pdf {

// Each closes its handle when it goes. Pages go before the document they came from.

template <auto& close>
struct PdfiumCloser {
    template <typename Handle>
    void operator()(Handle* handle) const {
        close(handle);
    }
};

template <typename Handle, auto& close>
using PdfiumOwner = std::unique_ptr<std::remove_pointer_t<Handle>, PdfiumCloser<close>>;

using Page = PdfiumOwner<FPDF_PAGE, FPDF_ClosePage>;
using TextPage = PdfiumOwner<FPDF_TEXTPAGE, FPDFText_ClosePage>;
using PageObject = PdfiumOwner<FPDF_PAGEOBJECT, FPDFPageObj_Destroy>;  // while on no page
using Annotation = PdfiumOwner<FPDF_ANNOTATION, FPDFPage_CloseAnnot>;
using Bitmap = PdfiumOwner<FPDF_BITMAP, FPDFBitmap_Destroy>;

}  // namespace orvan::pdf
