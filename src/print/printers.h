#pragma once

#include <string>
#include <vector>

#include "base/json_writer.h"

namespace orvan::print {

struct PrinterInfo {
    std::string name;
    bool is_default = false;
    bool is_online = true;
    const char* status = "Ready";
};

// The default one first, then by name. Throws AppError.
std::vector<PrinterInfo> list_printers();

// What the printer calls the paper that it takes when a job names none, such as "A4"; empty where
// it does not tell.
std::string usual_paper(const std::string& printer);

void write_printers(JsonWriter& json, const std::vector<PrinterInfo>& printers);

}  // namespace orvan::print
