#pragma once

#include <filesystem>

namespace orvan::print {

// PDFs that were handed over at the start of the program, to be kept or not. All throw AppError.
void validate_captured_pdf(const std::filesystem::path& path);
void finalize_print_capture(const std::filesystem::path& captured,
                            const std::filesystem::path& target);
void discard_print_capture(const std::filesystem::path& captured);

}  // namespace orvan::print
