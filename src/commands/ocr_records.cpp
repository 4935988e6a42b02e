#include "ocr_records.h"

#include <nlohmann/json.hpp>

#include "base/json_records.h"
#include "document_answers.h"

namespace orvan::commands {

namespace {

const char* name_of(ocr::PageStatus status) {
    constexpr const char* names[] = {"recognized", "skippedHasText", "skippedEmpty", "failed",
                                     "editableFallback"};
    return names[static_cast<std::size_t>(status)];
}

NormRect read_box(const nlohmann::json& value) {
    return read_record(value, "struct OcrBox", {"x", "y", "w", "h"}, [](const Record& box) {
        return NormRect{read_f32(box.required("x")), read_f32(box.required("y")),
                        read_f32(box.required("w")), read_f32(box.required("h"))};
    });
}

void write_box(JsonWriter& json, const NormRect& box) {
    json.begin_object();
    json.key("x").value(box.x);
    json.key("y").value(box.y);
    json.key("w").value(box.width);
    json.key("h").value(box.height);
    json.end_object();
}

void write_summary(JsonWriter& json, const ocr::PageSummary& page) {
    json.begin_object();
    json.key("page").value(page.page);
    json.key("status").value(name_of(page.status));
    json.key("wordCount").value(page.word_count);
    json.key("suspectCount").value(page.suspect_count);
    json.end_object();
}

void write_suspect(JsonWriter& json, const ocr::Suspect& suspect) {
    json.begin_object();
    json.key("id").value(suspect.id);
    json.key("page").value(suspect.page);
    write_box(json.key("bbox"), suspect.place);
    json.key("text").value(suspect.text);
    json.key("confidence").value(suspect.confidence);
    json.key("snippetPng").value(suspect.snippet);
    json.end_object();
}

}  // namespace

ocr::Spec read_ocr_spec(const nlohmann::json& value) {
    return read_record(
        value, "struct OcrSpec", {"pages", "languages", "output", "downsampleDpi", "drawnOn"},
        [](const Record& record) {
            ocr::Spec spec;
            const auto read_page = [](const auto& page) {
                return static_cast<std::uint16_t>(read_u16(page));
            };
            spec.pages = read_list(record.required("pages"), read_page);
            spec.languages = read_list(record.required("languages"), [](const auto& language) {
                return std::string(read_text(language));
            });
            spec.output = static_cast<ocr::Output>(
                read_variant(record.required("output"),
                             {"searchable", "searchableExact", "editable"}, "OcrOutput"));
            spec.downsample_dpi = read_unless_null(record.optional("downsampleDpi"), read_f32);
            const nlohmann::json& drawn_on = record.with_default("drawnOn");
            if (!drawn_on.is_null()) spec.drawn_on = read_list(drawn_on, read_page);
            return spec;
        });
}

ocr::BatchFile read_ocr_batch_file(const nlohmann::json& value) {
    return read_members(value, "struct OcrBatchFile",
                        Member{"inputPath", &ocr::BatchFile::input, read_path},
                        Member{"outputPath", &ocr::BatchFile::output, read_path});
}

ocr::Correction read_ocr_correction(const nlohmann::json& value) {
    return read_members(value, "struct OcrCorrection",
                        Member{"page", &ocr::Correction::page, read_u16},
                        Member{"bbox", &ocr::Correction::place, read_box},
                        Member{"newText", &ocr::Correction::text, read_text},
                        Member{"remove", &ocr::Correction::removes, read_flag});
}

void write_ocr_result(JsonWriter& json, const ocr::RunResult& result) {
    json.begin_object();
    write_document_meta(json.key("meta"), result.sizes);
    json.key("undoSnapshot").byte_array(result.snapshot);
    json.key("pages").list(result.pages, write_summary);
    json.key("suspects").list(result.suspects, write_suspect);
    json.key("cancelled").value(result.is_cancelled);
    json.end_object();
}

void write_ocr_languages(JsonWriter& json, const std::vector<ocr::Language>& languages) {
    json.begin_array();
    for (const ocr::Language& language : languages) {
        json.begin_object();
        json.key("code").value(language.code);
        json.key("name").value(language.name);
        json.key("source").value(language.is_bundled ? "bundled" : "imported");
        json.end_object();
    }
    json.end_array();
}

void write_ocr_file_result(JsonWriter& json, const ocr::FileResult& result) {
    constexpr const char* names[] = {"done", "failed", "cancelled"};
    json.begin_object();
    json.key("name").value(result.name);
    json.key("status").value(names[static_cast<std::size_t>(result.status)]);
    json.key("pagesRecognized").value(result.recognised_pages);
    json.key("detail");
    if (result.status == ocr::FileStatus::Failed) {
        json.value(result.detail);
    } else {
        json.null();
    }
    json.end_object();
}

}  // namespace orvan::commands
