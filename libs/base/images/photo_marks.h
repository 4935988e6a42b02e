#pragma once

#include <optional>

#include "../bytes.h"

namespace orvan::images {

// What cameras and scanners write beside a picture.
struct PhotoMarks {
    // As in TIFF: 1 upright, 3 upside down, 6 to be turned clockwise, 8 the other way; 2, 4, 5 and
    // 7 are mirrored as well.
    int orientation = 1;

    struct Resolution {
        double x = 0;  // pixels to the inch
        double y = 0;
    };
    std::optional<Resolution> resolution{};
    bool tells_place = false;  // where the photo was taken
};

// Of a JPEG, JPEG 2000, TIFF or PNG file. Nothing that can't be read is believed.
PhotoMarks read_photo_marks(ByteView file);

// A JPEG or JPEG 2000 file without what cameras and programs have noted in it: the camera, the
// time, the place, small copies, comments. The picture looks the same. None when it has no such
// notes.
std::optional<Bytes> without_notes(ByteView photo);

}  // namespace orvan::images
