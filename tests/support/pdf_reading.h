#pragma once

#include <gtest/gtest.h>

#include <string>

#include "base/file.h"
#include "base/process.h"
#include "support/temp_folder.h"

namespace orvan {

// What other programs make of a file.

inline std::string output_of(const std::string& program,
                             const std::vector<std::string>& arguments) {
    const ProcessOutput output = run_process(program, arguments, std::chrono::seconds(60));
    EXPECT_TRUE(output.success) << program << ": " << output.stderr_text
                                << as_text(output.stdout_bytes);
    return std::string(as_text(output.stdout_bytes));
}

// The words of all pages, each page's followed by "|". The file must be faultless.
inline std::string pages_of(const std::string& path) {
    output_of("qpdf", {"--check", path});
    std::string text = output_of("pdftotext", {path, "-"});
    std::erase(text, '\n');
    for (char& c : text) {
        if (c == '\f') c = '|';
    }
    return text;
}

inline std::string pages_of(const Bytes& file) {
    const TempFolder folder;
    write_file(folder / "a.pdf", file);
    return pages_of((folder / "a.pdf").string());
}

}  // namespace orvan
