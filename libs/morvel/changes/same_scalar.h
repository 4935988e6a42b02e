#pragma once

#include <qpdf/QPDFObjectHandle.hh>

namespace morvel {

// Whether two values that hold no others mean the same to every reader: 0.5 is 0.50, but 2 is not
// 2.0, as some take only whole numbers for a flag or a count.
bool is_same_scalar(QPDFObjectHandle a, QPDFObjectHandle b);

}  // namespace morvel
