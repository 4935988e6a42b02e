#include <unicode/uchar.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <unordered_map>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"

namespace orvan::edit {

namespace {

// How dark it is behind some letters, of 255.
struct Ground {
    int darkest = 255;
    int lightest = 0;
    int sum = 0;  // of the lightest places behind each
    int letters = 0;

    void add(const Ground& other) {
        darkest = std::min(darkest, other.darkest);
        lightest = std::max(lightest, other.lightest);
        sum += other.sum;
        letters += other.letters;
    }
    // No line may run through any of them, but a letter or two may stand in the white between the
    // grounds of two cells.
    bool fits(const Ground& other) const {
        constexpr int unseen = 8;
        if (letters == 0 || other.letters == 0) return true;
        return darkest > other.darkest - unseen &&
               (lightest < other.lightest + unseen ||
                sum / letters < other.sum / other.letters + unseen);
    }
};

// A level line that is drawn, or an edge of a box: `y` from the top of the page as displayed.
struct Line {
    float y = 0;
    float left = 0;
    float right = 0;
    auto operator<=>(const Line&) const = default;
};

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

    // Underlines may touch letters, and these may reach to the edge of their box.
    Ground ground_of(const PrintedLetter& letter) const {
        const auto [x, y, width, height] = letter.box;
        const bool is_level = letter.direction % 180 == 0;
        const float beside = is_level ? std::min(width / 2, 1.0F / width_) : width / 4;
        const float above = is_level ? height / 4 : std::min(height / 2, 1.0F / height_);
        Ground ground;
        for_each_pixel({x + beside, y + above, width - 2 * beside, height - 2 * above},
                       [&](std::size_t at) {
                           ground.darkest = std::min<int>(ground.darkest, shapes_[at]);
                           ground.lightest = std::max<int>(ground.lightest, shapes_[at]);
                       });
        return {ground.darkest, ground.lightest, ground.lightest, 1};
    }

    std::vector<Line> lines() const {
        const pdf::DrawnShapes shapes = pdf::read_drawn_shapes(page_);
        std::vector<Rect> boxes = shapes.rules;
        std::ranges::copy(shapes.frames, std::back_inserter(boxes));
        std::ranges::copy(shapes.grounds, std::back_inserter(boxes));
        std::vector<Line> lines;
        for (const Rect& box : boxes) {
            const NormRect place = pdf_rect_to_norm(pdf::displayed_frame(page_), box);
            for (const float y : {place.y, place.y + place.height})
                lines.push_back({y, place.x, place.x + place.width});
        }
        std::ranges::sort(lines);
        std::vector<Line> joined;
        for (const Line& line : lines) {
            // Each cell may have its own.
            const bool goes_on = !joined.empty() && line.y - joined.back().y < same_place &&
                                 line.left < joined.back().right + 2 * same_place;
            if (!goes_on) joined.push_back(line);
            joined.back().y = line.y;
            joined.back().right = std::max(joined.back().right, line.right);
        }
        return joined;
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

struct DrawnText {
    NormRect first{};  // letter
    Ground ground{};   // of all letters
    std::size_t covered = 0;
    std::size_t all = 0;
};

// By their ids: cells of one text may read as more or fewer ones than before.
using DrawnTexts = std::unordered_map<std::uint64_t, DrawnText>;

std::uint64_t whole_text(std::uint64_t id) {
    return id % pdf::next_cell_id;
}

// `own` are the edited texts: other cells of a row that one text drew are none.
DrawnTexts read_texts(const std::vector<PrintedLetter>& letters, const DrawnPage& drawn,
                      const TextIds& own) {
    DrawnTexts texts;
    for (const PrintedLetter& letter : letters) {
        const std::uint64_t id = whole_text(letter.text);
        DrawnText& text = texts.try_emplace(id, DrawnText{letter.box}).first->second;
        text.covered += own.contains(letter.text) && drawn.is_covered(letter.box);
        ++text.all;
        // Signs may lie on lines, as underscores do.
        if (letter.direction % 90 == 0 && u_isalnum(static_cast<UChar32>(letter.code)))
            text.ground.add(drawn.ground_of(letter));
    }
    return texts;
}

DrawnText joined(const DrawnTexts& texts, const TextIds& ids) {
    DrawnText all;
    TextIds known;
    for (const std::uint64_t id : ids) {
        const auto text = texts.find(whole_text(id));
        if (text == texts.end() || !known.insert(text->first).second) continue;
        all.ground.add(text->second.ground);
        all.covered += text->second.covered;
        all.all += text->second.all;
    }
    return all;
}

// The lines above and below a letter. Null where there are none.
std::array<const Line*, 2> lines_around(const std::vector<Line>& lines, const NormRect& letter) {
    std::array<const Line*, 2> found{};
    for (const Line& line : lines) {
        if (letter.x < line.left || letter.x > line.right) continue;
        const bool is_below = line.y > letter.y + letter.height / 2;
        if (!found[is_below] || !is_below) found[is_below] = &line;
    }
    return found;
}

// Whether it stands in the middle of a row that has grown or shrunk, as it did before.
bool keeps_middle(const std::vector<Line>& lines, const NormRect& letter,
                  const std::vector<Line>& new_lines, const NormRect& now) {
    const auto old_row = lines_around(lines, letter), row = lines_around(new_lines, now);
    float ways[2] = {};
    for (const int end : {0, 1}) {
        if (!old_row[end] || !row[end] ||
            std::abs(row[end]->left - old_row[end]->left) > same_place ||
            std::abs(row[end]->right - old_row[end]->right) > same_place)
            return false;
        ways[end] = row[end]->y - old_row[end]->y;
    }
    return std::abs(ways[1] - ways[0]) > same_place &&
           std::abs(now.y - letter.y - (ways[0] + ways[1]) / 2) < same_place;
}

// The first words below each line stand side by side, as the cells of a row do.
bool has_torn_row(const std::vector<Line>& lines, const std::vector<Line>& new_lines,
                  const DrawnTexts& before, const DrawnTexts& after, const TextIds& edited) {
    struct Kept {
        NormRect place;
        float way;  // downwards; unknown of what has been edited
    };
    std::vector<Kept> texts;
    for (const auto& [id, text] : before) {
        const auto now = after.find(id);
        const bool is_own = edited.contains(id);
        if (is_own ||
            (now != after.end() && !keeps_middle(lines, text.first, new_lines, now->second.first)))
            texts.push_back({text.first, is_own ? NAN : now->second.first.y - text.first.y});
    }
    std::ranges::sort(texts, {}, [](const Kept& text) { return text.place.y; });
    for (const Line& line : lines) {
        const Kept* first = nullptr;
        const auto top_of = [](const Kept& text) { return text.place.y; };
        for (auto text = std::ranges::lower_bound(texts, line.y, {}, top_of); text != texts.end();
             ++text) {
            if (first && text->place.y > first->place.y + first->place.height / 2) break;
            if (text->place.x < line.left || text->place.x > line.right) continue;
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

DrawnHarm find_drawn_harm(const ReadPage& before, const ReadPage& after,
                          const std::vector<MadeEdit>& edits, bool moves_others) {
    std::vector<TextIds> old_ids, ids;
    TextIds own, edited;
    for (const MadeEdit& made : edits) {
        old_ids.push_back(made.old_texts());
        ids.push_back(made.texts());
        for (const std::uint64_t id : ids.back())
            edited.insert(whole_text(id));
        own.insert(ids.back().begin(), ids.back().end());
    }
    std::vector<PrintedLetter> old_letters = printed_letters(before.texts);
    std::vector<PrintedLetter> letters = printed_letters(after.texts);
    NormRect part{0, 0, 1, 1};
    for (std::vector<PrintedLetter>* page : {&old_letters, &letters}) {
        if (moves_others) break;
        std::erase_if(*page, [&](const PrintedLetter& letter) {
            return !edited.contains(whole_text(letter.text));
        });
        for (const PrintedLetter& letter : *page)
            part = &letter == &old_letters.front() ? letter.box : pdf::united(part, letter.box);
    }
    const DrawnPage old_page(before, old_ids, part);
    const DrawnTexts old_texts = read_texts(old_letters, old_page, own);
    const DrawnPage page(after, ids, part);
    const DrawnTexts texts = read_texts(letters, page, own);
    DrawnHarm harm;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const DrawnText then = joined(old_texts, old_ids[i]), now = joined(texts, ids[i]);
        // All of a text may be hidden on purpose.
        const bool is_covered = now.covered > then.covered && then.covered < then.all;
        if (is_covered || (page.cuts_off(i) && !old_page.cuts_off(i))) harm.covered.push_back(i);
        if (!now.ground.fits(then.ground)) harm.parted.push_back(i);
    }
    if (!harm.parted.empty() || !moves_others) return harm;
    const bool has_parted = std::ranges::any_of(texts, [&](const auto& entry) {
        const auto old = old_texts.find(entry.first);
        return old != old_texts.end() && !edited.contains(entry.first) &&
               !entry.second.ground.fits(old->second.ground);
    });
    if (has_parted || has_torn_row(old_page.lines(), page.lines(), old_texts, texts, edited))
        harm.parted = all_of(edits);
    return harm;
}

}  // namespace orvan::edit
