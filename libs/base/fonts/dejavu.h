#pragma once

#include "../bytes.h"

namespace orvan::fonts {

// The faces that the program carries and writes new text with: whole TrueType files, there for the
// life of the process.
ByteView dejavu_sans();
ByteView dejavu_sans_bold();
ByteView dejavu_sans_light();
ByteView dejavu_serif();
ByteView dejavu_serif_bold();
ByteView dejavu_sans_mono();
ByteView dejavu_sans_mono_bold();

}  // namespace orvan::fonts
