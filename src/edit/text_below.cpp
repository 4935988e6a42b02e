/*
 * Makes way on a page for texts that have changed: lines, shapes, clips, form fields and
 * annotations around them are taken into account and get their shifts. The constructor of
 * PageMover does the planning. It describes the page as it stands, asks MovingPage for room for
 * one change after another, and throws when there is none. Only move() then applies the shifts, so
 * check_room and find_way can plan without moving anything. Lines and shapes are matched by index
 * between the page and the plan, so their order must stay the same throughout.
 */
#include <algorithm>
#include <cmath>
#include <functional>

#include "base/app_error.h"
#include "block_edit.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdf/text/paragraphs/paragraphs.h"
#include "pdf/text/setting/page_setting.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"
#include "white_space.h"

namespace orvan::edit {

namespace {

using pdf::TextKind;

constexpr const char* no_room_left =
    "There is no room left on this page for so much text, so nothing was changed. Write less, or "
    "shorten another text of the page first.";

// These are PDF operators: Do paints an image or a form, BI begins an inline image and sh fills
// with a shading.
bool is_picture(const pdfobj::PaintedShape& shape) {
    return shape.name == "Do" || shape.name == "BI" || shape.name == "sh";
}

// The answer is later compared by address with the blocks of page.reading(), so it has to point
// into that same reading. It is null when the first piece belongs to no block.
const pdf::TextBlock* text_of(const EditedPage& page, const BlockChange& change) {
    return page.read(page.text_id(change.old_block.pieces[0].text)).block;
}

// The edges do not count, so nothing is on an area without width or height.
bool is_on(Point point, const Rect& area) {
    return point.x > area.left && point.x < area.right && point.y > area.bottom &&
           point.y < area.top;
}

Point middle_of(const Rect& place) {
    return {(place.left + place.right) / 2, (place.bottom + place.top) / 2};
}

// From the top down, one for all that stands side by side.
void join_rows(std::vector<double>& lines) {
    constexpr double same_line = 2;  // points
    // The order must be from the top down, as the test below takes the lower line from the upper
    // one. Heights of 700, 699 and 650 leave 700 and 650.
    std::ranges::sort(lines, std::greater());
    const auto rest =
        std::ranges::unique(lines, [](double a, double b) { return a - b < same_line; });
    lines.erase(rest.begin(), rest.end());
}

// Numbers in the margin may count the lines of a page. Answers how far each goes up when the lines
// that stood at these heights stand at others now. Empty when they count something else.
std::vector<double> follow_lines(const pdf::TextBlock& numbers, std::vector<double> old_lines,
                                 std::vector<double> lines) {
    join_rows(old_lines);
    join_rows(lines);
    std::vector<double> ways;
    // Numbers 5 and 10 beside the rows with index 4 and 9 both give 1, so it also works when just
    // some lines are numbered.
    std::optional<std::ptrdiff_t> offset;  // of a line's number from its place
    for (const pdf::LinePlace& place : numbers.place.lines) {
        const auto line = std::ranges::find_if(old_lines, [&](double baseline) {
            return pdf::are_on_one_line(baseline, place.baseline, place.size);
        });
        const std::optional<int> number = pdf::line_number_in(numbers.runs[place.first_run]);
        // One mark that is no number, or has no line beside it, rules out the whole block.
        if (!number || line == old_lines.end()) return {};
        const std::ptrdiff_t index = line - old_lines.begin();
        // The first number is compared with itself and so sets the offset, which the others must
        // then match.
        if (offset.value_or(*number - index) != *number - index) return {};
        offset = *number - index;
        // If the second row went from 680 to 666, its number goes by -14. A number whose row no
        // longer exists stays where it is.
        ways.push_back(index < std::ssize(lines) ? lines[index] - *line : 0);
    }
    return ways;
}

// What makes way for changes of texts that run this way, and all that is drawn and lies there.
// Lengths are those of the page turned for these texts; shifts are negative downwards.
class PageMover {
  public:
    // Throws AppError when the page has no room for them.
    PageMover(EditedPage& page, std::span<const BlockChange> changes, std::uint16_t direction)
        : page_(page),
          direction_(direction),
          from_page_(pdf::turned_for_reading(direction, false)),
          to_page_(pdf::turned_for_reading(360 - direction, false)),
          paper_(from_page_.bounds(pdfobj::visible_box(page.page()))) {
        // Changes of texts that run another way are left to a mover of their own.
        for (const BlockChange& change : changes) {
            const pdf::TextBlock* block = text_of(page, change);
            if (block && block->place.direction == direction) changes_.push_back({&change, block});
        }
        // read_standing also fills lines_ and gives the changes their numbers, so it must come
        // before the changes without a number are dropped. grown() and shift_of() read that number
        // without a check.
        MovingPage moving(read_standing(), read_figures());
        std::erase_if(changes_, [](const Change& change) { return !change.number; });
        for (const Change& change : changes_) {
            const std::optional<WhiteSpace> space = moving.make_room(grown(change));
            // Nothing has been moved yet, so a page without room stays as it was.
            if (!space) throw AppError(no_room_left);
            spaces_.push_back(*space);
        }
        page_now_ = moving.page();
    }

    void move() {
        // This comes before the test, as numbers may have to follow the lines of a changed text
        // even when nothing else makes way.
        move_line_numbers();
        if (!has_moved()) return;
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const auto& [block, line] = lines_[i];
            const StandingLine& now = page_now_.lines[i];
            // Without own_shift this is the way that the text goes with all its lines, as in
            // shift_of.
            page_.move_line(*block, line, way(now.shift - now.own_shift));
        }
        // What nobody can read is seen all the same.
        const std::vector<pdfobj::PaintedText>& texts = page_.painting().texts;
        for (std::size_t i = 0; i < texts.size(); ++i) {
            // Texts that were read as part of a run are left to move_line; moving them here as
            // well would shift them twice.
            if (!page_.read(page_.text_id(i)).run && !page_.is_copy(i))
                page_.move_text(i, way(shift_at(from_page_.apply(origin_of(texts[i])))));
        }
        move_shapes();
        move_annotations();
    }

    // For the only text that has changed.
    MadeWay way_made() const {
        // There is no space when the change was dropped for want of a matching line, and then
        // changes_ is empty too.
        if (spaces_.empty()) return {};
        const WhiteSpace& space = spaces_.front();
        MadeWay made{shift_of(changes_.front())};
        // The sides of the parts cut the page into columns. Parts from 50 to 300 and from 200 to
        // 500 give columns from 50 to 200, 200 to 300 and 300 to 500, so areas never overlap.
        std::set<double> sides;
        for (const WhiteSpace::Part& part : space.parts) {
            for (const double side : {part.left, part.right})
                sides.insert(std::clamp(side, paper_.left, paper_.right));
        }
        for (auto right = sides.begin(); right != sides.end(); ++right) {
            if (right == sides.begin()) continue;
            const double left = *std::prev(right), middle = (left + *right) / 2;
            const double top = std::min(space.top_at(middle, middle), paper_.top);
            std::set<double, std::greater<>> edges{top, paper_.bottom};
            // The inner maximum keeps the upper limit from falling below the lower one, which
            // clamp does not allow.
            for (const Strip& strip : space.strips)
                edges.insert(std::clamp(strip.y, paper_.bottom, std::max(top, paper_.bottom)));
            // The edges run downwards, so the one before is the top of the area and this one its
            // bottom. Its middle tells the shift for all of it.
            for (auto edge = std::next(edges.begin()); edge != edges.end(); ++edge) {
                const Rect area{left, *edge, *right, *std::prev(edge)};
                const double shift = space.shift_at(middle_of(area).y);
                if (shift != 0 && !area.empty())
                    made.areas.push_back({to_page_.bounds(area), shift});
            }
        }
        return made;
    }

  private:
    // Both point to what the caller and the page hold, which must outlive the mover.
    struct Change {
        const BlockChange* made;
        const pdf::TextBlock* block;
        std::optional<std::size_t> number{};  // of its text on the standing page
    };

    // Lines go into lines_ and standing.lines in step. Shapes follow in the order of the painting
    // with the fields after them, so the index of a painted shape is valid in both lists.
    StandingPage read_standing() {
        StandingPage standing;
        const pdf::PageTextLayout& layout = page_.reading().blocks;
        for (std::size_t number = 0; number < layout.size(); ++number) {
            const pdf::TextBlock& block = layout[number];
            // Marks are left out because move_line_numbers takes care of them.
            if (block.place.direction != direction_ || block.place.kind == TextKind::Mark) continue;
            const auto change = std::ranges::find(changes_, &block, &Change::block);
            for (std::size_t i = 0; i < block.place.lines.size(); ++i) {
                StandingLine line = standing_line(block, i);
                line.block = number;
                // The rest of a text makes way for the part that has changed.
                if (change != changes_.end() && has_line(*change->made, line.place.bottom)) {
                    // A block may be split in two. On a page of 10 blocks, the changed lines of
                    // block 4 get number 14 and the others keep 4, which no other block can have.
                    line.block = layout.size() + number;
                    change->number = line.block;
                }
                standing.lines.push_back(line);
                lines_.emplace_back(&block, i);
            }
        }
        // The lines must be complete by now, as they decide whether a shape moves whole.
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes)
            standing.shapes.push_back(standing_shape(shape, standing.lines));
        for (const Rect& field : page_.fields()) {
            const Rect place = from_page_.bounds(field);
            standing.shapes.push_back({.place = place, .is_whole = true});
        }
        return standing;
    }

    static bool has_line(const BlockChange& change, double baseline) {
        return std::ranges::any_of(change.old_block.lines, [&](const BlockLine& line) {
            return std::abs(line.baseline - baseline) < pdf::same_place;
        });
    }

    // Frames may have round corners, but what is slanted is a drawing. Boxes to tick are as high as
    // their lines.
    StandingShape standing_shape(const pdfobj::PaintedShape& shape,
                                 const std::vector<StandingLine>& lines) const {
        // Where the clip shows nothing of the shape, the intersection has a negative side and the
        // shape's own bounds are used. Zero is allowed, or thin rules would count as unseen.
        const Rect seen = shape.bounds.intersected(shape.seen);
        const bool is_seen = seen.width() >= 0 && seen.height() >= 0;
        StandingShape standing{from_page_.bounds(is_seen ? seen : shape.bounds)};
        const Rect& place = standing.place;
        const auto is_inside = [&](const StandingLine& line) {
            return line.place.left > place.left && line.place.right < place.right &&
                   line.place.bottom > place.bottom && line.place.top < place.top;
        };
        // Only the height is compared, not how far away the line is. A shape of 10 by 10.5 is
        // square enough.
        const auto is_ticked_beside = [&](const StandingLine& line) {
            return std::abs(place.width() - place.height()) < 1 &&
                   place.bottom > line.place.bottom - 0.5 * line.size &&
                   place.top < line.place.top + 0.5 * line.size;
        };
        // Thin shapes are never whole. Pictures and boxes to tick are, and so is anything else
        // that is neither ruled nor holds a line of text. Frames around text can therefore be
        // stretched.
        standing.is_whole =
            !is_thin(place) && (is_picture(shape) || std::ranges::any_of(lines, is_ticked_beside) ||
                                (!shape.is_ruled && std::ranges::none_of(lines, is_inside)));
        return standing;
    }

    std::vector<Rect> read_figures() const {
        std::vector<Rect> figures;
        for (const pdf::TextBlock& block : page_.reading().blocks) {
            const std::optional<Rect>& figure = block.place.figure;
            // Several blocks may name the same figure, which is wanted once.
            if (figure && block.place.direction == direction_ &&
                std::ranges::find(figures, *figure) == figures.end())
                figures.push_back(*figure);
        }
        return figures;
    }

    GrownText grown(const Change& change) const {
        const BlockText& block = change.made->old_block;
        const pdf::TextPlace& place = change.block->place;
        GrownText text{.block = *change.number,
                       .kind = place.kind,
                       .size = block.size,
                       .pitch = block.pitch(),
                       .is_gone = change.made->is_gone,
                       .stays = place.figure.has_value()};
        // An entry that stays empty stands for an old line that the new text no longer has.
        text.old_lines.resize(block.lines.size());
        text.room = pdf::room_of(place).turned(block.right_to_left);
        for (const NewLine& line : change.made->lines) {
            if (line.pieces.empty()) continue;
            if (line.old_line && !line.goes_on) {
                // A line that went from 700 to 686 is entered as -14.
                text.old_lines[*line.old_line] =
                    line.baseline - block.lines[*line.old_line].baseline;
                continue;
            }
            const pdf::Edges sides =
                pdf::Edges{line.left, line.right()}.turned(block.right_to_left);
            // Lines that are new, or that go on from an old one, take room of their own: from the
            // baseline up by the height of type.
            text.new_lines.push_back({sides.left, line.baseline, sides.right,
                                      line.baseline + pdf::height_of_type * block.size});
        }
        // A text that is not gone keeps its first line, with no shift when none of the new lines
        // took its place.
        if (!text.is_gone) text.old_lines[0] = text.old_lines[0].value_or(0);
        find_edges(place, text);
        return text;
    }

    bool is_around_page(const Rect& place) const {
        // On paper of 600 by 800 this means more than 480 wide and 640 high.
        return place.width() > 0.8 * paper_.width() && place.height() > 0.8 * paper_.height();
    }

    // What stands at the edges of the page keeps its place.
    void find_edges(const pdf::TextPlace& own, GrownText& text) const {
        text.head = paper_.top;
        text.foot = own.foot;
        double left = paper_.right;
        for (const auto& [block, index] : lines_) {
            const pdf::TextKind kind = block->place.kind;
            const double baseline = block->place.lines[index].baseline;
            // For a footer, the lowest line of any other kind is the upper limit. Other texts are
            // limited by the lowest header line, and a header by the top of the paper.
            if (own.kind == TextKind::Footer ? kind != own.kind
                                             : kind == TextKind::Header && kind != own.kind)
                text.head = std::min(text.head, baseline);
            left = std::min<double>(left, block->place.lines[index].left);
        }
        if (own.kind == TextKind::Footer) text.foot = paper_.bottom;
        // A frame around the page, and what all of it stands on.
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect place = from_page_.bounds(shape.bounds);
            // It counts only when its lower edge is below the text. The foot then stays half a
            // letter size above that edge.
            if (is_around_page(place) && place.bottom < own.lines.back().baseline)
                text.foot = std::max(text.foot, place.bottom + text.size / 2);
        }
        // The margin below the text is as wide as that beside it.
        text.usual_foot = paper_.bottom + std::max(left - paper_.left, 0.0);
    }

    bool has_moved() const {
        return std::ranges::any_of(spaces_,
                                   [](const WhiteSpace& space) { return !space.strips.empty(); });
    }

    // Of the text with all its lines.
    double shift_of(const Change& change) const {
        // The line is there, as changes without a number were dropped in the constructor.
        const StandingLine& first =
            *std::ranges::find(page_now_.lines, *change.number, &StandingLine::block);
        return first.shift - first.own_shift;
    }

    // Of what lies there: with the words or the picture that it is on.
    double shift_at(Point place) const {
        // A line comes first, then a picture or other whole shape, and the white space decides
        // just for what lies on neither. Places are those before the move.
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            const StandingLine& line = page_now_.lines[i];
            if (is_on(place, line.place)) return line.shift - line.own_shift;
        }
        for (const StandingShape& shape : page_now_.shapes) {
            // A background as large as the page would otherwise give its shift to everything on
            // it.
            if (shape.is_whole && is_on(place, shape.place) && !is_around_page(shape.place))
                return shape.top_shift;
        }
        double shift = 0;
        // Each space was made after the ones before it, so the point is carried along. If the
        // first lowers something at 500 by 14, the second is asked about 486.
        for (const WhiteSpace& space : spaces_)
            shift += space.shift_of({place.x, place.y, place.x, place.y}, place.y + shift);
        return shift;
    }
    double shift_of(const Rect& place) const { return shift_at(middle_of(place)); }

    // Whose words it belongs to: it has gone with them.
    const Change* change_with(auto BlockMarks::*marks, const auto& mark) const {
        // The member pointer chooses shapes, clips or annotations, so one search serves them all.
        for (const Change& change : changes_) {
            if ((change.made->marks.*marks).contains(mark)) return &change;
        }
        return nullptr;
    }

    // It goes with the words of a changed text that it belongs to. Nothing for what stays.
    std::optional<Matrix> way_of(const StandingShape& shape, const Change* own) const {
        const Rect& place = shape.place;
        const double top = own ? shift_of(*own) : shape.top_shift;
        const double bottom = own ? top : shape.bottom_shift;
        // When the edges move differently, the shape is stretched. From 400 to 500 with a top
        // shift of 0 and a bottom shift of -20, the height becomes 120 and the factor 1.2. The
        // matrix keeps 500 and takes 400 to 380.
        const double height = place.height() + top - bottom;
        if ((top == 0 && bottom == 0) || (top != bottom && height <= 0)) return std::nullopt;
        const double factor = top == bottom ? 1 : height / place.height();
        const Matrix move{1, 0, 0, factor, 0, place.top + top - factor * place.top};
        // The stretch holds for the turned page, so the shape is turned, moved and turned back.
        return from_page_.then(move).then(to_page_);
    }

    void move_line_numbers() {
        std::vector<double> old_lines, lines;
        for (const StandingLine& line : page_now_.lines) {
            // The old rows are without new lines and the present ones without those that are gone,
            // so the two lists may differ in length.
            if (!line.is_new) old_lines.push_back(line.place.bottom);
            if (!line.is_gone) lines.push_back(line.now().bottom);
        }
        for (const pdf::TextBlock& numbers : page_.reading().blocks) {
            if (numbers.place.kind != TextKind::Mark || numbers.place.direction != direction_)
                continue;
            const std::vector<double> ways = follow_lines(numbers, old_lines, lines);
            for (std::size_t i = 0; i < ways.size(); ++i)
                page_.move_line(numbers, i, way(ways[i]));
        }
    }

    void move_shapes() {
        const pdfobj::PagePainting& painting = page_.painting();
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            const Change* own = change_with(&BlockMarks::shapes, i);
            if (const auto way = way_of(page_now_.shapes[i], own)) page_.place_shape(i, {*way});
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            const Change* own = change_with(&BlockMarks::clips, i);
            if (const auto way = way_of(standing_clip(i), own)) page_.place_clip(i, *way);
        }
    }

    // It goes with the picture that it crops, and cuts off none of the texts that it holds.
    StandingShape standing_clip(std::size_t index) const {
        const pdfobj::PagePainting& painting = page_.painting();
        const pdfobj::PaintedShape& clip = painting.clips[index];
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            // The clip takes the shifts of its picture, or the picture would slide out from under
            // it.
            const StandingShape& shape = page_now_.shapes[i];
            if (shape.is_whole && painting.shapes[i].former_clip == static_cast<int>(index))
                return shape;
        }
        // It may have a hole for words in their line.
        const bool is_form = !clip.cuts_texts && clip.seen != Rect();
        const Rect place = from_page_.bounds(is_form ? clip.seen : clip.bounds);
        const double x = middle_of(place).x;
        // Top and bottom are looked up apart, so the clip grows when only what is at its lower
        // edge moves.
        StandingShape moved{place, shift_at({x, place.top}), shift_at({x, place.bottom})};
        if (!clip.cuts_texts) return moved;
        const auto holds = [&](const StandingLine& line) {
            return !line.is_new && is_on(middle_of(line.place), place);
        };
        // These are the lowest baselines that it held before and that the new lines of the same
        // texts reach now. If they are 500 and 472, the bottom goes down by at least 28.
        double end = paper_.top, new_end = paper_.top;
        for (const StandingLine& line : page_now_.lines) {
            const auto is_of_it = [&](const StandingLine& other) {
                return other.block == line.block && holds(other);
            };
            if (line.is_new && std::ranges::any_of(page_now_.lines, is_of_it))
                new_end = std::min(new_end, line.now().bottom);
            if (line.is_gone || !holds(line)) continue;
            end = std::min(end, line.place.bottom);
            // The largest shift for the top and the smallest for the bottom keep every line inside
            // that was inside before.
            moved.top_shift = std::max(moved.top_shift, line.shift);
            moved.bottom_shift = std::min(moved.bottom_shift, line.shift);
        }
        moved.bottom_shift = std::min(moved.bottom_shift, new_end - end);
        return moved;
    }

    // This is a shift along the height of the turned page, expressed in the directions of the page
    // itself.
    Point way(double shift) const { return {to_page_.c * shift, to_page_.d * shift}; }

    Rect moved(const Rect& place, double shift) const {
        const Point by = way(shift);
        return {place.left + by.x, place.bottom + by.y, place.right + by.x, place.top + by.y};
    }

    void move_annotations() {
        for (auto& [position, annotation, place] : pdfobj::placed_annotations(page_.page())) {
            const Change* own = change_with(&BlockMarks::annotations, position);
            // An annotation whose areas were moved apart is finished; moving it again below would
            // shift it twice.
            if (own && part_areas(annotation, *own, own->made->marks.annotations.at(position)))
                continue;
            const double shift = own ? shift_of(*own) : shift_of(from_page_.bounds(place));
            if (shift == 0) continue;
            annotation.replaceKey("/Rect", pdfobj::rect_array_object(moved(place, shift)));
            pdfobj::move_points(annotation, way(shift));
        }
    }

    // Where some areas of an annotation are on the words of other texts, each goes with its own.
    bool part_areas(QPDFObjectHandle annotation, const Change& own,
                    const std::vector<bool>& are_own) const {
        std::vector<Rect> areas = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
        // The flags belong to the areas by position, so another number of areas cannot be matched.
        if (areas.size() != are_own.size()) return false;
        bool differ = false;
        for (std::size_t i = 0; i < areas.size(); ++i) {
            const double shift = are_own[i] ? shift_of(own) : shift_of(from_page_.bounds(areas[i]));
            differ |= shift != shift_of(own);
            areas[i] = moved(areas[i], shift);
        }
        // Up to here just the copies have moved. The caller still moves the annotation as a whole.
        if (!differ) return false;
        pdfobj::set_areas(annotation, areas, true);
        annotation.removeKey("/AP");  // viewers draw it along the new points
        return true;
    }

    EditedPage& page_;
    const std::uint16_t direction_;
    const Matrix from_page_;
    const Matrix to_page_;
    // It is computed with from_page_ and so has to be declared after it.
    const Rect paper_;
    std::vector<Change> changes_;
    // The first lines of the page, which were there before.
    std::vector<std::pair<const pdf::TextBlock*, std::size_t>> lines_;
    std::vector<WhiteSpace> spaces_;  // of each change
    StandingPage page_now_;
};

}  // namespace

void check_room(EditedPage& page, std::span<const BlockChange> changes) {
    const BlockChange& last = changes.back();
    const pdf::TextBlock* text = text_of(page, last);
    // There must be at least one change. The page is planned only if the last text now ends lower
    // than before, and the mover is built just for the error that it may throw.
    if (text && last.last_line() < last.old_block.lines.back().baseline)
        PageMover(page, changes, text->place.direction);
}

void make_way(EditedPage& page, std::span<const BlockChange> changes) {
    std::set<std::uint16_t> directions;
    for (const BlockChange& change : changes) {
        const pdf::TextBlock* text = text_of(page, change);
        // Each mover picks the changes of its direction from all of them, so one for each
        // direction is enough and a second would move things again.
        if (text && directions.insert(text->place.direction).second)
            PageMover(page, changes, text->place.direction).move();
    }
}

MadeWay find_way(EditedPage& page, const BlockChange& change) {
    const pdf::TextBlock* text = text_of(page, change);
    // This too throws when there is no room. A text that belongs to no block gets an empty answer.
    return text ? PageMover(page, {&change, 1}, text->place.direction).way_made() : MadeWay();
}

}  // namespace orvan::edit
