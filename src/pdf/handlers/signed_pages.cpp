#include "signed_pages.h"

#include <algorithm>
#include <cmath>

#include "base/packed_values.h"
#include "base/process.h"
#include "pdfobj/appearances/form.h"
#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_order.h"
#include "rendering.h"

template <>
inline constexpr auto orvan::packed_members<orvan::pdfobj::ObjectId> =
    std::tuple(&orvan::pdfobj::ObjectId::number, &orvan::pdfobj::ObjectId::generation);

namespace orvan::pdf {

namespace {

using morvel::PagePicture;

// Small print can be told apart at this size.
constexpr float finest_scale = 3;
constexpr double most_pixels = 24e6;
constexpr float coarsest_scale = 1;

constexpr std::chrono::seconds longest_drawing(30);

// Over everything below it.
void make_solid(const pdfobj::Document& document, QPDFObjectHandle annotation) {
    for (const char* key : {"/AS", "/OC", "/F"})
        annotation.removeKey(key);
    pdfobj::set_appearance(annotation,
                           pdfobj::new_form_xobject(document, QPDFObjectHandle::newDictionary(),
                                                    "0.5 g 0 0 1 1 re f", 1, 1));
}

// That page alone, in the clear: PDFium counts the pages of an evil tree otherwise than others do.
SharedBytes extract_page(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
                         std::uint64_t length, std::size_t page,
                         const std::vector<pdfobj::ObjectId>& solid) {
    const auto document =
        pdfobj::Document::open(pdf, {.password = password, .recover = false, .length = length});
    const std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(document);
    if (page >= pages.size()) throw AppError(AppError::InvalidPdf);
    QPDFObjectHandle annotations = QPDFObjectHandle(pages[page]).getKey("/Annots");
    if (annotations.isArray()) {
        for (QPDFObjectHandle annotation : annotations.getArrayAsVector()) {
            if (!annotation.isDictionary()) continue;
            annotation.removeKey("/NM");  // our own marks are never drawn
            if (std::ranges::find(solid, pdfobj::id_of(annotation)) != solid.end()) {
                make_solid(document, annotation);
            }
        }
    }
    // Or fields get another look than the one in the file.
    QPDFObjectHandle form = document.catalog().getKey("/AcroForm");
    if (form.isDictionary()) form.removeKey("/NeedAppearances");
    pdfobj::set_pages(document, {pages[page]});
    return share(pdfobj::write_document(document));
}

Bytes draw(const SharedBytes& file) {
    PdfiumDocument document = PdfiumDocument::load(file);
    const auto size = document.page_size(0);
    if (!size) throw AppError(AppError::InvalidPdf);
    const double points = std::max(1.0, double{size->width} * size->height);
    const float scale = std::min(finest_scale, static_cast<float>(std::sqrt(most_pixels / points)));
    if (!(scale >= coarsest_scale)) throw std::runtime_error("the page is too large to be compared");
    const PngCanvas canvas = render_page(document, 0, scale);
    const ImageView view = canvas.view();
    Bytes answer;
    pack(answer, double{scale});
    pack(answer, view.width);
    pack(answer, view.height);
    for (std::uint32_t y = 0; y < view.height; ++y)
        append(answer, ByteView(view.pixels + y * view.stride, std::size_t{view.width} * 3));
    return answer;
}

PagePicture read_picture(const Bytes& answer) {
    Unpacker values(answer);
    PagePicture picture;
    picture.scale = values.take<double>();
    picture.image.width = values.take<std::uint32_t>();
    picture.image.height = values.take<std::uint32_t>();
    picture.image.channels = 3;
    const std::size_t size = std::size_t{picture.image.width} * picture.image.height * 3;
    if (answer.size() < size) throw std::runtime_error("the picture is incomplete");
    picture.image.pixels.assign(answer.end() - static_cast<std::ptrdiff_t>(size), answer.end());
    return picture;
}

Bytes serve(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
            ByteView request) {
    Unpacker values(request);
    const auto length = values.take<std::uint64_t>();
    const auto page = values.take<std::size_t>();
    return draw(
        extract_page(pdf, password, length, page, values.take<std::vector<pdfobj::ObjectId>>()));
}

// The copies of the process that draw the pages of one file.
class Painter {
  public:
    Painter(Engine& engine, SharedBytes pdf, std::optional<pdfobj::Password> password)
        : engine_(engine), pdf_(std::move(pdf)), password_(std::move(password)) {}

    std::optional<PagePicture> paint(const morvel::PageView& view) {
        Bytes request;
        pack(request, view.length);
        pack(request, view.page);
        pack(request, std::vector(view.solid.begin(), view.solid.end()));
        try {
            for (;;) {
                std::unique_ptr<ForkedServer> copy = lend();
                const std::optional<Bytes> answer = copy->ask(request, longest_drawing);
                if (!answer) continue;  // it had just ended, having been idle
                const std::lock_guard lock(mutex_);
                free_.push_back(std::move(copy));
                return read_picture(*answer);
            }
        } catch (const std::runtime_error&) {
            return std::nullopt;  // a page that cannot be drawn
        }
    }

  private:
    std::unique_ptr<ForkedServer> lend() {
        {
            const std::lock_guard lock(mutex_);
            if (!free_.empty()) {
                std::unique_ptr<ForkedServer> copy = std::move(free_.back());
                free_.pop_back();
                return copy;
            }
        }
        return engine_.request_table(RequestKind::RenderPage, [this](DocumentTable&) {
            return std::make_unique<ForkedServer>(
                [this](ByteView request) { return serve(pdf_, password_, request); });
        });
    }

    Engine& engine_;
    SharedBytes pdf_;
    std::optional<pdfobj::Password> password_;
    std::mutex mutex_;
    std::vector<std::unique_ptr<ForkedServer>> free_;
};

}  // namespace

morvel::PainterOf signed_page_painter(Engine& engine) {
    return [&engine](const SharedBytes& pdf, const std::optional<pdfobj::Password>& password) {
        const auto painter = std::make_shared<Painter>(engine, pdf, password);
        return [painter](const morvel::PageView& view) { return painter->paint(view); };
    };
}

}  // namespace orvan::pdf
