#pragma once

#include <gtest/gtest.h>

#include <nlohmann/json.hpp>

#include "command_caller.h"
#include "pdf_reading.h"

namespace orvan::commands {

// One file that is open in the program, and what becomes of it when it is saved.
class OpenFile : public testing::Test {
  protected:
    std::string open(const Bytes& file) {
        write_file(pdf, file);
        return id = program.open(pdf);
    }

    // The answers of commands that take the document.
    std::string text(const std::string& command,
                     nlohmann::json arguments = nlohmann::json::object()) {
        arguments["documentId"] = id;
        return program.text(command, std::move(arguments));
    }
    nlohmann::json answer(const std::string& command,
                          nlohmann::json arguments = nlohmann::json::object()) {
        return nlohmann::json::parse(text(command, std::move(arguments)));
    }

    void save() { EXPECT_EQ(text("save_document", {{"outputPath", out}}), "null"); }

    // A part of the saved file, which has to be faultless, as qpdf writes it.
    nlohmann::json saved(const std::string& part) {
        save();
        output_of("qpdf", {"--check", out});
        return nlohmann::json::parse(
            output_of("qpdf", {"--json=2", "--json-key=" + part, out}))[part];
    }
    nlohmann::json saved_objects() { return saved("qpdf")[1]; }

    // The saved file with everything in it unpacked.
    std::string unpacked() {
        save();
        return output_of("qpdf", {"--qdf", "--no-original-object-ids", out, "-"});
    }

    TempFolder folder;
    const std::string pdf = folder / "a.pdf";
    const std::string out = folder / "out.pdf";
    CommandCaller program;
    std::string id;
};

}  // namespace orvan::commands
