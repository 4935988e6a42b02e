#pragma once

#include <string>
#include <vector>

#include "print_request.h"

namespace orvan::print {

// Each throws AppError for what can't be printed.
void check_printer_and_sheets(const PrintRequest& request);  // before anything is made
void check_sheet(const Sheet& sheet);

// How the print service is told to print the file.
std::vector<std::string> lp_arguments(const PrintRequest& request, const std::string& file);

// Hands the file over. Throws AppError.
void send_to_printer(const std::vector<std::string>& arguments);

}  // namespace orvan::print
