#pragma once

#include <cstdint>

namespace orvan::trust {

// What a check has found out.
enum class CheckStatus : std::uint8_t { Pass, Fail, Indeterminate, NotApplicable };

}  // namespace orvan::trust
