#pragma once

#include <filesystem>
#include <functional>
#include <string>
#include <vector>

#include "tesseract.h"

namespace orvan::ocr {

// The folder in which the program keeps its own data; may throw std::filesystem::filesystem_error.
using DataFolder = std::function<std::filesystem::path()>;

// Finds the program and the languages. Throws AppError.
Tesseract locate_tesseract(const DataFolder& data_folder);

// The folder of the installed languages. Those that come with the program are copied there once for
// each of its versions; users add more. Throws AppError.
std::string locate_languages(const DataFolder& data_folder);

struct Language {
    std::string code;  // "eng"
    std::string name;
    bool is_bundled = false;
};

// By name.
std::vector<Language> list_languages(const std::filesystem::path& folder);

bool is_language_code(std::string_view code);
std::filesystem::path language_file(const std::filesystem::path& folder, const std::string& code);

// Installs a ".traineddata" file, after a test whether it can be used. Throws AppError.
void import_language(const Tesseract& tesseract, const std::filesystem::path& file);

}  // namespace orvan::ocr
