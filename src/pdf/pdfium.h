#pragma once

#include <cstddef>
#include <cstdint>

namespace orvan::pdf {

// PDFium's C interface as far as this program calls it. The names are PDFium's own, but each is a
// pointer that bind_pdfium() fills from the library found at run time. Only the engine thread may
// call them.

using FPDF_DOCUMENT = struct PdfiumDocumentHandle*;
using FPDF_PAGE = struct PdfiumPageHandle*;
using FPDF_TEXTPAGE = struct PdfiumTextPageHandle*;
using FPDF_BITMAP = struct PdfiumBitmapHandle*;
using FPDF_FONT = struct PdfiumFontHandle*;
using FPDF_PAGEOBJECT = struct PdfiumPageObjectHandle*;
using FPDF_PAGEOBJECTMARK = struct PdfiumPageObjectMarkHandle*;
using FPDF_CLIPPATH = struct PdfiumClipPathHandle*;
using FPDF_PATHSEGMENT = const struct PdfiumPathSegmentHandle*;
using FPDF_GLYPHPATH = const struct PdfiumGlyphPathHandle*;
using FPDF_FORMHANDLE = struct PdfiumFormHandle*;
using FPDF_ANNOTATION = struct PdfiumAnnotationHandle*;

using FPDF_BOOL = int;
using FPDF_DWORD = unsigned long;
using FPDF_WCHAR = unsigned short;
using FPDF_WIDESTRING = const FPDF_WCHAR*;
using FPDF_BYTESTRING = const char*;

struct FS_MATRIX {
    float a, b, c, d, e, f;
};
struct FS_RECTF {
    float left, top, right, bottom;
};
struct FS_POINTF {
    float x, y;
};
struct FS_SIZEF {
    float width, height;
};
struct FS_QUADPOINTSF {
    float x1, y1, x2, y2, x3, y3, x4, y4;
};

struct FPDF_FILEWRITE {
    int version = 1;
    int (*WriteBlock)(FPDF_FILEWRITE* self, const void* data, unsigned long size) = nullptr;
};

// Version 1 with no callbacks: fields are drawn and read, never typed into. The room behind
// `version` covers the members of every later version.
struct FPDF_FORMFILLINFO {
    int version = 1;
    void* callbacks_and_reserve[64] = {};
};

// Where PDFium looks for fonts that are not in a document. It must outlive all documents.
struct FPDF_SYSFONTINFO {
    int version = 1;
    void (*Release)(FPDF_SYSFONTINFO* self) = nullptr;
    void (*EnumFonts)(FPDF_SYSFONTINFO* self, void* mapper) = nullptr;
    void* (*MapFont)(FPDF_SYSFONTINFO* self, int weight, FPDF_BOOL is_italic, int charset,
                     int pitch_family, const char* face, FPDF_BOOL* is_exact) = nullptr;
    void* (*GetFont)(FPDF_SYSFONTINFO* self, const char* face) = nullptr;
    unsigned long (*GetFontData)(FPDF_SYSFONTINFO* self, void* font, unsigned table,
                                 unsigned char* buffer, unsigned long size) = nullptr;
    unsigned long (*GetFaceName)(FPDF_SYSFONTINFO* self, void* font, char* buffer,
                                 unsigned long size) = nullptr;
    int (*GetFontCharset)(FPDF_SYSFONTINFO* self, void* font) = nullptr;
    void (*DeleteFont)(FPDF_SYSFONTINFO* self, void* font) = nullptr;
};

inline constexpr unsigned long FPDF_ERR_PASSWORD = 4;

inline constexpr int FPDFBitmap_Gray = 1;
inline constexpr int FPDFBitmap_BGR = 2;
inline constexpr int FPDFBitmap_BGRA = 4;

inline constexpr int FPDF_ANNOT_FREETEXT = 3;
inline constexpr int FPDF_ANNOT_LINE = 4;
inline constexpr int FPDF_ANNOT_POLYGON = 7;
inline constexpr int FPDF_ANNOT_POLYLINE = 8;
inline constexpr int FPDF_ANNOT_STAMP = 13;
inline constexpr int FPDF_ANNOT_CARET = 14;
inline constexpr int FPDF_ANNOT_FILEATTACHMENT = 17;
inline constexpr int FPDF_ANNOT_WIDGET = 20;
inline constexpr int FPDF_ANNOT_WATERMARK = 24;
inline constexpr int FPDF_ANNOT_FLAG_HIDDEN = 2;
inline constexpr int FPDF_ANNOT_FLAG_NOVIEW = 32;

inline constexpr int FPDF_FONT_TRUETYPE = 2;
inline constexpr int FPDF_FILLMODE_NONE = 0;
inline constexpr int FPDF_FILLMODE_WINDING = 2;

inline constexpr int FPDF_PAGEOBJ_TEXT = 1;
inline constexpr int FPDF_PAGEOBJ_PATH = 2;
inline constexpr int FPDF_PAGEOBJ_IMAGE = 3;
inline constexpr int FPDF_PAGEOBJ_FORM = 5;

inline constexpr int FPDF_TEXTRENDERMODE_INVISIBLE = 3;

inline constexpr int FPDF_ANNOT = 0x01;
inline constexpr int FPDF_REVERSE_BYTE_ORDER = 0x10;

inline constexpr FPDF_DWORD FPDF_KEEP_SECURITY = 0;
inline constexpr FPDF_DWORD FPDF_REMOVE_SECURITY = 3;

#define PDFIUM(result, name, arguments) extern result(*name) arguments;
#include "pdfium_functions.inc"
#undef PDFIUM

// Loads the first library that has all functions, and starts it. False when there is none.
bool bind_pdfium();

// PDFium looks for the computer's fonts when a page first needs one. Done while there is time, the
// copies of the process that draw pages know them from the start.
void find_system_fonts();

}  // namespace orvan::pdf
