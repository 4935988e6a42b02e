#pragma once

#include <functional>
#include <string>
#include <vector>

#include "main_window.h"

namespace orvan::desktop {

struct FileFilter {
    std::string name;                        // "PDF files"
    std::vector<std::string> extensions;     // without the dot
    std::vector<std::string> media_types{};  // "image/png"
};

struct FileQuestion {
    enum class Kind { Open, Folder, Save } kind = Kind::Open;
    bool multiple = false;
    std::string title{};  // where "Save" or "Open" does not say enough
    std::string default_path{};
    std::vector<FileFilter> filters{};
};

// Answers the chosen paths, none when the user gave up.
void ask_for_files(const MainWindow& window, const FileQuestion& question,
                   std::function<void(std::vector<std::string>)> answer);

struct Message {
    std::string title;
    std::string text;
    std::string agree = "OK";
    std::string refuse{};  // a message without this button only informs
};

// Answers whether the user agreed.
void show_message(const MainWindow& window, const Message& message,
                  std::function<void(bool)> answer);

// Opens the file or folder with the system's program for its kind. Answers an error text, empty
// when there was none.
std::string open_file(const std::string& path);

// Shows the file in the system's file manager. Answers an error text, empty when there was none.
void reveal_file(const std::string& path, std::function<void(std::string)> answer);

}  // namespace orvan::desktop
