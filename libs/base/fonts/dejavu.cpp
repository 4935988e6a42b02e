#include "dejavu.h"

extern "C" {
extern const std::uint8_t orvan_dejavu_sans_begin[];
extern const std::uint8_t orvan_dejavu_sans_end[];
extern const std::uint8_t orvan_dejavu_sans_bold_begin[];
extern const std::uint8_t orvan_dejavu_sans_bold_end[];
extern const std::uint8_t orvan_dejavu_sans_light_begin[];
extern const std::uint8_t orvan_dejavu_sans_light_end[];
extern const std::uint8_t orvan_dejavu_serif_begin[];
extern const std::uint8_t orvan_dejavu_serif_end[];
extern const std::uint8_t orvan_dejavu_serif_bold_begin[];
extern const std::uint8_t orvan_dejavu_serif_bold_end[];
extern const std::uint8_t orvan_dejavu_sans_mono_begin[];
extern const std::uint8_t orvan_dejavu_sans_mono_end[];
extern const std::uint8_t orvan_dejavu_sans_mono_bold_begin[];
extern const std::uint8_t orvan_dejavu_sans_mono_bold_end[];
}

namespace orvan::fonts {

ByteView dejavu_sans() {
    return {orvan_dejavu_sans_begin, orvan_dejavu_sans_end};
}

ByteView dejavu_sans_bold() {
    return {orvan_dejavu_sans_bold_begin, orvan_dejavu_sans_bold_end};
}

ByteView dejavu_sans_light() {
    return {orvan_dejavu_sans_light_begin, orvan_dejavu_sans_light_end};
}

ByteView dejavu_serif() {
    return {orvan_dejavu_serif_begin, orvan_dejavu_serif_end};
}

ByteView dejavu_serif_bold() {
    return {orvan_dejavu_serif_bold_begin, orvan_dejavu_serif_bold_end};
}

ByteView dejavu_sans_mono() {
    return {orvan_dejavu_sans_mono_begin, orvan_dejavu_sans_mono_end};
}

ByteView dejavu_sans_mono_bold() {
    return {orvan_dejavu_sans_mono_bold_begin, orvan_dejavu_sans_mono_bold_end};
}

}  // namespace orvan::fonts
