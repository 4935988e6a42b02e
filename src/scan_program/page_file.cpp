#include "page_file.h"

#include <array>
#include <cerrno>
#include <cmath>
#include <utility>

#include "base/app_error.h"
#include "base/system_text.h"

namespace orvan::scan {

// libjpeg leaves a failure by longjmp: each method that calls it sets its own return point and
// holds nothing with a destructor meanwhile.

PageFile::PageFile(const std::filesystem::path& path, const Format& format)
    : path_(path), file_(std::fopen(path.c_str(), "w+xbe")) {
    if (!file_) fail();
    jpeg_.err = jpeg_std_error(&errors_);
    errors_.error_exit = leave;
    jpeg_.client_data = this;
    if (setjmp(return_point_)) {
        // The destructor of an object that never was does not run.
        jpeg_destroy_compress(&jpeg_);
        std::fclose(file_);
        std::remove(path_.c_str());
        throw AppError("The scanned page is too large.");
    }
    jpeg_create_compress(&jpeg_);
    jpeg_stdio_dest(&jpeg_, file_);
    jpeg_.image_width = format.width;
    jpeg_.image_height = JPEG_MAX_DIMENSION;
    jpeg_.input_components = format.channels;
    jpeg_.in_color_space = format.channels == 1 ? JCS_GRAYSCALE : JCS_RGB;
    jpeg_set_defaults(&jpeg_);
    jpeg_set_quality(&jpeg_, 90, TRUE);
    jpeg_.density_unit = 1;  // to the inch
    jpeg_.X_density = static_cast<UINT16>(std::lround(format.horizontal_resolution));
    jpeg_.Y_density = static_cast<UINT16>(std::lround(format.vertical_resolution));
    jpeg_start_compress(&jpeg_, TRUE);
}

PageFile::~PageFile() {
    jpeg_destroy_compress(&jpeg_);
    if (file_) std::fclose(file_);
    if (!finished_) std::remove(path_.c_str());
}

void PageFile::leave(j_common_ptr jpeg) {
    std::longjmp(static_cast<PageFile*>(jpeg->client_data)->return_point_, 1);
}

void PageFile::fail() const {
    throw AppError("File error: " + system_text(errno));
}

void PageFile::write_row(const std::vector<std::uint8_t>& row) {
    last_row_ = row;
    if (setjmp(return_point_)) fail();
    if (jpeg_.next_scanline == jpeg_.image_height) throw AppError("The scanned page is too large.");
    JSAMPROW samples = last_row_.data();
    jpeg_write_scanlines(&jpeg_, &samples, 1);
}

void PageFile::finish() {
    const std::uint32_t height = jpeg_.next_scanline;
    if (setjmp(return_point_)) fail();
    // Rows are compressed 8 or 16 at a time; the last ones wait for others that fill them up.
    while (jpeg_.next_scanline % 16 != 0 && jpeg_.next_scanline < jpeg_.image_height) {
        JSAMPROW samples = last_row_.data();
        jpeg_write_scanlines(&jpeg_, &samples, 1);
    }
    jpeg_.image_height = jpeg_.next_scanline;
    jpeg_finish_compress(&jpeg_);
    write_height(height);
    const int closed = std::fclose(std::exchange(file_, nullptr));
    if (closed != 0) fail();
    finished_ = true;
}

// Into the frame header, which stands behind the segments of the file's beginning.
void PageFile::write_height(std::uint32_t height) {
    const std::array<std::uint8_t, 2> bytes{static_cast<std::uint8_t>(height >> 8),
                                            static_cast<std::uint8_t>(height & 0xFF)};
    std::array<std::uint8_t, 4> segment{};
    for (long at = 2;; at += 2 + (segment[2] << 8 | segment[3])) {
        if (std::fseek(file_, at, SEEK_SET) != 0 ||
            std::fread(segment.data(), 1, segment.size(), file_) != segment.size()) {
            fail();
        }
        if (segment[1] != 0xC0) continue;
        if (std::fseek(file_, at + 5, SEEK_SET) != 0 ||
            std::fwrite(bytes.data(), 1, bytes.size(), file_) != bytes.size()) {
            fail();
        }
        return;
    }
}

}  // namespace orvan::scan
