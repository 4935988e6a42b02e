#include <algorithm>
#include <cmath>
#include <optional>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// Around all letters of the texts.
NormRect place_of(const std::vector<PrintedLetter>& letters, const std::vector<TextIds>& texts) {
    std::optional<NormRect> place;
    for (const PrintedLetter& letter : letters) {
        const auto has_it = [&](const TextIds& ids) { return ids.contains(letter.text); };
        if (std::ranges::any_of(texts, has_it))
            place = place ? pdf::united(*place, letter.box) : letter.box;
    }
    return place.value_or(NormRect());
}

// The lines and boxes in a part of a page on white paper, with its edited texts and without them.
// Pictures are left out: they take long, and the words of a recognised scan may lie under its
// picture. All that lies on one is taken to be seen there.
class DrawnPage {
  public:
    DrawnPage(const ReadPage& read, const std::vector<TextIds>& edits, const NormRect& part)
        : page_(read.document.load_page(read.page)) {
        if (!page_) throw AppError("That page does not exist.");
        const pdf::PageObjects all = pdf::read_page_objects(page_);
        for (const pdf::DrawnObject& object : all.objects) {
            const int type = pdf::FPDFPageObj_GetType(object.handle);
            if (type == pdf::FPDF_PAGEOBJ_PATH) continue;
            pdf::FPDFPageObj_SetIsActive(object.handle, false);
            if (type == pdf::FPDF_PAGEOBJ_TEXT) continue;
            const std::optional<Rect> place = all.place_of(object);
            pictures_.push_back(place ? pdf_rect_to_norm(pdf::displayed_frame(page_), *place)
                                      : NormRect{0, 0, 1, 1});
        }
        constexpr double usual_scale = 2, longest_side = 4000;
        const double width = pdf::FPDF_GetPageWidthF(page_.get());
        const double height = pdf::FPDF_GetPageHeightF(page_.get());
        const double scale = std::min(usual_scale, longest_side / std::max(width, height));
        width_ = std::max(1, static_cast<int>(width * scale));
        height_ = std::max(1, static_cast<int>(height * scale));
        part_ = {0, 0, width_ - 1, height_ - 1};
        part_ = pixels_of(part);
        shapes_ = draw();
        for (const TextIds& ids : edits) {
            bool cuts_off = false;
            for (const std::uint64_t id : ids) {
                const pdf::DrawnObject* text = all.text_with_id(id);
                if (!text) continue;
                pdf::FPDFPageObj_SetIsActive(text->handle, true);
                cuts_off |= all.is_cut_off(*text, all.seen_part_of(*text));
            }
            cuts_off_.push_back(cuts_off);
        }
        with_texts_ = draw();
    }

    // Whether a clip hides one of the texts of an edit.
    bool cuts_off(std::size_t edit) const { return cuts_off_[edit]; }

    // Whether most of a letter of the edited texts makes no difference to the page.
    bool is_covered(const NormRect& letter) const {
        constexpr int least_contrast = 24;
        const auto lies_on = [&](const NormRect& picture) { return pdf::overlap(picture, letter); };
        if (std::ranges::any_of(pictures_, lies_on)) return false;
        // Letters are drawn from whole pixels on: a thin one may lie beside its place.
        const float x = 1.0F / width_, y = 1.0F / height_;
        const NormRect around{letter.x - x, letter.y - y, letter.width + 2 * x,
                              letter.height + 2 * y};
        std::size_t seen = 0, all = 0;
        for_each_pixel(around, [&](std::size_t at) {
            seen += std::abs(shapes_[at] - with_texts_[at]) >= least_contrast;
            ++all;
        });
        return 8 * seen < all;  // the thinnest letters ink a quarter of their place
    }

  private:
    // The last ones as well.
    struct Pixels {
        int left = 0, top = 0, right = 0, bottom = 0;
        int width() const { return right - left + 1; }
    };
    Pixels pixels_of(const NormRect& place) const {
        const auto pixel = [](float at, int size, int first, int last) {
            return std::clamp(static_cast<int>(at * static_cast<float>(size)), first, last);
        };
        return {pixel(place.x, width_, part_.left, part_.right),
                pixel(place.y, height_, part_.top, part_.bottom),
                pixel(place.x + place.width, width_, part_.left, part_.right),
                pixel(place.y + place.height, height_, part_.top, part_.bottom)};
    }

    Bytes draw() const {
        const int width = part_.width(), height = part_.bottom - part_.top + 1;
        Bytes shades(std::size_t(width) * height, 0xFF);
        const pdf::Bitmap bitmap(
            pdf::FPDFBitmap_CreateEx(width, height, pdf::FPDFBitmap_Gray, shades.data(), width));
        if (!bitmap) throw AppError("Failed to render this page.");
        pdf::FPDF_RenderPageBitmap(bitmap.get(), page_.get(), -part_.left, -part_.top, width_,
                                   height_, 0, 0);
        return shades;
    }

    template <typename Look>
    void for_each_pixel(const NormRect& place, const Look& look) const {
        const Pixels pixels = pixels_of(place);
        for (int y = pixels.top; y <= pixels.bottom; ++y) {
            for (int x = pixels.left; x <= pixels.right; ++x)
                look(std::size_t(y - part_.top) * part_.width() + x - part_.left);
        }
    }

    pdf::Page page_;
    std::vector<NormRect> pictures_;
    std::vector<bool> cuts_off_;
    int width_ = 0;  // of the whole page
    int height_ = 0;
    Pixels part_;
    Bytes shapes_, with_texts_;  // how light each pixel is
};

// How many letters of some texts are covered, and how many there are.
struct CoveredLetters {
    std::size_t covered = 0;
    std::size_t all = 0;
};
CoveredLetters count_covered(const std::vector<PrintedLetter>& letters, const TextIds& texts,
                             const DrawnPage& page) {
    CoveredLetters count;
    for (const PrintedLetter& letter : letters) {
        if (!texts.contains(letter.text)) continue;
        count.covered += page.is_covered(letter.box);
        ++count.all;
    }
    return count;
}

}  // namespace

std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    std::vector<TextIds> old_ids, ids;
    for (const MadeEdit& made : edits) {
        old_ids.push_back(made.old_texts());
        ids.push_back(made.texts());
    }
    const std::vector<PrintedLetter> old_letters = printed_letters(before.texts);
    const std::vector<PrintedLetter> letters = printed_letters(after.texts);
    const DrawnPage old_page(before, old_ids, place_of(old_letters, old_ids));
    const DrawnPage page(after, ids, place_of(letters, ids));
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const CoveredLetters then = count_covered(old_letters, old_ids[i], old_page);
        const CoveredLetters now = count_covered(letters, ids[i], page);
        // All of a text may be hidden on purpose.
        const bool is_covered = now.covered > then.covered && then.covered < then.all;
        if (is_covered || (page.cuts_off(i) && !old_page.cuts_off(i))) found.push_back(i);
    }
    return found;
}

}  // namespace orvan::edit
