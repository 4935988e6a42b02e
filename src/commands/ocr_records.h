/*
 * Declares the JSON readers for recognition requests and the writers for their results; the
 * readers return finished ocr values, while the writers append to a JsonWriter that the caller
 * owns.
 */
#pragma once

#include "base/json_writer.h"
#include "ocr/batch.h"
#include "ocr/corrections.h"
#include "ocr/languages.h"

namespace orvan::commands {

// How text recognition is asked for and answered.

ocr::Spec read_ocr_spec(const nlohmann::json& value);
ocr::BatchFile read_ocr_batch_file(const nlohmann::json& value);
ocr::Correction read_ocr_correction(const nlohmann::json& value);

void write_ocr_result(JsonWriter& json, const ocr::RunResult& result);
void write_ocr_languages(JsonWriter& json, const std::vector<ocr::Language>& languages);
void write_ocr_file_result(JsonWriter& json, const ocr::FileResult& result);

}  // namespace orvan::commands
