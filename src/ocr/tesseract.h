#pragma once

#include <atomic>
#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvan::ocr {

// The program that recognises text, and the folder of its language data.
struct Tesseract {
    std::string program;
    std::string data_folder;
};

// Set when nobody waits for the result any more: the running program is ended.
using CancelFlag = std::atomic<bool>;

// What the program writes to its standard output. Throws AppError.
std::string run_tesseract(const std::string& program, const std::vector<std::string>& arguments,
                          std::chrono::seconds limit, const CancelFlag* cancelled = nullptr);

// How the program looks for text, by its own numbers.
enum class Search {
    WholePage = 3,  // columns, tables and photographs are told apart first
    Rows = 6        // of words, however far they stand apart
};

// The page's words as hOCR; `languages` as "eng+deu". Throws AppError.
std::string recognise_picture(const Tesseract& tesseract, const std::filesystem::path& picture,
                              const std::string& languages, Search search,
                              const CancelFlag& cancelled);

// By how many degrees the picture has to be turned clockwise to stand upright: 90, 180 or 270; 0
// also where nobody can tell.
int find_orientation(const Tesseract& tesseract, const std::filesystem::path& picture,
                     const CancelFlag& cancelled);

// A number in the answer to the question for the orientation: "Rotate: 90".
std::optional<float> parse_osd_field(std::string_view output, std::string_view key);

}  // namespace orvan::ocr
