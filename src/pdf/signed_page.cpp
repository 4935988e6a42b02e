#include "signed_page.h"

#include <unicode/uchar.h>

#include <algorithm>
#include <climits>
#include <cmath>
#include <functional>
#include <map>
#include <set>

#include "later_additions.h"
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

int side(double units, double scale) {
    return std::max(1, static_cast<int>(std::lround(units * scale)));
}

double scale_within(const PageSize& size, double wanted, double pixels) {
    const double area = std::max(1.0, double{size.width} * size.height);
    return std::min(wanted, std::sqrt(pixels / area));
}

Image draw_whole(PdfiumDocument& document, std::size_t page, const PageSize& size) {
    const double scale = scale_within(size, quick_scale, most_pixels);
    return draw(document, page, scale,
                PixelArea{0, 0, side(size.width, scale), side(size.height, scale)});
}

// Beyond these places.
bool differ_elsewhere(const Image& before, const Image& after, std::span<const PixelBox> places) {
    return std::ranges::any_of(pixels_in(area_of(before)), [&](const Pixel& pixel) {
        return differ_at(before, after, pixel) &&
               std::ranges::none_of(
                   places, [&](const PixelBox& box) { return box.holds(pixel.x, pixel.y); });
    });
}

// What looks draw on white paper and on black: all that they paint can be seen on one of these.
struct Looks {
    Image on_white, on_black;
};

Image paper_like(const Image& picture, std::uint8_t colour) {
    return {picture.width, picture.height, 3, Bytes(picture.pixels.size(), colour)};
}

std::uint8_t& mark_at(morvel::PartOfPage& part, const Pixel& pixel, const LaterPlace& place) {
    return colours_at(part.marks, pixel)[static_cast<std::size_t>(place.colour)];
}

// Marks what the looks paint in their places. Markers, which hide nothing, are marked faintly, and
// so is any difference where a box shows another one of its signed looks.
void mark_what_came(morvel::PartOfPage& part, const Looks& looks,
                    std::span<const LaterPlace> places, std::span<const PixelBox> boxes) {
    constexpr std::uint8_t faint = 230, darkest = 192;
    const Image white = paper_like(part.marks, 255), black = paper_like(part.marks, 0);
    for (std::size_t i = 0; i < places.size(); ++i) {
        for (const Pixel& pixel : pixels_in(boxes[i].intersected(area_of(part.marks)))) {
            const bool is_painted =
                !places[i].has_signed_look && (differ_at(white, looks.on_white, pixel) ||
                                               differ_at(black, looks.on_black, pixel));
            if (!is_painted && !differ_at(part.before, part.after, pixel)) continue;
            const bool hides = is_painted && (lightness_at(looks.on_white, pixel) < darkest ||
                                              !differ_at(looks.on_white, looks.on_black, pixel));
            std::uint8_t& mark = mark_at(part, pixel, places[i]);
            mark = std::min(mark, hides ? std::uint8_t{0} : faint);
        }
    }
}

// Of which the second touches the first from below. One mark holds both where they are as wide, and
// where there is only paper around them.
bool belong_together(const PixelBox& box, const PixelBox& row, const Image& before) {
    const int common = std::min(box.right, row.right) - std::max(box.left, row.left);
    if (common < 0) return false;
    if (2 * common > std::max(box.width(), row.width())) return true;
    const int left = std::min(box.left, row.left), right = std::max(box.right, row.right);
    return is_blank(before, {left, row.top, right, row.bottom}) &&
           is_blank(before, {left, box.top, box.left - 1, box.bottom}) &&
           is_blank(before, {box.right + 1, box.top, right, box.bottom});
}

// In boxes that hold nothing but marks and blank paper.
std::vector<PixelBox> marked_boxes(const Image& marks, const Image& before, int row_height) {
    const Image paper = paper_like(marks, 255);
    std::vector<PixelBox> boxes;
    const int width = static_cast<int>(marks.width), height = static_cast<int>(marks.height);
    for (int top = 0; top < height; top += row_height) {
        const int above = std::max(top - row_height / 2, 0);  // letters have the same rows
        const int below = std::min(top + row_height * 3 / 2, height);
        std::vector<PixelBox> row;
        for (int x = 0; x < width; ++x) {
            const auto is_marked = [&](const Pixel& pixel) {
                return differ_at(paper, marks, pixel);
            };
            if (std::ranges::none_of(pixels_in({x, above, x, below - 1}), is_marked)) continue;
            if (row.empty() || x - row.back().right > 2 * row_height)
                row.push_back({x, top, x, std::min(top + row_height, height) - 1});
            row.back().right = x;
        }
        for (PixelBox piece : row) {
            std::erase_if(boxes, [&](const PixelBox& box) {
                if (box.bottom + 1 != top || !belong_together(box, piece, before)) return false;
                piece = box.united(piece);
                return true;
            });
            boxes.push_back(piece);
        }
    }
    return boxes;
}

PixelBox moved(const PixelBox& box, const PixelArea& area) {
    return {box.left - area.left, box.top - area.top, box.right - area.left, box.bottom - area.top};
}

void remove_former(PdfiumDocument& document, std::size_t page, std::span<const LaterPlace> places,
                   bool only_silent) {
    std::set<int, std::greater<>> former;  // the last first, so that the others keep their places
    for (const LaterPlace& place : places)
        if (place.former && (place.filled.is_silent || !only_silent)) former.insert(*place.former);
    const Page loaded = former.empty() ? Page() : document.load_page(page);
    for (const int place : former)
        if (loaded) FPDFPage_RemoveAnnot(loaded.get(), place);
}

// What is printed there and may go.
void take_out_words(morvel::PartOfPage& part, const PixelBox& place) {
    for (PrintedLine& line : part.lines) {
        std::erase_if(line, [&](const PrintedLetter& letter) {
            if (!place.holds_middle_of(letter.box)) return false;
            for (Image* picture : {&part.before, &part.below})
                erase(*picture, widened(letter.box, 1));
            return true;
        });
    }
    std::erase_if(part.lines, [](const PrintedLine& line) { return line.empty(); });
}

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
    PdfiumDocument document = PdfiumDocument::load(file.bytes, file.password);
    uncrop(document, page);
    return document;
}

// Letters are placed on whole pixels: the same ones on both pages, though one was rounded.
void give_same_size(PdfiumDocument& before, PdfiumDocument& after, std::size_t page) {
    const Page former = before.load_page(page), present = after.load_page(page);
    if (!former || !present) return;
    const Rect box = displayed_frame(former).box;
    for (const Page* one : {&former, &present}) {
        FPDFPage_SetCropBox(one->get(), static_cast<float>(box.left) + rounded_away,
                            static_cast<float>(box.bottom) + rounded_away,
                            static_cast<float>(box.right) - rounded_away,
                            static_cast<float>(box.top) - rounded_away);
    }
}

// As people see it: a page may show a part of itself only.
std::vector<NormRect> within_frame(std::span<const NormRect> places, const pdfobj::PageFrame& whole,
                                   const pdfobj::PageFrame& shown) {
    std::vector<NormRect> result;
    for (const NormRect& place : places) {
        const Rect seen = norm_rect_to_pdf(whole, place).intersected(shown.box);
        if (!seen.empty()) result.push_back(pdf_rect_to_norm(shown, seen));
    }
    return result;
}

// Marks on what came later have to be told from the paper. Letters have thin edges of all colours.
bool is_pink(const Image& look) {
    constexpr int side = 6, palest = 12;  // of 255
    const PixelBox parts{0, 0, static_cast<int>(look.width) / side - 1,
                         static_cast<int>(look.height) / side - 1};
    return std::ranges::any_of(pixels_in(parts), [&](const Pixel& part) {
        const int x = part.x * side, y = part.y * side;
        int red = 0, green = 0, blue = 0;
        for (const Pixel& pixel : pixels_in({x, y, x + side - 1, y + side - 1})) {
            const std::uint8_t* colours = colours_at(look, pixel);
            red += colours[0], green += colours[1], blue += colours[2];
        }
        return std::min(red, blue) - green >= palest * side * side;
    });
}

bool takes_most_of_page(const NormRect& place) {
    const auto length = [](float begin, float size) {
        return std::clamp(begin + size, 0.0F, 1.0F) - std::clamp(begin, 0.0F, 1.0F);
    };
    return length(place.x, place.width) * length(place.y, place.height) >= 0.5F;
}

}  // namespace

SignedPages::SignedPages(const SignedStates& states)
    : states_(states),
      before_(PdfiumDocument::load(states.before.bytes, states.before.password)),
      after_(PdfiumDocument::load(states.after.bytes, states.after.password)) {}

std::vector<morvel::PageHarm> SignedPages::compare(const morvel::DrawnPage& page) {
    std::map<std::size_t, std::vector<morvel::LaterLook>> looks;
    for (const morvel::LaterLook& look : page.looks)
        looks[look.revision].push_back(look);
    std::map<std::size_t, MarkedPage> marked;
    std::vector<LaterPlace> places;
    for (const auto& [revision, brought] : looks) {
        const MarkedPage& marks = marked[revision] = mark_later_looks(
            states_.file, states_.password, states_.signed_length, page.page, brought);
        places.insert(places.end(), marks.places.begin(), marks.places.end());
    }
    if (shows_other_things(page, places)) return {{page.page, std::nullopt, Harm::Changed}};
    std::vector<morvel::PageHarm> harms;
    if (marked.empty()) return harms;
    const pdfobj::PageFrame shown = displayed_frame(after_.load_page(page.page));
    for (PdfiumDocument* document : {&before_, &after_})
        uncrop(*document, page.page);  // some viewers show all of it
    const pdfobj::PageFrame frame = displayed_frame(after_.load_page(page.page));
    const bool is_page_pink =
        is_pink(draw_whole(before_, page.page, *before_.page_size(page.page)));
    PdfiumDocument before = load_uncropped(states_.before, page.page),
                   after = load_uncropped(states_.after, page.page);
    LaterWords words(before, after, page.page);
    for (auto& [revision, marks] : marked) {
        for (LaterPlace& place : marks.places)
            place.is_prompted = words.is_prompted(place);
        harms.push_back(judge(page.page, revision, marks, places));
        harms.back().additions = words.tell(marks);
        if (std::ranges::any_of(harms.back().additions, &morvel::LaterAddition::alters_print))
            harms.back().harm = Harm::Changed;
        // Nobody foresaw what would come into a field of this size.
        if (!marks.is_clear || std::ranges::any_of(marks.places, [&](const LaterPlace& place) {
                return takes_most_of_page(pdf_rect_to_norm(frame, place.rect));
            })) {
            harms.back().harm = Harm::Changed;
        }
        harms.back().places = within_frame(harms.back().places, frame, shown);
        harms.back().is_pink = is_page_pink;
        if (harms.back().harm == Harm::None) harms.pop_back();
    }
    return harms;
}

bool SignedPages::shows_other_things(const morvel::DrawnPage& page,
                                     std::span<const LaterPlace> places) {
    const auto before = before_.page_size(page.page), after = after_.page_size(page.page);
    if (!before || !after) return before.has_value() != after.has_value();
    if (std::abs(before->width - after->width) > rounded_away ||
        std::abs(before->height - after->height) > rounded_away) {
        return true;
    }
    if (before->width != after->width || before->height != after->height)
        give_same_size(before_, after_, page.page);
    const double scale = scale_within(*before, quick_scale, most_pixels);
    const Image old_look = draw_whole(before_, page.page, *before);
    const Image new_look = draw_whole(after_, page.page, *before);
    std::vector<PixelBox> known;
    if (!places.empty()) {
        const pdfobj::PageFrame frame = displayed_frame(after_.load_page(page.page));
        for (const LaterPlace& place : places)
            known.push_back(place_of(place.rect, frame, scale));
    }
    if (!differ_elsewhere(old_look, new_look, known)) return false;
    const auto draw_anew = [&](const ShownFile& file) {
        PdfiumDocument document = PdfiumDocument::load(file.bytes, file.password);
        return draw_whole(document, page.page, *before);
    };
    for (int time = 0;
         time < most_drawings && before->width == after->width && before->height == after->height;
         ++time) {
        const Image former = draw_anew(states_.before);
        if (!differ_elsewhere(former, draw_anew(states_.after), known)) return false;
    }
    return true;
}

morvel::PageHarm SignedPages::judge(std::size_t page, std::size_t revision,
                                    const MarkedPage& marked, std::span<const LaterPlace> all) {
    constexpr double surroundings = 60;  // in points: with all words that could be read together
    constexpr double most_pixels_a_unit = 32, most_small_pixels = 2e6;
    constexpr double row_height_in_points = 4;  // of the marks on what is new
    PdfiumDocument marks = PdfiumDocument::load(marked.file);
    const auto size = before_.page_size(page);
    if (!size) throw AppError(AppError::InvalidPdf);
    const pdfobj::PageFrame frame = displayed_frame(before_.load_page(page));

    // A picture of the whole page in full size costs more than anything else.
    const double finest = std::min(finest_scale * marked.unit, most_pixels_a_unit);
    const double small_scale = scale_within(*size, finest / 4, most_small_pixels);
    const PixelArea whole{0, 0, side(size->width, small_scale), side(size->height, small_scale)};
    const Image overview = draw(marks, MarkedPage::marks, small_scale, whole);
    PixelBox found{INT_MAX, INT_MAX, -1, -1};
    for (const Pixel& pixel : pixels_in(area_of(overview))) {
        const std::uint8_t* colours = colours_at(overview, pixel);
        if (std::min({colours[0], colours[1], colours[2]}) < 255)
            found = found.united({pixel.x, pixel.y, pixel.x, pixel.y});
    }
    for (const LaterPlace& place : marked.places)
        found = found.united(place_of(place.rect, frame, small_scale));
    // Those that people do not see programs find all the same.
    PdfiumDocument written = PdfiumDocument::load(marked.file);
    print_fields(written, MarkedPage::looks);
    const auto letters_at = [&](double at) {
        std::vector<PixelBox> letters;
        for (const PrintedLine& line :
             read_lines(written, MarkedPage::looks, size->width * at, size->height * at)) {
            for (const PrintedLetter& letter : line)
                if (u_isgraph(static_cast<UChar32>(letter.code)) != 0)
                    letters.push_back(letter.box);
        }
        return letters;
    };
    for (const PixelBox& letter : letters_at(small_scale))
        found = found.united(letter);
    const int margin = static_cast<int>(surroundings / marked.unit * small_scale) + 1;
    found = widened(found, margin).intersected({0, 0, whole.width - 1, whole.height - 1});
    if (found.width() <= 0 || found.height() <= 0) return {page, revision, Harm::None};  // off it
    found.left = 0, found.right = whole.width - 1;  // rows are read from one edge to the other

    const double scale =
        std::min(finest, small_scale * std::sqrt(most_pixels / found.width() / found.height()));
    if (scale / marked.unit < coarsest_scale)
        throw std::runtime_error("the page is too large to be compared");
    const auto fine = [&](int length) {
        return static_cast<int>(std::lround(length * scale / small_scale));
    };
    const PixelArea area{fine(found.left), fine(found.top), std::max(1, fine(found.width())),
                         std::max(1, fine(found.height()))};

    morvel::PartOfPage part{.before = draw(before_, page, scale, area),
                            .after = draw(after_, page, scale, area),
                            .marks = draw(marks, MarkedPage::marks, scale, area),
                            .scale = scale / marked.unit};
    const auto read = [&](PdfiumDocument& document) {
        print_fields(document, page);
        std::vector<PrintedLine> lines =
            read_lines(document, page, size->width * scale, size->height * scale);
        for (PrintedLine& line : lines) {
            // Frames of drawings cut off what lies outside.
            std::erase_if(line, [&](const PrintedLetter& letter) {
                const PixelBox seen = moved(letter.box, area).intersected(area_of(part.before));
                return seen.width() > 0 && seen.height() > 0 && is_blank(part.before, seen);
            });
            for (PrintedLetter& letter : line) {
                letter.box = moved(letter.box, area);
                // Digits can be called anything.
                if (u_isalnum(static_cast<UChar32>(letter.code)) == 0 &&
                    read_as_seen({&letter, 1}, part.before) == unread)
                    letter.code = PrintedLetter::unknown;
            }
        }
        std::erase_if(lines, [](const PrintedLine& line) { return line.empty(); });
        return lines;
    };
    std::vector<LaterPlace> fields(all.begin(), all.end());
    for (LaterPlace& field : fields)
        field.filled.box = moved(place_of(field.rect, frame, scale), area);
    std::erase_if(fields, [](const LaterPlace& field) { return !field.former; });
    PdfiumDocument printed = load_uncropped(states_.before, page),
                   page_only = load_uncropped(states_.before, page);
    remove_former(printed, page, fields, true);
    part.lines = read(printed);
    const Image seen = part.before;
    bool has_come_out = false;
    if (!fields.empty()) {
        remove_former(page_only, page, fields, false);
        part.below = draw(page_only, page, scale, area);
        for (const LaterPlace& field : fields) {
            const bool is_own = std::ranges::find(marked.places, field.former,
                                                  &LaterPlace::former) != marked.places.end();
            if (is_own) part.fields.push_back(field.filled);
            if (field.filled.is_silent) copy_place(part.below, field.filled.box, part.before);
        }
        has_come_out = morvel::has_come_out(
            {.before = part.below, .after = part.after, .marks = part.marks, .scale = part.scale},
            seen, part.fields);
    }
    std::vector<PixelBox> places;
    for (const LaterPlace& place : marked.places) {
        places.push_back(moved(place_of(place.rect, frame, scale), area));
        if (place.is_prompted) take_out_words(part, places.back());
    }
    const Looks looks{draw(marks, MarkedPage::looks, scale, area),
                      draw(marks, MarkedPage::looks_on_black, scale, area)};
    for (const PixelBox& letter : letters_at(scale)) {
        const PixelBox box =
            moved(letter, area).intersected({0, 0, area.width - 1, area.height - 1});
        if (!is_blank(looks.on_white, box)) continue;
        const auto own = std::ranges::find_if(
            places, [&](const PixelBox& place) { return place.holds_middle_of(box); });
        const LaterPlace& place =
            marked.places[static_cast<std::size_t>(own == places.end() ? 0 : own - places.begin())];
        for (const Pixel& pixel : pixels_in(box))
            mark_at(part, pixel, place) = 0;
    }
    mark_what_came(part, looks, marked.places, places);
    std::ranges::move(scanned_words(part, places), std::back_inserter(part.lines));
    for (const Rect& note : marked.notes)
        part.notes.push_back(moved(place_of(note, frame, scale), area));
    morvel::PageHarm result{page, revision, has_come_out ? Harm::Changed : harm_done(part)};
    const double width = size->width * scale, height = size->height * scale;
    const int row_height = std::max(1, side(row_height_in_points, part.scale));
    part.before = seen;
    mark_what_came(part, looks, marked.places, places);
    for (const PixelBox& box : marked_boxes(part.marks, part.before, row_height)) {
        result.places.push_back({static_cast<float>((box.left + area.left) / width),
                                 static_cast<float>((box.top + area.top) / height),
                                 static_cast<float>(box.width() / width),
                                 static_cast<float>(box.height() / height)});
    }
    return result;
}

}  // namespace orvan::pdf
