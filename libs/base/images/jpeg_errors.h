#pragma once

#include <jpeglib.h>

#include <csetjmp>
#include <cstdio>

namespace orvan::images {

// libjpeg leaves a failure by longjmp. Each method that calls it sets its own return point and
// holds nothing with a destructor meanwhile.
struct JpegErrors : jpeg_error_mgr {
    JpegErrors() {
        jpeg_std_error(this);
        error_exit = fail;
        emit_message = [](j_common_ptr jpeg, int level) {
            if (level < 0) ++jpeg->err->num_warnings;
        };
    }

    [[noreturn]] static void fail(j_common_ptr jpeg) {
        auto* const errors = static_cast<JpegErrors*>(jpeg->err);
        errors->format_message(jpeg, errors->problem);
        std::longjmp(errors->return_point, 1);
    }

    std::jmp_buf return_point;
    char problem[JMSG_LENGTH_MAX] = {};
};

}  // namespace orvan::images
