#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/json_writer.h"

namespace orvan::office {

// The program that turns office documents into PDF. It is, in this order: the one that
// ORVANPDF_SOFFICE_BIN names, the installed component, the one that the system has.
//
// The component lives in a folder of its own: a folder for each version, and the marker
// "installed.json", {"version":"26.2.4"}, which names the one in use. The functions look at the
// disk each time.

inline constexpr std::string_view marker_name = "installed.json";
inline constexpr const char* program_in_engine = "LibreOffice/program/soffice";

struct EngineStatus {
    enum Kind { NotInstalled, UpdateRequired, Corrupted, Ready };
    Kind kind = NotInstalled;
    std::string version = {};  // "env", "system" or the component's

    void write(JsonWriter& json) const;
};

// The version that the marker names; none without a usable marker.
std::optional<std::string> read_installed_version(const std::filesystem::path& engine_folder);

// Versions name folders that are removed with all that is in them, so they are plain names.
bool is_version_name(std::string_view text);

// Than the oldest that this program accepts.
bool engine_version_older(std::string_view version);

// Of the component alone.
EngineStatus installed_engine_status(const std::filesystem::path& engine_folder);

// ORVANPDF_SOFFICE_BIN. With it the engine counts as ready, whatever it names.
std::optional<std::string> replacing_engine();

// Of the component, else of the system's own engine.
EngineStatus engine_status(const std::filesystem::path& engine_folder);

// Throws AppError when there is none that may be used.
std::filesystem::path find_engine(const std::filesystem::path& engine_folder);

// Every version and what broken-off installs left. Throws AppError.
void remove_engine(const std::filesystem::path& engine_folder);

}  // namespace orvan::office
