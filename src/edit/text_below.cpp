#include "text_below.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>

#include "base/app_error.h"
#include "pdf/text/grid/column_rows.h"
#include "pdf/text/grid/drawn_shapes.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"
#include "printed_forms.h"

namespace orvan::edit {

namespace {

constexpr const char* no_room_left =
    "There is no room left on this page for so much text, so nothing was changed. Write less, or "
    "shorten another text of the page first.";
constexpr const char* no_room_below =
    "There is no room below this text for another line, so nothing was changed. Write fewer "
    "letters.";
constexpr double least_shift = 0.5;  // points
constexpr double unlimited = std::numeric_limits<double>::infinity();

bool is_picture(const pdfobj::PaintedShape& shape) {
    return shape.name == "Do" || shape.name == "BI" || shape.name == "sh";
}

// All lengths are those of the page turned for the block; shifts are negative downwards.
class Column {
  public:
    Column(EditedPage& page, const BlockChange& change)
        : page_(page),
          change_(change),
          block_(change.old_block),
          blocks_(page.reading().blocks),
          own_(page.read(page.text_id(block_.pieces[0].text)).block),
          old_end_(block_.lines.back().baseline),
          new_end_(change.last_line),
          paper_(block_.from_page.bounds(pdfobj::visible_box(page.page()))) {
        if (!own_) return;
        column_ = pdf::rows_of_column(blocks_, static_cast<std::size_t>(own_ - blocks_.data()));
        lowest_beside_ = lowest_beside();
        std::vector<double> shifts = is_footer() ? std::vector<double>(column_.rows.size())
                                                 : column_.shifts(end_of_row(old_end_), new_end());
        // Notes at the foot of the page stand on it, and grow upwards.
        if (is_footer()) std::fill_n(shifts.begin(), column_.own + 1, -growth_of_row());
        for (std::size_t row = 0; row < column_.rows.size(); ++row)
            steps_.push_back({end_above(row), shifts[row], column_.rows[row].reach});
        // What is drawn around the last text grows as well.
        end_of_block_ = {foot_of_row(), is_footer() ? 0 : growth_of_row(), reach_of_row()};
        if (column_.own + 1 == column_.rows.size()) steps_.push_back(end_of_block_);
    }

    void move(TakenRoom& taken) {
        if (!own_) return;
        if (is_footer()) {
            check_room_above();
        } else {
            make_room(taken);
        }
        if (!moves()) {
            // Only its own ground may have to grow.
            if (std::abs(new_end_ - old_end_) < least_shift) return;
            for (Step& step : steps_)
                step.shift = 0;
        }
        for (std::size_t row = 0; row < column_.rows.size(); ++row) {
            for (const std::size_t block : column_.rows[row].blocks)
                page_.move_block(blocks_[block], block_.page_shift(0, steps_[row].shift));
        }
        move_shapes();
        move_annotations();
    }

    std::vector<MovedPart> parts_below() {
        if (!own_ || is_footer()) return {};
        TakenRoom taken;
        make_room(taken);
        std::vector<MovedPart> parts;
        for (std::size_t row = column_.own + 1; row < steps_.size(); ++row)
            parts.push_back({steps_[row].top, steps_[row].shift - own_step().shift});
        return parts;
    }

    // Everything that moves below the block, on the page.
    std::optional<Rect> area_below() const {
        if (!own_ || is_footer() || !moves()) return std::nullopt;
        const double top = steps_[column_.own + 1].top;
        if (own_->place.foot >= top) return std::nullopt;
        const Edges& reach = steps_.back().reach;
        return block_.to_page.bounds({std::max(reach.left, paper_.left), own_->place.foot,
                                      std::min(reach.right, paper_.right), top});
    }

  private:
    static constexpr double edge = 1;  // points around the rules of a table
    // A cell's border may be two lines. Its place is that of the lower one.
    static constexpr double border = pdf::thickest_rule + edge;

    // What has its upper edge at or below `top` moves by this much.
    struct Step {
        double top = 0;
        double shift = 0;
        Edges reach{};  // as far as drawings belong to it
    };

    double new_end() const {
        const std::vector<pdf::ColumnRow>& rows = column_.rows;
        const std::size_t own = column_.own;
        if (!change_.is_gone || own + 1 == rows.size()) return end_of_row(new_end_);
        return old_end_ + rows[own].top - rows[own + 1].top;
    }

    // Of the block's row, when the block itself ends there.
    double end_of_row(double end) const { return std::min(end, lowest_beside_); }
    double growth_of_row() const { return end_of_row(new_end_) - end_of_row(old_end_); }

    // What stands beside the block may have more lines, and its cell may be high enough for more:
    // one that reaches over several rows often is. Others grow by whole lines, or not at all.
    double lowest_beside() const {
        const std::optional<pdf::TableCell>& own = own_->place.in_table;
        const std::optional<Rect>& cell = own_->place.cell;
        if (!own) return unlimited;
        double lowest = unlimited;
        bool is_last = true;  // with nothing below it in its cell
        for (const pdf::TextBlock& other : blocks_) {
            const std::optional<pdf::TableCell>& place = other.place.in_table;
            const double end = other.place.lines.back().baseline;
            if (&other == own_) continue;
            const Edges edges = pdf::edges_of(other.place.lines);
            is_last &= other.place.cell != cell || end > old_end_ ||
                       edges.right < block_.edges().left || edges.left > block_.edges().right;
            if (place && place->rows.meets(own->rows) && place->rows.last <= own->rows.last)
                lowest = std::min(lowest, end);
        }
        if (!cell || !is_last || new_end_ > old_end_) return lowest;
        const double foot = cell->bottom + below_last_line();
        const bool has_room = new_end_ > foot || own->rows.first != own->rows.last;
        return has_room ? std::min(lowest, foot) : lowest;
    }

    // How far a ground or a cell reaches at least below its last baseline.
    double below_last_line() const {
        const double size = block_.size;
        if (!own_->place.cell) return 0.75 * size;
        const double above =
            own_->place.cell->top - block_.lines[0].baseline - pdf::height_of_type * size;
        return std::clamp(above, 0.0, 0.5 * size) + pdf::depth_of_type * size;
    }

    bool is_footer() const { return own_->place.kind == pdf::TextKind::Footer; }
    const Step& own_step() const { return steps_[column_.own]; }

    // Of the cells beside the block as well.
    Edges reach_of_row() const {
        const std::vector<pdf::ColumnRow>& rows = column_.rows;
        std::size_t row = column_.own;
        while (own_->place.cell && row > 0 && rows[row].depth >= rows[column_.own].depth)
            --row;
        return steps_[row].reach;
    }

    double foot_of_row() const {
        if (own_->place.cell) return own_->place.cell->bottom + border;
        return old_end_ - below_letters();
    }

    const pdf::TextPlace& first_place(std::size_t row) const {
        return blocks_[column_.rows[row].blocks.front()].place;
    }
    const pdf::LinePlace& first_line(std::size_t row) const {
        return first_place(row).lines.front();
    }

    // Where that ends which the row follows: the one above it, or all columns above it.
    double end_above(std::size_t row) const {
        if (row == 0) return is_footer() ? end_of_text() - below_letters() : unlimited;
        const std::vector<pdf::ColumnRow>& rows = column_.rows;
        // The first one in its column begins as high as the others do.
        if (rows[row - 1].depth < rows[row].depth) return steps_[row - 1].top;
        double end = unlimited;
        std::size_t above = row;
        do {
            --above;
            for (const std::size_t block : rows[above].blocks) {
                // Some reach down beside the row, or are notes in the margin.
                const pdf::TextPlace& place = blocks_[block].place;
                const double its_end = end_of(place, row);
                const bool is_note = place.kind == pdf::TextKind::Note;
                // The text may begin beside the last row of a table.
                const double overlap = place.cell ? 1.2 * first_line(row).size : least_shift;
                if (!is_note && its_end > rows[row].top - overlap) end = std::min(end, its_end);
            }
        } while (above > 0 && rows[above].depth > rows[row].depth);
        return std::min(end, steps_[row - 1].top);
    }

    // The line below the last cells of a table belongs to these.
    double end_of(const pdf::TextPlace& place, std::size_t next) const {
        const std::optional<Rect>& cell = place.cell;
        const std::optional<Rect>& below = first_place(next).cell;
        if (!cell || cell == below) return place.lines.back().baseline - below_letters();
        const bool is_shared = below && std::abs(below->top - cell->bottom) < border;
        return cell->bottom + (is_shared ? border : -border);
    }

    double below_letters() const { return 0.25 * block_.size; }

    // Of what stands above the notes at the foot of the page.
    double end_of_text() const {
        double end = paper_.top;
        for (const pdf::TextBlock& block : blocks_) {
            const double last = block.place.lines.back().baseline;
            if (block.place.direction == own_->place.direction && last > column_.rows[0].top)
                end = std::min(end, last);
        }
        return end;
    }

    bool moves() const {
        return std::ranges::any_of(
            steps_, [](const Step& step) { return std::abs(step.shift) >= least_shift; });
    }

    void check_room_above() const {
        const double gap = end_of_text() - column_.rows[0].top - steps_[0].shift;
        if (steps_[0].shift > least_shift && gap < 2 * block_.size) throw AppError(no_room_left);
    }

    // A full page runs one line longer. What is still lacking comes from all gaps between the
    // paragraphs of the column alike: so nobody can tell which one has grown. Only then the text
    // goes down as far as it may.
    void make_room(TakenRoom& taken) {
        const std::size_t last = column_.rows.size() - 1;
        const bool is_own = last == column_.own;
        const double growth = is_own ? growth_of_row() : steps_[last].shift;
        if (growth > -least_shift) return;
        // Other edits may have taken room before.
        const double line = is_own ? old_end_ : column_.rows[last].bottom;
        const Point way = page_.way_of(first_line(last));
        const double moved = block_.from_page.b * way.x + block_.from_page.d * way.y;
        const double new_line = line + moved + growth;
        const double lacking = std::min(usual_foot(line), line) - new_line;
        if (lacking <= 0) return;
        std::vector<double> gaps;
        for (std::size_t row = 0; row <= last; ++row)
            gaps.push_back(spare_above(row, taken));
        const auto add_up = [](const std::vector<double>& all) {
            return std::accumulate(all.begin(), all.end(), 0.0);
        };
        // Where the text below stands lower for other reasons, nothing else has to move.
        std::vector<double> empty_lines(gaps.size());
        for (std::size_t row = column_.own + 1; row <= last; ++row)
            empty_lines[row] = std::max(gaps[row] - 2 * block_.pitch(), 0.0);
        if (add_up(empty_lines) >= lacking) gaps = std::move(empty_lines);
        const double sum = add_up(gaps);
        if (new_line + sum < std::min<double>(own_->place.foot, line)) throw AppError(no_room_left);
        if (sum == 0) return;
        const double part = std::min(lacking / sum, 1.0);
        double eased = 0;
        for (std::size_t row = 0; row < steps_.size(); ++row) {
            if (row <= last) {
                taken[&first_line(row)] += part * gaps[row];
                eased += part * gaps[row];
            }
            steps_[row].shift += eased;
        }
    }

    // The margin below the text is as wide as that beside it, or a line less.
    double usual_foot(double last_line) const {
        double left = unlimited;
        for (const pdf::TextBlock& block : blocks_)
            left = std::min(left, pdf::edges_of(block.place.lines).left);
        const double margin = std::max(left - paper_.left, 0.0);
        const double end = std::min(last_line - block_.pitch(), paper_.bottom + margin);
        return std::max(end, own_->place.foot + 0.5 * block_.size);
    }

    // How much closer the row may come to what is above it, and still be seen to begin anew. Tables
    // keep their heights.
    double spare_above(std::size_t row, const TakenRoom& taken) const {
        const bool is_table = row > 0 && first_place(row).kind == pdf::TextKind::Cell &&
                              first_place(row - 1).kind == pdf::TextKind::Cell;
        if (row == 0 || is_table) return 0;
        const double above = column_.rows[row - 1].bottom;
        double top = column_.rows[row].top;
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect place = block_.from_page.bounds(shape.bounds);
            if (place.top < above && is_in_reach(place, steps_[row]))
                top = std::max(top, place.top);
        }
        const double size = block_.size;
        const double between_lines = block_.pitch() - 0.75 * size;
        const auto former = taken.find(&first_line(row));
        const double given = former == taken.end() ? 0 : former->second;
        return std::max(above - top - between_lines - 0.3 * size - given, 0.0);
    }

    static bool is_in_reach(const Rect& place, const Step& step) {
        const double middle = (place.left + place.right) / 2;
        return middle > step.reach.left && middle < step.reach.right;
    }

    // Of what is drawn or lies on the page. A rule between two rows begins the lower one.
    double shift_of(const Rect& place) const {
        return shift_at(std::max((place.bottom + place.top) / 2, place.top - edge), place);
    }

    // What a text stands on goes with it: that of several with the first.
    std::optional<double> shift_of_text_on(const Rect& ground) const {
        for (std::size_t row = 0; row < column_.rows.size(); ++row) {
            for (const std::size_t block : column_.rows[row].blocks) {
                const pdf::LinePlace& line = blocks_[block].place.lines.front();
                const double middle = line.baseline + pdf::middle_of_type * line.size;
                const bool is_on_it = line.left > ground.left && line.right < ground.right &&
                                      middle < ground.top && middle > ground.bottom;
                if (is_on_it) return steps_[row].shift;
            }
        }
        return std::nullopt;
    }

    // Some programs draw the marks in front of items.
    std::optional<std::size_t> line_behind(const Rect& mark) const {
        const double y = (mark.bottom + mark.top) / 2;
        const double size = block_.size;
        for (std::size_t i = 0; i < change_.line_shifts.size(); ++i) {
            const BlockLine& line = block_.lines[i];
            if (y > line.baseline && y < line.baseline + size && mark.right < line.left + edge &&
                mark.left > line.left - 3 * size && mark.width() < size && mark.height() < size)
                return i;
        }
        return std::nullopt;
    }

    double shift_at(double y, const Rect& place) const {
        if (!is_footer() && y < own_->place.foot) return 0;
        if (const auto line = line_behind(place))
            return own_step().shift + change_.line_shifts[*line];
        const bool ends_table =
            own_->place.cell && y <= end_of_block_.top &&
            y > std::max(steps_[column_.own + 1].top, end_of_block_.top - 2 * border);
        if (ends_table && is_in_reach(place, end_of_block_))
            return std::min(own_step().shift + end_of_block_.shift, steps_[column_.own + 1].shift);
        const auto step = std::find_if(steps_.rbegin(), steps_.rend(), [&](const Step& s) {
            return y <= s.top && is_in_reach(place, s);
        });
        return step == steps_.rend() ? 0 : step->shift;
    }

    // A mark to black out a part of a picture has to stay on it, wherever the text beside goes.
    Rect picture_under(const Rect& mark) const {
        const Point middle{(mark.left + mark.right) / 2, (mark.bottom + mark.top) / 2};
        std::optional<Rect> found;
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect& place = shape.bounds;
            const bool is_under = place.left < middle.x && place.right > middle.x &&
                                  place.bottom < middle.y && place.top > middle.y;
            if (is_under && is_picture(shape) && (!found || place.width() < found->width()))
                found = place;
        }
        return found.value_or(mark);
    }

    // Where the place ends: with the block's row when it ends below the letters of that.
    double end_of(const Rect& place) const {
        const double row_end = own_->place.cell ? end_of_block_.top : steps_[column_.own + 1].top;
        return place.bottom < old_end_ ? std::min(place.bottom, row_end) : place.bottom;
    }

    // What is cut off at the end of the page's text must not hide what has moved there.
    bool cuts_off_rows(const Rect& place) const {
        return place.top > old_end_ && place.bottom < old_end_ &&
               shift_at(end_of(place), place) < 0;
    }

    bool is_around(const Rect& place) const {
        const auto [left, right] = block_.edges();
        return place.left < left + edge && place.right > right - edge;
    }

    // Frames and backgrounds grow with what they hold, and so do the lines that make a frame. Those
    // of the whole page do not.
    bool holds_text(const Rect& place) const {
        constexpr double most_of_page = 0.85;
        const double end = steps_[column_.own + 1].top;
        const bool is_side = place.width() < 2 * edge && is_in_reach(place, end_of_block_);
        const bool is_of_row = own_->place.cell || own_->place.in_table;
        return (is_around(place) || is_side || is_of_row) && place.top > end_of_block_.top &&
               place.bottom < end_of_block_.top &&
               place.bottom > std::min<double>(own_->place.foot, end) &&
               (is_side || place.height() < most_of_page * paper_.height());
    }

    // `grows`: its lower edge moves with what stands there.
    std::optional<Matrix> new_place(const Rect& place, bool grows) const {
        const double top = shift_of_text_on(place).value_or(shift_of(place));
        double bottom = grows ? shift_at(end_of(place), place) : top;
        // Where the texts beside it have more lines, nothing below makes way.
        if (grows && is_around(place)) {
            const double below = std::min(old_end_ - place.bottom, below_last_line());
            bottom = std::min(bottom, new_end_ - below - place.bottom);
        }
        const double height = place.height() + top - bottom;
        if ((top == 0 && bottom == 0) || (top != bottom && height <= 0)) return std::nullopt;
        const double factor = top == bottom ? 1 : height / place.height();
        const Matrix move{1, 0, 0, factor, 0, place.top + top - factor * place.top};
        return block_.from_page.then(move).then(block_.to_page);
    }

    // What went with the block's words goes with the block.
    void move_shapes() {
        const pdfobj::PagePainting& painting = page_.painting();
        const Point shift = block_.page_shift(0, own_step().shift);
        const Matrix own_way{1, 0, 0, 1, shift.x, shift.y};
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            const pdfobj::PaintedShape& shape = painting.shapes[i];
            const Rect bounds = block_.from_page.bounds(shape.bounds);
            const auto place = change_.marks.shapes.contains(i)
                                   ? own_way
                                   : new_place(bounds, !is_picture(shape) && holds_text(bounds));
            if (place) page_.place_shape(i, {*place});
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            const Rect bounds = block_.from_page.bounds(painting.clips[i].bounds);
            const bool cuts_off = painting.clips[i].cuts_texts && cuts_off_rows(bounds);
            const auto place = change_.marks.clips.contains(i)
                                   ? own_way
                                   : new_place(bounds, holds_text(bounds) || cuts_off);
            if (place) page_.place_clip(i, *place);
        }
    }

    // How far each area of one on the block's words goes: those on other paragraphs go with these.
    std::vector<double> shifts_of_areas(QPDFObjectHandle annotation,
                                        const std::vector<bool>& own) const {
        std::vector<double> shifts(own.size(), own_step().shift);
        const std::vector<Rect> areas = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
        for (std::size_t i = 0; i < areas.size() && areas.size() == own.size(); ++i) {
            if (!own[i]) shifts[i] = shift_of(block_.from_page.bounds(areas[i]));
        }
        return shifts;
    }

    void move_areas(QPDFObjectHandle annotation, const std::vector<double>& shifts) const {
        std::vector<Rect> areas = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
        for (std::size_t i = 0; i < areas.size(); ++i)
            areas[i] = moved(areas[i], block_.page_shift(0, shifts[i]));
        pdfobj::set_areas(annotation, areas, true);
        annotation.removeKey("/AP");  // viewers draw it along the new points
    }

    static Rect moved(const Rect& place, Point by) {
        return {place.left + by.x, place.bottom + by.y, place.right + by.x, place.top + by.y};
    }

    void move_annotations() {
        for (auto& [position, annotation, place] : pdfobj::placed_annotations(page_.page())) {
            const auto own = change_.marks.annotations.find(position);
            const bool is_mark = annotation.getKey("/Subtype").isNameAndEquals("/Redact");
            const Rect mover = block_.from_page.bounds(is_mark ? picture_under(place) : place);
            const std::vector<double> shifts = own == change_.marks.annotations.end()
                                                   ? std::vector{shift_of(mover)}
                                                   : shifts_of_areas(annotation, own->second);
            if (std::ranges::adjacent_find(shifts, std::not_equal_to()) != shifts.end()) {
                move_areas(annotation, shifts);
            } else if (shifts[0] != 0) {
                const Point by = block_.page_shift(0, shifts[0]);
                annotation.replaceKey("/Rect", pdfobj::rect_array_object(moved(place, by)));
                pdfobj::move_points(annotation, by);
            }
        }
    }

    EditedPage& page_;
    const BlockChange& change_;
    const BlockText& block_;
    const pdf::PageTextLayout& blocks_;
    const pdf::TextBlock* own_;  // none for a block that was empty
    const double old_end_;       // the last baseline of the block
    const double new_end_;
    double lowest_beside_ = unlimited;
    pdf::ColumnRows column_;
    std::vector<Step> steps_;  // one for each row, from the top down, and one below the block
    Step end_of_block_;        // with the lines below its cell
    const Rect paper_;
};

// An edit may be about some of a block's texts only: the other lines stand where it would grow.
bool is_part_of_block(const EditedPage& page, const BlockText& block) {
    const pdf::TextBlock* whole = page.read(page.text_id(block.pieces[0].text)).block;
    return whole && whole->place.lines.size() != block.lines.size();
}

// A drawing stays whole, whatever its words become. In forms nothing makes way for words, but only
// for lines that people type.
bool keeps_rows(const EditedPage& page, const BlockChange& change) {
    return change.old_block.place.figure || is_part_of_block(page, change.old_block) ||
           (!change.has_typed_line && is_form(page));
}

// New lines need room where nothing stands, is drawn or is filled in.
void check_free_room(const EditedPage& page, const BlockChange& change) {
    const BlockText& block = change.old_block;
    const double size = block.size;
    const double old_end = block.lines.back().baseline - 0.25 * size;
    const Edges own = block.edges();
    const Rect added{own.left, change.last_line - 0.25 * size, own.right, old_end};
    if (added.height() < least_shift) return;
    const auto is_free = [&](const Rect& place) {
        const Rect shared = place.intersected(added);
        return shared.left > shared.right || shared.bottom > shared.top || shared == added;
    };
    std::vector<Rect> others;
    for (const pdf::TextBlock& other : page.reading().blocks) {
        for (const pdf::LinePlace& line : other.place.lines) {
            if (other.place.direction == block.place.direction)
                others.push_back(
                    {line.left, line.baseline, line.right, line.baseline + 0.5 * line.size});
        }
    }
    for (const Rect& field : fields_on(page))
        others.push_back(block.from_page.bounds(field));
    for (const pdfobj::PaintedShape& shape : page.painting().shapes) {
        if (!shape.clips) others.push_back(block.from_page.bounds(shape.bounds));
    }
    if (!std::ranges::all_of(others, is_free)) throw AppError(no_room_below);
}

}  // namespace

void make_way(EditedPage& page, const BlockChange& change, TakenRoom& taken) {
    if (keeps_rows(page, change)) return check_free_room(page, change);
    Column(page, change).move(taken);
}

std::vector<MovedPart> parts_below(EditedPage& page, const BlockChange& change) {
    if (keeps_rows(page, change)) {
        check_free_room(page, change);
        return {};
    }
    return Column(page, change).parts_below();
}

std::optional<Rect> area_below(EditedPage& page, const BlockText& block) {
    if (is_part_of_block(page, block)) return std::nullopt;
    BlockChange change;
    change.old_block = block;
    change.last_line = block.lines.back().baseline - block.pitch();
    return Column(page, change).area_below();
}

}  // namespace orvan::edit
