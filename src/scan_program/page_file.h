#pragma once

#include <cstdio>
// needs the one above
#include <jpeglib.h>

#include <csetjmp>
#include <cstdint>
#include <filesystem>
#include <vector>

namespace orvan::scan {

// The JPEG file of a page, written while the page arrives: its height is not known before its end.
// A file that was not finished goes with this object. Everything throws AppError.
class PageFile {
  public:
    struct Format {
        std::uint32_t width;
        int channels;                                       // 1 or 3
        double horizontal_resolution, vertical_resolution;  // pixels to the inch
    };

    PageFile(const std::filesystem::path& path, const Format& format);
    ~PageFile();
    PageFile(const PageFile&) = delete;
    PageFile& operator=(const PageFile&) = delete;

    void write_row(const std::vector<std::uint8_t>& row);
    void finish();

  private:
    [[noreturn]] static void leave(j_common_ptr jpeg);
    [[noreturn]] void fail() const;
    void write_height(std::uint32_t height);

    const std::filesystem::path path_;
    std::FILE* file_;
    bool finished_ = false;
    std::vector<std::uint8_t> last_row_;
    jpeg_compress_struct jpeg_{};
    jpeg_error_mgr errors_{};
    std::jmp_buf return_point_;
};

}  // namespace orvan::scan
