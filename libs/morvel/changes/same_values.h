#pragma once

#include <qpdf/QPDFObjectHandle.hh>
#include <string>

namespace morvel {

// 0.5 is 0.50 to everybody, but 2 is not 2.0: some take only whole numbers for a flag or a code.
std::string plain_text(QPDFObjectHandle value);

// Programs keep the places of boxes as 32-bit numbers, and write as many digits as they like.
bool is_same_box(const std::string& key, QPDFObjectHandle before, QPDFObjectHandle after);

}  // namespace morvel
