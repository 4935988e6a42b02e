/*
 * Draws a document the way a given file shows it, with the places where something was added later
 * copied in from the document itself. The look is kept with the document as a SignedLook, and
 * draw_shown_page follows it for every picture it makes. show_as_signed keeps a look only if
 * hides_something finds nothing more to see on the present pages, and shows_same_pages borrows the
 * same comparison for another file. Whenever the look or the added places change, the document's
 * copies are discarded, since they were made with the former ones.
 */
#include "signed_look.h"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <cstring>
#include <numeric>
#include <random>
#include <set>
#include <utility>

#include "base/parallel.h"
#include "opening.h"
#include "pdf/pixels.h"

namespace orvan::pdf {

namespace {

struct SignedLook {
    std::shared_ptr<const ShownFile> file;  // none: the document is shown as it is
    std::vector<PagePlace> later;
    // Shared, so that copies of the look use one loaded document; signed_pages fills it on first
    // use.
    std::shared_ptr<PdfiumDocument> pages;  // of that file, once somebody draws them
};

// Places of things added in this program, kept apart by kind so that show_added can replace one
// list and leave the other.
struct AddedHere {
    std::vector<PagePlace> answers, comments;
};

// Where pictures show the document itself.
std::vector<NormRect> later_places(EngineDocument& document, std::size_t page) {
    std::vector<NormRect> found;
    AddedHere& added = document.choice<AddedHere>();
    for (const auto* places :
         {&document.choice<SignedLook>().later, &added.answers, &added.comments})
        for (const PagePlace& place : *places)
            if (place.page == page) found.push_back(place.rect);
    return found;
}

// Rows or columns of a picture that begins with this one of the whole page's.
struct Pixels {
    // From `begin` up to but not including `end`, counted from the edge of the part that is drawn.
    std::size_t begin, end;
};
// Widens the stretch by a point and a pixel on both sides, then moves it into the part. From 10 to
// 20 points at scale 2 gives pixels 17 to 43; in a part that begins at pixel 30 it is 0 to 13.
// Clamping comes before the conversion, as a negative number has no unsigned value.
Pixels pixels_of(float begin, float end, float scale, int first, std::size_t count) {
    constexpr float smoothed = 1;  // edges of letters and lines: in points, and in pixels
    const auto within = [&](float position) {
        return static_cast<std::size_t>(
            std::clamp(position - static_cast<float>(first), 0.0F, static_cast<float>(count)));
    };
    return {within(std::floor((begin - smoothed) * scale) - smoothed),
            within(std::ceil((end + smoothed) * scale) + smoothed)};
}

// Both pictures show the same part of the page.
void copy_place(const PngCanvas& from, PngCanvas& to, const NormRect& place, const PageSize& size,
                float scale, const PixelArea& part) {
    // The smaller of both widths bounds the columns, so neither picture is read or written beyond
    // its rows.
    const auto [left, right] = pixels_of(place.x * size.width, (place.x + place.width) * size.width,
                                         scale, part.left, std::min(from.width(), to.width()));
    const auto [top, bottom] =
        pixels_of(place.y * size.height, (place.y + place.height) * size.height, scale, part.top,
                  std::min(from.height(), to.height()));
    const ImageView source = from.view();
    // A place that lies outside the part is clamped to nothing, and no row is copied.
    for (std::size_t row = top; row < bottom && left < right; ++row) {
        std::memcpy(to.pixels() + row * to.stride() + left * 3,
                    source.pixels + row * source.stride + left * 3, (right - left) * 3);
    }
}

void copy_later_places(EngineDocument& document, std::size_t page, const PngCanvas& from,
                       PngCanvas& to, float scale, const PixelArea& part) {
    const PageSize size = document.pdfium().page_size(page).value();
    for (const NormRect& place : later_places(document, page))
        copy_place(from, to, place, size, scale, part);
}

PdfiumDocument& signed_pages(SignedLook& look) {
    // Loading waits until a page is really drawn. In a copy of the process the loaded document
    // stays with that copy.
    if (!look.pages) {
        look.pages = std::make_shared<PdfiumDocument>(
            PdfiumDocument::load(look.file->bytes, look.file->password));
    }
    return *look.pages;
}

// Beside signed print, noise and pale dots are not marked, see SignedPages. At some sizes such a
// dot is drawn as a whole pixel, and takes that much of a letter away.
bool differ(const PngCanvas& one, const PngCanvas& other, bool has_marks) {
    // Differences of a colour value up to this step do not count; beside signed print the noise is
    // allowed for on top.
    const int step = has_marks ? noise_step + invisible_step : invisible_step;
    const ImageView a = one.view(), b = other.view();
    // Reads both pictures at the same spot, three bytes to a pixel. The sizes must be equal, which
    // hides_something makes sure of beforehand.
    const auto is_other = [&](std::size_t x, std::size_t y) {
        const std::uint8_t *left = a.pixels + y * a.stride + 3 * x,
                           *right = b.pixels + y * b.stride + 3 * x;
        return !std::equal(left, left + 3, right,
                           [&](int p, int q) { return std::abs(p - q) <= step; });
    };
    for (std::size_t y = 0; y < a.height; ++y) {
        for (std::size_t x = 0; x < a.width; ++x) {
            // With marks, a pixel counts only if its right or lower neighbour differs as well: 4,7
            // together with 5,7 is a difference, 4,7 together with 5,8 is not. Without marks a
            // single pixel is enough.
            if (is_other(x, y) && (!has_marks || (x + 1 < a.width && is_other(x + 1, y)) ||
                                   (y + 1 < a.height && is_other(x, y + 1))))
                return true;
        }
    }
    return false;
}

// Whether somebody can see more on the page itself than its signed look shows, with what came later
// in its places.
bool hides_something(EngineDocument& document, std::size_t page, float scale, bool has_marks) {
    SignedLook& look = document.choice<SignedLook>();
    // One drawing without a difference settles it; only when all of them differ does the page
    // count as hiding something.
    for (int time = 0; time < most_drawings; ++time) {
        PngCanvas shown = render_page(signed_pages(look), page, scale);
        const PngCanvas present = render_page(document.pdfium(), page, scale);
        if (shown.width() != present.width() || shown.height() != present.height()) return false;
        // Takes the later places from the present page, so that what was knowingly added there is
        // not found as a difference.
        copy_later_places(document, page, present, shown, scale, {});
        if (!differ(shown, present, has_marks)) return false;
    }
    return true;
}

void show(Engine& engine, const std::string& document_id, const SignedLook& look) {
    engine.request(RequestKind::RenderPage, document_id, [&](EngineDocument& document) {
        document.choice<SignedLook>() = look;
        // Copies of the process still hold the look that was set when they were made, and would go
        // on drawing it.
        document.copies()->discard();
    });
}

// Whether that is so on one of these pages.
bool hides_something(Engine& engine, const std::string& document_id,
                     const std::vector<std::size_t>& pages, bool has_marks) {
    // One that no file can foresee.
    std::random_device chance;
    const float scale = std::uniform_real_distribution<float>(0.8F, 2.5F)(chance);
    // Shared by all tasks: after the first find, those that have not begun yet return at once.
    std::atomic<bool> is_found = false;
    run_parallel(pages.size(), [&](std::size_t i, std::size_t) {
        if (is_found) return;
        const bool hides = engine.request_apart(
            RequestKind::RenderPage, document_id, "Failed to render this page.",
            [](EngineDocument& document, std::size_t index, float pixels_per_point,
               bool is_marked) {
                return hides_something(document, index, pixels_per_point, is_marked);
            },
            pages[i], scale, has_marks);
        if (hides) is_found = true;
    });
    return is_found;
}

}  // namespace

bool show_as_signed(Engine& engine, const std::string& document_id, ShownFile state,
                    std::vector<PagePlace> later) {
    // A set, so that a page with several places is compared only once.
    std::set<std::size_t> pages;
    for (const PagePlace& place : later)
        pages.insert(place.page);
    // The look has to be in place before the comparison, which reads it from the document rather
    // than being given it.
    show(engine, document_id,
         {std::make_shared<const ShownFile>(std::move(state)), std::move(later), nullptr});
    if (!hides_something(engine, document_id, {pages.begin(), pages.end()}, true)) return true;
    // An empty look has no file, and draw_shown_page goes back to the document itself.
    show(engine, document_id, {});
    return false;
}

void show_added(EngineDocument& document, Added kind, std::vector<PagePlace> places) {
    AddedHere& added = document.choice<AddedHere>();
    (kind == Added::Answers ? added.answers : added.comments) = std::move(places);
    // Without this, pictures drawn in existing copies would miss the new places.
    document.copies()->discard();
}

bool shows_same_pages(Engine& engine, const std::string& document_id, const SharedBytes& file) {
    const auto other =
        std::make_shared<const ShownFile>(shown_file(engine, file, {}, file->size()));
    std::vector<std::size_t> pages(other->page_count);
    std::iota(pages.begin(), pages.end(), std::size_t{0});
    const int count =
        engine.request(RequestKind::RenderPage, document_id,
                       [](EngineDocument& document) { return document.pdfium().page_count(); });
    // std::cmp_not_equal compares the signed count with the unsigned size by value, without
    // turning a negative count into a huge one.
    if (std::cmp_not_equal(count, pages.size())) return false;
    // The comparison needs the document's look for itself, so the present one is kept here and put
    // back afterwards.
    const auto former =
        engine.request(RequestKind::RenderPage, document_id,
                       [](EngineDocument& document) { return document.choice<SignedLook>(); });
    show(engine, document_id, {other, {}, nullptr});
    // No allowance for marks here: a single pixel beyond the invisible step makes the pages
    // differ.
    const bool is_same = !hides_something(engine, document_id, pages, false);
    show(engine, document_id, former);
    return is_same;
}

PngCanvas draw_shown_page(EngineDocument& document, std::size_t index, float scale,
                          const std::optional<PixelArea>& part) {
    // render_page sets the same limits, but the scale is also needed here for copying places. At
    // 20 without a part both must work with 8, or the places would be copied from the wrong
    // pixels.
    scale = std::clamp(scale, smallest_scale, part ? largest_scale_of_part : largest_scale);
    const auto draw = [&](PdfiumDocument& pages) { return render_page(pages, index, scale, part); };
    SignedLook& look = document.choice<SignedLook>();
    if (!look.file) return draw(document.pdfium());
    PngCanvas picture = draw(signed_pages(look));
    // The document itself is drawn as a second picture only if this page has places to take from
    // it.
    if (!later_places(document, index).empty()) {
        // Without a part the picture begins at the page's corner, which the empty area says with
        // left and top 0; its width and height are not read.
        copy_later_places(document, index, draw(document.pdfium()), picture, scale,
                          part.value_or(PixelArea{}));
    }
    return picture;
}

}  // namespace orvan::pdf
