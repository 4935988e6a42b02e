/*
 * Tells which conversion engine is installed, whether it is recent enough and which program to
 * run. A marker file in the engine folder names the version, which is also the name of the folder
 * beside it that holds the program. installed_engine_status derives the state from these two.
 * engine_status and find_engine turn to the soffice on the search path only when no engine is
 * installed, and in find_engine a program named by the environment goes before both.
 */
#include "engine.h"

#include <algorithm>
#include <cctype>
#include <nlohmann/json.hpp>

#include "base/app_error.h"
#include "base/file.h"
#include "base/json_values.h"
#include "base/program_location.h"
#include "base/system_text.h"
#include "base/unicode.h"

namespace orvan::office {

namespace fs = std::filesystem;

namespace {

constexpr std::string_view required_engine_version = "26.2.4";

// Takes the number before the next dot out of the version. What is no number counts as 0.
std::uint64_t take_number(std::string_view& version) {
    std::string_view piece = version.substr(0, version.find('.'));
    // Drops the dot as well, if one follows: 26.2.4 gives 26 and leaves 2.4, and the last piece
    // leaves nothing.
    version.remove_prefix(std::min(piece.size() + 1, version.size()));
    if (piece.starts_with('+')) piece.remove_prefix(1);
    return parse_number<std::uint64_t>(piece).value_or(0);
}

}  // namespace

void EngineStatus::write(JsonWriter& json) const {
    // Indexed by kind, so the order has to match the enum.
    constexpr const char* names[] = {"notInstalled", "updateRequired", "corrupted", "ready"};
    json.begin_object().key("state").value(names[kind]);
    if (kind == UpdateRequired) json.key("installed").value(version);
    if (kind == Ready) json.key("version").value(version);
    json.end_object();
}

bool is_version_name(std::string_view text) {
    // The version becomes part of a path, so no slash gets through, nor a leading dot as in "..",
    // nor the name of the marker that lies in the same folder.
    return !text.empty() && !text.starts_with('.') && text != marker_name &&
           std::ranges::all_of(text, [](unsigned char c) {
               return c < 0x80 && (std::isalnum(c) || c == '.' || c == '_' || c == '+' || c == '-');
           });
}

std::optional<std::string> read_installed_version(const fs::path& engine_folder) {
    try {
        const Bytes marker = read_file(engine_folder / marker_name);
        const nlohmann::json record = parse_strict_json(as_text(marker));
        std::string version = read_text(required_member(record, "version"));
        if (is_version_name(version)) return version;
    } catch (const FileError&) {
    } catch (const ValueError&) {
    }
    // The errors caught above and an unfit name end here alike, and count as not installed.
    return std::nullopt;
}

bool engine_version_older(std::string_view version) {
    std::string_view required = required_engine_version;
    // Pieces are compared as numbers, so 26.10 is newer than 26.2.4. A version that ends early
    // goes on with zeros: 26.2 counts as 26.2.0 and is older.
    while (!version.empty() || !required.empty()) {
        const std::uint64_t found = take_number(version);
        const std::uint64_t needed = take_number(required);
        if (found != needed) return found < needed;
    }
    return false;
}

EngineStatus installed_engine_status(const fs::path& engine_folder) {
    const std::optional<std::string> version = read_installed_version(engine_folder);
    if (!version) return {EngineStatus::NotInstalled};
    if (!is_file(engine_folder / *version / program_in_engine)) return {EngineStatus::Corrupted};
    return {engine_version_older(*version) ? EngineStatus::UpdateRequired : EngineStatus::Ready,
            *version};
}

std::optional<std::string> replacing_engine() {
    return environment_text("ORVANPDF_SOFFICE_BIN");
}

EngineStatus engine_status(const fs::path& engine_folder) {
    const EngineStatus installed = installed_engine_status(engine_folder);
    // An outdated or corrupted engine is reported as such, even if the system has its own program.
    if (installed.kind == EngineStatus::NotInstalled && find_on_search_path("soffice")) {
        return {EngineStatus::Ready, "system"};
    }
    return installed;
}

fs::path find_engine(const fs::path& engine_folder) {
    if (const std::optional<std::string> program = replacing_engine()) {
        if (is_file(*program)) return fs::absolute(*program);
        // A wrong path is an error, not a reason to fall back on another engine.
        throw AppError("ORVANPDF_SOFFICE_BIN is set but does not exist: " + *program);
    }
    const EngineStatus installed = installed_engine_status(engine_folder);
    if (installed.kind == EngineStatus::Ready) {
        return engine_folder / installed.version / program_in_engine;
    }
    if (installed.kind == EngineStatus::NotInstalled) {
        if (const auto program = find_on_search_path("soffice")) return fs::absolute(*program);
    }
    throw AppError("The Office conversion engine is not installed.");
}

void remove_engine(const fs::path& engine_folder) {
    std::error_code error;
    // A folder that doesn't exist is no error here, so removing twice does no harm.
    fs::remove_all(engine_folder, error);
    if (error) throw AppError("Could not remove the engine: " + system_text(error.value()));
}

}  // namespace orvan::office
