#include "request_kind.h"

#include <array>

namespace orvan::pdf {

namespace {

struct Entry {
    std::string_view name;
    bool changing;
    bool refuses_signed;
};

// In the order of RequestKind.
constexpr auto entries = std::to_array<Entry>({
    {"LoadDocument", false, false},
    {"AddCombineSource", false, false},
    {"RenderPage", false, false},
    {"CloseDocument", false, false},
    {"ExtractTextLayout", false, false},
    {"ExportDocumentText", false, false},
    {"ApplyTextEdit", true, true},
    {"SaveDocument", false, false},
    {"CombineDocuments", false, false},
    {"RotatePages", true, true},
    {"DeletePages", true, true},
    {"InsertPagesFromBytes", true, true},
    {"MovePages", true, true},
    {"InsertBlankPage", true, true},
    {"CreateBlankPdf", false, false},
    {"ImagesToPdf", false, false},
    {"InsertPagesFromFile", true, true},
    {"DuplicatePages", true, true},
    {"ReplacePages", true, true},
    {"IsDocumentDirty", false, false},
    {"CropPages", true, true},
    {"RestoreCrops", true, true},
    {"ExtractPages", false, false},
    {"SplitDocument", false, false},
    {"ExportPagesToImage", false, false},
    {"SnapshotDocument", false, false},
    {"RestoreDocumentFromBytes", true, false},
    {"ApplyWatermark", true, true},
    {"ApplyHeaderFooter", true, true},
    {"ListHeaderFooters", false, false},
    {"RemoveHeaderFooter", true, true},
    {"UpdateHeaderFooter", true, true},
    {"DeleteHeaderFooter", true, true},
    {"RenderPageForOcr", false, false},
    {"ApplyOcrLayer", true, true},
    {"ApplyOcrCorrections", true, true},
    {"ClassifyOcrPage", false, false},
    {"ApplyRedactions", true, true},
    {"FindHiddenData", false, false},
    {"RemoveHiddenData", true, true},
    {"AddRedactMark", false, true},
    {"ListRedactMarks", false, false},
    {"EnsureNoUnappliedRedactionMarks", false, false},
    {"DeleteRedactMark", false, true},
    {"ClearRedactMarks", false, true},
    {"AddRedactPageMarks", false, true},
    {"AddRedactMarks", false, true},
    {"RedactSearch", false, false},
    {"RedactWordAt", false, false},
    {"ListBookmarks", false, false},
    {"SetBookmarks", true, true},
    {"ListLinks", false, false},
    {"ListLinksPages", false, false},
    {"AddLink", true, true},
    {"RemoveLink", true, true},
    {"ListFormFields", false, false},
    {"SetFormFieldValue", true, true},
    {"CommitAndRecompute", true, true},
    {"SetFormScriptsEnabled", false, true},
    {"ResetFormFields", true, true},
    {"CreateFormField", true, true},
    {"UpdateFormField", true, true},
    {"MoveFormField", true, true},
    {"BatchMoveFormFields", true, true},
    {"SetFormTabOrder", true, true},
    {"DeleteFormField", true, true},
    {"DuplicateFormField", true, true},
    {"ListComments", false, false},
    {"MutateComments", true, true},
    {"FindText", false, false},
    {"ReplaceMatch", true, true},
    {"ReplaceAll", true, true},
});
static_assert(entries.size() == request_kind_count);
static_assert(entries.back().name == "ReplaceAll");

const Entry& entry(RequestKind kind) {
    return entries[static_cast<std::size_t>(kind)];
}

}  // namespace

std::string_view name(RequestKind kind) {
    return entry(kind).name;
}

bool is_changing(RequestKind kind) {
    return entry(kind).changing;
}

bool refuses_signed(RequestKind kind) {
    return entry(kind).refuses_signed;
}

}  // namespace orvan::pdf
