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
               &morvel::PicturePart::height, &morvel::PicturePart::scale);

namespace orvan::pdf {

namespace {

using morvel::PicturePart;

// In pixels for a point: small print can be told apart at this size.
constexpr double finest_scale = 3;
constexpr double coarsest_scale = 1;
constexpr double most_pixels = 24e6;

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

// Of the whole page, with no more pixels than this; `finest` is in pixels for a unit.
PicturePart whole_page(PdfiumDocument& document, double finest, double pixels = most_pixels) {
    const auto size = document.page_size(0);
    if (!size) throw AppError(AppError::InvalidPdf);
    const double area = std::max(1.0, double{size->width} * size->height);
    const auto scale = static_cast<float>(std::clamp(std::sqrt(pixels / area), 0.1, finest));
    const auto side = [&](float units) {
        return std::max(1, static_cast<int>(std::lround(units * scale)));
    };
    return {0, 0, side(size->width), side(size->height), scale};
}

PngCanvas draw(PdfiumDocument& document, const PicturePart& part) {
    return render_page_part(document, 0, part.scale,
                            {part.left, part.top, part.width, part.height});
}

// With all words that could be read together with the marks. Found in a small picture, as a new
// one of the whole page costs more than anything else.
std::optional<PicturePart> find_marks(PdfiumDocument& document, double finest, double unit) {
    constexpr double most_small_pixels = 2e6, surroundings = 60;  // in points
    const PicturePart small = whole_page(document, finest / 4, most_small_pixels);
    const PngCanvas picture = draw(document, small);
    const ImageView view = picture.view();
    int left = INT_MAX, top = INT_MAX, right = -1, bottom = -1;
    for (int y = 0; y < small.height; ++y) {
        const std::uint8_t* pixel = view.pixels + static_cast<std::size_t>(y) * view.stride;
        for (int x = 0; x < small.width; ++x, pixel += 3) {
            if (pixel[0] == 255 && pixel[1] == 255) continue;  // or only a box
            left = std::min(left, x), right = std::max(right, x);
            top = std::min(top, y), bottom = y;
        }
    }
    if (right < 0) return std::nullopt;
    const double margin = surroundings / unit * small.scale + 1;
    const double x = std::max(0.0, left - margin), y = std::max(0.0, top - margin);
    const double width = std::min<double>(small.width, right + margin) - x;
    const double height = std::min<double>(small.height, bottom + margin) - y;
    const double scale =
        std::min(finest, small.scale * std::sqrt(most_pixels / std::max(1.0, width * height)));
    const auto pixels = [&](double length) {
        return static_cast<int>(std::lround(length * scale / small.scale));
    };
    return PicturePart{pixels(x), pixels(y), std::max(1, pixels(width)),
                       std::max(1, pixels(height)), static_cast<float>(scale)};
}

Bytes serve(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
            ByteView request) {
    Unpacker values(request);
    const auto length = values.take<std::uint64_t>();
    const auto page = values.take<std::size_t>();
    const auto later = values.take<std::vector<morvel::LaterLook>>();
    const auto shows_marks = values.take<bool>();
    auto part = values.take<std::optional<PicturePart>>();

    const PastPage past = extract_past_page(pdf, password, length, page, later, shows_marks);
    PdfiumDocument document = PdfiumDocument::load(past.file);
    constexpr double most_pixels_a_unit = 32;
    const double finest = std::min(finest_scale * past.unit, most_pixels_a_unit);
    if (shows_marks) {
        part = find_marks(document, finest, past.unit);
    } else if (!part) {
        part = whole_page(document, finest);
    }
    DrawnPart drawn;
    if (part) {
        drawn.part = *part;
        drawn.scale = part->scale / past.unit;
        if (drawn.scale < coarsest_scale)
            throw std::runtime_error("the page is too large to be compared");
        drawn.png = encode_png(draw(document, *part));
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
