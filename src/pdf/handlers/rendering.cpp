/*
 * Draws PDF pages into pictures and encodes them, either one page as PNG or a list of pages into
 * image files. render_page settles the size in pixels, refuses what is too large and asks for
 * memory before draw_page lets PDFium draw the page, its annotations and then its form fields.
 * render_page_png and export_pages_to_image pass the drawing to the engine through request_apart,
 * because it changes annotations of the page on the way. An export checks its whole request before
 * it writes the first file.
 */
#include "rendering.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "base/file.h"
#include "base/parallel.h"
#include "pdf/redaction_marks.h"
#include "pdf/undrawn_notes.h"
#include "signed_look.h"

namespace orvan::pdf {

namespace {

constexpr const char* drawing_failure = "Failed to render this page.";

constexpr int jpeg_quality = 75;

// The subtype that prepare_annotations gives to fields that the form would leave out, as the
// zero-terminated UTF-16 that PDFium takes.
constexpr FPDF_WCHAR drawn_as_it_is[] = {'W', 'a', 't', 'e', 'r', 'm', 'a', 'r', 'k', 0};

// PDFium makes no larger pictures either.
constexpr double max_bitmap_size = 2'147'479'552;

// Hostile pages state sizes that no integer holds; a page of less than a pixel is drawn as one.
double pixels(float points, float scale) {
    // The order of the arguments matters: std::max answers its first one when the second is not a
    // number, so such a size becomes 1. An infinite size passes through and is refused in
    // render_page.
    return std::max(1.0F, std::round(points * scale));
}

// What the pictures of a page take when they are unpacked, and once more when they are scaled.
std::uint64_t unpacked_pictures(FPDF_PAGEOBJECT object, int depth = 0) {
    // Forms may lie within forms. Those at depths 0 to 9 are opened and one at depth 10 counts as
    // nothing, which bounds the recursion.
    constexpr int most_nested = 10;
    unsigned width = 0, height = 0;
    if (FPDFPageObj_GetType(object) == FPDF_PAGEOBJ_IMAGE) {
        const bool is_known = FPDFImageObj_GetImagePixelSize(object, &width, &height);
        // Four bytes for each pixel, twice: a picture of 1000 by 500 counts as 4,000,000 bytes.
        // The first factor makes the product 64 bits wide. A picture whose size PDFium cannot tell
        // adds nothing.
        return is_known ? std::uint64_t{8} * width * height : 0;
    }
    std::uint64_t size = 0;
    if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_FORM || depth == most_nested) return size;
    for (int i = 0; i < FPDFFormObj_CountObjects(object); ++i) {
        size += unpacked_pictures(FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)),
                                  depth + 1);
    }
    return size;
}

// The changes stay in this copy of the process.
void prepare_annotations(FPDF_PAGE page, FPDF_FORMHANDLE form) {
    for (int i = 0; i < FPDFPage_GetAnnotCount(page); ++i) {
        const Annotation annotation(FPDFPage_GetAnnot(page, i));
        if (!annotation) continue;
        // PDFium draws a field with its form only, and leaves out those that have no form, name or
        // kind, whatever they show.
        if (FPDFAnnot_GetSubtype(annotation.get()) == FPDF_ANNOT_WIDGET &&
            FPDFAnnot_GetFormFieldType(form, annotation.get()) < 0) {
            // With another subtype the annotation is no longer a field, and FPDF_RenderPageBitmap
            // draws it along with the other annotations.
            FPDFAnnot_SetStringValue(annotation.get(), "Subtype", drawn_as_it_is);
        }
        // The window draws them itself, as they are now: those in the document may be out of date.
        std::array<FPDF_WCHAR, 128> units{};
        // The length is given in bytes, 256 for the 128 units. PDFium leaves the buffer alone when
        // the name does not fit, and it then reads as an empty name because it began as zeros.
        FPDFAnnot_GetStringValue(annotation.get(), "NM", units.data(), sizeof units);
        const std::string name(units.begin(), std::find(units.begin(), units.end(), 0));
        if (pdfobj::is_own_redaction_mark(name)) {
            // Replaces all flags that the annotation had, which matters to nobody once it is
            // hidden.
            FPDFAnnot_SetFlags(annotation.get(), FPDF_ANNOT_FLAG_HIDDEN);
        }
    }
}

// `whole` is where the page lies on the picture: it may reach beyond it on all sides.
void draw_page(PdfiumDocument& document, FPDF_PAGE page, const PixelArea& whole, PngCanvas& image) {
    const auto& [left, top, width, height] = whole;
    // FPDFBitmap_BGR puts blue first; with the bytes reversed, the rows of the picture hold red
    // first.
    constexpr int flags = FPDF_ANNOT | FPDF_REVERSE_BYTE_ORDER;
    // PDFium draws straight into the memory of `image`, which must outlive the bitmap. Nothing is
    // filled in here, so what the canvas held stays wherever the page draws nothing.
    const Bitmap bitmap(FPDFBitmap_CreateEx(static_cast<int>(image.width()),
                                            static_cast<int>(image.height()), FPDFBitmap_BGR,
                                            image.pixels(), static_cast<int>(image.stride())));
    if (!bitmap) throw AppError(drawing_failure);
    FPDF_FORMHANDLE form = document.form();
    // The form keeps a view of every page that it draws and has to hear that the page goes.
    if (form != nullptr) FORM_OnAfterLoadPage(page, form);
    // Has to come before the page is drawn, since both drawing calls below look at the annotations
    // as they are then.
    prepare_annotations(page, form);
    draw_undrawn_notes(document, page);
    FPDF_RenderPageBitmap(bitmap.get(), page, left, top, width, height, 0, flags);
    if (form == nullptr) return;
    // The fields go on top of the finished page, with the same place and size, or they would not
    // lie where the page has them.
    FPDF_FFLDraw(form, bitmap.get(), page, left, top, width, height, 0, flags);
    FORM_OnBeforeClosePage(page, form);
}

Bytes encode_page_png(const PngCanvas& image) {
    try {
        return encode_png(image);
    } catch (const ImageError& error) {
        throw AppError(std::string("Could not encode page image: ") + error.what());
    }
}

// What an export needs to know of a picture format: the ending of the file's name and the function
// that makes its bytes.
struct FormatNames {
    const char* extension;
    Bytes (*encode)(const PngCanvas&);
};

// In the order of ExportFormat.
constexpr FormatNames formats[] = {
    {"png", encode_page_png},
    {"jpg", [](const PngCanvas& image) { return encode_jpeg(image.view(), jpeg_quality); }},
    {"tiff", [](const PngCanvas& image) { return encode_tiff(image.view()); }},
};

const FormatNames& format_names(ExportFormat format) {
    // The number of the format is the index, unchecked: a new ExportFormat needs its row at the
    // same place in the table.
    return formats[static_cast<std::size_t>(format)];
}

void check_export(EngineDocument& document, const ImageExport& request) {
    ensure_no_unapplied_redaction_marks(document);
    const int count = document.pdfium().page_count();
    for (const std::uint16_t page : request.pages) {
        if (page < count) continue;
        throw AppError("Page index " + std::to_string(page) + " is out of bounds (document has " +
                       std::to_string(count) + " pages).");
    }
    // Put this way round it refuses a DPI that is not a number too, for which `request.dpi <= 0`
    // would not hold.
    if (!(request.dpi > 0)) throw AppError("DPI must be greater than 0.");
    if (request.dpi > 1200) throw AppError("DPI must not exceed 1200.");
}

// Marks may come while an export is under way.
void ensure_exportable(Engine& engine, const std::string& document_id) {
    engine.request(RequestKind::ExportDocument, document_id, ensure_no_unapplied_redaction_marks);
}

void write_image(const std::string& path, ByteView image) {
    try {
        write_file(path, image);
    } catch (const AppError&) {
        // An AppError goes on with its own message; other runtime errors get one that says which
        // step failed.
        throw;
    } catch (const std::runtime_error& error) {
        throw AppError(std::string("Could not write image file: ") + error.what());
    }
}

}  // namespace

void allow_drawing_memory(FPDF_PAGE page, double drawn_pixels) {
    constexpr double bytes_per_pixel = 12;  // the picture, a transparent layer, the written file
    // A million pixels count as 12,000,000 bytes before the page's pictures are added. The caller
    // must have bounded the number of pixels, as render_page does, or the conversion to an integer
    // is undefined.
    auto size = static_cast<std::uint64_t>(bytes_per_pixel * drawn_pixels);
    for (int i = 0; i < FPDFPage_CountObjects(page); ++i)
        size += unpacked_pictures(FPDFPage_GetObject(page, i));
    ForkedServer::allow_memory(size);
}

PngCanvas render_page(PdfiumDocument& document, std::size_t index, float scale,
                      const std::optional<PixelArea>& part) {
    const Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    // The limits come first, so that all sizes below follow from the scale that is really used: a
    // page of 600 by 800 points at scale 2 becomes 1200 by 1600 pixels.
    scale = std::clamp(scale, smallest_scale, part ? largest_scale_of_part : largest_scale);
    const double width = pixels(FPDF_GetPageWidthF(page.get()), scale);
    const double height = pixels(FPDF_GetPageHeightF(page.get()), scale);
    // PDFium takes the size of the whole page as integers.
    constexpr int most = std::numeric_limits<int>::max();
    // Must stand before the conversions to int, which are undefined for larger values. Infinite
    // sizes fail the comparison as well.
    if (!(width < most && height < most)) throw AppError(drawing_failure);
    const PixelArea whole{0, 0, static_cast<int>(width), static_cast<int>(height)};
    const PixelArea drawn = part.value_or(whole);
    // A part has to begin on the page, but may reach beyond its right and lower edges.
    const bool lies_on_page = drawn.left >= 0 && drawn.top >= 0 && drawn.width > 0 &&
                              drawn.height > 0 && drawn.left < width && drawn.top < height;
    const double drawn_pixels = static_cast<double>(drawn.width) * drawn.height;
    // At four bytes each, fewer than 536,869,888 pixels are allowed: 23,170 by 23,170 is drawn,
    // 23,171 by 23,171 is refused. The product is taken in double, where it cannot overflow.
    if (!lies_on_page || drawn_pixels * 4 >= max_bitmap_size) throw AppError(drawing_failure);
    allow_drawing_memory(page.get(), drawn_pixels);
    PngCanvas image(static_cast<std::uint32_t>(drawn.width),
                    static_cast<std::uint32_t>(drawn.height));
    // The page is moved against the part: for one that begins at 300, 200, the whole page lies at
    // -300, -200, and PDFium cuts off what falls outside the bitmap.
    draw_page(document, page.get(), {-drawn.left, -drawn.top, whole.width, whole.height}, image);
    return image;
}

Bytes render_page_png(Engine& engine, const std::string& document_id, std::size_t index,
                      float scale, const std::optional<PixelArea>& part) {
    return engine.request_apart(
        RequestKind::RenderPage, document_id, drawing_failure,
        [](EngineDocument& document, std::size_t page, float pixels_per_point,
           std::optional<PixelArea> area) {
            return encode_page_png(draw_shown_page(document, page, pixels_per_point, area));
        },
        index, scale, part);
}

std::vector<std::string> export_pages_to_image(Engine& engine, const std::string& document_id,
                                               const ImageExport& request) {
    engine.request(RequestKind::ExportDocument, document_id,
                   [&](EngineDocument& document) { check_export(document, request); });
    const char* const extension = format_names(request.format).extension;
    std::vector<std::string> paths;
    for (std::size_t k = 0; k < request.pages.size(); ++k) {
        // Pages 4 and 7, counted from zero, become numbers 5 and 8 when `by_page` is set, and
        // otherwise 1 and 2 by their place in the list.
        const std::size_t number = 1 + (request.by_page ? request.pages[k] : k);
        const std::string name = request.base_name + "-" + std::to_string(number) + "." + extension;
        paths.push_back((std::filesystem::path(request.folder) / name).string());
    }
    // All paths are made beforehand, so the parallel tasks only read them, and the answer keeps
    // the order of the request whichever page is finished first.
    run_parallel(paths.size(), [&](std::size_t k, std::size_t) {
        ensure_exportable(engine, document_id);
        const auto draw = [](EngineDocument& document, ExportFormat wanted, std::size_t page,
                             float scale) {
            PngCanvas image = draw_shown_page(document, page, scale);
            // A point is a 72nd of an inch: 144 DPI is passed on as scale 2 and turned back into
            // 144 here, for the encoder to read.
            image.dots_per_inch = double{scale} * 72;
            return format_names(wanted).encode(image);
        };
        write_image(paths[k],
                    engine.request_apart(RequestKind::ExportDocument, document_id, drawing_failure,
                                         draw, request.format, request.pages[k], request.dpi / 72));
    });
    return paths;
}

}  // namespace orvan::pdf
