#include "white_space.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <map>
#include <numeric>

#include "pdf/text/grid/drawn_shapes.h"

namespace orvan::edit {

namespace {

using pdf::TextKind;

constexpr double unlimited = std::numeric_limits<double>::infinity();
constexpr double least_move = 0.5;  // points
constexpr double edge = pdf::thickest_rule;

// Headers, footers and numbers of lines keep their places, but for their like.
bool makes_way(TextKind kind, TextKind own) {
    constexpr TextKind fixed[] = {TextKind::Mark, TextKind::Header, TextKind::Footer};
    const bool is_fixed = std::ranges::find(fixed, kind) != std::end(fixed);
    return kind == own || (!is_fixed && own != TextKind::Footer && own != TextKind::Note);
}

// The nearest lines above and below a place, of those that reach over it, and how far they have
// gone up since.
struct Walls {
    double above = unlimited, below = unlimited;
    double above_shift = 0, below_shift = 0;
};
Walls walls_around(const StandingPage& page, const Rect& place, bool is_now) {
    Walls walls;
    for (const StandingShape& shape : page.shapes) {
        const Rect there = is_now ? shape.now() : shape.place;
        if (there.left > place.left || there.right < place.right) continue;
        for (const auto& [y, shift] :
             {std::pair(there.top, shape.top_shift), {there.bottom, shape.bottom_shift}}) {
            if (y > place.top && y - place.top < walls.above) {
                walls.above = y - place.top;
                walls.above_shift = shift;
            } else if (y < place.bottom && place.bottom - y < walls.below) {
                walls.below = place.bottom - y;
                walls.below_shift = shift;
            }
        }
    }
    return walls;
}

// The lines of the cell around a text that stands in the middle between them, and nothing else with
// it.
std::optional<Walls> centred_in(const StandingPage& page, const StandingLine& line) {
    const auto is_of_it = [&](const StandingLine& other) { return other.block == line.block; };
    if (std::ranges::count_if(page.lines, is_of_it) > 1) return std::nullopt;
    const Walls walls = walls_around(page, line.place, false);
    const Rect cell{line.place.left, line.place.bottom - walls.below, line.place.right,
                    line.place.top + walls.above};
    const auto is_in_cell = [&](const StandingLine& other) {
        return !is_of_it(other) && !other.place.intersected(cell).empty();
    };
    const bool is_in_middle = std::abs(walls.above - walls.below) < 0.5 * line.size &&
                              walls.above + walls.below > line.size &&
                              std::ranges::none_of(page.lines, is_in_cell);
    return is_in_middle ? std::optional(walls) : std::nullopt;
}

// Whether a row that got lower would have texts below its middle.
bool has_centred_row(const StandingPage& page, std::size_t text) {
    const StandingLine& own = *std::ranges::find(page.lines, text, &StandingLine::block);
    return own.rows && std::ranges::any_of(page.lines, [&](const StandingLine& line) {
               return line.block != text && line.rows == own.rows && centred_in(page, line);
           });
}

}  // namespace

double WhiteSpace::top_at(double left, double right) const {
    constexpr double along = 1;  // points
    double top = -unlimited;
    for (const Part& part : parts) {
        if (left < part.right + along && right > part.left - along) top = std::max(top, part.top);
    }
    return top;
}

double WhiteSpace::shift_of(const Rect& place, double y) const {
    return y < top_at(place.left, place.right) ? shift_at(y) : 0;
}

double WhiteSpace::shift_at(double y) const {
    double shift = 0;
    for (const Strip& strip : strips) {
        if (strip.y > y) shift -= strip.height;
    }
    return shift;
}

MovingPage::MovingPage(StandingPage page, std::vector<Rect> figures)
    : page_(std::move(page)), figures_(std::move(figures)) {
    for (const StandingShape& shape : page_.shapes) {
        const auto line = std::ranges::find_if(
            page_.lines, [&](const StandingLine& one) { return marks(shape.place, one); });
        carriers_.push_back(line == page_.lines.end() ? -1 : line - page_.lines.begin());
    }
}

// One way to open the strip, which begins as wide as the text and gets wider until the page holds
// together.
class MovingPage::Attempt {
  public:
    // Some programs write a column of cells as one text, whose lines may part.
    Attempt(const MovingPage& page, const GrownText& text, double last_line, bool parts_lines)
        : moving_(page),
          page_(page.page_),
          text_(text),
          last_line_(last_line),
          parts_lines_(parts_lines) {
        find_heads();
        find_row();
        find_things();
    }

    std::optional<WhiteSpace> run() {
        constexpr int most_tries = 30;
        std::vector<WhiteSpace::Part> parts{{std::min(own_.left, text_.room.left),
                                             std::max(own_.right, text_.room.right), unlimited}};
        for (int i = 0; i < most_tries; ++i) {
            const std::optional<WhiteSpace> space = open(parts);
            if (!space) return std::nullopt;
            const std::vector<Rect> torn = torn_places(moved(*space));
            if (torn.empty()) return space;
            parts = space->parts;
            const auto mend = [&](const Rect& place) {
                const bool has_eased = std::ranges::any_of(
                    space->strips, [&](const Strip& strip) { return is_within(strip.y, place); });
                const bool is_new = has_eased && std::ranges::find(rigid_, place) == rigid_.end();
                if (is_new) rigid_.push_back(place);
                return add(parts, place, place.top) || is_new;
            };
            if (std::ranges::count_if(torn, mend) == 0) return std::nullopt;
        }
        return std::nullopt;
    }

    StandingPage moved(const WhiteSpace& space) const {
        StandingPage page = page_;
        for (std::size_t i = 0; i < page.lines.size(); ++i) {
            if (makes_way(page.lines[i].kind, text_.kind))
                page.lines[i].shift += space.shift_of(page.lines[i].place, heads_[i]);
        }
        for (std::size_t i = 0; i < page.shapes.size(); ++i) {
            StandingShape& shape = page.shapes[i];
            if (const std::ptrdiff_t carrier = moving_.carriers_[i]; carrier >= 0) {
                shape.top_shift = shape.bottom_shift = page.lines[carrier].shift;
            } else {
                const Rect now = shape.now();
                const double top = head_of(now);
                const bool is_whole = shape.is_whole || top > now.top;
                shape.top_shift += space.shift_of(now, top);
                shape.bottom_shift += space.shift_of(now, is_whole ? top : now.bottom);
            }
        }
        return page;
    }

  private:
    // Whether there is more to move now: this as well, and all that is below it.
    static bool add(std::vector<WhiteSpace::Part>& parts, const Rect& place, double top) {
        const double end = top + edge;
        const auto holds = [&](const WhiteSpace::Part& part) {
            return part.left <= place.left && part.right >= place.right && part.top >= end;
        };
        if (std::ranges::any_of(parts, holds)) return false;
        parts.push_back({place.left, place.right, end});
        return true;
    }

    // What is drawn in a figure moves with it.
    double head_of(const Rect& place) const {
        double top = place.top;
        for (const Rect& figure : moving_.figures_) {
            if (!place.intersected(figure).empty()) top = std::max(top, figure.top);
        }
        return top;
    }

    void find_heads() {
        for (std::size_t i = 0; i < page_.lines.size(); ++i) {
            const StandingLine& line = page_.lines[i];
            const std::size_t first =
                std::ranges::find(page_.lines, line.block, &StandingLine::block) -
                page_.lines.begin();
            const bool goes_on = first < i && (!parts_lines_ || page_.lines[i - 1].flows_on ||
                                               moving_.changed_.contains(line.block));
            Rect place = line.now();
            place.top = place.bottom + 0.3 * line.size;
            heads_.push_back(!goes_on      ? head_of(place)
                             : line.is_new ? heads_[first]
                                           : heads_[i - 1]);
        }
    }

    // The text with what stands beside it: the lowest baseline of these, before and now.
    void find_row() {
        std::vector<const StandingLine*> own;
        double beside = unlimited, new_last = unlimited;
        for (const StandingLine& line : page_.lines) {
            if (line.block != text_.block) continue;
            own_ = own_ == Rect() ? line.now() : pdf::united(own_, line.now());
            if (!line.is_gone) new_last = std::min(new_last, line.now().bottom);
            if (!line.is_new) own.push_back(&line);
        }
        const std::optional<pdf::TableSpan>& rows = own.front()->rows;
        in_row_.resize(page_.lines.size());
        double next = -unlimited;  // below the text itself
        for (std::size_t i = 0; i < page_.lines.size(); ++i) {
            const StandingLine& line = page_.lines[i];
            in_row_[i] = line.block != text_.block &&
                         std::ranges::any_of(
                             own, [&](const StandingLine* one) { return share_row(*one, line); });
            const bool is_below_it = line.place.left < own_.right && line.place.right > own_.left;
            if (is_below_it && is_below(i)) next = std::max(next, line.now().top);
        }
        for (std::size_t i = 0; i < page_.lines.size(); ++i) {
            const std::optional<pdf::TableSpan>& others = page_.lines[i].rows;
            const bool ends_here = !rows || !others || others->last <= rows->last;
            const double end = in_row_[i] && ends_here ? end_of(i) : unlimited;
            if (end > next) beside = std::min(beside, end);
        }
        row_end_ = std::min(beside, last_line_);
        growth_ = row_end_ - std::min(beside, text_.stays ? last_line_ : new_last);
    }

    // The last baseline of what moves with the line.
    double end_of(std::size_t index) const {
        double end = unlimited;
        for (std::size_t i = 0; i < page_.lines.size(); ++i) {
            const bool is_of_it =
                page_.lines[i].block == page_.lines[index].block && heads_[i] == heads_[index];
            if (is_of_it && !page_.lines[i].is_gone)
                end = std::min(end, page_.lines[i].now().bottom);
        }
        return end;
    }

    bool is_below(std::size_t index) const {
        const StandingLine& line = page_.lines[index];
        const double top = heads_[index] + (pdf::height_of_type - 0.3) * line.size;
        return line.block != text_.block && !in_row_[index] && top < last_line_ + 0.1 * line.size &&
               line.now().bottom >= text_.foot && makes_way(line.kind, text_.kind);
    }
    // Some boxes end right at the baseline.
    bool is_below(double y) const { return y < row_end_ + 0.1 * text_.size && y > text_.foot; }

    // What moves as one: a line, a picture, the upper or lower edge of a frame.
    struct Thing {
        Rect place{};
        double head = 0;
        bool is_below = false;
    };
    void find_things() {
        for (std::size_t i = 0; i < page_.lines.size(); ++i) {
            if (makes_way(page_.lines[i].kind, text_.kind))
                things_.push_back({page_.lines[i].now(), heads_[i], is_below(i)});
        }
        for (std::size_t i = 0; i < page_.shapes.size(); ++i) {
            const Rect now = page_.shapes[i].now();
            if (moving_.carriers_[i] >= 0) continue;
            if (page_.shapes[i].is_whole) {
                things_.push_back({now, head_of(now), is_below(now.top)});
                continue;
            }
            for (const double y : {now.top, now.bottom})
                things_.push_back({{now.left, y, now.right, y}, y, is_below(y)});
        }
    }

    // The highest of what lies below the text. What moves takes along all that it does not leave
    // room for.
    double find_next(std::vector<WhiteSpace::Part>& parts) const {
        double next = -unlimited;
        for (bool has_more = true; has_more;) {
            has_more = false;
            const WhiteSpace space{parts};
            for (const Thing& thing : things_) {
                const Rect& place = thing.place;
                const double reach = place.bottom + (place.height() > 0 ? edge : 0);
                if (!thing.is_below || reach >= space.top_at(place.left, place.right)) continue;
                next = std::max(next, place.top);
                has_more |= add(parts, place, place.top);
            }
        }
        return next;
    }

    // How much lower the text may reach in its cell or box: one that has room for a line is filled
    // before it grows.
    double spare_room(double next) const {
        const Walls walls = walls_around(page_, {own_.left, row_end_, own_.right, own_.top}, true);
        const bool has_room = std::abs(row_end_ - walls.below - next) < edge &&
                              walls.below > walls.above + text_.size;
        if (!has_room) return spare_line();
        double least = text_.size;  // that a text leaves below itself
        for (const StandingLine& line : page_.lines) {
            const double white = walls_around(page_, line.now(), true).below;
            if (!line.is_new && white > 0.2 * line.size) least = std::min(least, white);
        }
        return walls.below - least;
    }

    // Labels on a sheet of stickers all have one height, whatever they hold: as much as the highest
    // of them there is room for on each.
    double spare_line() const {
        std::map<double, double, std::greater<>> labels;  // where they begin, and how high they are
        for (const StandingLine& line : page_.lines) {
            const bool is_in_column = std::abs(line.place.left - own_.left) < pdf::same_place;
            if (!is_in_column || line.is_new) continue;
            const auto first = std::ranges::find(page_.lines, line.block, &StandingLine::block);
            double& height = labels[std::round(first->now().top)];
            height = std::max(height, first->now().top - line.now().bottom);
        }
        constexpr std::size_t fewest = 3;
        if (labels.size() < fewest) return 0;
        const double pitch = labels.begin()->first - std::next(labels.begin())->first;
        double highest = 0, lowest = unlimited;
        for (auto label = labels.begin(); label != labels.end(); ++label) {
            const auto next = std::next(label);
            if (next != labels.end() && std::abs(label->first - next->first - pitch) > 1) return 0;
            highest = std::max(highest, label->second);
            lowest = std::min(lowest, label->second);
        }
        if (highest >= pitch || highest - lowest <= text_.size) return 0;
        return std::max(highest - (own_.top - last_line_), 0.0);
    }

    std::optional<WhiteSpace> open(std::vector<WhiteSpace::Part> parts) const {
        const double next = find_next(parts);
        WhiteSpace space{std::move(parts), between()};
        double height = growth_;
        if (text_.is_gone) height = next == -unlimited ? 0 : next - own_.top;
        if (height > 0) height = std::max(height - spare_room(next), 0.0);
        for (const Strip& strip : space.strips)
            height -= strip.height;
        if (std::abs(height) < least_move && space.strips.empty()) return space;
        const double y = std::max(next, text_.foot);
        space.strips.push_back(
            {y + std::min(edge, (row_end_ + 0.25 * text_.size - y) / 2), height});
        if (!fit(space)) return std::nullopt;
        double all = 0;
        for (const Strip& strip : space.strips)
            all += strip.height;
        space.strips.push_back({text_.foot, -all});
        return space;
    }

    // Where lines of the text itself have parted, what stands beside them does so, too.
    std::vector<Strip> between() const {
        std::vector<Strip> strips;
        double before = 0;
        for (const StandingLine& line : page_.lines) {
            if (line.block != text_.block || line.is_new) continue;
            if (line.own_shift != before) {
                strips.push_back({line.now().top - line.own_shift, before - line.own_shift});
                before = line.own_shift;
            }
        }
        return strips;
    }

    // A full page runs one line longer. What is still lacking comes from the gaps between its
    // texts, and only then these go down as far as they may.
    bool fit(WhiteSpace& space) const {
        double end = unlimited, former = last_line_;
        for (const StandingLine& line : page_.lines) {
            if (line.block == text_.block && !line.is_gone) end = std::min(end, line.now().bottom);
        }
        for (const auto& [place, head, is_below] : things_) {
            if (!is_below || place.bottom < text_.foot) continue;
            end = std::min(end, place.bottom + space.shift_of(place, head));
            former = std::min(former, place.bottom);
        }
        if (end >= former) return true;
        double foot = std::max(std::min(former - text_.pitch, text_.usual_foot),
                               text_.foot + 0.5 * text_.size);
        // Notes at the foot of the page stand on it, and grow upwards.
        if (text_.kind == TextKind::Footer) foot = former;
        if (end < foot) end += ease_gaps(space, foot - end);
        return end > (text_.kind == TextKind::Footer ? foot : text_.foot) - least_move;
    }

    static double gap_above(const Rect& band) { return band.top + edge / 2; }
    static bool is_within(double y, const Rect& place) {
        return y > place.bottom && y < place.top + edge;
    }
    // All that stands there, from the top down.
    std::vector<Rect> find_bands(const WhiteSpace& space) const {
        std::vector<Rect> all, bands;
        if (text_.kind == TextKind::Footer) all.push_back({0, text_.head, 0, text_.head});
        for (const auto& [place, head, is_below] : things_) {
            // The white above the first text is the page's margin, also on a ground of its own.
            const double top = place.top + (place.height() > 0 ? 0 : edge);
            if (place.bottom < space.top_at(place.left, place.right) && place.bottom > text_.foot &&
                top <= text_.head)
                all.push_back(place);
        }
        std::ranges::sort(all, std::greater(), &Rect::top);
        for (const Rect& band : all) {
            if (!bands.empty() && band.top >= bands.back().bottom) {
                bands.back().bottom = std::min(bands.back().bottom, band.bottom);
            } else {
                bands.push_back(band);
            }
        }
        return bands;
    }

    // All gaps give the same part of what they have, so that nobody can tell which paragraph has
    // grown: but for those that hold something together.
    double ease_gaps(WhiteSpace& space, double lacking) const {
        const std::vector<Rect> bands = find_bands(space);
        std::vector<double> gaps(bands.size());
        const double least = text_.pitch - 0.45 * text_.size;
        for (std::size_t i = 1; i < bands.size(); ++i) {
            const auto is_in = std::bind_front(is_within, gap_above(bands[i]));
            if (std::ranges::any_of(rigid_, is_in)) continue;
            gaps[i] = std::max(bands[i - 1].bottom - bands[i].top - least, 0.0);
        }
        const double all = std::accumulate(gaps.begin(), gaps.end(), 0.0);
        const double part = lacking / std::max(all, lacking);
        for (std::size_t i = 1; i < bands.size(); ++i) {
            if (gaps[i] > 0) space.strips.push_back({gap_above(bands[i]), -part * gaps[i]});
        }
        return part * all;
    }

    const MovingPage& moving_;
    const StandingPage& page_;
    const GrownText& text_;
    const double last_line_;  // of the text, before
    const bool parts_lines_;
    Rect own_{};
    std::vector<double> heads_;  // of each line: where what moves with it begins
    std::vector<bool> in_row_;   // of the text
    std::vector<Thing> things_{};
    double row_end_ = 0;
    double growth_ = 0;          // downwards
    std::vector<Rect> rigid_{};  // where the page tore when its gaps gave way
};

// Answers its last baseline so far.
double MovingPage::set_lines(const GrownText& text) {
    std::vector<StandingLine>& lines = page_.lines;
    const auto begin = std::ranges::find(lines, text.block, &StandingLine::block);
    const auto end = std::find_if(
        begin, lines.end(), [&](const StandingLine& line) { return line.block != text.block; });
    const double last_line = std::prev(end)->now().bottom;
    StandingLine next = *begin;
    for (auto line = begin; line != end; ++line) {
        const std::size_t index = line - begin;
        const std::optional<double> shift =
            index < text.old_lines.size() ? text.old_lines[index] : std::nullopt;
        line->own_shift = shift.value_or(0);
        line->shift += line->own_shift;
        line->is_gone = !shift;
    }
    next.is_new = true;
    for (const Rect& place : text.new_lines) {
        next.place = place;
        lines.push_back(next);
    }
    return last_line;
}

// Texts in the middle of a cell that has got higher or lower, where nothing else shares their line.
void MovingPage::centre_cells() {
    StandingPage centred = page_;
    for (StandingLine& line : centred.lines) {
        const auto is_beside = [&](const StandingLine& other) {
            return other.block != line.block && share_row(line, other);
        };
        if (changed_.contains(line.block) || std::ranges::any_of(page_.lines, is_beside)) continue;
        const std::optional<Walls> walls = centred_in(page_, line);
        if (walls && walls->above_shift != walls->below_shift && line.shift == walls->above_shift)
            line.shift = (walls->above_shift + walls->below_shift) / 2;
    }
    if (torn_places(centred).empty()) page_ = std::move(centred);
}

std::optional<WhiteSpace> MovingPage::make_room(const GrownText& text) {
    const bool has_old_lines =
        std::ranges::all_of(text.old_lines, [](const auto& shift) { return shift == 0.0; });
    if (has_old_lines && text.new_lines.empty()) return WhiteSpace();
    const bool keeps_height =
        text.new_lines.empty() && !text.is_gone && has_centred_row(page_, text.block);
    const double last_line = set_lines(text);
    changed_.insert(text.block);
    if (keeps_height) return WhiteSpace();
    for (const bool parts_lines : {false, true}) {
        Attempt attempt(*this, text, last_line, parts_lines);
        if (const std::optional<WhiteSpace> space = attempt.run()) {
            page_ = attempt.moved(*space);
            centre_cells();
            return space;
        }
    }
    if (!text.new_lines.empty()) return std::nullopt;
    return WhiteSpace();  // what has got shorter can leave its room free
}

}  // namespace orvan::edit
