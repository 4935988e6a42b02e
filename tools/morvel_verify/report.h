#pragma once

#include <string>

#include "morvel/verify/verify_document.h"

namespace morvel_verify {

// {"signatures": [...]}, one flat object for each.
std::string json_report(const morvel::VerificationReport& report);
std::string json_error(const std::string& text);

// Every signature is sound, and nothing but what it allows is known to have followed.
bool are_all_intact(const morvel::VerificationReport& report);

std::string text_report(const morvel::VerificationReport& report);

}  // namespace morvel_verify
