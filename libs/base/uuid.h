#pragma once

#include <string>

namespace orvan {

// A new random identifier (version 4), such as "0b6d2c7e-5f1a-4c3e-9a41-6f0e8d2b7c15".
std::string random_uuid();

}  // namespace orvan
