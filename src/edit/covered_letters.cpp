#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/paragraphs.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// Some texts of a page and the shapes around them, drawn with and without each other. Pictures are
// left out: they take long, and the words of a recognised scan may lie under its picture.
class TextsAmongShapes {
  public:
    TextsAmongShapes(const ReadPage& read, const TextIds& ids)
        : page_(read.document.load_page(read.page)) {
        if (!page_) throw AppError("That page does not exist.");
        const pdf::PageObjects all = pdf::read_page_objects(page_);
        std::unordered_set<const pdf::DrawnObject*> texts;
        for (const std::uint64_t id : ids)
            texts.insert(all.text_with_id(id));
        const std::optional<Rect> place = place_of_texts(all, texts);
        for (const pdf::DrawnObject& object : all.objects) {
            if (texts.contains(&object)) {
                texts_.push_back(object.handle);
            } else if (may_cover(all, object, place)) {
                shapes_.push_back(object.handle);
            } else {
                pdf::FPDFPageObj_SetIsActive(object.handle, false);
            }
        }
        if (shapes_.empty()) return;
        const double width = pdf::FPDF_GetPageWidthF(page_.get());
        const double height = pdf::FPDF_GetPageHeightF(page_.get());
        const double scale = std::min(usual_scale, longest_side / std::max(width, height));
        width_ = std::max(1, static_cast<int>(width * scale));
        height_ = std::max(1, static_cast<int>(height * scale));
        together_ = draw();
        show(texts_, false);
        shapes_only_ = draw();
        show(texts_, true);
        show(shapes_, false);
        texts_only_ = draw();
    }

    // Whether most of the letter makes no difference to the page.
    bool is_covered(const NormRect& letter) const {
        if (shapes_.empty()) return false;
        const int left = pixel(letter.x, width_), right = pixel(letter.x + letter.width, width_);
        const int top = pixel(letter.y, height_), bottom = pixel(letter.y + letter.height, height_);
        int inked = 0, seen = 0;
        for (int y = top; y < bottom; ++y) {
            for (int x = left; x < right; ++x) {
                const std::size_t at = std::size_t{4} * (std::size_t(y) * width_ + x);
                if (texts_only_[at + 3] < least_ink) continue;
                ++inked;
                seen += !std::equal(&together_[at], &together_[at] + 4, &shapes_only_[at]);
            }
        }
        return 2 * seen < inked;
    }

  private:
    static constexpr double usual_scale = 2;
    static constexpr double longest_side = 4000;
    static constexpr int least_ink = 64;  // of 255

    // Around all of them, with some room for what is drawn beyond a letter's own box. None when it
    // cannot be told.
    static std::optional<Rect> place_of_texts(
        const pdf::PageObjects& all, const std::unordered_set<const pdf::DrawnObject*>& drawn) {
        constexpr double room = 5;
        std::optional<Rect> texts;
        for (const pdf::DrawnObject* text : drawn) {
            if (!text) continue;
            const std::optional<Rect> place = all.place_of(*text);
            if (!place) return std::nullopt;
            texts = texts ? pdf::united(*texts, *place) : *place;
        }
        if (!texts) return std::nullopt;
        return Rect{texts->left - room, texts->bottom - room, texts->right + room,
                    texts->top + room};
    }

    // Rules of tables and underlines are too thin, and most pages have nothing else. A plan has a
    // million lines, of which few are near a text.
    static bool may_cover(const pdf::PageObjects& all, const pdf::DrawnObject& object,
                          const std::optional<Rect>& texts) {
        if (pdf::FPDFPageObj_GetType(object.handle) != pdf::FPDF_PAGEOBJ_PATH) return false;
        const std::optional<Rect> place = all.place_of(object);
        if (!place) return true;
        if (std::min(place->width(), place->height()) <= 2) return false;
        return !texts || !place->intersected(*texts).empty();
    }

    static int pixel(float place, int size) {
        return static_cast<int>(std::lround(std::clamp(place, 0.0F, 1.0F) * size));
    }

    static void show(const std::vector<pdf::FPDF_PAGEOBJECT>& objects, bool are_shown) {
        for (const pdf::FPDF_PAGEOBJECT object : objects)
            pdf::FPDFPageObj_SetIsActive(object, are_shown);
    }

    // On nothing, so that white letters count as well.
    Bytes draw() const {
        Bytes pixels(std::size_t{4} * width_ * height_);
        const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(width_, height_, pdf::FPDFBitmap_BGRA,
                                                          pixels.data(), 4 * width_));
        if (!bitmap) throw AppError("Failed to render this page.");
        pdf::FPDF_RenderPageBitmap(bitmap.get(), page_.get(), 0, 0, width_, height_, 0, 0);
        return pixels;
    }

    pdf::Page page_;
    std::vector<pdf::FPDF_PAGEOBJECT> texts_;
    std::vector<pdf::FPDF_PAGEOBJECT> shapes_;
    int width_ = 0;
    int height_ = 0;
    Bytes together_, shapes_only_, texts_only_;
};

// The number of covered letters of each edit, of which these are the texts.
std::vector<std::size_t> count_covered(const ReadPage& read, const std::vector<TextIds>& edits) {
    TextIds all;
    for (const TextIds& ids : edits)
        all.insert(ids.begin(), ids.end());
    const TextsAmongShapes drawn(read, all);
    std::unordered_map<std::uint64_t, std::size_t> covered;
    for (const pdf::TextBlock& block : read.texts) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!all.contains(block.object_ids[i])) continue;
            covered[block.object_ids[i]] = static_cast<std::size_t>(std::ranges::count_if(
                block.runs[i].char_boxes,
                [&](const NormRect& letter) { return drawn.is_covered(letter); }));
        }
    }
    std::vector<std::size_t> counts;
    for (const TextIds& ids : edits) {
        counts.push_back(0);
        for (const std::uint64_t id : ids)
            counts.back() += covered[id];
    }
    return counts;
}

}  // namespace

std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<TextIds> old_texts, new_texts;
    for (const MadeEdit& made : edits) {
        old_texts.push_back(made.old_texts());
        new_texts.push_back(made.texts());
    }
    const std::vector<std::size_t> now = count_covered(after, new_texts);
    if (std::ranges::count(now, 0U) == std::ssize(now)) return {};
    const std::vector<std::size_t> then = count_covered(before, old_texts);
    std::vector<std::size_t> covered;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        if (now[i] > then[i]) covered.push_back(i);
    }
    return covered;
}

}  // namespace orvan::edit
