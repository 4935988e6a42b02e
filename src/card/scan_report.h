#pragma once

#include <string>

#include "module_cache.h"

namespace orvan::card {

// What the card driver shows and where it fails, as a text for people and those who help them. In
// Serbian for "sr" and its scripts, else in English.
std::string card_scan_report(Pkcs11ModuleCache& modules, const std::string& module_path,
                             const std::string& language);

}  // namespace orvan::card
