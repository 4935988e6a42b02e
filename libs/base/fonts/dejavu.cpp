#include "dejavu.h"

extern "C" {
extern const std::uint8_t orvan_dejavu_sans_begin[];
extern const std::uint8_t orvan_dejavu_sans_end[];
extern const std::uint8_t orvan_dejavu_sans_bold_begin[];
extern const std::uint8_t orvan_dejavu_sans_bold_end[];
}

namespace orvan::fonts {

ByteView dejavu_sans() {
    return {orvan_dejavu_sans_begin, orvan_dejavu_sans_end};
}

ByteView dejavu_sans_bold() {
    return {orvan_dejavu_sans_bold_begin, orvan_dejavu_sans_bold_end};
}

}  // namespace orvan::fonts
