/*
 * Finds edits after which letters no longer stand on the ground they had, or rows have come apart.
 * Each page is painted in grey with nothing but its paths, and the shades behind the letters of
 * each text are gathered before and after. Edited texts are compared first, and if some differ,
 * just their edits are returned. Otherwise the texts around them are compared, then the rows below
 * the old lines, and a difference there is put down to all edits.
 */
#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// How dark it is behind some letters, of 255.
struct Ground {
    // Starts the wrong way round, so that the first shade added sets both ends. While `lightest`
    // is below `darkest`, no letter has been added.
    int darkest = 255;
    int lightest = 0;

    void add(const Ground& other) {
        darkest = std::min(darkest, other.darkest);
        lightest = std::max(lightest, other.lightest);
    }
    // Nothing fits to no letters.
    bool fits(const Ground& other) const {
        constexpr int unseen = 8;
        // The new range may be narrower than the old one, but not reach 8 shades beyond it: where
        // all was 255, a darkest shade of 248 still fits and 247 doesn't.
        return other.lightest < other.darkest ||
               (darkest > other.darkest - unseen && lightest < other.lightest + unseen);
    }
};

// A level line that is drawn, or an edge of a box: `y` from the top of the page as displayed.
struct Line {
    float y = 0;
    float left = 0;
    float right = 0;
    // Compares `y` first, then `left`: sorted lines run down the page, and those at the same
    // height from left to right.
    auto operator<=>(const Line&) const = default;
};

// The lines and boxes of a page as displayed, without its texts and pictures.
class Drawing {
  public:
    explicit Drawing(const ReadPage& read) : page_(read.document.load_page(read.page)) {
        if (!page_) throw AppError("That page does not exist.");
        bool has_paths = false;
        for (const pdf::DrawnObject& object : pdf::read_page_objects(page_).objects) {
            const bool is_path = pdf::FPDFPageObj_GetType(object.handle) == pdf::FPDF_PAGEOBJ_PATH;
            if (!is_path) pdf::FPDFPageObj_SetIsActive(object.handle, false);
            has_paths |= is_path;
        }
        // `shades_` stays empty then, and `ground_of` takes the whole page for white.
        if (!has_paths) return;
        constexpr double usual_scale = 2, longest_side = 4000;
        const double width = pdf::FPDF_GetPageWidthF(page_.get());
        const double height = pdf::FPDF_GetPageHeightF(page_.get());
        // A page of 600 by 800 points becomes 1200 by 1600 pixels; one 8000 points long is drawn
        // at half a pixel per point, to stay within 4000.
        const double scale = std::min(usual_scale, longest_side / std::max(width, height));
        width_ = std::max(1, static_cast<int>(width * scale));
        height_ = std::max(1, static_cast<int>(height * scale));
        // Begins as white paper, since rendering paints only what is drawn. The bitmap writes
        // straight into these bytes, one per pixel and without padding between rows, so they
        // outlast it.
        shades_.assign(std::size_t(width_) * height_, 0xFF);
        const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(width_, height_, pdf::FPDFBitmap_Gray,
                                                          shades_.data(), width_));
        if (!bitmap) throw AppError("Failed to render this page.");
        pdf::FPDF_RenderPageBitmap(bitmap.get(), page_.get(), 0, 0, width_, height_, 0, 0);
    }

    // Underlines may touch letters: only the middles of these count.
    Ground ground_of(const PrintedLetter& letter) const {
        if (shades_.empty()) return {255, 255};
        const auto [x, y, width, height] = letter.box;
        const bool is_level = letter.direction % 180 == 0;
        // A level letter loses a quarter of its height above and below, an upright line's letter a
        // quarter of its width on either side. From a box at 0.40 that is 0.04 high, 0.41 to 0.43
        // is left.
        const float beside = is_level ? 0 : width / 4, above = is_level ? height / 4 : 0;
        const auto pixel = [](float at, int size) {
            // A box that reaches the page's edge, or beyond, still gives a pixel within the
            // bitmap: 1.0 of 800 is 799.
            return std::clamp(static_cast<int>(at * static_cast<float>(size)), 0, size - 1);
        };
        const int left = pixel(x + beside, width_), right = pixel(x + width - beside, width_);
        const int bottom = pixel(y + height - above, height_);
        Ground ground;
        for (int row = pixel(y + above, height_); row <= bottom; ++row) {
            for (int column = left; column <= right; ++column) {
                const int shade = shades_[std::size_t(row) * width_ + column];
                ground.add({shade, shade});
            }
        }
        return ground;
    }

    std::vector<Line> lines() const {
        const pdf::DrawnShapes shapes = pdf::read_drawn_shapes(page_);
        std::vector<Rect> boxes = shapes.rules;
        std::ranges::copy(shapes.frames, std::back_inserter(boxes));
        for (const pdf::DrawnShapes::Shade& ground : pdf::visible_grounds(shapes.shades))
            boxes.push_back(ground.place);
        std::vector<Line> lines;
        for (const Rect& box : boxes) {
            const NormRect place = pdf_rect_to_norm(pdf::displayed_frame(page_), box);
            // Even a thin rule gives two lines, its upper and its lower edge.
            for (const float y : {place.y, place.y + place.height})
                lines.push_back({y, place.x, place.x + place.width});
        }
        std::ranges::sort(lines);
        return lines;
    }

  private:
    pdf::Page page_;
    int width_ = 0;
    int height_ = 0;
    Bytes shades_;  // none where nothing is drawn
};

struct DrawnText {
    NormRect first{};  // letter
    Ground ground{};   // of all letters
};

// By their ids: cells of one text may read as more or fewer ones than before.
using DrawnTexts = std::unordered_map<std::uint64_t, DrawnText>;

std::uint64_t whole_text(std::uint64_t id) {
    return id % pdf::next_cell_id;
}

DrawnTexts read_texts(const pdf::PageTextLayout& page, const Drawing& drawing) {
    DrawnTexts texts;
    for (const PrintedLetter& letter : printed_letters(page)) {
        // Signs may lie on lines, as underscores do.
        if (letter.direction % 90 != 0 || !u_isalnum(static_cast<UChar32>(letter.code))) continue;
        // Only the first letter read sets the place; later ones of the same text, whichever cell
        // they are in, just add their ground.
        const auto text = texts.try_emplace(whole_text(letter.text), DrawnText{letter.box}).first;
        text->second.ground.add(drawing.ground_of(letter));
    }
    return texts;
}

Ground ground_of(const DrawnTexts& texts, const TextIds& ids) {
    Ground ground;
    for (const std::uint64_t id : ids) {
        const auto text = texts.find(whole_text(id));
        // Texts without letters or digits are not in the map. If none is found, the ground stays
        // empty and fits whatever it is compared with.
        if (text != texts.end()) ground.add(text->second.ground);
    }
    return ground;
}

// The first words below each line stand side by side, as the cells of a row do.
bool has_torn_row(std::vector<Line> lines, const DrawnTexts& before, const DrawnTexts& after,
                  const TextIds& edited) {
    constexpr float same_place = 5e-4F;
    struct Kept {
        NormRect place;
        float way;  // downwards; unknown of what has been edited
    };
    std::vector<Kept> texts;
    for (const auto& [id, text] : before) {
        const auto now = after.find(id);
        const bool is_own = edited.contains(id);
        // What is gone without having been edited has no way to compare, and is left out.
        if (is_own || now != after.end())
            texts.push_back({text.first, is_own ? NAN : now->second.first.y - text.first.y});
    }
    std::ranges::sort(texts, {}, [](const Kept& text) { return text.place.y; });
    for (auto line = lines.begin(); line != lines.end(); ++line) {
        // Each cell may have its own.
        while (line + 1 != lines.end() && (line + 1)->y - line->y < same_place &&
               (line + 1)->left < line->right + 2 * same_place) {
            (line + 1)->left = line->left;
            (line + 1)->right = std::max(line->right, (line + 1)->right);
            // The next line has taken over the stretch of this one: edges from 0.1 to 0.3 and from
            // 0.3 to 0.5 at one height count as one from 0.1 to 0.5.
            ++line;
        }
        const Kept* first = nullptr;
        const auto top_of = [](const Kept& text) { return text.place.y; };
        for (auto text = std::ranges::lower_bound(texts, line->y, {}, top_of); text != texts.end();
             ++text) {
            // A row reaches half a letter down: if its first text is at 0.300 with letters 0.012
            // high, one at 0.307 is in the next row.
            if (first && text->place.y > first->place.y + first->place.height / 2) break;
            if (text->place.x < line->left || text->place.x > line->right) continue;
            // An edited text has NAN for its way and gives its place to the next one. Met later it
            // never counts as torn either, as comparisons with NAN are false.
            if (!first || std::isnan(first->way)) {
                first = &*text;
            } else if (std::abs(text->way - first->way) > same_place) {
                return true;
            }
        }
    }
    return false;
}

}  // namespace

std::vector<std::size_t> find_parting_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    const Drawing old_drawing(before), drawing(after);
    const DrawnTexts old_texts = read_texts(before.texts, old_drawing);
    const DrawnTexts texts = read_texts(after.texts, drawing);
    TextIds edited;
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        for (const std::uint64_t id : edits[i].texts())
            edited.insert(whole_text(id));
        // Texts that the edit has created are among the new ones, so they too must stand on the
        // ground of those they came from.
        const Ground then = ground_of(old_texts, edits[i].old_texts());
        if (!ground_of(texts, edits[i].texts()).fits(then)) found.push_back(i);
    }
    if (!found.empty()) return found;
    const bool has_parted = std::ranges::any_of(texts, [&](const auto& entry) {
        const auto old = old_texts.find(entry.first);
        return old != old_texts.end() && !edited.contains(entry.first) &&
               !entry.second.ground.fits(old->second.ground);
    });
    // Nobody can tell here which edit moved the others. The lines are those of the old page, as
    // the ways are measured from there.
    return has_parted || has_torn_row(old_drawing.lines(), old_texts, texts, edited)
               ? all_of(edits)
               : std::vector<std::size_t>();
}

}  // namespace orvan::edit
