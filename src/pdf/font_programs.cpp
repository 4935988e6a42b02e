/*
 * Collects the embedded font programs behind chosen text objects of a page, each with the ids of
 * the objects that use it. Fonts are told apart first by PDFium's handle, so that a program is
 * read and hashed once per handle, then by the hash of its bytes, which joins handles that carry
 * the same program.
 */
#include "font_programs.h"

#include <openssl/sha.h>

#include <algorithm>
#include <array>
#include <unordered_map>

#include "pdf/page_objects.h"
#include "pdfobj/fonts/font_face.h"

namespace orvan::pdf {

namespace {

Bytes read_program(FPDF_FONT font) {
    // PDFium has programs of its own for the others.
    if (!font || FPDFFont_GetIsEmbedded(font) != 1) return {};
    std::size_t size = 0;
    // Called without a buffer, PDFium only reports the size; the second call fills the memory.
    if (!FPDFFont_GetFontData(font, nullptr, 0, &size)) return {};
    Bytes program(size);
    if (!FPDFFont_GetFontData(font, program.data(), program.size(), &size)) return {};
    program.resize(std::min(size, program.size()));
    return program;
}

// Web views load TrueType and OpenType files only, not what else FreeType can read.
bool is_usable(const Bytes& program) {
    const std::string_view start = as_text(program).substr(0, 4);
    using namespace std::string_view_literals;
    if (start != "\0\1\0\0"sv && start != "true" && start != "OTTO" && start != "ttcf")
        return false;
    return pdfobj::FontFace(program).good();
}

std::string program_id(const Bytes& program) {
    std::array<std::uint8_t, SHA256_DIGEST_LENGTH> digest;
    SHA256(program.data(), program.size(), digest.data());
    // Eight bytes of the digest make 16 hex digits.
    return "pdf-font-" + hex_lower(ByteView(digest).first(8));
}

}  // namespace

std::vector<TextFont> read_text_fonts(const Page& page, std::span<const std::uint64_t> object_ids) {
    std::vector<TextFont> fonts;
    std::unordered_map<FPDF_FONT, std::string> ids;  // none for those that nobody can use
    for (const DrawnObject& object : read_page_objects(page).objects) {
        if (!std::ranges::binary_search(object_ids, object.id)) continue;
        const auto [known, is_new] = ids.try_emplace(FPDFTextObj_GetFont(object.handle));
        const std::string& id = known->second;
        if (is_new) {
            Bytes program = read_program(known->first);
            // The id stays empty in the map, so later objects with this font find no entry in
            // `fonts` and are passed over without another reading. A null font ends here too, as
            // its program is empty.
            if (!is_usable(program)) continue;
            known->second = program_id(program);
            if (std::ranges::find(fonts, id, &TextFont::id) == fonts.end())
                fonts.push_back({id, std::move(program)});
        }
        const auto font = std::ranges::find(fonts, id, &TextFont::id);
        if (font != fonts.end()) font->object_ids.push_back(object.id);
    }
    return fonts;
}

}  // namespace orvan::pdf
