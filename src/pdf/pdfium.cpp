#include "pdfium.h"

#include <dlfcn.h>
#include <ft2build.h>
#include FT_FREETYPE_H

#include <cstdlib>
#include <string>
#include <string_view>

#include "base/program_folders.h"
#include "base/unicode.h"

// PDFium finds this one before that of the FreeType library. It has small letters drawn after the
// programs that TrueType fonts bring along, and large ones without: these can turn a "7" into a "9"
// until somebody zooms in. So no letter is drawn after them.
extern "C" __attribute__((visibility("default"))) FT_Error FT_Load_Glyph(FT_Face face,
                                                                         FT_UInt glyph,
                                                                         FT_Int32 flags) {
    static const auto load =
        reinterpret_cast<decltype(&FT_Load_Glyph)>(::dlsym(RTLD_NEXT, "FT_Load_Glyph"));
    return load(face, glyph, flags | FT_LOAD_NO_HINTING);
}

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
#define PDFIUM(result, name, arguments) complete = complete && resolve(library, #name, name);
#include "pdfium_functions.inc"
#undef PDFIUM
    if (complete) return true;
    ::dlclose(library);
#define PDFIUM(result, name, arguments) name = nullptr;
#include "pdfium_functions.inc"
#undef PDFIUM
    return false;
}

}  // namespace

std::vector<fs::path> pdfium_folders() {
    std::vector<fs::path> folders;
    std::error_code error;
    const char* setting = std::getenv("ORVANPDF_PDFIUM_LIB");
    if (setting != nullptr && is_utf8(setting)) {
        // The variable may name the library itself: the folder around it counts.
        const fs::path path = setting;
        if (!fs::is_regular_file(path, error)) {
            folders.push_back(path);
        } else if (path.has_parent_path()) {
            folders.push_back(path.parent_path());
        }
    }
    for (const fs::path& folder : program_folders()) {
        folders.push_back(folder);
        folders.push_back(folder / "binaries");
    }
    return folders;
}

bool bind_pdfium() {
    bool loaded = false;
    for (const fs::path& folder : pdfium_folders()) {
        loaded = load((folder / library_name).string());
        if (loaded) break;
    }
    if (!loaded && !load(library_name)) return false;
    FPDF_InitLibrary();
    return true;
}

void find_system_fonts() {
    constexpr std::string_view file =
        "%PDF-1.7\n"
        "1 0 obj<</Type/Catalog/Pages 2 0 R>>endobj\n"
        "2 0 obj<</Type/Pages/Kids[3 0 R]/Count 1>>endobj\n"
        "3 0 obj<</Type/Page/Parent 2 0 R/MediaBox[0 0 9 9]/Contents 4 0 R/Resources<</Font<<"
        "/F<</Type/Font/Subtype/TrueType/BaseFont/Unknown>>>>>>>>endobj\n"
        "4 0 obj<</Length 18>>stream\nBT/F 1 Tf(a)Tj ET\nendstream endobj\n"
        "trailer<</Root 1 0 R>>";
    const FPDF_DOCUMENT document = FPDF_LoadMemDocument64(file.data(), file.size(), nullptr);
    FPDF_ClosePage(FPDF_LoadPage(document, 0));
    FPDF_CloseDocument(document);
}

}  // namespace orvan::pdf
