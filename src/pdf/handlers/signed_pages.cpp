#include "signed_pages.h"

#include <algorithm>
#include <cmath>
#include <list>
#include <map>

#include "base/packed_values.h"
#include "base/process.h"
#include "morvel/core/digest.h"
#include "pdf/past_page.h"
#include "rendering.h"

template <>
inline constexpr auto orvan::packed_members<orvan::pdfobj::ObjectId> =
    std::tuple(&orvan::pdfobj::ObjectId::number, &orvan::pdfobj::ObjectId::generation);

template <>
inline constexpr auto orvan::packed_members<morvel::LaterLook> =
    std::tuple(&morvel::LaterLook::annotation, &morvel::LaterLook::is_certain,
               &morvel::LaterLook::is_left_out);

namespace orvan::pdf {

namespace {

using morvel::PagePicture;

// Small print can be told apart at this size.
constexpr float finest_scale = 3;
constexpr double most_pixels = 24e6;
constexpr float coarsest_scale = 1;

constexpr std::chrono::seconds longest_drawing(10);

// A page as it travels between processes and is kept: its pixels take fifty times as much.
struct DrawnPage {
    std::string digest;  // of the document that it was drawn from
    double scale = 0;
    std::vector<std::uint8_t> png;  // empty when the picture is known already
};

}  // namespace

}  // namespace orvan::pdf

template <>
inline constexpr auto orvan::packed_members<orvan::pdf::DrawnPage> = std::tuple(
    &orvan::pdf::DrawnPage::digest, &orvan::pdf::DrawnPage::scale, &orvan::pdf::DrawnPage::png);

namespace orvan::pdf {

namespace {

void draw(const SharedBytes& file, DrawnPage& drawn) {
    PdfiumDocument document = PdfiumDocument::load(file);
    const auto size = document.page_size(0);
    if (!size) throw AppError(AppError::InvalidPdf);
    const double points = std::max(1.0, double{size->width} * size->height);
    const float scale = std::min(finest_scale, static_cast<float>(std::sqrt(most_pixels / points)));
    if (!(scale >= coarsest_scale))
        throw std::runtime_error("the page is too large to be compared");
    drawn.scale = scale;
    drawn.png = encode_png(render_page(document, 0, scale));
}

Bytes serve(const SharedBytes& pdf, const std::optional<pdfobj::Password>& password,
            ByteView request) {
    Unpacker values(request);
    const auto length = values.take<std::uint64_t>();
    const auto page = values.take<std::size_t>();
    const auto later = values.take<std::vector<morvel::LaterLook>>();
    const auto known = values.take<std::vector<std::string>>();
    const SharedBytes file = extract_past_page(pdf, password, length, page, later);
    DrawnPage drawn;
    drawn.digest = hex_lower(morvel::compute_digest(morvel::DigestAlgorithm::Sha256, *file));
    if (std::ranges::find(known, drawn.digest) == known.end()) draw(file, drawn);
    Bytes answer;
    pack(answer, drawn);
    return answer;
}

// Every further signature has all earlier ones judged again, before and after it is made, and most
// of the pages that this takes are still the same.
class KnownPages {
  public:
    std::vector<std::string> digests() const {
        const std::lock_guard lock(mutex_);
        std::vector<std::string> digests;
        for (const auto& page : pages_)
            digests.push_back(page->digest);
        return digests;
    }

    void add(std::shared_ptr<const DrawnPage> page) {
        const std::lock_guard lock(mutex_);
        size_ += page->png.size();
        pages_.push_back(std::move(page));
        while (size_ > largest_size) {
            size_ -= pages_.front()->png.size();
            pages_.pop_front();
        }
    }

    // Null when it had to go meanwhile.
    std::shared_ptr<const DrawnPage> find(const std::string& digest) {
        const std::lock_guard lock(mutex_);
        const auto page = std::ranges::find(pages_, digest, &DrawnPage::digest);
        if (page == pages_.end()) return nullptr;
        pages_.splice(pages_.end(), pages_, page);
        return *page;
    }

  private:
    static constexpr std::size_t largest_size = 32 << 20;

    mutable std::mutex mutex_;
    std::list<std::shared_ptr<const DrawnPage>> pages_;  // those used last at the end
    std::size_t size_ = 0;
};

// The copies of the process that draw the pages of one file.
class Painter {
  public:
    Painter(Engine& engine, SharedBytes pdf, std::optional<pdfobj::Password> password)
        : engine_(engine), pdf_(std::move(pdf)), password_(std::move(password)) {}

    std::shared_ptr<const PagePicture> paint(const morvel::PageView& view) {
        static KnownPages known;
        try {
            DrawnPage drawn = ask(view, known.digests());
            if (drawn.png.empty()) {
                if (const auto page = known.find(drawn.digest)) return read_picture(*page);
                drawn = ask(view, {});
            }
            const auto page = std::make_shared<const DrawnPage>(std::move(drawn));
            known.add(page);
            return read_picture(*page);
        } catch (const std::runtime_error&) {
            return nullptr;  // a page that cannot be drawn
        }
    }

  private:
    // Several views may show the same, and their pixels take a lot of memory.
    std::shared_ptr<const PagePicture> read_picture(const DrawnPage& page) {
        {
            const std::lock_guard lock(mutex_);
            if (auto present = pictures_[page.digest].lock()) return present;
        }
        auto picture = std::make_shared<const PagePicture>(decode_image(page.png), page.scale);
        const std::lock_guard lock(mutex_);
        pictures_[page.digest] = picture;
        return picture;
    }

    DrawnPage ask(const morvel::PageView& view, const std::vector<std::string>& known) {
        Bytes request;
        pack(request, view.length);
        pack(request, view.page);
        pack(request, std::vector(view.later.begin(), view.later.end()));
        pack(request, known);
        for (;;) {
            std::unique_ptr<ForkedServer> copy = lend();
            const std::optional<Bytes> answer = copy->ask(request, longest_drawing);
            if (!answer) continue;  // it had just ended, having been idle
            const std::lock_guard lock(mutex_);
            free_.push_back(std::move(copy));
            return Unpacker(*answer).take<DrawnPage>();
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
    std::map<std::string, std::weak_ptr<const PagePicture>> pictures_;  // by DrawnPage::digest
};

}  // namespace

morvel::PainterOf signed_page_painter(Engine& engine) {
    return [&engine](const SharedBytes& pdf, const std::optional<pdfobj::Password>& password) {
        const auto painter = std::make_shared<Painter>(engine, pdf, password);
        return [painter](const morvel::PageView& view) { return painter->paint(view); };
    };
}

}  // namespace orvan::pdf
