#include "signed_pages.h"

#include <algorithm>
#include <climits>
#include <cmath>
#include <utility>

#include "base/packed_values.h"
#include "base/process.h"
#include "pdf/past_page.h"
#include "rendering.h"

template <>
inline constexpr auto orvan::packed_members<orvan::pdfobj::ObjectId> =
    std::tuple(&orvan::pdfobj::ObjectId::number, &orvan::pdfobj::ObjectId::generation);

template <>
inline constexpr auto orvan::packed_members<morvel::LaterLook> =
    std::tuple(&morvel::LaterLook::annotation, &morvel::LaterLook::is_foreseen);

template <>
inline constexpr auto orvan::packed_members<morvel::PicturePart> =
    std::tuple(&morvel::PicturePart::left, &morvel::PicturePart::top, &morvel::PicturePart::width,
               &morvel::PicturePart::height);

namespace orvan::pdf {

namespace {

using morvel::PicturePart;

// Small print can be told apart at this size.
constexpr float finest_scale = 3;
constexpr double most_pixels = 24e6;
constexpr float coarsest_scale = 1;

constexpr std::chrono::seconds longest_drawing(10);

// A picture as it travels between processes: its pixels take fifty times as much.
struct DrawnPart {
    double scale = 0;
    PicturePart part;
    std::vector<std::uint8_t> png;  // empty when nothing is marked
};

}  // namespace

}  // namespace orvan::pdf

template <>
inline constexpr auto orvan::packed_members<orvan::pdf::DrawnPart> = std::tuple(
    &orvan::pdf::DrawnPart::scale, &orvan::pdf::DrawnPart::part, &orvan::pdf::DrawnPart::png);

namespace orvan::pdf {

namespace {

// With all words that could be read together with the marks. Found in a small picture, as a new
// one of the whole page costs more than anything else.
std::optional<PicturePart> find_marks(PdfiumDocument& document, float scale,
                                      const PicturePart& whole) {
    constexpr int shrinking = 4;
    constexpr float surroundings = 60;  // in points
    const PngCanvas small = render_page(document, 0, scale / shrinking);
    const ImageView view = small.view();
    int left = INT_MAX, top = INT_MAX, right = -1, bottom = -1;
    for (int y = 0; std::cmp_less(y, view.height); ++y) {
        const std::uint8_t* row = view.pixels + static_cast<std::size_t>(y) * view.stride;
        for (int x = 0; std::cmp_less(x, view.width); ++x, row += 3) {
            if (row[0] == 255 && row[1] == 255) continue;  // or only a box
            left = std::min(left, x), right = std::max(right, x);
            top = std::min(top, y), bottom = y;
        }
    }
    if (right < 0) return std::nullopt;
    const int margin = static_cast<int>(surroundings * scale) + shrinking;
    left = std::max(0, left * shrinking - margin), top = std::max(0, top * shrinking - margin);
    right = std::min(whole.width, (right + 1) * shrinking + margin);
    bottom = std::min(whole.height, (bottom + 1) * shrinking + margin);
    return PicturePart{left, top, right - left, bottom - top};
}

Bytes serve(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
            ByteView request) {
    Unpacker values(request);
    const auto length = values.take<std::uint64_t>();
    const auto page = values.take<std::size_t>();
    const auto later = values.take<std::vector<morvel::LaterLook>>();
    const auto shows_marks = values.take<bool>();
    auto part = values.take<std::optional<PicturePart>>();

    PdfiumDocument document =
        PdfiumDocument::load(extract_past_page(pdf, password, length, page, later, shows_marks));
    const auto size = document.page_size(0);
    if (!size) throw AppError(AppError::InvalidPdf);
    const double points = std::max(1.0, double{size->width} * size->height);
    const float scale = std::min(finest_scale, static_cast<float>(std::sqrt(most_pixels / points)));
    if (!(scale >= coarsest_scale))
        throw std::runtime_error("the page is too large to be compared");
    const auto pixels = [&](float side) {
        return std::max(1, static_cast<int>(std::lround(side * scale)));
    };
    const PicturePart whole{0, 0, pixels(size->width), pixels(size->height)};
    DrawnPart drawn{scale, part.value_or(whole), {}};
    if (shows_marks) part = find_marks(document, scale, whole);
    if (!shows_marks || part) {
        if (part) drawn.part = *part;
        const auto& [left, top, width, height] = drawn.part;
        drawn.png = encode_png(render_page_part(document, 0, scale, {left, top, width, height}));
    }
    Bytes answer;
    pack(answer, drawn);
    return answer;
}

// The copies of the process that draw the pages of one file.
class Painter {
  public:
    Painter(Engine& engine, SharedBytes pdf, std::optional<pdfobj::Password> password)
        : engine_(engine), pdf_(std::move(pdf)), password_(std::move(password)) {}

    std::shared_ptr<const morvel::PagePicture> paint(const morvel::PageView& view) {
        try {
            const DrawnPart drawn = ask(view);
            auto picture = std::make_shared<morvel::PagePicture>();
            if (!drawn.png.empty()) picture->image = decode_image(drawn.png);
            picture->scale = drawn.scale;
            picture->part = drawn.part;
            return picture;
        } catch (const std::runtime_error&) {
            return nullptr;  // a page that cannot be drawn
        }
    }

  private:
    DrawnPart ask(const morvel::PageView& view) {
        Bytes request;
        pack(request, view.length);
        pack(request, view.page);
        pack(request, std::vector(view.later.begin(), view.later.end()));
        pack(request, view.shows_marks);
        pack(request, view.part);
        for (;;) {
            std::unique_ptr<ForkedServer> copy = lend();
            const std::optional<Bytes> answer = copy->ask(request, longest_drawing);
            if (!answer) continue;  // it had just ended, having been idle
            const std::lock_guard lock(mutex_);
            free_.push_back(std::move(copy));
            return Unpacker(*answer).take<DrawnPart>();
        }
    }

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
                [this](ByteView request) { return serve(pdf_, password_, request); },
                DocumentCopies::memory_limit(pdf_->size()));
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
