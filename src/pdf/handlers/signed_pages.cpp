#include "signed_pages.h"

#include <algorithm>
#include <cmath>

#include "base/packed_values.h"
#include "base/process.h"
#include "pdf/past_page.h"
#include "rendering.h"

template <>
inline constexpr auto orvan::packed_members<orvan::pdfobj::ObjectId> =
    std::tuple(&orvan::pdfobj::ObjectId::number, &orvan::pdfobj::ObjectId::generation);

template <>
inline constexpr auto orvan::packed_members<morvel::LaterLook> =
    std::tuple(&morvel::LaterLook::annotation, &morvel::LaterLook::is_certain,
               &morvel::LaterLook::is_signature);

namespace orvan::pdf {

namespace {

using morvel::PagePicture;

// Small print can be told apart at this size.
constexpr float finest_scale = 3;
constexpr double most_pixels = 24e6;
constexpr float coarsest_scale = 1;

constexpr std::chrono::seconds longest_drawing(30);

Bytes draw(const SharedBytes& file) {
    PdfiumDocument document = PdfiumDocument::load(file);
    const auto size = document.page_size(0);
    if (!size) throw AppError(AppError::InvalidPdf);
    const double points = std::max(1.0, double{size->width} * size->height);
    const float scale = std::min(finest_scale, static_cast<float>(std::sqrt(most_pixels / points)));
    if (!(scale >= coarsest_scale))
        throw std::runtime_error("the page is too large to be compared");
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
    return draw(extract_past_page(pdf, password, length, page,
                                  values.take<std::vector<morvel::LaterLook>>()));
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
        pack(request, std::vector(view.later.begin(), view.later.end()));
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
