/*
 * Compares a page as it was signed with the page as it is now, and judges what each later revision
 * brought to it. SignedPages::compare() first makes sure that nothing differs outside the places
 * of the later looks. It then draws each revision's looks alone, reads the signed print once, and
 * has judge() turn both into a harm and the boxes that show it. From view_of() on, the pictures
 * share one PageView, so the same pixel is the same spot in all of them.
 */
#include "signed_page.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <map>
#include <set>

#include "altered_print.h"
#include "base/images/connected_pixels.h"
#include "ink.h"
#include "letter_shapes.h"
#include "page_objects.h"
#include "pdfobj/structure/page_frame.h"
#include "pixels.h"
#include "scanned_words.h"

namespace orvan::pdf {

namespace {

using morvel::Harm;
using morvel::PixelBox;
using morvel::PrintedLetter;
using morvel::PrintedLine;

// In pixels for a point: small print can be told apart at the finest, any change of a word at the
// quick one.
constexpr double finest_scale = 3;
constexpr double quick_scale = 1;
constexpr double coarsest_scale = 1;
constexpr double most_pixels = 24e6;

// Some programs round the size of a page when they sign it.
constexpr float rounded_away = 0.01F;

// At least 1, also for very small lengths: the result serves as a divisor in mark_what_came() and
// as the step of a loop in marked_boxes().
int side(double units, double scale) {
    return std::max(1, static_cast<int>(std::lround(units * scale)));
}

// The number of pixels grows with the square of the scale, hence the root: 12000 by 8000 points
// with 24e6 pixels allowed give sqrt(0.25) = 0.5. An area below 1 counts as 1, which keeps the
// division sound for empty pages.
double scale_within(const PageSize& size, double wanted, double pixels) {
    const double area = std::max(1.0, double{size.width} * size.height);
    return std::min(wanted, std::sqrt(pixels / area));
}

Image draw_whole(PdfiumDocument& document, std::size_t page, const PageSize& size) {
    const double scale = scale_within(size, quick_scale, most_pixels);
    return draw(document, page, scale, {0, 0, side(size.width, scale), side(size.height, scale)});
}

// Beyond these places.
bool differ_elsewhere(const Image& before, const Image& after, std::span<const PixelBox> places) {
    // Walks the area of the first picture and reads the same pixels in the second, so both must
    // have the same size. Callers draw both for the size of the signed page.
    return std::ranges::any_of(pixels_in(area_of(before)), [&](const Pixel& pixel) {
        return differ_at(before, after, pixel) &&
               std::ranges::none_of(
                   places, [&](const PixelBox& box) { return box.holds(pixel.x, pixel.y); });
    });
}

Image paper_like(const Image& picture, std::uint8_t colour) {
    return {picture.width, picture.height, 3, Bytes(picture.pixels.size(), colour)};
}

// What came to the page with one revision.
struct Arrival {
    std::size_t revision;
    // Refers to the entry in the map of compare(), which has to live as long as the arrivals.
    const MarkedPage& marked;
    LoneLooks former, present;
    Image on_black;  // all that looks paint can be seen there, or on white
};

// Nobody sees through it.
bool is_covered(const Arrival& arrival, const Pixel& pixel) {
    // Where the looks give the same colour on white and on black paper, the ground does not come
    // through. What is very dark on white counts as covered without that comparison.
    const Image &on_white = arrival.present.picture, &on_black = arrival.on_black;
    return lightness_at(on_white, pixel) < strong_step || !differ_at(on_white, on_black, pixel);
}

// Marks what the looks paint in their places, here or elsewhere. Markers, which hide nothing, are
// marked faintly, and so is any difference where a box shows another one of its signed looks.
void mark_what_came(PrintedPart& part, const PageView& view, const Arrival& arrival) {
    constexpr std::uint8_t faint = 230;
    constexpr double stripe = 0.7, gap = 1.8;  // in points: what may be there hides nothing yet
    const Image white = paper_like(part.marks, 255), black = paper_like(part.marks, 0);
    const Image &on_white = arrival.present.picture, &on_black = arrival.on_black;
    // At a scale of 2 this makes side(2.5, 2) = 5 and side(0.7, 2) = 1, so one row of pixels in
    // five is marked.
    const int stripes = side(stripe + gap, part.scale), striped = side(stripe, part.scale);
    for (const LaterPlace& place : arrival.marked.places) {
        const auto seen = [&](const Rect& rect) {
            return pixels_in(view.box_of(rect).intersected(area_of(part.marks)));
        };
        for (const Rect& painted : place.others.painted)
            for (const Pixel& pixel : seen(painted))
                mark_of(place, part.marks, pixel) = 0;
        for (const Rect& room : place.others.rooms)
            for (const Pixel& pixel : seen(room))
                if (pixel.y % stripes < striped) mark_of(place, part.marks, pixel) = 0;
        for (const Pixel& pixel : seen(place.rect)) {
            // Both papers are needed: white paint does not show on white, nor black paint on
            // black. A pixel that equals the paper in both pictures was not painted.
            const bool is_painted = !place.has_signed_look && (differ_at(white, on_white, pixel) ||
                                                               differ_at(black, on_black, pixel));
            if (!is_painted && !differ_at(part.seen, part.after, pixel)) continue;
            const bool hides = is_painted && is_covered(arrival, pixel);
            std::uint8_t& mark = mark_of(place, part.marks, pixel);
            // The lower value wins, so a faint mark from one place does not weaken a full one that
            // another place has left on the same pixel.
            mark = std::min(mark, hides ? std::uint8_t{0} : faint);
        }
    }
}

// Programs find them all the same.
void mark_unseen_letters(PrintedPart& part, const LoneLooks& looks,
                         std::span<const LaterPlace> places) {
    // Such letters are in the text of the looks while the picture shows nothing where they stand,
    // as with white on white. They have no visible strokes to mark, so the whole box is marked.
    // Spaces and control characters, which u_isgraph() rejects, are passed over.
    for (const PrintedLine& line : looks.lines) {
        for (const PrintedLetter& letter : line) {
            const PixelBox box = letter.box.intersected(area_of(part.marks));
            if (u_isgraph(static_cast<UChar32>(letter.code)) == 0 || !is_blank(looks.picture, box))
                continue;
            const auto own = std::ranges::find_if(
                places, [&](const LaterPlace& place) { return place.box.holds_middle_of(box); });
            // A letter whose middle lies in no place is marked on behalf of the first one, so
            // there must be at least one place.
            for (const Pixel& pixel : pixels_in(box))
                mark_of(own == places.end() ? places.front() : *own, part.marks, pixel) = 0;
        }
    }
}

// The ink lists hold 0 for none, 1 for new ink and this value for signed ink that has been taken
// over. marked_boxes() gives the last a box without further conditions.
constexpr std::uint8_t touched = 2;  // of signed ink

// Strokes and letters of the looks, not the ground on which they lie.
std::vector<std::uint8_t> new_ink(const PrintedPart& part, const Arrival& arrival) {
    const Image& looks = arrival.present.picture;
    const Ink ink(looks, part.scale);
    std::vector<std::uint8_t> found;
    for (const Pixel& pixel : pixels_in(area_of(looks))) {
        const std::uint8_t* mark = colours_at(part.marks, pixel);
        const bool is_unpainted = lightness_at(looks, pixel) > 255 - tint_step;
        const int step = lightness_at(part.seen, pixel) - lightness_at(part.after, pixel);
        // A mark alone is not enough, since a marker's pale ground is marked too. The pixel must
        // also be opaque or part of something thin, or the page must have become clearly lighter
        // or darker there although the looks leave the paper white.
        found.push_back(std::min(mark[0], mark[1]) < 255 &&
                        (is_covered(arrival, pixel) || ink.is_thin(pixel) ||
                         (is_unpainted && std::abs(step) > strong_step)));
    }
    return found;
}

// A signed letter, or any other piece of ink, that new ink touches may read as another one: all of
// it counts as new then, and no longer as print.
void take_touched_print(PrintedPart& part, std::vector<std::uint8_t>& ink) {
    const PixelBox area = area_of(part.seen);
    const auto index = [&](const Pixel& pixel) {
        return static_cast<std::size_t>(pixel.y) * part.seen.width +
               static_cast<std::size_t>(pixel.x);
    };
    // New ink counts as a stroke only where it also changed the lightness of the page: what is
    // laid over ink of the same lightness alters no letter.
    const PixelSums strokes(area.width(), area.height(), [&](int x, int y) {
        return ink[index({x, y})] != 0 && std::abs(lightness_at(part.seen, {x, y}) -
                                                   lightness_at(part.after, {x, y})) > strong_step;
    });
    // Both lists change together. Print that stayed in part.print would still keep marked_boxes()
    // from joining boxes across it.
    const auto take = [&](const PixelBox& box) {
        for (const Pixel& pixel : pixels_in(box.intersected(area)))
            ink[index(pixel)] = touched, part.print[index(pixel)] = 0;
    };
    // Signed print is touched when a stroke lies on it or right beside it, within one pixel.
    const auto is_touched = [&](const Pixel& pixel) {
        return part.print[index(pixel)] != 0 && strokes.around(pixel.x, pixel.y, 1).total > 0;
    };
    for (const PrintedLine& line : part.lines)
        for (const PrintedLetter& letter : line)
            if (std::ranges::any_of(pixels_in(letter.box.intersected(area)), is_touched))
                take(letter.box);
    // The letters known from the text have been dealt with, and those taken have left the print.
    // This second pass finds the ink that no letter box covers, such as words in a scan.
    for (const auto& piece : images::connected_pixels(part.print, area.width())) {
        PixelBox box{piece[0].x, piece[0].y, piece[0].x, piece[0].y};
        for (const auto& [x, y] : piece)
            box = box.united({x, y, x, y});
        // The limit matters because the whole box is taken: a ruled table can be one connected
        // piece, and a stroke on one of its lines would otherwise turn all that it encloses into
        // new ink.
        if (std::max(box.width(), box.height()) <= side(largest_letter, part.scale) &&
            std::ranges::any_of(piece, [&](const auto& at) {
                return is_touched({at.x, at.y});
            }))
            take(box);
    }
}

// In boxes that hold nothing but blank paper beside the marks. What stands closely around signed
// print and changes nothing there gets none: nobody could tell it from what is new. Where a marker
// lies on signed print, new ink has boxes of its own within the marker's.
std::vector<PixelBox> marked_boxes(PrintedPart part, const Arrival& arrival) {
    constexpr double row_in_points = 4, stroke_in_points = 1.5;
    const Image paper = paper_like(part.marks, 255);
    const int width = static_cast<int>(paper.width), height = static_cast<int>(paper.height);
    const int row_height = side(row_in_points, part.scale);
    const int stroke = side(stroke_in_points, part.scale);
    std::vector<std::uint8_t> ink = new_ink(part, arrival);
    // Has to come before the sums of print below, which must no longer count what it takes over.
    // It changes only this function's own copy of part.
    take_touched_print(part, ink);
    const auto value_at = [&](const std::vector<std::uint8_t>& values, int x, int y) {
        return values[static_cast<std::size_t>(y) * paper.width + static_cast<std::size_t>(x)];
    };
    const PixelSums print(width, height, [&](int x, int y) { return value_at(part.print, x, y); });
    const PixelSums news(width, height, [&](int x, int y) {
        return differ_at(part.seen, part.after, {x, y}, noise_step);
    });
    const auto print_in = [&](const PixelBox& box) {
        return print.within(box.left, box.top, box.right, box.bottom).total;
    };
    // Touched print is always marked. Any other marked pixel needs a change of the page within a
    // stroke's width, or no signed print within two rows of it.
    const auto is_marked = [&](const Pixel& pixel) {
        return value_at(ink, pixel.x, pixel.y) == touched ||
               (differ_at(paper, part.marks, pixel) &&
                (news.around(pixel.x, pixel.y, stroke).total > 0 ||
                 print.around(pixel.x, pixel.y, 2 * row_height).total == 0));
    };
    // Works in bands of row_height pixels. In each band, columns with a wanted pixel are gathered
    // into pieces, and each piece is then joined to the boxes that end right above it. Neither
    // step may enclose signed print that was outside before.
    const auto boxes_around = [&](const auto& is_wanted) {
        std::vector<PixelBox> boxes;
        for (int top = 0; top < height; top += row_height) {
            const int bottom = std::min(top + row_height, height) - 1;
            std::vector<PixelBox> row;
            for (int x = 0; x < width; ++x) {
                const PixelBox column{x, top, x, bottom};
                if (std::ranges::none_of(pixels_in(column), is_wanted)) continue;
                // At a scale of 3 a band is 12 pixels high, so columns up to 24 pixels apart share
                // a piece, unless there is signed print between them.
                if (row.empty() || x - row.back().right > 2 * row_height ||
                    print_in({row.back().right + 1, top, x - 1, bottom}) > 0)
                    row.push_back(column);
                row.back().right = x;
            }
            for (PixelBox piece : row) {
                // The predicate also does the joining: a box that fits is removed from the list
                // and lives on in piece, which is wider from then on and is compared with the
                // remaining boxes. Two boxes above one wide piece thus end as one.
                std::erase_if(boxes, [&](const PixelBox& box) {
                    const PixelBox both = box.united(piece);
                    // If the united box holds more print than the two parts together, there is
                    // signed print in the corners that the union adds, and they stay apart.
                    if (box.bottom + 1 != top || box.right < piece.left || piece.right < box.left ||
                        print_in(both) > print_in(box) + print_in(piece))
                        return false;
                    piece = both;
                    return true;
                });
                boxes.push_back(piece);
            }
        }
        return boxes;
    };
    std::vector<PixelBox> boxes = boxes_around(is_marked);
    std::vector<PixelBox> markers;
    std::ranges::copy_if(boxes, std::back_inserter(markers),
                         [&](const PixelBox& box) { return print_in(box) > 0; });
    if (markers.empty()) return boxes;
    // The second round looks at ink alone and leaves out the marker's ground. Only boxes that lie
    // wholly within a marker and are not equal to it are added; the others are covered by the
    // first round.
    for (const PixelBox& box : boxes_around([&](const Pixel& pixel) {
             return value_at(ink, pixel.x, pixel.y) != 0 && is_marked(pixel);
         })) {
        if (std::ranges::any_of(markers, [&](const PixelBox& marker) {
                return marker != box && marker.united(box) == marker;
            }))
            boxes.push_back(box);
    }
    return boxes;
}

void remove_former(PdfiumDocument& document, std::size_t page, std::span<const LaterPlace> places,
                   bool only_silent) {
    // A set, because several places can name the same annotation: removing its index twice would
    // take a neighbour that has moved into it.
    std::set<int, std::greater<>> former;  // the last first, so that the others keep their places
    for (const LaterPlace& place : places)
        if (place.former && (place.is_silent || !only_silent)) former.insert(*place.former);
    const Page loaded = former.empty() ? Page() : document.load_page(page);
    for (const int place : former)
        if (loaded) FPDFPage_RemoveAnnot(loaded.get(), place);
}

// Makes the page show its whole media box. The crop box is first set far too large, and the frame
// found after loading the page again is then written back as the crop box with real numbers.
void uncrop(PdfiumDocument& document, std::size_t page) {
    constexpr float far = 1e5F;
    if (const Page loaded = document.load_page(page))
        FPDFPage_SetCropBox(loaded.get(), -far, -far, far, far);
    const Page whole = document.load_page(page);  // cut to the media box
    if (!whole) return;
    const Rect box = displayed_frame(whole).box;
    FPDFPage_SetCropBox(whole.get(), static_cast<float>(box.left), static_cast<float>(box.bottom),
                        static_cast<float>(box.right), static_cast<float>(box.top));
}

PdfiumDocument load_uncropped(const ShownFile& file, std::size_t page) {
    // Loaded anew rather than taken from before_, since callers remove annotations from the result
    // and before_ has to keep them.
    PdfiumDocument document = PdfiumDocument::load(file.bytes, file.password);
    uncrop(document, page);
    return document;
}

// Letters are placed on whole pixels: the same ones on both pages, though one was rounded.
void give_same_size(PdfiumDocument& before, PdfiumDocument& after, std::size_t page) {
    const Page former = before.load_page(page), present = after.load_page(page);
    if (!former || !present) return;
    // Both pages get the signed page's box, drawn in on each side by as much as the sizes may
    // differ at most. It then also fits into the page that was rounded down and is not cut
    // differently there.
    const Rect box = displayed_frame(former).box;
    for (const Page* one : {&former, &present}) {
        FPDFPage_SetCropBox(one->get(), static_cast<float>(box.left) + rounded_away,
                            static_cast<float>(box.bottom) + rounded_away,
                            static_cast<float>(box.right) - rounded_away,
                            static_cast<float>(box.top) - rounded_away);
    }
}

// Marks on what came later have to be told from the paper. Letters have thin edges of all colours.
bool is_pink(const Image& look) {
    constexpr int side = 6, palest = 12;  // of 255
    // Only whole blocks of 6 by 6 pixels are looked at; a narrower rest at the right or the bottom
    // is left out.
    const PixelBox parts{0, 0, static_cast<int>(look.width) / side - 1,
                         static_cast<int>(look.height) / side - 1};
    return std::ranges::any_of(pixels_in(parts), [&](const Pixel& part) {
        const int x = part.x * side, y = part.y * side;
        int red = 0, green = 0, blue = 0;
        for (const Pixel& pixel : pixels_in({x, y, x + side - 1, y + side - 1})) {
            const std::uint8_t* colours = colours_at(look, pixel);
            red += colours[0], green += colours[1], blue += colours[2];
        }
        // Sums over the block are compared, so the limit is 12 * 36 = 432. Paper of (255, 240,
        // 255) gives 15 * 36 = 540 and counts; a few coloured pixels at the edge of a letter are
        // outweighed by the rest of the block.
        return std::min(red, blue) - green >= palest * side * side;
    });
}

// With all words that could be read together with what came. No rows where that lies beside the
// page.
PageView view_of(const pdfobj::PageFrame& frame, const std::map<std::size_t, MarkedPage>& marked) {
    constexpr double surroundings = 60, most_pixels_a_unit = 32;  // the first in points
    // Needs at least one entry; compare() returns before this when there is none.
    const double unit = marked.begin()->second.unit;
    // The scale is in pixels for a unit of the page, which can be several points long. With a unit
    // of 2 points, 3 pixels for a point make 6 for a unit; the cap of 32 applies from a unit of
    // about 10.7 points on.
    PageView view{frame, std::min(finest_scale * unit, most_pixels_a_unit)};
    // Each round finds the rows again, since the boxes, the letters read and the margin all depend
    // on the scale. Below coarsest_scale pixels for a point it gives up and throws.
    while (view.scale / unit >= coarsest_scale) {
        PixelBox found{INT_MAX, INT_MAX, -1, -1};
        for (const auto& [revision, marks] : marked) {
            for (const LaterPlace& place : marks.places) {
                found = found.united(view.box_of(place.rect));
                for (const auto& rects : {place.others.rooms, place.others.painted})
                    for (const Rect& rect : rects)
                        found = found.united(view.box_of(rect));
            }
            // Those that people do not see programs find all the same.
            PdfiumDocument file = PdfiumDocument::load(marks.file);
            for (const PrintedLine& line : view.read(file, MarkedPage::looks))
                for (const PrintedLetter& letter : line)
                    found = found.united(letter.box);
        }
        const int width = side(frame.width(), view.scale),
                  height = side(frame.height(), view.scale);
        found = widened(found, side(surroundings / unit, view.scale))
                    .intersected({0, 0, width - 1, height - 1});
        // The view is as wide as the page but only as high as the rows that matter, so a small
        // addition on a huge page can still be drawn finely.
        const double pixels = 1.0 * width * found.height();
        if (pixels <= most_pixels) {
            const bool is_seen = found.width() > 0 && found.height() > 0;
            // Where nothing lies on the page, the view still has one row, at the top.
            view.rows = {0, is_seen ? found.top : 0, width, is_seen ? found.height() : 1};
            return view;
        }
        // Pixels go with the square of the scale: 96e6 of them give a factor of 0.99 * 0.5 =
        // 0.495. The 0.99 keeps rounding from leaving the next round just above the limit.
        view.scale *= 0.99 * std::sqrt(most_pixels / pixels);
    }
    throw std::runtime_error("the page is too large to be compared");
}

// Judges one revision. The part comes by value because marks are painted into it and scanned words
// added to its lines, and neither may reach the next revision.
morvel::PageHarm judge(const PageView& view, const Arrival& arrival, PrintedPart part,
                       const pdfobj::PageFrame& shown) {
    const MarkedPage& marked = arrival.marked;
    part.marks = paper_like(part.seen, 255);
    std::vector<PixelBox> boxes;
    morvel::PageHarm result{.revision = arrival.revision};
    bool is_clear = true;
    for (const LaterPlace& place : marked.places) {
        boxes.push_back(place.box);
        result.additions.push_back(place.addition);
        // Nobody foresaw what would come into a field that takes most of the page.
        const Rect &page = view.frame.box, own = place.rect.intersected(page);
        // One unclear place is enough for the whole page. On a page of 600 by 800, with an area of
        // 480000, a place that covers 240000 or more of it is unclear.
        is_clear &= place.others.is_clear && (own.empty() || 2 * own.area() < page.area());
    }
    mark_what_came(part, view, arrival);
    mark_unseen_letters(part, arrival.present, marked.places);
    // The scanned words must be among the lines before alters_print() gets the part, so that they
    // are weighed like letters of the text.
    std::ranges::move(scanned_words(part, boxes), std::back_inserter(part.lines));
    // Marks that are still white all over mean that this revision left nothing to be seen or
    // found. Changed is set after Added because it is the graver finding and has to replace it.
    if (!is_blank(part.marks, area_of(part.marks))) result.harm = Harm::Added;
    if (!is_clear || alters_print(marked.places, part, arrival.former, arrival.present))
        result.harm = Harm::Changed;
    const double width = view.frame.width() * view.scale, height = view.frame.height() * view.scale;
    for (const PixelBox& box : marked_boxes(part, arrival)) {
        // Boxes count from the first row of the view, while the result is a share of the whole
        // page. With the rows starting at 300, a box at 60 on a page 2400 pixels high is at (60 +
        // 300) / 2400 = 0.15.
        const NormRect place{static_cast<float>(box.left / width),
                             static_cast<float>((box.top + view.rows.top) / height),
                             static_cast<float>(box.width() / width),
                             static_cast<float>(box.height() / height)};
        // The view shows the uncropped page, but places are reported on the page as displayed, so
        // they go through PDF coordinates. What lies wholly in the part that is cropped away is
        // dropped.
        const Rect on_page = norm_rect_to_pdf(view.frame, place).intersected(shown.box);
        if (!on_page.empty()) result.places.push_back(pdf_rect_to_norm(shown, on_page));
    }
    return result;
}

}  // namespace

// Both documents stay loaded for all calls of compare(), which changes the crop boxes in them.
SignedPages::SignedPages(const SignedStates& states)
    : states_(states),
      before_(PdfiumDocument::load(states.before.bytes, states.before.password)),
      after_(PdfiumDocument::load(states.after.bytes, states.after.password)) {}

std::vector<morvel::PageHarm> SignedPages::compare(const morvel::DrawnPage& page) {
    // Sorted by revision, so that the harms come out in that order too.
    std::map<std::size_t, std::vector<morvel::LaterLook>> looks;
    for (const morvel::LaterLook& look : page.looks)
        looks[look.revision].push_back(look);
    std::map<std::size_t, MarkedPage> marked;
    std::vector<LaterPlace> places;
    for (const auto& [revision, brought] : looks) {
        const MarkedPage& marks = marked[revision] = mark_later_looks(
            states_.file, states_.password, states_.signed_length, page.page, brought);
        // These copies have no boxes yet. shows_other_things() needs only their rects, which it
        // places at its own scale.
        places.insert(places.end(), marks.places.begin(), marks.places.end());
    }
    // What changed outside the known places belongs to no revision, so the page gets a single harm
    // without one. This runs before uncrop() and so compares the pages as they are displayed.
    if (shows_other_things(page, places)) return {{page.page, std::nullopt, Harm::Changed}};
    std::vector<morvel::PageHarm> harms;
    if (marked.empty()) return harms;
    // Taken before uncrop(), unlike the frame below: judge() needs both to turn places in the view
    // into places on the displayed page.
    const pdfobj::PageFrame shown = displayed_frame(after_.load_page(page.page));
    for (PdfiumDocument* document : {&before_, &after_})
        uncrop(*document, page.page);  // some viewers show all of it
    const pdfobj::PageFrame frame = displayed_frame(after_.load_page(page.page));
    const bool is_page_pink =
        is_pink(draw_whole(before_, page.page, *before_.page_size(page.page)));
    const PageView view = view_of(frame, marked);
    std::vector<Arrival> arrivals;
    std::vector<LaterPlace> fields;
    for (auto& [revision, marks] : marked) {
        PdfiumDocument file = PdfiumDocument::load(marks.file);
        arrivals.push_back({revision,
                            marks,
                            {view, file, MarkedPage::former_looks},
                            {view, file, MarkedPage::looks},
                            view.draw(file, MarkedPage::looks_on_black)});
        for (LaterPlace& place : marks.places) {
            // The boxes depend on the scale that view_of() has chosen. They are set in the map's
            // own entry, to which the arrival refers, so judge() sees them and the flags below.
            place.box = view.box_of(place.rect);
            place.is_silent |= only_asks(place, arrivals.back().former, view.scale / marks.unit);
            const Image& present = arrivals.back().present.picture;
            // A place that should have signs but shows nothing is treated as room where they may
            // appear: it gets stripes and its addition is called unclear.
            if (place.others.has_signs &&
                is_blank(present, place.box.intersected(area_of(present)))) {
                place.others.rooms.push_back(place.rect);
                place.addition.is_unclear = true;
            }
            // Copied last, since read_print() relies on the box and on is_silent as they have just
            // been set.
            if (place.former) fields.push_back(place);
        }
    }
    const PrintedPart print = read_print(page.page, view, marked.begin()->second.unit, fields);
    for (const Arrival& arrival : arrivals) {
        morvel::PageHarm harm = judge(view, arrival, print, shown);
        harm.page = page.page;
        for (morvel::LaterAddition& addition : harm.additions)
            addition.page = page.page;
        harm.is_pink = is_page_pink;
        if (harm.harm != Harm::None) harms.push_back(std::move(harm));
    }
    return harms;
}

// The page as it was signed and as it is now, but for what came.
PrintedPart SignedPages::read_print(std::size_t page, const PageView& view, double unit,
                                    std::span<const LaterPlace> fields) {
    // Three pictures of the signed page are kept: seen is the page as it was, below lacks the
    // former annotations of all fields, and before is like seen except that silent fields are
    // replaced by what lies below them.
    PrintedPart print{.seen = view.draw(before_, page), .after = view.draw(after_, page)};
    print.before = print.seen;
    PdfiumDocument printed = load_uncropped(states_.before, page);
    // Only silent annotations go, so their words are not read as signed print while those of other
    // fields still are.
    remove_former(printed, page, fields, true);
    print.lines = view.read(printed, page);
    for (PrintedLine& line : print.lines) {
        // Frames of drawings cut off what lies outside.
        std::erase_if(line, [&](const PrintedLetter& letter) {
            // A letter outside the rows of the view has no pixels to judge by and stays; one
            // within them is removed when its box is blank.
            const PixelBox seen = letter.box.intersected(area_of(print.before));
            return seen.width() > 0 && seen.height() > 0 && is_blank(print.before, seen);
        });
        // Codes of letters and digits are kept. Any other code is kept only if the shape in the
        // picture can be read, and becomes unknown otherwise.
        for (PrintedLetter& letter : line) {
            // Digits can be called anything.
            if (u_isalnum(static_cast<UChar32>(letter.code)) == 0 &&
                read_as_seen({&letter, 1}, print.before) == unread)
                letter.code = PrintedLetter::unknown;
        }
    }
    std::erase_if(print.lines, [](const PrintedLine& line) { return line.empty(); });
    PdfiumDocument below = load_uncropped(states_.before, page);
    remove_former(below, page, fields, false);
    print.below = view.draw(below, page);
    for (const LaterPlace& field : fields) {
        if (!field.is_silent) continue;
        for (const Pixel& pixel : pixels_in(field.box.intersected(area_of(print.below))))
            std::copy_n(colours_at(print.below, pixel), 3, colours_at(print.before, pixel));
    }
    print.scale = view.scale / unit;
    // Has to follow the copying above, or the looks of silent fields would count as signed ink.
    print.print = Ink(print.before, print.scale).print();
    return print;
}

bool SignedPages::shows_other_things(const morvel::DrawnPage& page,
                                     std::span<const LaterPlace> places) {
    const auto before = before_.page_size(page.page), after = after_.page_size(page.page);
    // A page that only one of the two states has is a change; one that both lack is none.
    if (!before || !after) return before.has_value() != after.has_value();
    if (std::abs(before->width - after->width) > rounded_away ||
        std::abs(before->height - after->height) > rounded_away) {
        return true;
    }
    if (before->width != after->width || before->height != after->height)
        give_same_size(before_, after_, page.page);
    const double scale = scale_within(*before, quick_scale, most_pixels);
    // Both are drawn for the signed page's size, so the pictures match pixel for pixel even if the
    // sizes differ by a rounding.
    const Image old_look = draw_whole(before_, page.page, *before);
    const Image new_look = draw_whole(after_, page.page, *before);
    std::vector<PixelBox> known;
    if (!places.empty()) {
        const pdfobj::PageFrame frame = displayed_frame(after_.load_page(page.page));
        for (const LaterPlace& place : places)
            known.push_back(PageView{frame, scale}.box_of(place.rect));
    }
    if (!differ_elsewhere(old_look, new_look, known)) return false;
    const auto draw_anew = [&](const ShownFile& file) {
        PdfiumDocument document = PdfiumDocument::load(file.bytes, file.password);
        return draw_whole(document, page.page, *before);
    };
    // A difference counts only if it shows in every one of these fresh drawings; a single pair
    // that agrees clears the page. Pages whose sizes differ are left out, since give_same_size()
    // has changed before_ and after_ but not the documents loaded here.
    for (int time = 0;
         time < most_drawings && before->width == after->width && before->height == after->height;
         ++time) {
        const Image former = draw_anew(states_.before);
        if (!differ_elsewhere(former, draw_anew(states_.after), known)) return false;
    }
    return true;
}

}  // namespace orvan::pdf
