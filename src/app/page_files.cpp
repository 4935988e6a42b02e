/*
 * Hands out the page's own files from a pack that is linked into the program. The first lookup
 * parses the pack's index into a map of views over the linked bytes, and later ones reuse that
 * map. Each lookup that finds its path unpacks the file afresh, so nothing unpacked is kept here.
 */
#include "page_files.h"

#include <brotli/decode.h>

#include <array>
#include <map>
#include <stdexcept>

#include "base/numbers.h"

extern "C" {
extern const std::uint8_t orvan_page_begin[];
extern const std::uint8_t orvan_page_end[];
}

namespace orvan::app {

namespace {

struct PackedFile {
    ByteView brotli;
    // Length once unpacked: page_file allocates exactly this much and accepts no other result.
    std::size_t size = 0;
};

// The pack, made by tools/pack_page.mjs, begins with one line for each file, "PACKED SIZE PATH",
// and an empty line; the files' Brotli streams follow in the same order.
std::map<std::string_view, PackedFile> read_pack() {
    const ByteView pack(orvan_page_begin, orvan_page_end);
    const std::string_view text = as_text(pack);
    std::size_t data = text.find("\n\n") + 2;
    std::map<std::string_view, PackedFile> files;
    // Stops at the empty line: after the last entry, `at` stands on its newline.
    for (std::size_t at = 0; text[at] != '\n';) {
        const std::size_t first_space = text.find(' ', at);
        const std::size_t second_space = text.find(' ', first_space + 1);
        const std::size_t end = text.find('\n', second_space);
        // For the line "120 300 a.js" at 0, the spaces are at 3 and 7, so this reads "120", then
        // "300", and the rest up to the newline is the path.
        const auto packed = parse_number<std::size_t>(text.substr(at, first_space - at)).value();
        const auto size =
            parse_number<std::size_t>(text.substr(first_space + 1, second_space - first_space - 1))
                .value();
        files[text.substr(second_space + 1, end - second_space - 1)] = {pack.subspan(data, packed),
                                                                        size};
        // The index holds no offsets, so each stream starts where the one before it ended.
        data += packed;
        at = end + 1;
    }
    return files;
}

}  // namespace

SharedBytes page_file(std::string_view path) {
    static const std::map<std::string_view, PackedFile> files = read_pack();
    const auto file = files.find(path);
    if (file == files.end()) return nullptr;
    const auto& [brotli, size] = file->second;
    Bytes bytes(size);
    // Goes in as the room in the buffer and comes out as the count of bytes written.
    std::size_t written = size;
    if (BrotliDecoderDecompress(brotli.size(), brotli.data(), &written, bytes.data()) !=
            BROTLI_DECODER_RESULT_SUCCESS ||
        written != size) {
        throw std::logic_error("a file of the page is damaged in the program");
    }
    return share(std::move(bytes));
}

std::string content_type(std::string_view path) {
    constexpr std::array<std::pair<std::string_view, const char*>, 7> types{{
        {".html", "text/html"},
        {".js", "text/javascript"},
        {".css", "text/css"},
        {".svg", "image/svg+xml"},
        {".png", "image/png"},
        {".woff2", "font/woff2"},
        {".json", "application/json"},
    }};
    for (const auto& [ending, type] : types) {
        if (path.ends_with(ending)) return type;
    }
    return "application/octet-stream";
}

}  // namespace orvan::app
