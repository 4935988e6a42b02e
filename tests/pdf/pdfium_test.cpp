/*
 * Asks the loader which file FPDF_InitLibrary came from and compares that file's SHA-256 digest
 * with the one recorded in the sources, so that a PDFium that was exchanged without a new record
 * fails here.
 */
#include "pdf/pdfium.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <string>

#include "build_paths.h"
#include "pdf/engine.h"
#include "support/pdf_reading.h"

namespace orvan::pdf {
namespace {

TEST(Pdfium, ThePdfiumThatWasTried) {
    Engine engine;
    const std::string loaded = engine.request_table([](DocumentTable&) {
        Dl_info library{};
        ::dladdr(reinterpret_cast<const void*>(FPDF_InitLibrary), &library);
        return std::string(library.dli_fname);
    });
    // The 64 characters are the digest in hexadecimal; what follows it, a file name or a line end,
    // must not take part.
    const std::string tried =
        output_of("cut", {"-c-64", ORVAN_FIXTURES "/../../third_party/pdfium.sha256"});
    EXPECT_EQ(output_of("sha256sum", {loaded}).substr(0, 64), tried.substr(0, 64))
        << loaded << " has not been tried: third_party/README.md tells what to do";
}

}  // namespace
}  // namespace orvan::pdf
