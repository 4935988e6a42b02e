#pragma once

#include <filesystem>
#include <string>

#include "clipboard.h"
#include "page_capture.h"
#include "platform/platform.h"

namespace orvan::desktop {

// The program's folder for what it keeps between starts. Created when needed.
std::filesystem::path app_data_folder(const std::string& identifier);

class DesktopPlatform : public platform::Platform {
  public:
    // The identifier names the program's entry among the system's applications.
    DesktopPlatform(std::string identifier, std::string name)
        : identifier_(std::move(identifier)), name_(std::move(name)) {}

    bool is_default_pdf_application() override;
    int set_default_pdf_application() override;
    std::optional<Bytes> clipboard_picture() override { return read_clipboard_picture(); }
    bool capture_page(const std::string& address, const std::filesystem::path& output,
                      const std::atomic<bool>& cancelled) override {
        return desktop::capture_page(address, output, cancelled);
    }
    void open_printer_settings() override;
    std::filesystem::path data_folder() override { return app_data_folder(identifier_); }

  private:
    std::filesystem::path install_entry() const;  // answers its file

    std::string identifier_;
    std::string name_;
};

}  // namespace orvan::desktop
