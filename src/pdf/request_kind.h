#pragma once

#include <cstdint>
#include <string_view>

namespace orvan::pdf {

// Everything that can be asked of the engine thread.
enum class RequestKind : std::uint8_t {
    LoadDocument,
    AddCombineSource,
    RenderPage,
    CloseDocument,
    ExtractTextLayout,
    ExportDocumentText,
    ApplyTextEdit,
    SaveDocument,
    CombineDocuments,
    RotatePages,
    DeletePages,
    InsertPagesFromBytes,
    MovePages,
    InsertBlankPage,
    CreateBlankPdf,
    ImagesToPdf,
    InsertPagesFromFile,
    DuplicatePages,
    ReplacePages,
    IsDocumentDirty,
    CropPages,
    RestoreCrops,
    ExtractPages,
    SplitDocument,
    ExportPagesToImage,
    SnapshotDocument,
    RestoreDocumentFromBytes,
    ApplyWatermark,
    ApplyHeaderFooter,
    ListHeaderFooters,
    RemoveHeaderFooter,
    UpdateHeaderFooter,
    DeleteHeaderFooter,
    RenderPageForOcr,
    ApplyOcrLayer,
    ApplyOcrCorrections,
    ClassifyOcrPage,
    ApplyRedactions,
    FindHiddenData,
    RemoveHiddenData,
    AddRedactMark,
    ListRedactMarks,
    EnsureNoUnappliedRedactionMarks,
    DeleteRedactMark,
    ClearRedactMarks,
    AddRedactPageMarks,
    AddRedactMarks,
    RedactSearch,
    RedactWordAt,
    ListBookmarks,
    SetBookmarks,
    ListLinks,
    ListLinksPages,
    AddLink,
    RemoveLink,
    ListFormFields,
    SetFormFieldValue,
    CommitAndRecompute,
    SetFormScriptsEnabled,
    ResetFormFields,
    CreateFormField,
    UpdateFormField,
    MoveFormField,
    BatchMoveFormFields,
    SetFormTabOrder,
    DeleteFormField,
    DuplicateFormField,
    ListComments,
    MutateComments,
    FindText,
    ReplaceMatch,
    ReplaceAll,
};

inline constexpr std::size_t request_kind_count = 72;

std::string_view name(RequestKind kind);

// Changes the document: runs inside the changing frame (see Engine::request).
bool is_changing(RequestKind kind);

// Refused on a document that carried signatures when it was loaded.
bool refuses_signed(RequestKind kind);

}  // namespace orvan::pdf
