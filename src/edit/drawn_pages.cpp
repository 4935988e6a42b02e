/*
 * Tells which edits have harmed the look of a page, by comparing the page before and after them.
 * find_covered_edits draws the part around the edited letters with and without them, and counts
 * the letters that hardly make a difference. find_tearing_edits pairs lines and shapes of both
 * pages, notes how far they moved and hands this to torn_places, then looks at the pictures under
 * lines that moved on them. Both switch page objects off or on before drawing, so a DrawnPart
 * shows what was active when it was built.
 */
#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <unordered_map>

#include "base/app_error.h"
#include "pdf/page_objects.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/search/line_rects.h"
#include "read_back.h"
#include "whole_page.h"

namespace orvan::edit {

namespace {

constexpr int least_contrast = 24;  // of 255 shades, that people see

// How light the pixels in a part of a page are, drawn on white paper with all of its objects that
// are active.
class DrawnPart {
  public:
    DrawnPart(const pdf::Page& page, const NormRect& part) {
        // Two pixels to a point, unless the longer side would then pass 4000 pixels. A page of 595
        // by 842 points becomes 1190 by 1684, and one of 1000 by 5000 is drawn at 0.8, as 800 by
        // 4000.
        constexpr double usual_scale = 2, longest_side = 4000;
        const double width = pdf::FPDF_GetPageWidthF(page.get());
        const double height = pdf::FPDF_GetPageHeightF(page.get());
        const double scale = std::min(usual_scale, longest_side / std::max(width, height));
        width_ = std::max(1, static_cast<int>(width * scale));
        height_ = std::max(1, static_cast<int>(height * scale));
        // pixels_of clamps to part_, so this has to hold the whole page before the wanted part can
        // be worked out. With the initial zeros, any place would shrink to the first pixel.
        part_ = {0, 0, width_ - 1, height_ - 1};
        part_ = pixels_of(part);
        const int rows = part_.bottom - part_.top + 1;
        // White first, as rendering adds only what is on the page. The bitmap works directly in
        // this buffer, with one byte to a pixel and no padding between rows.
        shades_.assign(std::size_t(part_.width()) * rows, 0xFF);
        const pdf::Bitmap bitmap(pdf::FPDFBitmap_CreateEx(part_.width(), rows, pdf::FPDFBitmap_Gray,
                                                          shades_.data(), part_.width()));
        if (!bitmap) throw AppError("Failed to render this page.");
        // The page is laid out at its full size and shifted left and up, so that the part's first
        // pixel lands at the start of the buffer. What falls outside the bitmap is cut off.
        pdf::FPDF_RenderPageBitmap(bitmap.get(), page.get(), -part_.left, -part_.top, width_,
                                   height_, 0, 0);
    }

    // Those in this place, row by row. At least one.
    Bytes shades_in(const NormRect& place) const {
        // Clamped to the part that was drawn, so a place outside it yields pixels at the nearest
        // edge and not an empty result.
        const Pixels pixels = pixels_of(place);
        Bytes shades;
        for (int y = pixels.top; y <= pixels.bottom; ++y) {
            const auto row = shades_.begin() + std::ptrdiff_t(y - part_.top) * part_.width();
            shades.insert(shades.end(), row + (pixels.left - part_.left),
                          row + (pixels.right - part_.left) + 1);
        }
        return shades;
    }

    // A little more than this place: letters are drawn from whole pixels on, and a thin one may lie
    // beside its own.
    NormRect with_edges(const NormRect& place) const {
        const float x = 1.0F / width_, y = 1.0F / height_;
        return {place.x - x, place.y - y, place.width + 2 * x, place.height + 2 * y};
    }

  private:
    // The last ones as well.
    struct Pixels {
        int left = 0, top = 0, right = 0, bottom = 0;
        int width() const { return right - left + 1; }
    };

    Pixels pixels_of(const NormRect& place) const {
        const auto pixel = [](float at, int size, int first, int last) {
            // The cast drops the fraction, and the clamp brings back what lies one too far: on a
            // whole page 1190 pixels wide, 1.0 gives 1190 and then 1189.
            return std::clamp(static_cast<int>(at * static_cast<float>(size)), first, last);
        };
        return {pixel(place.x, width_, part_.left, part_.right),
                pixel(place.y, height_, part_.top, part_.bottom),
                pixel(place.x + place.width, width_, part_.left, part_.right),
                pixel(place.y + place.height, height_, part_.top, part_.bottom)};
    }

    int width_ = 0;  // of the whole page
    int height_ = 0;
    Pixels part_;
    Bytes shades_;
};

// Around all letters of the texts.
NormRect place_of(const std::vector<PrintedLetter>& letters, const std::vector<TextIds>& texts) {
    // Empty until a first letter matches, as uniting with a default rectangle would draw that into
    // the result. With no match, the default is what the caller gets.
    std::optional<NormRect> place;
    for (const PrintedLetter& letter : letters) {
        const auto has_it = [&](const TextIds& ids) { return ids.contains(letter.text); };
        if (std::ranges::any_of(texts, has_it))
            place = place ? pdf::united(*place, letter.box) : letter.box;
    }
    return place.value_or(NormRect());
}

// The lines and boxes in a part of a page, with its edited texts and without them. Pictures are
// left out: they take long, and the words of a recognised scan may lie under its picture. All that
// lies on one is taken to be seen there.
class DrawnPage {
  public:
    DrawnPage(const ReadPage& read, const std::vector<TextIds>& edits, const NormRect& part) {
        const pdf::Page page = read.document.load_page(read.page);
        if (!page) throw AppError("That page does not exist.");
        const pdf::PageObjects all = pdf::read_page_objects(page);
        for (const pdf::DrawnObject& object : all.objects) {
            const int type = pdf::FPDFPageObj_GetType(object.handle);
            // Paths stay active and are what shapes_ will show. Other objects go off, and those
            // that are not text are remembered by their place.
            if (type == pdf::FPDF_PAGEOBJ_PATH) continue;
            pdf::FPDFPageObj_SetIsActive(object.handle, false);
            if (type == pdf::FPDF_PAGEOBJ_TEXT) continue;
            // A picture whose place can't be told counts as the whole page, so that letters near
            // it are not called covered by mistake.
            const std::optional<Rect> place = all.place_of(object);
            pictures_.push_back(place ? pdf_rect_to_norm(pdf::displayed_frame(page), *place)
                                      : NormRect{0, 0, 1, 1});
        }
        // Drawn while the texts are still off. The edited ones go on after this, so that
        // with_texts_ differs from it by their letters alone.
        shapes_.emplace(page, part);
        for (const TextIds& ids : edits) {
            bool cuts_off = false;
            for (const std::uint64_t id : ids) {
                const pdf::DrawnObject* text = all.text_with_id(id);
                if (!text) continue;
                pdf::FPDFPageObj_SetIsActive(text->handle, true);
                cuts_off |= all.is_cut_off(*text, all.seen_part_of(*text));
            }
            // One entry for each edit, even if none of its texts was found, as cuts_off is asked
            // by the edit's index.
            cuts_off_.push_back(cuts_off);
        }
        with_texts_.emplace(page, part);
    }

    // Whether a clip hides one of the texts of an edit.
    bool cuts_off(std::size_t edit) const { return cuts_off_[edit]; }

    // Whether most of a letter of the edited texts makes no difference to the page.
    bool is_covered(const NormRect& letter) const {
        const auto lies_on = [&](const NormRect& picture) { return pdf::overlap(picture, letter); };
        if (std::ranges::any_of(pictures_, lies_on)) return false;
        const NormRect around = shapes_->with_edges(letter);
        // Both drawings have the same page size and the same part, so one index means the same
        // pixel in each.
        const Bytes ground = shapes_->shades_in(around), text = with_texts_->shades_in(around);
        std::size_t seen = 0;
        for (std::size_t i = 0; i < ground.size(); ++i)
            seen += std::abs(ground[i] - text[i]) >= least_contrast;
        // In a place of 400 pixels, 50 must differ for the letter to count as seen, which is half
        // of the 100 that the thinnest letters ink. With 49 it is covered.
        return 8 * seen < ground.size();  // the thinnest letters ink a quarter of their place
    }

  private:
    std::vector<NormRect> pictures_;
    std::vector<bool> cuts_off_;
    // Optional because they can't be built before the constructor's body has switched the right
    // objects on and off.
    std::optional<DrawnPart> shapes_, with_texts_;
};

// How many letters of some texts are covered, and how many there are.
std::pair<std::size_t, std::size_t> count_covered(const std::vector<PrintedLetter>& letters,
                                                  const TextIds& texts, const DrawnPage& page) {
    std::size_t covered = 0, all = 0;
    for (const PrintedLetter& letter : letters) {
        if (!texts.contains(letter.text)) continue;
        covered += page.is_covered(letter.box);
        ++all;
    }
    return {covered, all};
}

// A page as it was and as it is, turned for texts that run one way.
class ComparedPage {
  public:
    ComparedPage(const ReadPage& before, const ReadPage& after, const std::vector<MadeEdit>& edits,
                 std::uint16_t direction)
        : before_(before),
          after_(after),
          from_page_(pdf::turned_for_reading(direction, false)),
          direction_(direction) {
        for (const MadeEdit& made : edits) {
            edited_.merge(made.old_texts());
            edited_.merge(made.texts());
        }
    }

    // To be called once on an object, as its steps add to the members. The edited lines come first
    // because pair leaves out the shapes that mark them, and frame_ must be set before add_lines
    // turns letters into places. leaves_ground switches objects of old_page off, so it runs after
    // the shapes have been read.
    bool is_torn() {
        const pdf::Page old_page = before_.document.load_page(before_.page);
        const pdf::Page page = after_.document.load_page(after_.page);
        if (!old_page || !page) throw AppError("That page does not exist.");
        frame_ = pdf::displayed_frame(page);
        for (const pdf::TextBlock& block : before_.texts) {
            if (!edited_.contains(block.id) || block.place.direction != direction_) continue;
            for (std::size_t i = 0; i < block.place.lines.size(); ++i)
                own_lines_.push_back(standing_line(block, i));
        }
        add_shapes(pdf::read_drawn_shapes(old_page).turned(from_page_),
                   pdf::read_drawn_shapes(page).turned(from_page_));
        add_lines();
        return !torn_places(standing_).empty() || leaves_ground(old_page);
    }

  private:
    // Shapes keep their sides, and those with the same ones their order. Lines below words come and
    // go with these.
    void pair(const std::vector<Rect>& old_places, const std::vector<Rect>& places, bool is_whole) {
        // Sides are rounded to whole points, so that small differences between the pages don't
        // part a pair: 72.2 and 71.9 both become 72.
        const auto by_sides = [](const std::vector<Rect>& all) {
            std::map<std::pair<long, long>, std::vector<Rect>> groups;
            for (const Rect& place : all)
                groups[{std::lround(place.left), std::lround(place.right)}].push_back(place);
            return groups;
        };
        const auto groups = by_sides(places);
        for (const auto& [sides, old] : by_sides(old_places)) {
            const auto now = groups.find(sides);
            // With unequal numbers nobody can tell which shape is gone or new, so the group is
            // left out. Two rules with tops at 500 and 300 that are now at 500 and 286 get shifts
            // of 0 and -14.
            if (now == groups.end() || now->second.size() != old.size()) continue;
            for (std::size_t i = 0; i < old.size(); ++i) {
                const Rect& place = now->second[i];
                const auto is_marked_by = [&](const StandingLine& line) {
                    return marks(old[i], line);
                };
                if (std::ranges::none_of(own_lines_, is_marked_by))
                    standing_.shapes.push_back({old[i], place.top - old[i].top,
                                                place.bottom - old[i].bottom,
                                                is_whole && !is_thin(old[i])});
            }
        }
    }

    void add_shapes(const pdf::DrawnShapes& before, const pdf::DrawnShapes& after) {
        // Each kind is paired by itself, so a rule can't be taken for a frame with the same sides.
        // Pictures and drawings may count as whole, which leaves_ground asks for.
        pair(before.rules, after.rules, false);
        pair(before.frames, after.frames, false);
        pair(before.areas, after.areas, false);
        pair(before.pictures, after.pictures, true);
        pair(before.drawings, after.drawings, true);
    }

    // Bars, lines and logos may be part of a picture that lies under the whole page. What moves on
    // that has to have one shade around it all the way.
    bool leaves_ground(const pdf::Page& page) const {
        // Undoes the turn of from_page_, as the lines and shapes are kept in reading direction but
        // the drawing shows the page as it is displayed.
        const Matrix to_page = pdf::turned_for_reading(360 - direction_, false);
        const auto on_page = [&](const Rect& place) {
            return pdf_rect_to_norm(frame_, to_page.bounds(place));
        };
        std::vector<std::pair<NormRect, NormRect>> moved;  // where it was, and all the way
        for (const StandingLine& line : standing_.lines) {
            for (const StandingShape& shape : standing_.shapes) {
                // Measured against the shape and not the page, since the old page is drawn with
                // the shape at its old place. A line that shifts by -30 on a picture that shifts
                // by -18 has a way of -12, so its place is stretched 12 downwards.
                const double way = line.shift - shape.top_shift;
                if (!shape.is_whole || std::abs(way) < 1 ||
                    line.place.intersected(shape.place).empty())
                    continue;
                Rect there = line.place;
                there.bottom += std::min(way, 0.0);
                there.top += std::max(way, 0.0);
                moved.emplace_back(on_page(line.place), on_page(there));
            }
        }
        if (moved.empty()) return false;
        const pdf::PageObjects all = pdf::read_page_objects(page);
        for (const pdf::DrawnObject& object : all.objects) {
            // Images alone stay on, because the line's own letters would make the ground under
            // them look uneven.
            if (pdf::FPDFPageObj_GetType(object.handle) != pdf::FPDF_PAGEOBJ_IMAGE)
                pdf::FPDFPageObj_SetIsActive(object.handle, false);
        }
        NormRect part = moved.front().second;
        for (const auto& [place, way] : moved)
            part = pdf::united(part, way);
        const DrawnPart pictures(page, part);
        return std::ranges::any_of(moved, [&](const auto& line) {
            Bytes before = pictures.shades_in(line.first);
            // The median shade stands for the ground, so a few odd pixels don't sway it.
            // nth_element changes the order of the pixels, which is fine because they are merely
            // counted from here on.
            const auto middle = before.begin() + std::ssize(before) / 2;
            std::ranges::nth_element(before, middle);
            const int ground = *middle;
            const auto is_plain = [&](const Bytes& shades) {
                constexpr int specks = 50;  // one of so many
                // Of 1000 pixels, 19 may differ from the ground, but not 20.
                return specks * std::ranges::count_if(shades,
                                                      [&](int shade) {
                                                          return std::abs(shade - ground) >=
                                                                 least_contrast;
                                                      }) <
                       std::ssize(shades);
            };
            // Ground that was uneven from the start tells nothing, so a line counts if it stood on
            // plain ground and its way crosses something else.
            return is_plain(before) && !is_plain(pictures.shades_in(line.second));
        });
    }

    Rect place_of(const PrintedLetter& letter) const {
        return from_page_.bounds(norm_rect_to_pdf(frame_, letter.box));
    }

    void add_lines() {
        std::unordered_map<std::uint64_t, std::vector<PrintedLetter>> letters;
        // Texts whose ids differ by a multiple of next_cell_id share a key, so a letter is still
        // found if it now belongs to another of them.
        for (const PrintedLetter& letter : printed_letters(after_.texts))
            letters[letter.text % pdf::next_cell_id].push_back(letter);
        for (std::size_t number = 0; number < before_.texts.size(); ++number) {
            const pdf::TextBlock& block = before_.texts[number];
            if (block.place.direction != direction_ || block.place.kind == pdf::TextKind::Mark)
                continue;
            const std::vector<PrintedLetter> old = printed_letters(block);
            for (std::size_t i = 0; i < block.place.lines.size(); ++i) {
                // The first letter from the line's first run on stands for the whole line. If
                // there is none, the line can't be compared and is skipped.
                const auto first = std::ranges::find_if(old, [&](const PrintedLetter& letter) {
                    return letter.run >= block.place.lines[i].first_run;
                });
                if (first == old.end()) continue;
                const auto same = letters.find(first->text % pdf::next_cell_id);
                if (same == letters.end()) continue;
                const std::optional<double> way = way_of(*first, same->second);
                // Where its own lines break is the edit's business.
                if (!way || (i > 0 && edited_.contains(first->text))) continue;
                standing_.lines.push_back(standing_line(block, i));
                standing_.lines.back().block = number;
                standing_.lines.back().shift = *way;
                // The edit may have been about a part of the text.
                if (edited_.contains(first->text)) standing_.lines.back().flows_on = false;
            }
        }
    }

    // Upwards. None when nobody can tell.
    std::optional<double> way_of(const PrintedLetter& letter,
                                 const std::vector<PrintedLetter>& now) const {
        // Looks for the same character at the same left edge and takes the nearest one, as several
        // lines may begin alike. Matches that lie 14 lower and 3 higher give 3. A letter that is
        // gone or has moved sideways gives none.
        std::optional<double> way;
        const Rect old = place_of(letter);
        for (const PrintedLetter& other : now) {
            const Rect place = place_of(other);
            if (other.code != letter.code || std::abs(place.left - old.left) > pdf::same_place)
                continue;
            const double own = place.bottom - old.bottom;
            if (!way || std::abs(own) < std::abs(*way)) way = own;
        }
        return way;
    }

    // Both pages belong to the caller and must outlive this object, which find_tearing_edits makes
    // for a single call.
    const ReadPage& before_;
    const ReadPage& after_;
    const Matrix from_page_;
    const std::uint16_t direction_;
    // Taken from the page after the edits, and used for places on both pages.
    pdfobj::PageFrame frame_;
    TextIds edited_;
    std::vector<StandingLine> own_lines_;  // of the edited texts, whose marks go with their words
    // Filled by pair and add_lines with shifts that count upwards, then read by torn_places and
    // leaves_ground.
    StandingPage standing_;
};

}  // namespace

std::vector<std::size_t> find_covered_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    // Both lists run parallel to edits, so that one index serves for all three and for cuts_off.
    std::vector<TextIds> old_ids, ids;
    for (const MadeEdit& made : edits) {
        old_ids.push_back(made.old_texts());
        ids.push_back(made.texts());
    }
    const std::vector<PrintedLetter> old_letters = printed_letters(before.texts);
    const std::vector<PrintedLetter> letters = printed_letters(after.texts);
    // One DrawnPage covers the letters of all edits, so the number of renderings doesn't grow with
    // the number of edits.
    const DrawnPage old_page(before, old_ids, place_of(old_letters, old_ids));
    const DrawnPage page(after, ids, place_of(letters, ids));
    std::vector<std::size_t> found;
    for (std::size_t i = 0; i < edits.size(); ++i) {
        const auto [were_covered, all] = count_covered(old_letters, old_ids[i], old_page);
        const std::size_t are_covered = count_covered(letters, ids[i], page).first;
        // All of a text may be hidden on purpose.
        const bool is_covered = are_covered > were_covered && were_covered < all;
        if (is_covered || (page.cuts_off(i) && !old_page.cuts_off(i))) found.push_back(i);
    }
    return found;
}

std::vector<std::size_t> find_tearing_edits(const ReadPage& before, const ReadPage& after,
                                            const std::vector<MadeEdit>& edits) {
    // Each direction in which texts of the old page run, once. A page without texts gives none and
    // is not torn.
    std::vector<std::uint16_t> directions;
    for (const pdf::TextBlock& block : before.texts) {
        if (std::ranges::find(directions, block.place.direction) == directions.end())
            directions.push_back(block.place.direction);
    }
    const bool is_torn = std::ranges::any_of(directions, [&](std::uint16_t direction) {
        return ComparedPage(before, after, edits, direction).is_torn();
    });
    // The comparison doesn't say which edit tore the page, so either all of them are named or
    // none.
    return is_torn ? all_of(edits) : std::vector<std::size_t>();
}

}  // namespace orvan::edit
