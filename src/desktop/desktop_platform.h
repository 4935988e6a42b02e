#pragma once

#include <filesystem>
#include <string>

#include "page_capture.h"
#include "platform/platform.h"

namespace orvan::desktop {

// The program's folder for what it keeps between starts. Created when needed.
std::filesystem::path app_data_folder(const std::string& identifier);

// What desktops show of a program: the text of its entry, with "@program@" where its path goes, and
// its picture, 128 points wide.
struct MenuEntry {
    std::string_view text;
    ByteView icon;
};

class DesktopPlatform : public platform::Platform {
  public:
    // The identifier names the program's entry among the system's applications.
    DesktopPlatform(std::string identifier, const MenuEntry& entry)
        : identifier_(std::move(identifier)), entry_(entry) {}

    bool is_default_pdf_application() override;
    int set_default_pdf_application() override;
    std::optional<Bytes> clipboard_picture() override;
    bool capture_page(const std::string& address, const std::filesystem::path& output,
                      const std::atomic<bool>& cancelled) override {
        return desktop::capture_page(address, output, cancelled);
    }
    void open_printer_settings() override;
    std::filesystem::path data_folder() override { return app_data_folder(identifier_); }

  private:
    std::filesystem::path install_entry() const;  // answers its file

    std::string identifier_;
    MenuEntry entry_;
};

}  // namespace orvan::desktop
