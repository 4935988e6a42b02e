#include "dejavu.h"

// Each face stands between two marks in the program; see CMakeLists.txt.
#define FACE(name)                                         \
    extern "C" const std::uint8_t orvan_##name##_begin[];  \
    extern "C" const std::uint8_t orvan_##name##_end[];    \
    orvan::ByteView orvan::fonts::name() {                 \
        return {orvan_##name##_begin, orvan_##name##_end}; \
    }

FACE(dejavu_sans)
FACE(dejavu_sans_bold)
FACE(dejavu_sans_light)
FACE(dejavu_serif)
FACE(dejavu_serif_bold)
FACE(dejavu_sans_mono)
FACE(dejavu_sans_mono_bold)
