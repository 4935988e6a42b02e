#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvan {

// A number as people write it in any country: "1,234.50", "1.234,5", "1 234", "12,5".
struct WrittenNumber {
    std::string plain;  // with a point before decimals; what is no number stays
    bool is_clear = true;
};

// Two numbers may be meant only where a single mark has three digits behind it, as in "12.000". It
// stands between thousands if that is what the form has it for. Else it is a decimal mark, which is
// clear where the form has so many decimals.
WrittenNumber read_written_number(std::string_view text, char thousands, std::size_t decimals);

// The same number as others write it: "1.234,56" and "1234.56" for "1,234.56". None for what is no
// number, and for those without anything to write in another way.
std::vector<std::string> other_writings(std::string_view number);

}  // namespace orvan
