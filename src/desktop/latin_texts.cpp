/*
 * Turns the toolkit's Cyrillic translations into Latin letters and makes gettext read the result.
 * complete_latin_texts reads the installed catalog of a domain, has latin_catalog rewrite it in
 * memory, stores it under the user's runtime folder and only then points the domain there. The
 * folder name sr@latin has to match what choose_language writes. If reading or writing fails, the
 * domain keeps its former folder.
 */
#include "latin_texts.h"

#include <glib.h>
#include <libintl.h>

#include <array>
#include <cstdint>
#include <cstring>
#include <filesystem>
#include <utility>

#include "base/file.h"
#include "base/unicode.h"

namespace orvan::desktop {

namespace {

// A letter's position here is also its position in latin, so both lists must keep the same order
// and length.
constexpr std::u32string_view cyrillic = U"абвгдђежзијклљмнњопрстћуфхцчџш";
constexpr std::array<std::u32string_view, 30> latin = {
    U"a", U"b",  U"v", U"g", U"d", U"đ", U"e", U"ž", U"z", U"i", U"j", U"k", U"l", U"lj", U"m",
    U"n", U"nj", U"o", U"p", U"r", U"s", U"t", U"ć", U"u", U"f", U"h", U"c", U"č", U"dž", U"š"};

std::string in_latin_letters(std::string_view text) {
    std::string result;
    for (const char32_t character : code_points(text)) {
        const char32_t small = g_unichar_tolower(character);
        const std::size_t letter = cyrillic.find(small);
        if (letter == std::u32string_view::npos) {
            append_utf8(result, character);
            continue;
        }
        // Only the first part of a pair becomes large: Љ gives Lj, not LJ.
        bool is_large = character != small;
        for (const char32_t part : latin[letter]) {
            append_utf8(result, is_large ? g_unichar_toupper(part) : part);
            is_large = false;
        }
    }
    return result;
}

}  // namespace

Bytes latin_catalog(Bytes catalog) {
    // A sign, a version, the number of texts, where the tables of originals and translations begin.
    constexpr std::uint32_t sign = 0x950412DE;
    constexpr std::size_t head_size = 28;
    const std::size_t size = catalog.size();
    // Numbers are read in the machine's own byte order, so a catalog in the other order fails the
    // test of its sign. A place past the end reads as 0.
    const auto number_at = [&](std::size_t place) {
        std::uint32_t number = 0;
        if (place + sizeof number <= size) std::memcpy(&number, &catalog[place], sizeof number);
        return number;
    };
    if (size < head_size || number_at(0) != sign) return {};
    const std::uint32_t count = number_at(8), table = number_at(16);
    // Counted in 64 bits: in 32, a count of 0x20000000 times 8 would wrap to 0 and pass.
    if (table + std::uint64_t{count} * 8 > size) return {};
    for (std::uint32_t i = 0; i < count; ++i) {
        const std::size_t entry = table + std::size_t{i} * 8;
        const std::uint32_t length = number_at(entry), place = number_at(entry + 4);
        if (std::uint64_t{place} + length > size) return {};
        // The new text may be longer, as џ takes two bytes and dž three, so it goes to the end of
        // the catalog and the entry gets its new length and place. It is built apart first, since
        // appending may move the catalog's bytes.
        const std::string text =
            in_latin_letters(as_text(ByteView(catalog).subspan(place, length)));
        const std::uint32_t changed[] = {static_cast<std::uint32_t>(text.size()),
                                         static_cast<std::uint32_t>(catalog.size())};
        std::memcpy(&catalog[entry], changed, sizeof changed);
        append(catalog, to_bytes(text));
        catalog.push_back(0);
    }
    return catalog;
}

void complete_latin_texts() {
    static bool is_done = false;
    // Set before the work, so that a failed attempt is not repeated either.
    if (std::exchange(is_done, true)) return;
    g_free(g_format_size(0));  // or it would look for its texts in the usual place afterwards
    namespace fs = std::filesystem;
    const fs::path folder = fs::path(g_get_user_runtime_dir()) / "orvanpdf-texts";
    for (const char* domain : {"gtk30", "glib20"}) {
        const char* usual = bindtextdomain(domain, nullptr);
        const fs::path name = fs::path("LC_MESSAGES") / (std::string(domain) + ".mo");
        const fs::path source = fs::path(usual != nullptr ? usual : "") / "sr" / name;
        try {
            const Bytes catalog = latin_catalog(read_file(source));
            if (catalog.empty()) continue;
            const fs::path target = folder / "sr@latin" / name;
            fs::create_directories(target.parent_path());
            write_file(target, catalog);
            bindtextdomain(domain, folder.c_str());
        } catch (const std::exception&) {
            // The dialogs have both kinds of letters then, or the language is not installed.
        }
    }
}

}  // namespace orvan::desktop
