#pragma once

#include <string_view>

namespace orvan::app {

inline constexpr std::string_view program_name = "OrvanPDF";
inline constexpr std::string_view program_version = "0.9.1";
inline constexpr std::string_view program_identifier = "com.quenby.orvanpdf";

}  // namespace orvan::app
