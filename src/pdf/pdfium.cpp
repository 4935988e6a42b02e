/*
 * Finds a PDFium library at run time and points the function pointers listed in
 * pdfium_functions.inc into it. The candidate folders are tried in order, then the loader's own
 * search, and the first library that resolves every name stays open. Only then are the fonts
 * prepared and PDFium started.
 */
#include "pdfium.h"

#include <dlfcn.h>

#include <string>

#include "base/program_location.h"
#include "pdfium_fonts.h"

namespace orvan::pdf {

namespace fs = std::filesystem;

#define PDFIUM(result, name, arguments) result(*name) arguments = nullptr;
#include "pdfium_functions.inc"
#undef PDFIUM

namespace {

constexpr const char* library_name = "libpdfium.so";

template <typename Function>
bool resolve(void* library, const char* name, Function& function) {
    function = reinterpret_cast<Function>(::dlsym(library, name));
    return function != nullptr;
}

bool load(const std::string& path) {
    void* library = ::dlopen(path.c_str(), RTLD_LAZY | RTLD_LOCAL);
    if (library == nullptr) return false;
    bool complete = true;
// After the first missing name, && skips the remaining lookups.
#define PDFIUM(result, name, arguments) complete = complete && resolve(library, #name, name);
#include "pdfium_functions.inc"
#undef PDFIUM
    if (complete) return true;
    ::dlclose(library);
// Pointers resolved so far would lead into the closed library.
#define PDFIUM(result, name, arguments) name = nullptr;
#include "pdfium_functions.inc"
#undef PDFIUM
    return false;
}

// That are searched for the library, in order.
std::vector<fs::path> library_folders() {
    std::vector<fs::path> folders;
    if (const auto setting = environment_text("ORVANPDF_PDFIUM_LIB")) {
        const fs::path path = *setting;
        // The variable may name the library itself: the folder around it counts.
        folders.push_back(is_file(path) ? path.parent_path() : path);
    }
    for (const fs::path& folder : program_folders()) {
        folders.push_back(folder);
        folders.push_back(folder / "binaries");
    }
    return folders;
}

}  // namespace

bool bind_pdfium() {
    bool loaded = false;
    for (const fs::path& folder : library_folders()) {
        loaded = load((folder / library_name).string());
        if (loaded) break;
    }
    // A name without a slash makes dlopen search the system's library paths.
    if (!loaded && !load(library_name)) return false;
    // Comes before the start, since font programs opened earlier would not be recognised as the
    // library's own and would stay incomplete.
    complete_fonts_of(reinterpret_cast<const void*>(FPDF_InitLibrary));
    FPDF_InitLibrary();
    offer_system_fonts();
    return true;
}

}  // namespace orvan::pdf
