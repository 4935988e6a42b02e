#include "pdfium_fonts.h"

#include <dlfcn.h>
#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_MULTIPLE_MASTERS_H

#include <algorithm>
#include <map>
#include <string>
#include <string_view>
#include <tuple>

#include "base/confinement.h"
#include "pdfium.h"
#include "pdfobj/fonts/completed_font.h"
#include "pdfobj/fonts/system_fonts.h"
#include "similar_faces.h"

namespace orvan::pdf {

namespace {

const void* library_start = nullptr;

const void* start_of_library(const void* address) {
    Dl_info place;
    return ::dladdr(address, &place) != 0 ? place.dli_fbase : nullptr;
}

bool is_brought_along(const void* program) {
    return library_start != nullptr && start_of_library(program) == library_start;
}

bool is_typewritten(const pdfobj::FontFace& face) {
    const auto width = [&](char letter) {
        FT_Load_Glyph(face.get(), face.glyph_by_character(static_cast<FT_ULong>(letter)),
                      FT_LOAD_NO_SCALE);
        return face.get()->glyph->metrics.horiAdvance;
    };
    return width('i') == width('m');
}

// As it is where it has no letters, but signs.
Bytes completed(Bytes program) {
    const pdfobj::FontFace face(program);
    if (!face.good() || FT_HAS_MULTIPLE_MASTERS(face.get()) || face.glyph_by_character('a') == 0)
        return program;
    const std::string_view family = face.get()->family_name;
    const FallbackClass plain = is_typewritten(face)                  ? FallbackClass::SansMono
                                : family.find("Serif") != family.npos ? FallbackClass::Serif
                                                                      : FallbackClass::Sans;
    const bool is_bold = (face.get()->style_flags & FT_STYLE_FLAG_BOLD) != 0;
    const pdfobj::FontFace others(carried_face(with_weight(plain, is_bold)).program);
    return pdfobj::completed_font(face, others);
}

// They are there for the life of the process.
ByteView completed_once(ByteView program) {
    static std::map<const void*, Bytes> fonts;
    const auto [entry, is_new] = fonts.try_emplace(program.data());
    if (is_new) entry->second = completed(to_bytes(program));
    return entry->second;
}

struct Replacement {
    std::string name;
    Bytes program;  // empty: there is none
};

// What PDFium finds by itself, and behind that the replacements.
struct SystemFonts : FPDF_SYSFONTINFO {
    FPDF_SYSFONTINFO* by_name = nullptr;
    std::map<std::tuple<std::string, bool, bool>, Replacement> replacements;  // of faces

    // Null for a font that PDFium has found.
    const Replacement* replacement(const void* font) const {
        for (const auto& [face, replacement] : replacements)
            if (&replacement == font) return &replacement;
        return nullptr;
    }
};

SystemFonts& self(FPDF_SYSFONTINFO* fonts) {
    return static_cast<SystemFonts&>(*fonts);
}

// Whether PDFium has letters of its own for such a font.
bool brings_along(std::string_view font_name) {
    // It doesn't know the names that these have in another library of fonts.
    if (font_name.find("LTStd") != font_name.npos) return false;
    return font_name.starts_with("Helvetica") || font_name.starts_with("Arial") ||
           font_name.starts_with("Times") || font_name.starts_with("Courier");
}

void* map_font(FPDF_SYSFONTINFO* fonts, int weight, FPDF_BOOL italic, int charset, int pitch_family,
               const char* face, FPDF_BOOL* is_exact) {
    constexpr int western = 0, bold = 600;
    SystemFonts& own = self(fonts);
    void* found =
        own.by_name->MapFont(own.by_name, weight, italic, charset, pitch_family, face, is_exact);
    if (found != nullptr || charset != western || brings_along(face)) return found;
    const std::string family = pdfobj::family_in(face);
    const bool is_bold = weight >= bold, is_italic = italic != 0;
    const auto [entry, is_new] = own.replacements.try_emplace({family, is_bold, is_italic});
    Replacement& replacement = entry->second;
    if (is_new) {
        if (const auto system = pdfobj::replacement_for(family, is_bold, is_italic))
            replacement = {system->name, pdfobj::font_program(system->file)};
        if (replacement.program.empty() && family == "Verdana" && !is_italic) {
            const CarriedFace alike = carried_face(with_weight(FallbackClass::Sans, is_bold));
            replacement = {alike.name, to_bytes(alike.program)};  // after the same model
        }
    }
    return replacement.program.empty() ? nullptr : &replacement;
}

unsigned long font_data(FPDF_SYSFONTINFO* fonts, void* font, unsigned table, unsigned char* buffer,
                        unsigned long size) {
    const SystemFonts& own = self(fonts);
    const Replacement* replacement = own.replacement(font);
    if (replacement == nullptr)
        return own.by_name->GetFontData(own.by_name, font, table, buffer, size);
    if (table != 0) return 0;  // only collections are asked for one
    const Bytes& program = replacement->program;
    if (buffer != nullptr && size >= program.size()) std::ranges::copy(program, buffer);
    return program.size();
}

unsigned long face_name(FPDF_SYSFONTINFO* fonts, void* font, char* buffer, unsigned long size) {
    const SystemFonts& own = self(fonts);
    const Replacement* replacement = own.replacement(font);
    if (replacement == nullptr) return own.by_name->GetFaceName(own.by_name, font, buffer, size);
    const std::size_t length = replacement->name.size() + 1;
    if (buffer != nullptr && size >= length) std::copy_n(replacement->name.c_str(), length, buffer);
    return length;
}

template <typename Function>
Function* of_freetype(Function*, const char* name) {
    return reinterpret_cast<Function*>(::dlsym(RTLD_NEXT, name));
}

}  // namespace

void complete_fonts_of(const void* function) {
    library_start = start_of_library(function);
}

void offer_system_fonts() {
    static SystemFonts fonts;  // there for the life of the process
    fonts.by_name = FPDF_GetDefaultSystemFontInfo();
    fonts.Release = [](FPDF_SYSFONTINFO*) {};
    fonts.EnumFonts = [](FPDF_SYSFONTINFO* own, void* mapper) {
        self(own).by_name->EnumFonts(self(own).by_name, mapper);
    };
    fonts.MapFont = map_font;
    fonts.GetFont = [](FPDF_SYSFONTINFO* own, const char* face) {
        return self(own).by_name->GetFont(self(own).by_name, face);
    };
    fonts.GetFontData = font_data;
    fonts.GetFaceName = face_name;
    fonts.GetFontCharset = [](FPDF_SYSFONTINFO* own, void* font) {
        constexpr int western = 0;
        if (self(own).replacement(font) != nullptr) return western;
        return self(own).by_name->GetFontCharset(self(own).by_name, font);
    };
    fonts.DeleteFont = [](FPDF_SYSFONTINFO* own, void* font) {
        if (self(own).replacement(font) == nullptr)
            self(own).by_name->DeleteFont(self(own).by_name, font);
    };
    FPDF_SetSystemFontInfo(&fonts);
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
    Confinement::let_read(pdfobj::font_folders());
}

}  // namespace orvan::pdf

// PDFium finds these functions before those of the FreeType library.

#define VISIBLE __attribute__((visibility("default")))

// It has small letters drawn after the programs that TrueType fonts bring along, and large ones
// without: these can turn a "7" into a "9" until somebody zooms in. So no letter is drawn after
// them.
extern "C" VISIBLE FT_Error FT_Load_Glyph(FT_Face face, FT_UInt glyph, FT_Int32 flags) {
    static const auto load = orvan::pdf::of_freetype(&FT_Load_Glyph, "FT_Load_Glyph");
    return load(face, glyph, flags | FT_LOAD_NO_HINTING);
}

extern "C" VISIBLE FT_Error FT_New_Memory_Face(FT_Library library, const FT_Byte* program,
                                               FT_Long size, FT_Long index, FT_Face* face) {
    static const auto open = orvan::pdf::of_freetype(&FT_New_Memory_Face, "FT_New_Memory_Face");
    orvan::ByteView view(program, static_cast<std::size_t>(size));
    if (orvan::pdf::is_brought_along(program)) view = orvan::pdf::completed_once(view);
    return open(library, view.data(), static_cast<FT_Long>(view.size()), index, face);
}

// Its font for all others changes its weight and its width, and stays as it is. What is no glyph at
// all, PDFium looks for in another font; the number of unknown letters, 0, it takes for an answer.
extern "C" VISIBLE FT_UInt FT_Get_Char_Index(FT_Face face, FT_ULong character) {
    static const auto find = orvan::pdf::of_freetype(&FT_Get_Char_Index, "FT_Get_Char_Index");
    constexpr FT_UInt no_glyph = 0xFFFF;
    const FT_UInt glyph = find(face, character);
    return glyph == 0 && FT_HAS_MULTIPLE_MASTERS(face) ? no_glyph : glyph;
}
