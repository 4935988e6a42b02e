/*
 * Collects the embedded font programs that PDFium hands out and names each after its content.
 * id_of reads the bytes and looks for the same ones among those kept, by size first, so that few
 * are compared in full. Unusable programs are kept too, without an id, which saves checking them
 * again. take_usable ends a round: it moves the bytes out and leaves the collection empty.
 */
#include "font_programs.h"

#include <openssl/sha.h>

#include <array>

#include "pdfobj/fonts/font_face.h"

namespace orvan::pdf {

namespace {

Bytes read_program(FPDF_FONT font) {
    // PDFium has programs of its own for the others.
    if (!font || FPDFFont_GetIsEmbedded(font) != 1) return {};
    std::size_t size = 0;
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
    // The literal needs its `sv`: as a plain C string it would end at its first zero byte.
    if (start != "\0\1\0\0"sv && start != "true" && start != "OTTO" && start != "ttcf")
        return false;
    return pdfobj::FontFace(program).good();
}

std::string program_id(const Bytes& program) {
    std::array<std::uint8_t, SHA256_DIGEST_LENGTH> digest;
    SHA256(program.data(), program.size(), digest.data());
    return "pdf-font-" + hex_lower(ByteView(digest).first(8));
}

}  // namespace

std::optional<std::string> FontPrograms::id_of(FPDF_FONT font) {
    Bytes program = read_program(font);
    if (program.empty()) return std::nullopt;
    const auto [first, end] = by_size_.equal_range(program.size());
    for (auto known = first; known != end; ++known) {
        if (programs_[known->second].bytes == program) return programs_[known->second].id;
    }
    std::optional<std::string> id;
    if (is_usable(program)) id = program_id(program);
    // The size before push_back is the index that the new program is about to get.
    by_size_.emplace(program.size(), programs_.size());
    programs_.push_back({std::move(program), id});
    return id;
}

std::vector<TextFont> FontPrograms::take_usable() {
    std::vector<TextFont> fonts;
    for (Program& program : programs_) {
        if (program.id) fonts.push_back({*program.id, std::move(program.bytes)});
    }
    programs_.clear();
    // These indices point into programs_, so both have to be emptied together.
    by_size_.clear();
    return fonts;
}

}  // namespace orvan::pdf
