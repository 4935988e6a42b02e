/*
 * Converts between JSON and the ocr types in both directions: the readers build a spec, a batch
 * file or a correction from a request, and the writers turn results, languages and file outcomes
 * into JSON. Helpers for boxes, page summaries and suspects stay private to this file and are used
 * by the public functions below. Nothing is kept between calls, so they can be used in any order.
 * The keys and the order of the name lists are the contract with the client and with the ocr
 * enums.
 */
#include "ocr_records.h"

#include <nlohmann/json.hpp>

#include "base/json_records.h"
#include "document_answers.h"

namespace orvan::commands {

namespace {

// Picks the name by the number of the status: the first enumerator gives recognized, the second
// skippedHasText. Reordering PageStatus without this list would report wrong outcomes without any
// error.
const char* name_of(ocr::PageStatus status) {
    constexpr const char* names[] = {"recognized", "skippedHasText", "skippedEmpty", "failed",
                                     "editableFallback"};
    return names[static_cast<std::size_t>(status)];
}

// Missing any of the four keys is an error, as each is asked for with required.
NormRect read_box(const nlohmann::json& value) {
    return read_record(value, "struct OcrBox", {"x", "y", "w", "h"}, [](const Record& box) {
        return NormRect{read_f32(box.required("x")), read_f32(box.required("y")),
                        read_f32(box.required("w")), read_f32(box.required("h"))};
    });
}

// Writes the keys that read_box reads, so a box keeps one form in both directions.
void write_box(JsonWriter& json, const NormRect& box) {
    json.object({{"x", box.x}, {"y", box.y}, {"w", box.width}, {"h", box.height}});
}

void write_summary(JsonWriter& json, const ocr::PageSummary& page) {
    json.object({{"page", page.page},
                 {"status", name_of(page.status)},
                 {"wordCount", page.word_count},
                 {"suspectCount", page.suspect_count}});
}

// The box of a suspect and that of a correction share the key bbox and the same form, which lets a
// client send back the place it was given.
void write_suspect(JsonWriter& json, const ocr::Suspect& suspect) {
    json.object({{"id", suspect.id},
                 {"page", suspect.page},
                 {"bbox", suspect.place, write_box},
                 {"text", suspect.text},
                 {"confidence", suspect.confidence},
                 {"snippetPng", suspect.snippet}});
}

}  // namespace

// Builds the spec member by member, since some of them may be absent and the pages need narrowing.
// An error in a member leaves through the reader, so a half-filled spec is not returned.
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
            // The cast relies on searchable, searchableExact and editable standing in the same
            // order as the enumerators of ocr::Output.
            spec.output = static_cast<ocr::Output>(
                read_variant(record.required("output"),
                             {"searchable", "searchableExact", "editable"}, "OcrOutput"));
            spec.downsample_dpi = read_unless_null(record.optional("downsampleDpi"), read_f32);
            // A null means that nothing was said about drawnOn, and the member then keeps its
            // initial state; an empty list is still stored as a list.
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

// The reader given for each member decides which values are accepted, so a change of a field's
// type in ocr::Correction needs another reader here.
ocr::Correction read_ocr_correction(const nlohmann::json& value) {
    return read_members(value, "struct OcrCorrection",
                        Member{"page", &ocr::Correction::page, read_u16},
                        Member{"bbox", &ocr::Correction::place, read_box},
                        Member{"newText", &ocr::Correction::text, read_text},
                        Member{"remove", &ocr::Correction::removes, read_flag});
}

// The two lists are written entry by entry with the helpers above, and cancelled is written in any
// case, so the record has the same keys for a whole run and for one that was stopped.
void write_ocr_result(JsonWriter& json, const ocr::RunResult& result) {
    json.object({{"meta", result.sizes, write_document_meta},
                 {"undoSnapshot", result.snapshot},
                 {"pages", result.pages, write_summary},
                 {"suspects", result.suspects, write_suspect},
                 {"cancelled", result.is_cancelled}});
}

void write_ocr_languages(JsonWriter& json, const std::vector<ocr::Language>& languages) {
    // The source is derived from a single flag: a language that is not bundled is called imported.
    json.list(languages, [](JsonWriter& out, const ocr::Language& language) {
        out.object({{"code", language.code},
                    {"name", language.name},
                    {"source", language.is_bundled ? "bundled" : "imported"}});
    });
}

void write_ocr_file_result(JsonWriter& json, const ocr::FileResult& result) {
    constexpr const char* names[] = {"done", "failed", "cancelled"};
    // Guards the detail: text that a done or cancelled file might carry is not passed on, and the
    // key gets an empty optional.
    const bool has_failed = result.status == ocr::FileStatus::Failed;
    json.object({{"name", result.name},
                 {"status", names[static_cast<std::size_t>(result.status)]},
                 {"pagesRecognized", result.recognised_pages},
                 {"detail", has_failed ? std::optional(result.detail) : std::nullopt}});
}

}  // namespace orvan::commands
