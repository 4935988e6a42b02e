#pragma once

#include <atomic>
#include <filesystem>
#include <mutex>
#include <optional>
#include <string>

#include "base/bytes.h"

namespace orvan::platform {

// What the commands ask of the system around them. The command tool and the tests run on the
// in-memory version.
class Platform {
  public:
    virtual ~Platform() = default;

    virtual bool is_default_pdf_application() = 0;
    // 0, or the system's status number.
    virtual int set_default_pdf_application() = 0;
    // The file of the picture that was copied last; none when it was something else. Throws
    // AppError.
    virtual std::optional<Bytes> clipboard_picture() = 0;
    // See desktop/page_capture.h.
    virtual bool capture_page(const std::string& address, const std::filesystem::path& output,
                              const std::atomic<bool>& cancelled) = 0;
    // Throws AppError when nothing there can show them.
    virtual void open_printer_settings() = 0;
    // For what the program keeps between starts. Throws std::filesystem::filesystem_error.
    virtual std::filesystem::path data_folder() = 0;
};

class MemoryPlatform : public Platform {
  public:
    MemoryPlatform() = default;
    ~MemoryPlatform() override;
    MemoryPlatform(const MemoryPlatform&) = delete;
    MemoryPlatform& operator=(const MemoryPlatform&) = delete;

    bool is_default_pdf_application() override { return is_default_; }
    int set_default_pdf_application() override {
        is_default_ = true;
        return 0;
    }
    std::optional<Bytes> clipboard_picture() override { return clipboard_; }
    bool capture_page(const std::string&, const std::filesystem::path&,
                      const std::atomic<bool>&) override;
    void copy_picture(Bytes picture) { clipboard_ = std::move(picture); }
    void open_printer_settings() override {}
    std::filesystem::path data_folder() override;  // is gone with this object

  private:
    std::mutex mutex_;
    std::filesystem::path data_folder_;
    std::optional<Bytes> clipboard_;
    bool is_default_ = false;
};

}  // namespace orvan::platform
