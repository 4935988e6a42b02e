/*
 * Finds the edits after which shapes hide more letters than before. The new page is looked at
 * first, and the old one when that has a covered letter. Each look builds one TextsAmongShapes for
 * the texts of all edits together: its constructor sorts the page's objects and draws them into
 * three pixel buffers of one size, and is_covered compares these within a letter's box. Counts are
 * kept by text id, then summed for each edit, so that old and new ones can be compared at the same
 * index.
 */
#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <unordered_set>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// Some texts of a page and the shapes around them, drawn with and without each other on white
// paper. Pictures are left out: they take long, and the words of a recognised scan may lie under
// its picture. All that lies on one is taken to be seen there.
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
                // Stays hidden in all three drawings, so it makes no difference between them. That
                // goes for the page's other texts and for thin or distant paths too.
                pdf::FPDFPageObj_SetIsActive(object.handle, false);
                add_picture(all, object);
            }
        }
        // Nothing is drawn then and the buffers stay empty, so is_covered must ask the same before
        // it reads them.
        if (shapes_.empty()) return;
        const double width = pdf::FPDF_GetPageWidthF(page_.get());
        const double height = pdf::FPDF_GetPageHeightF(page_.get());
        // Two pixels to a point, fewer on large pages: 612 by 792 becomes 1224 by 1584, but 5000
        // by 2000 is scaled by 0.8 to 4000 by 1600.
        const double scale = std::min(usual_scale, longest_side / std::max(width, height));
        width_ = std::max(1, static_cast<int>(width * scale));
        height_ = std::max(1, static_cast<int>(height * scale));
        // Both lists are still active here. The texts must be shown again before the last drawing,
        // which needs them without the shapes.
        together_ = draw(paper());
        show(texts_, false);
        shapes_only_ = draw(paper());
        show(texts_, true);
        show(shapes_, false);
        // Starts from clear pixels, not from paper: the alpha then tells where the letters put
        // ink, whatever their colour.
        texts_only_ = draw(Bytes(std::size_t{4} * width_ * height_));
    }

    // Whether most of the letter makes no difference to the page.
    bool is_covered(const NormRect& letter) const {
        if (shapes_.empty()) return false;
        int inked = 0, seen = 0;
        for_each_pixel(letter, [&](std::size_t at) {
            if (texts_only_[at + 3] < least_ink) return;
            ++inked;
            // One channel that differs by 24 is enough. Alpha counts as well: black on the clear
            // place of a picture differs in nothing else.
            seen += !std::equal(&together_[at], &together_[at] + 4, &shapes_only_[at],
                                [](int a, int b) { return std::abs(a - b) < least_contrast; });
        });
        // Of 40 inked pixels, 19 seen ones leave the letter covered and 20 do not. Without ink, as
        // for a blank, 0 < 0 makes it not covered.
        return 2 * seen < inked;
    }

  private:
    static constexpr double usual_scale = 2;
    static constexpr double longest_side = 4000;
    static constexpr int least_ink = 64;  // of 255
    static constexpr int least_contrast = 24;

    // Around all of them, with some room for what is drawn beyond a letter's own box. None when it
    // cannot be told.
    static std::optional<Rect> place_of_texts(
        const pdf::PageObjects& all, const std::unordered_set<const pdf::DrawnObject*>& drawn) {
        constexpr double room = 5;
        std::optional<Rect> texts;
        for (const pdf::DrawnObject* text : drawn) {
            if (!text) continue;
            const std::optional<Rect> place = all.place_of(*text);
            // One unknown place makes the whole box unknown, and may_cover then keeps thick shapes
            // from anywhere on the page.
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

    // Remembers the place of what is neither path nor text, for paper() to clear. If that is
    // unknown, the whole page counts as a picture.
    void add_picture(const pdf::PageObjects& all, const pdf::DrawnObject& object) {
        const int type = pdf::FPDFPageObj_GetType(object.handle);
        if (type == pdf::FPDF_PAGEOBJ_PATH || type == pdf::FPDF_PAGEOBJ_TEXT) return;
        const std::optional<Rect> place = all.place_of(object);
        pictures_.push_back(place ? pdf_rect_to_norm(pdf::displayed_frame(page_), *place)
                                  : NormRect{0, 0, 1, 1});
    }

    // Gives `look` the offset of a pixel's first byte of four: in a width of 100, x 3 and y 2 give
    // 812. Edges are rounded to whole pixels, and the right and bottom ones are left out. What
    // lies beyond the page is cut off, and a box thinner than a pixel may get none.
    template <typename Look>
    void for_each_pixel(const NormRect& place, const Look& look) const {
        const auto pixel = [](float at, int size) {
            return static_cast<int>(std::lround(std::clamp(at, 0.0F, 1.0F) * size));
        };
        const int left = pixel(place.x, width_), right = pixel(place.x + place.width, width_);
        const int bottom = pixel(place.y + place.height, height_);
        for (int y = pixel(place.y, height_); y < bottom; ++y) {
            for (int x = left; x < right; ++x)
                look(std::size_t{4} * (std::size_t(y) * width_ + x));
        }
    }

    // White, and clear where pictures lie.
    Bytes paper() const {
        Bytes pixels(std::size_t{4} * width_ * height_, 0xFF);
        for (const NormRect& picture : pictures_)
            for_each_pixel(picture, [&](std::size_t at) { std::fill_n(&pixels[at], 4, 0); });
        return pixels;
    }

    static void show(const std::vector<pdf::FPDF_PAGEOBJECT>& objects, bool are_shown) {
        for (const pdf::FPDF_PAGEOBJECT object : objects)
            pdf::FPDFPageObj_SetIsActive(object, are_shown);
    }

    // The bitmap draws straight into `pixels`, which must hold 4 * width_ * height_ bytes and
    // brings its background along. The same buffer is handed back with the drawing on it.
    Bytes draw(Bytes pixels) const {
        const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(width_, height_, pdf::FPDFBitmap_BGRA,
                                                          pixels.data(), 4 * width_));
        if (!bitmap) throw AppError("Failed to render this page.");
        pdf::FPDF_RenderPageBitmap(bitmap.get(), page_.get(), 0, 0, width_, height_, 0, 0);
        return pixels;
    }

    pdf::Page page_;
    std::vector<pdf::FPDF_PAGEOBJECT> texts_;
    std::vector<pdf::FPDF_PAGEOBJECT> shapes_;
    std::vector<NormRect> pictures_;
    int width_ = 0;
    int height_ = 0;
    Bytes together_, shapes_only_, texts_only_;
};

struct LetterCount {
    std::size_t covered = 0;
    std::size_t all = 0;
};

// Of each edit, of which these are the texts.
std::vector<LetterCount> count_covered(const ReadPage& read, const std::vector<TextIds>& edits) {
    TextIds all;
    for (const TextIds& ids : edits)
        all.insert(ids.begin(), ids.end());
    const TextsAmongShapes drawn(read, all);
    std::unordered_map<std::uint64_t, LetterCount> texts;
    for (const pdf::TextBlock& block : read.texts) {
        for (std::size_t i = 0; i < block.runs.size(); ++i) {
            if (!all.contains(block.object_ids[i])) continue;
            LetterCount& count = texts[block.object_ids[i]];
            for (const NormRect& letter : block.runs[i].char_boxes)
                count.covered += drawn.is_covered(letter);
            count.all = block.runs[i].char_boxes.size();
        }
    }
    std::vector<LetterCount> counts;
    for (const TextIds& ids : edits) {
        LetterCount& count = counts.emplace_back();
        for (const std::uint64_t id : ids) {
            // An id that no run had gets an empty count here and adds nothing.
            count.covered += texts[id].covered;
            count.all += texts[id].all;
        }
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
    const std::vector<LetterCount> now = count_covered(after, new_texts);
    std::vector<std::size_t> covered;
    if (std::ranges::all_of(now, [](const LetterCount& count) { return count.covered == 0; }))
        return covered;
    const std::vector<LetterCount> then = count_covered(before, old_texts);
    // Going from 0 covered letters of 10 to 3 puts an edit in the answer; with 10 of 10 before, no
    // count now does.
    for (std::size_t i = 0; i < edits.size(); ++i) {
        // All of a text may be hidden on purpose.
        if (now[i].covered > then[i].covered && then[i].covered < then[i].all) covered.push_back(i);
    }
    return covered;
}

}  // namespace orvan::edit
