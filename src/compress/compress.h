#pragma once

#include <functional>
#include <optional>
#include <string>

#include "base/bytes.h"
#include "pdfobj/pictures/picture.h"
#include "pdfobj/protection.h"

namespace orvan::compress {

enum class Level {
    Light,   // loses nothing
    Medium,  // images for the screen and for ordinary printing
    Strong,  // images for the screen
};

struct Options {
    Level level = Level::Medium;
    std::optional<std::string> password = std::nullopt;
    // For a file whose protection was taken off in memory; otherwise the file's own stays.
    const pdfobj::Protection* protection = nullptr;
    // Called on several threads. Without it such pictures stay as they are.
    pdfobj::Jpeg2000Decoder jpeg2000 = {};
};

struct Result {
    SharedBytes file;  // the input itself when it cannot be made smaller
    std::uint64_t images_recompressed = 0;
    std::uint64_t fonts_reduced = 0;
};

using Progress = std::function<void(std::size_t done, std::size_t total)>;

// A smaller file that looks the same. Attachments with a password that is not given stay as they
// are. Works on all cores; `progress` is called on the calling thread. Signed files must not come
// here: their signatures would break. Throws pdfobj::PdfError.
Result compress(const SharedBytes& file, const Options& options, const Progress& progress);

}  // namespace orvan::compress
