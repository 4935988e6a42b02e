/*
 * Holds the program's name, version and identifier; the build must define ORVANPDF_VERSION as
 * text.
 */
#pragma once

#include <string_view>

namespace orvan::app {

inline constexpr std::string_view program_name = "OrvanPDF";
inline constexpr std::string_view program_version = ORVANPDF_VERSION;
inline constexpr std::string_view program_identifier = "com.quenby.orvanpdf";

}  // namespace orvan::app
