#pragma once

#include "engine.h"

namespace orvan::pdf {

// What PDFium finds in a file.
struct FileStructure {
    std::vector<PageSize> pages;  // up to the first that it cannot read
    int stated_pages = 0;

    bool is_complete() const {
        return stated_pages > 0 && pages.size() == static_cast<std::size_t>(stated_pages);
    }
};

// The first look at a file that may be evil, by a copy of this process: a crash, an endless loop
// or gigabytes of unpacked data end only that. None when PDFium cannot read the file or comes to
// harm. Throws PasswordRequired or InvalidPassword.
std::optional<FileStructure> read_structure(Engine& engine, const SharedBytes& file,
                                            const std::optional<std::string>& password);

}  // namespace orvan::pdf
