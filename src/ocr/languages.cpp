/*
 * Finds the Tesseract program and its folder of languages, lists what is installed there and adds
 * languages from files. Environment variables take precedence over what lies beside the program.
 * Locating the languages also installs the bundled ones, guarded by a stamp file that holds the
 * program's version. An import goes through a folder of its own, where the file has to prove
 * itself in a trial run before it reaches the installed ones. Failures of the file system in these
 * steps become AppError with a text for the user.
 */
#include "languages.h"

#include <algorithm>
#include <iterator>

#include "base/app_error.h"
#include "base/file.h"
#include "base/image.h"
#include "base/program_location.h"
#include "base/system_text.h"
#include "base/unicode.h"
#include "base/work_folder.h"

namespace orvan::ocr {

namespace fs = std::filesystem;

namespace {

constexpr const char* extension = ".traineddata";
// Tesseract's data for orientation and script detection. It has the same extension as a language
// but cannot be read with, so it is neither listed nor imported.
constexpr std::string_view orientation_data = "osd";
constexpr const char* no_language_file = "That file is not a valid OCR language file.";
constexpr const char* import_failure = "Could not install the OCR language: ";

constexpr std::pair<std::string_view, std::string_view> bundled_languages[] = {
    {"eng", "English"},  {"srp", "Српски (ћирилица)"}, {"srp_latn", "Srpski (latinica)"},
    {"bos", "Bosanski"}, {"hrv", "Hrvatski"},          {"deu", "Deutsch"},
    {"ita", "Italiano"}, {"fra", "Français"},          {"spa", "Español"},
};

std::string locate_program() {
    if (const auto given = environment_text("ORVANPDF_TESSERACT_BIN")) {
        // A wrong path is reported instead of falling back to another program, which would hide
        // the mistake.
        if (is_file(*given)) return *given;
        throw AppError("ORVANPDF_TESSERACT_BIN is set but does not exist: " + *given);
    }
    for (const fs::path& folder : program_folders()) {
        const fs::path program = folder / "binaries" / ORVANPDF_TESSERACT_NAME;
        if (is_file(program)) return program.string();
    }
    if (const auto program = find_on_search_path("tesseract")) return program->string();
    throw AppError(
        "The OCR engine (Tesseract) could not be found. Reinstall OrvanPDF or set "
        "ORVANPDF_TESSERACT_BIN.");
}

// Runs a step on files. Throws AppError: `failure` and the system's words.
template <typename Step>
auto attempt(const char* failure, Step step) {
    try {
        // Returning the call works for steps without a result, too. Exceptions other than the two
        // below pass through unchanged.
        return step();
    } catch (const fs::filesystem_error& error) {
        throw AppError(failure + system_text(error.code().value()));
    } catch (const FileError& error) {
        throw AppError(std::string(failure) + error.what());
    }
}

// A stamp that is missing or cannot be read counts as not installed, so the worst that follows is
// another copy.
bool is_installed(const fs::path& stamp) {
    try {
        return as_text(read_file(stamp)) == ORVANPDF_VERSION;
    } catch (const FileError&) {
        return false;
    }
}

// Each file takes its place whole, since others may be reading the one that is there.
void install_languages(const fs::path& from, const fs::path& folder) {
    const fs::path stamp = folder / ".bundled-version";
    if (is_installed(stamp)) return;
    attempt("Could not create the OCR language folder: ", [&] { fs::create_directories(folder); });
    // The list is complete before the first file is written.
    const auto files = attempt("Could not read bundled OCR languages: ", [&] {
        return std::vector<fs::path>(fs::directory_iterator(from), {});
    });
    attempt("Could not install OCR language data: ", [&] {
        for (const fs::path& file : files) {
            if (file.extension() == extension)
                write_file(folder / file.filename(), read_file(file));
        }
    });
    // The stamp has to come last. If a copy fails, the exception leaves the folder without the new
    // stamp, and the next call copies everything again.
    attempt("Could not stamp the OCR language folder: ",
            [&] { write_file(stamp, as_bytes(ORVANPDF_VERSION)); });
}

}  // namespace

Tesseract locate_tesseract(const DataFolder& data_folder) {
    // Comes first, so that nothing is copied when there is no engine to use it.
    std::string program = locate_program();
    return {std::move(program), locate_languages(data_folder)};
}

std::string locate_languages(const DataFolder& data_folder) {
    // A folder given this way is used as it is: nothing is copied into it.
    if (auto given = environment_text("ORVANPDF_TESSDATA_DIR")) return *given;
    const fs::path folder =
        attempt("Could not resolve the app data folder: ", data_folder) / "tessdata";
    const std::vector<fs::path> beside = program_folders();
    const auto bundled = std::ranges::find_if(beside, [](const fs::path& other) {
        std::error_code error;
        // With an error code, a folder that cannot be examined is passed over instead of ending
        // the search.
        return fs::is_directory(other / "tessdata", error);
    });
    if (bundled != beside.end()) install_languages(*bundled / "tessdata", folder);
    return folder.string();
}

std::vector<Language> list_languages(const fs::path& folder) {
    std::vector<Language> languages;
    std::error_code error;
    // Nothing is thrown here: a missing folder gives an empty list, and an error on the way ends
    // the list with what was found so far.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
         entry.increment(error)) {
        const std::string code = entry->path().stem().string();
        if (entry->path().extension() != extension || !is_utf8(code) || code == orientation_data) {
            continue;
        }
        const auto* known = std::ranges::find(
            bundled_languages, code, &std::pair<std::string_view, std::string_view>::first);
        const bool is_bundled = known != std::end(bundled_languages);
        // A language that isn't in the table goes by its code: "nld" is listed as "nld".
        languages.push_back({code, is_bundled ? std::string(known->second) : code, is_bundled});
    }
    // Compares bytes, not alphabets: capitals come before small letters, and the Cyrillic name
    // comes behind all that begin with a plain Latin letter.
    std::ranges::stable_sort(languages, {}, &Language::name);
    return languages;
}

// Without dots and slashes, a code cannot lead out of the folder when language_file makes a path
// of it. "srp_latn" passes; "sr-Latn" and an empty code don't.
bool is_language_code(std::string_view code) {
    return !code.empty() && std::ranges::all_of(code, [](char c) {
        return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || c == '_';
    });
}

fs::path language_file(const fs::path& folder, const std::string& code) {
    return folder / (code + extension);
}

void import_language(const Tesseract& tesseract, const fs::path& file) {
    const std::string code = file.stem().string();
    if (file.extension() != extension || !is_language_code(code) || code == orientation_data) {
        throw AppError(no_language_file);
    }
    // The trial gets a folder with this language alone, so it cannot succeed by means of one that
    // is already installed.
    const WorkFolder probe("orvanpdf-lang-probe-", import_failure);
    // Read once, so that the bytes that are installed are the very ones that were tried.
    const Bytes data = attempt(import_failure, [&] { return read_file(file); });
    attempt(import_failure, [&] { write_file(language_file(probe.path(), code), data); });
    try {
        // Whether a first page can be recognised with it.
        constexpr std::uint32_t side = 32;
        const fs::path picture = probe.path() / "probe.png";
        // A blank grey picture of 32 by 32 pixels, 1024 bytes of white. What is read in it doesn't
        // matter, just whether the engine gets through.
        write_file(picture, encode_png(Image{side, side, 1, Bytes(side * side, 255)}.view()));
        recognise_picture({tesseract.program, probe.path().string()}, picture, code,
                          Search::WholePage, false);
    } catch (const std::runtime_error&) {
        throw AppError(no_language_file);
    }
    attempt(import_failure, [&] {
        fs::create_directories(tesseract.data_folder);
        write_file(language_file(tesseract.data_folder, code), data);
    });
}

}  // namespace orvan::ocr
