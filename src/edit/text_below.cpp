#include "text_below.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <numeric>
#include <set>
#include <span>

#include "base/app_error.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::edit {

namespace {

constexpr const char* no_room_left =
    "There is no room left on this page for so much text, so nothing was changed. Write less, or "
    "shorten another text of the page first.";
constexpr const char* no_room_below =
    "There is no room below this text for another line, so nothing was changed. Write fewer "
    "letters.";
constexpr double edge = 1;  // points around lines and frames

bool is_picture(const pdfobj::PaintedShape& shape) {
    return shape.name == "Do" || shape.name == "BI" || shape.name == "sh";
}

const pdf::TextBlock* text_of(const EditedPage& page, const BlockChange& change) {
    return page.read(page.text_id(change.old_block.pieces[0].text)).block;
}

// An edit may be about some of a block's texts only: the other lines stand where it would grow.
bool is_part_of_block(const EditedPage& page, const BlockChange& change) {
    const pdf::TextBlock* whole = text_of(page, change);
    return whole && whole->place.lines.size() != change.old_block.lines.size();
}

// What people fill in stands beside the lines of a printed form, or below. It has more fields than
// paragraphs.
bool is_form(const EditedPage& page) {
    const auto paragraphs = std::ranges::count_if(page.reading().blocks, [](const auto& block) {
        return std::ranges::any_of(block.place.lines, &pdf::LinePlace::flows_on);
    });
    return std::ssize(page.fields()) > paragraphs;
}

// A drawing stays whole, whatever its words become. In forms nothing makes way for words, but only
// for lines that people type.
bool keeps_rows(const EditedPage& page, const BlockChange& change) {
    return change.old_block.place.figure || is_part_of_block(page, change) ||
           (!change.has_typed_line() && is_form(page));
}

Point middle_of(const Rect& place) {
    return {(place.left + place.right) / 2, (place.bottom + place.top) / 2};
}

bool is_on(Point point, const Rect& area) {
    return point.x > area.left && point.x < area.right && point.y > area.bottom &&
           point.y < area.top;
}

// What makes way for changes of texts of one zone, and all that is drawn and lies there. Lengths
// are those of the page turned for these texts; shifts are negative downwards.
class MovedPage {
  public:
    // Throws AppError when the page has no room for them.
    MovedPage(EditedPage& page, std::span<const BlockChange> changes, const TextZone& zone)
        : page_(page),
          from_page_(pdf::turned_for_reading(zone.direction, false)),
          to_page_(pdf::turned_for_reading(360 - zone.direction, false)),
          paper_(from_page_.bounds(pdfobj::visible_box(page.page()))),
          parts_(page.reading().blocks, zone) {
        for (const BlockChange& change : changes) {
            const pdf::TextBlock* block = text_of(page, change);
            if (!block || zone_of(block->place) != zone) continue;
            PagePart& text = *parts_.find(*block);
            changes_.push_back({&change, &text});
            text.line_shifts = change.line_shifts();
            foot_ = std::min<double>(foot_, block->place.foot);
            const std::vector<PagePart*> below = rows_below(text);
            const double growth = change.is_gone && !below.empty()
                                      ? text.place.top - below.front()->place.top
                                      : change.last_line() - change.old_block.lines.back().baseline;
            if (!keeps_rows(page, change)) text.growth = growth;
        }
        find_boxes();
        parts_.settle();
        for (const pdf::TextBlock& block : page.reading().blocks) {
            const double last = block.place.lines.back().baseline;
            if (block.place.direction == zone.direction && last > parts_.page().place.top)
                head_ = std::min(head_, last);
        }
        for (const auto& [change, text] : changes_)
            make_room(*text, change->old_block);
    }

    void move() {
        const auto has_moved = [](const PagePart* text) {
            return text->shift != 0 || text->end_shift != 0;
        };
        if (std::ranges::none_of(parts_.texts(), has_moved)) return;
        for (const pdf::TextBlock& block : page_.reading().blocks)
            page_.move_block(block, way(parts_.shift_of(block)));
        move_shapes();
        move_annotations();
    }

    // For the only text that has changed.
    MadeWay way_made() const {
        MadeWay made{changes_.front().text->shift};
        const Rect seen{paper_.left, foot_, paper_.right, std::min(head_, paper_.top)};
        for (const auto& [place, shift, is_changed] : parts_.areas()) {
            const Rect area = place.intersected(seen);
            if (shift != 0 && !is_changed && !area.empty())
                made.areas.push_back({to_page_.bounds(area), shift});
        }
        return made;
    }

  private:
    struct Change {
        const BlockChange* made;
        PagePart* text;
    };

    // Frames and grounds side by side, and the texts in them.
    struct Box {
        double top = 0, bottom = 0;
        std::set<PagePart*> texts{};

        double end_shift() const {
            const auto now = [](const PagePart* text) { return text->last_line + text->end_shift; };
            return now(*std::ranges::min_element(texts, {}, now)) -
                   (*std::ranges::min_element(texts, {}, &PagePart::last_line))->last_line;
        }
    };

    Box* box_at(const Rect& place) {
        const auto box = std::ranges::find_if(boxes_, [&](const Box& one) {
            return std::abs(one.top - place.top) < edge &&
                   std::abs(one.bottom - place.bottom) < edge;
        });
        return box == boxes_.end() ? nullptr : &*box;
    }

    // The white between texts and the lower edge of their box belongs to them, unless there is room
    // for another line. What touches something below is no box, but a cell.
    void find_boxes() {
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect place = from_page_.bounds(shape.bounds);
            if (is_picture(shape) || shape.name == "n" || place.bottom < foot_) continue;
            const std::vector<PagePart*> texts = texts_on(place);
            const auto is_cell = [](PagePart* text) { return text->text->place.cell.has_value(); };
            const auto touches = [&](const pdfobj::PaintedShape& other) {
                const Rect below = from_page_.bounds(other.bounds);
                return std::abs(below.top - place.bottom) < 2 * edge && below.left < place.right &&
                       below.right > place.left;
            };
            if (texts.empty() || std::ranges::any_of(texts, is_cell) ||
                std::ranges::any_of(page_.painting().shapes, touches))
                continue;
            if (!box_at(place)) boxes_.push_back({place.top, place.bottom});
            box_at(place)->texts.insert(texts.begin(), texts.end());
        }
        std::ranges::sort(boxes_, {}, [](const Box& box) { return box.top - box.bottom; });
        std::erase_if(boxes_, [](const Box& box) {
            double above = 1e6, white = 1e6;
            for (const PagePart* text : box.texts) {
                above = std::min(above, box.top - text->place.top);
                white = std::min(white, text->last_line - box.bottom);
            }
            const double size = (*box.texts.begin())->text->place.lines.front().size;
            if (white > above + size) return true;
            for (PagePart* text : box.texts)
                text->last_line -= white;
            return false;
        });
    }

    const PagePart& last_below(const PagePart& text) const {
        const std::vector<PagePart*> below = rows_below(text);
        return below.empty() ? parts_.page() : *below.back();
    }

    // A full page runs one line longer. What is still lacking comes from the gaps of the column,
    // and then from those of the columns around it. Only then the text goes down as far as it may.
    void make_room(const PagePart& own, const BlockText& block) {
        const PagePart& page = parts_.page();
        const bool is_at_head = head_ - page.place.top - page.shift < 2 * block.size;
        if (page.shift > 0 && is_at_head) throw AppError(no_room_left);
        const PagePart& last = last_below(own);
        const double line = last.place.bottom;
        const auto lacking_to = [&](double foot) {
            return std::min(foot, line) - line - last.end_shift;
        };
        // The margin below the text is as wide as that beside it, or a line less.
        const double margin = std::max(page.place.left - paper_.left, 0.0);
        const double usual_foot = std::max(std::min(line - block.pitch(), paper_.bottom + margin),
                                           foot_ + 0.5 * block.size);
        for (PagePart* column = own.around; column; column = column->around) {
            const double lacking = lacking_to(usual_foot);
            if (lacking > 0 && !column->has_columns) ease_gaps(*column, own, lacking, block);
        }
        if (lacking_to(foot_) > 0) throw AppError(no_room_left);
    }

    // All give the same part of what they have: so nobody can tell which paragraph has grown.
    void ease_gaps(PagePart& column, const PagePart& own, double lacking, const BlockText& block) {
        std::vector<double> gaps(column.parts.size()), empty_lines(gaps);
        for (std::size_t i = 1; i < gaps.size(); ++i) {
            gaps[i] = spare_below(column.parts[i - 1], column.parts[i], block);
            // Where the text below stands lower for other reasons, nothing else has to move.
            if (column.parts[i].place.top < own.place.top)
                empty_lines[i] = std::max(gaps[i] - 2 * block.pitch(), 0.0);
        }
        const auto add_up = [](const std::vector<double>& all) {
            return std::accumulate(all.begin(), all.end(), 0.0);
        };
        if (add_up(empty_lines) >= lacking) gaps = std::move(empty_lines);
        const double part = lacking / std::max(add_up(gaps), lacking);
        for (std::size_t i = 1; i < gaps.size(); ++i)
            column.parts[i].room_given += part * gaps[i];
        parts_.settle();
    }

    // How much closer the next row may come, and still be seen to begin anew. Tables keep their
    // heights.
    double spare_below(const PagePart& above, const PagePart& row, const BlockText& block) const {
        if (above.first_text().place.kind == pdf::TextKind::Cell) return 0;
        double top = row.place.top;
        for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
            const Rect place = from_page_.bounds(shape.bounds);
            const double x = middle_of(place).x;
            if (place.top < above.place.bottom && x > row.place.left && x < row.place.right)
                top = std::max(top, place.top);
        }
        const double least = block.pitch() - 0.45 * block.size;
        return std::max(above.place.bottom - top - least - row.room_given, 0.0);
    }

    double shift_at(Point place) const {
        return place.y < foot_ || place.y > head_ ? 0 : parts_.shift_at(place);
    }

    // Of what is drawn or lies on the page. A rule between two rows begins the lower one.
    double shift_of(const Rect& place) const {
        const auto [x, y] = middle_of(place);
        return shift_at({x, std::max(y, place.top - edge)});
    }

    // From the top down.
    std::vector<PagePart*> texts_on(const Rect& ground) const {
        std::vector<PagePart*> texts;
        std::ranges::copy_if(parts_.texts(), std::back_inserter(texts), [&](const PagePart* text) {
            const Rect shared = text->place.intersected(ground);
            return shared.width() > text->place.width() - edge &&
                   shared.height() > text->place.height() - edge;
        });
        return texts;
    }

    // Whose words it belongs to: it has gone with them.
    const Change* change_with(auto BlockMarks::*marks, const auto& mark) const {
        for (const Change& change : changes_) {
            if ((change.made->marks.*marks).contains(mark)) return &change;
        }
        return nullptr;
    }

    // Frames and grounds grow with what they hold, and so do the lines that make a frame or a
    // table.
    std::optional<Matrix> new_place(const pdfobj::PaintedShape& shape, const Change* own) {
        // What gives shapes their form goes with these. It may have a hole for words in their line.
        const bool is_form = shape.name == "n" && !shape.cuts_texts && shape.seen != Rect();
        const Rect place = from_page_.bounds(is_form ? shape.seen : shape.bounds);
        const double x = middle_of(place).x;
        // What a text stands on goes with it: that of several with the first.
        const std::vector<PagePart*> texts = texts_on(place);
        const PagePart* text = own ? own->text : texts.empty() ? nullptr : texts.front();
        double top = text ? text->shift : shift_of(place);
        double bottom = shift_at({x, place.bottom});
        const auto line_shift = [&](double y) {
            return y < foot_ || y > head_ ? std::nullopt : parts_.line_shift({x, y});
        };
        const auto line_above = line_shift(place.top), line_below = line_shift(place.bottom);
        const bool grows = text || place.width() < 2 * edge || (shape.cuts_texts && bottom < 0);
        if (own || is_picture(shape)) {
            bottom = top;
        } else if (line_above || line_below) {
            top = line_above.value_or(shift_at({x, place.top}));
            bottom = line_below.value_or(bottom);
        } else if (const Box* box = box_at(place)) {
            bottom = box->end_shift();
        } else if (!grows) {
            bottom = top;
        }
        if (shape.cuts_texts && text && !own) {  // none of them may get cut off
            top = (*std::ranges::max_element(texts, {}, &PagePart::shift))->shift;
            bottom = std::min(bottom, Box{.texts = {texts.begin(), texts.end()}}.end_shift());
        }
        const double height = place.height() + top - bottom;
        if ((top == 0 && bottom == 0) || (top != bottom && height <= 0)) return std::nullopt;
        const double factor = top == bottom ? 1 : height / place.height();
        const Matrix move{1, 0, 0, factor, 0, place.top + top - factor * place.top};
        return from_page_.then(move).then(to_page_);
    }

    void move_shapes() {
        const pdfobj::PagePainting& painting = page_.painting();
        for (std::size_t i = 0; i < painting.shapes.size(); ++i) {
            const Change* own = change_with(&BlockMarks::shapes, i);
            if (const auto place = new_place(painting.shapes[i], own))
                page_.place_shape(i, {*place});
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            const Change* own = change_with(&BlockMarks::clips, i);
            if (const auto place = new_place(painting.clips[i], own)) page_.place_clip(i, *place);
        }
    }

    Point way(double shift) const { return {to_page_.c * shift, to_page_.d * shift}; }

    Rect moved(const Rect& place, double shift) const {
        const Point by = way(shift);
        return {place.left + by.x, place.bottom + by.y, place.right + by.x, place.top + by.y};
    }

    void move_annotations() {
        for (auto& [position, annotation, place] : pdfobj::placed_annotations(page_.page())) {
            const Change* own = change_with(&BlockMarks::annotations, position);
            if (own && part_areas(annotation, *own, own->made->marks.annotations.at(position)))
                continue;
            Rect ground = place;
            // A mark to black out a part of a picture stays on it, wherever the text beside goes.
            const bool is_mark = annotation.getKey("/Subtype").isNameAndEquals("/Redact");
            for (const pdfobj::PaintedShape& shape : page_.painting().shapes) {
                if (is_mark && is_picture(shape) && is_on(middle_of(place), shape.bounds))
                    ground = shape.bounds;
            }
            const double shift = own ? own->text->shift : shift_of(from_page_.bounds(ground));
            if (shift == 0) continue;
            annotation.replaceKey("/Rect", pdfobj::rect_array_object(moved(place, shift)));
            pdfobj::move_points(annotation, way(shift));
        }
    }

    // Where some areas of an annotation are on the words of other texts, each goes with its own.
    bool part_areas(QPDFObjectHandle annotation, const Change& own,
                    const std::vector<bool>& are_own) const {
        std::vector<Rect> areas = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
        if (areas.size() != are_own.size()) return false;
        bool differ = false;
        for (std::size_t i = 0; i < areas.size(); ++i) {
            const double shift =
                are_own[i] ? own.text->shift : shift_of(from_page_.bounds(areas[i]));
            differ |= shift != own.text->shift;
            areas[i] = moved(areas[i], shift);
        }
        if (!differ) return false;
        pdfobj::set_areas(annotation, areas, true);
        annotation.removeKey("/AP");  // viewers draw it along the new points
        return true;
    }

    EditedPage& page_;
    const Matrix from_page_;
    const Matrix to_page_;
    const Rect paper_;
    MovingParts parts_;
    std::vector<Change> changes_;
    std::vector<Box> boxes_;
    // Nothing moves that lies below the one or above the other.
    double foot_ = 1e6;
    double head_ = 1e6;
};

// New lines need room where nothing stands, is drawn or is filled in.
void check_free_room(const EditedPage& page, const BlockChange& change) {
    const BlockText& block = change.old_block;
    const double size = block.size;
    const double old_end = block.lines.back().baseline - 0.25 * size;
    const Edges own = block.edges();
    const Rect added{own.left, change.last_line() - 0.25 * size, own.right, old_end};
    const auto check = [&](const Rect& place) {
        const Rect shared = place.intersected(added);
        const bool is_free =
            shared.left > shared.right || shared.bottom > shared.top || shared == added;
        if (!is_free) throw AppError(no_room_below);
    };
    for (const pdf::TextBlock& other : page.reading().blocks) {
        for (const pdf::LinePlace& line : other.place.lines) {
            if (other.place.direction == block.place.direction)
                check({line.left, line.baseline, line.right, line.baseline + 0.5 * line.size});
        }
    }
    for (const Rect& field : page.fields())
        check(block.from_page.bounds(field));
    for (const pdfobj::PaintedShape& shape : page.painting().shapes) {
        if (!shape.clips) check(block.from_page.bounds(shape.bounds));
    }
}

}  // namespace

void check_room(EditedPage& page, std::span<const BlockChange> changes) {
    const BlockChange& last = changes.back();
    const pdf::TextBlock* text = text_of(page, last);
    if (last.last_line() >= last.old_block.lines.back().baseline) return;
    if (keeps_rows(page, last)) return check_free_room(page, last);
    if (text) MovedPage(page, changes, zone_of(text->place));
}

void make_way(EditedPage& page, std::span<const BlockChange> changes) {
    std::vector<TextZone> zones;
    for (const BlockChange& change : changes) {
        const pdf::TextBlock* text = text_of(page, change);
        if (!text || std::ranges::find(zones, zone_of(text->place)) != zones.end()) continue;
        zones.push_back(zone_of(text->place));
        MovedPage(page, changes, zones.back()).move();
    }
}

MadeWay find_way(EditedPage& page, const BlockChange& change) {
    // Where others make way, the moved page itself tells whether there is room.
    if (keeps_rows(page, change)) check_room(page, {&change, 1});
    const pdf::TextBlock* text = text_of(page, change);
    return text ? MovedPage(page, {&change, 1}, zone_of(text->place)).way_made() : MadeWay();
}

}  // namespace orvan::edit
