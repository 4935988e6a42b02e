#pragma once

#include <atomic>
#include <filesystem>
#include <functional>

namespace orvan::office {

// By the name's ending.
bool is_office_document(const std::filesystem::path& path);

// Turns a text document, table or presentation into a PDF file at `result`, which nobody else can
// read. `on_finishing` is called when the engine is done. Throws AppError; then nothing is left of
// it. One at a time: two engines would only take each other's processors.
void convert_to_pdf(const std::filesystem::path& engine, const std::filesystem::path& document,
                    const std::filesystem::path& result, const std::atomic<bool>& cancelled,
                    const std::function<void()>& on_finishing);

}  // namespace orvan::office
