/*
 * Runs through a page's content once and lists the texts, shapes, clips and marks in it, each with
 * its place in the content. Every operation goes to the helper that knows it; some change the
 * graphics state, the text matrices or the path, others turn these into entries. Entries refer to
 * one another by their index in the lists. Once the content has been read, the visible areas are
 * gathered for the clips. The functions at the end invert matrices, keep fonts that were read,
 * split a text into parts and recognise the hidden text of scans.
 */
#include "page_painting.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <span>
#include <unordered_map>

#include "content_stream.h"
#include "operand.h"
#include "page_tree.h"
#include "resources.h"
#include "shown_text.h"

namespace orvan::pdfobj {

namespace {

// Good for one call of `paint`, which moves the result out. The graphics states hold views into
// the content, so the content has to outlive the result.
class Painter {
  public:
    Painter(QPDFObjectHandle page, std::string_view content, FontTable& fonts)
        : resources_(inherited(page, "/Resources")), content_(content), fonts_(fonts) {}

    PagePainting paint() {
        // For the lines of a plan: growing would copy all of them again and again.
        constexpr std::size_t least_size = 32, most_shapes = 1 << 20;
        // A content of 3,200 bytes gets room for 100 shapes; the upper limit bounds what a huge
        // content can claim before anything is read.
        painting_.shapes.reserve(std::min(content_.size() / least_size, most_shapes));
        painting_.is_whole = for_each_operation(content_, [this](const Operation& operation) {
            visit(operation);
            return true;
        });
        find_cut_areas();
        return std::move(painting_);
    }

  private:
    using Operands = std::vector<std::string_view>;

    void visit(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "Tj" || name == "TJ" || name == "'" || name == "\"") return show(operation);
        // These helpers return true when the operation was theirs, which ends the search. What
        // nobody knows falls through to the end and changes nothing.
        if (move_text(operation) || build_path(operation)) return;
        if (set_text_state(operation) || set_state(operation)) return;
        if (name == "q" || name == "Q") return save(operation);
        if (name == "Do") return draw_object(operation);
        if (name == "BI" || name == "sh") {
            // An image fills the unit square: under the matrix 200 0 0 100 50 60 its bounds are
            // 50, 60, 250, 160.
            add_shape(operation.begin, operation, state_.matrix.bounds({0, 0, 1, 1}));
            return;
        }
        if (name == "BDC" || name == "BMC") return open_mark(operation);
        // Marks nest through `parent`, so closing one makes the mark around it current again. An
        // "EMC" with no open mark is passed over.
        if (name == "EMC" && mark_ >= 0)
            mark_ = painting_.marks[static_cast<std::size_t>(mark_)].parent;
    }

    bool set_state(const Operation& operation) {
        static const std::unordered_map<std::string_view, std::string_view GraphicsState::*> texts{
            {"cs", &GraphicsState::fill_space}, {"CS", &GraphicsState::stroke_space},
            {"sc", &GraphicsState::fill},       {"SC", &GraphicsState::stroke},
            {"scn", &GraphicsState::fill},      {"SCN", &GraphicsState::stroke},
            {"g", &GraphicsState::fill},        {"G", &GraphicsState::stroke},
            {"rg", &GraphicsState::fill},       {"RG", &GraphicsState::stroke},
            {"k", &GraphicsState::fill},        {"K", &GraphicsState::stroke},
            {"w", &GraphicsState::line_width}};
        if (operation.name == "cm") {
            // The new matrix applies first and the former one after it. The other way round, a
            // shift inside a scaled drawing would not be scaled.
            state().matrix = matrix_operand(operation.operands).then(state_.matrix);
            return true;
        }
        if (operation.name == "gs") {
            set_settings(last(operation), text(operation));
            return true;
        }
        const auto found = texts.find(operation.name);
        if (found == texts.end()) return false;
        state().*(found->second) = text(operation);
        // A colour space comes with a colour of its own, and "rg" and the like with a space.
        const bool sets_space = operation.name != "w" && !operation.name.starts_with("s") &&
                                !operation.name.starts_with("S");
        if (!sets_space) return true;
        // After "1 0 0 rg" the operation stands in `fill_space` and `fill` is empty. A later "sc"
        // sets `fill` alone, so writing the space and then the colour gives the state back.
        const bool fills =
            found->second == &GraphicsState::fill_space || found->second == &GraphicsState::fill;
        (fills ? state_.fill_space : state_.stroke_space) = text(operation);
        (fills ? state_.fill : state_.stroke) = {};
        return true;
    }

    bool set_text_state(const Operation& operation) {
        static const std::unordered_map<std::string_view, double GraphicsState::*> numbers{
            {"Tc", &GraphicsState::char_spacing},
            {"Tw", &GraphicsState::word_spacing},
            {"TL", &GraphicsState::leading},
            {"Ts", &GraphicsState::rise}};
        if (operation.name == "Tf" && !operation.operands.empty()) {
            const std::size_t count = operation.operands.size();
            const std::string_view name = count > 1 ? operation.operands[count - 2] : "";
            // The size is the last operand and the name the one before it. With a single operand
            // the name stays empty.
            set_font(name, resource(resources_, "/Font", name), number(operation, 0));
            return true;
        }
        if (operation.name == "Tz") {
            // The operand is a percentage: 80 becomes 0.8.
            state().scale = number(operation, 0) / 100;
            return true;
        }
        if (operation.name == "Tr") {
            state().render_mode = static_cast<int>(number(operation, 0));
            return true;
        }
        const auto found = numbers.find(operation.name);
        if (found == numbers.end()) return false;
        state().*(found->second) = number(operation, 0);
        return true;
    }

    bool move_text(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "BT" || name == "Tm") {
            line_ = text_ = name == "Tm" ? matrix_operand(operation.operands) : Matrix();
            // A text placed anew does not continue the one before it, even if it happens to start
            // where that one ended.
            text_follows_ = false;
        } else if (name == "Td" || name == "TD") {
            // "0 -14 TD" moves down by 14 and sets the leading to 14, so that a following "T*"
            // moves down by 14 again.
            if (name == "TD") state().leading = -number(operation, 0);
            next_line(number(operation, 1), number(operation, 0));
        } else if (name == "T*") {
            next_line(0, -state_.leading);
        } else if (name == "ET") {
            // Letters begin to clip when their text object ends. Until then they wait in
            // `clipping_next_`, so that texts of the same object are not taken to be painted
            // through them.
            clipping_.insert(clipping_.end(), clipping_next_.begin(), clipping_next_.end());
            clipping_next_.clear();
        } else {
            return false;
        }
        return true;
    }

    bool build_path(const Operation& operation) {
        const std::string_view name = operation.name;
        if (name == "W" || name == "W*") {
            // Only noted here: the clip takes effect with the operation that ends the path, after
            // that path itself has been painted.
            path_clips_ = true;
            return true;
        }
        if (ends_path(name)) {
            finish_path(operation);
            return true;
        }
        if (!builds_path(name)) return false;
        // A line without a starting point opens a figure as well, since the code below and
        // `add_point` rely on there being one.
        if (name == "m" || name == "re" || figures_.empty())
            figures_.push_back({.begin = operation.begin, .point = path_.size()});
        figures_.back().end = operation.end;
        const std::vector<double> numbers = number_operands(operation.operands);
        if (name == "re" && numbers.size() >= 4) {
            add_point(numbers[0], numbers[1]);
            add_point(numbers[0] + numbers[2], numbers[1]);
            add_point(numbers[0] + numbers[2], numbers[1] + numbers[3]);
            add_point(numbers[0], numbers[1] + numbers[3]);
            return true;
        }
        // The control points of a curve are added like its end points, so the bounds may be larger
        // than the curve itself.
        for (std::size_t i = 0; i + 1 < numbers.size(); i += 2)
            add_point(numbers[i], numbers[i + 1]);
        return true;
    }

    void save(const Operation& operation) {
        constexpr std::size_t most_states = 10'000;
        if (operation.name == "q") {
            if (saved_.size() == most_states) return;
            saved_.push_back(state_);
            saved_clipping_.push_back(clipping_.size());
        } else if (!saved_.empty()) {  // viewers pass over a "Q" without "q"
            // The whole state is replaced here without going through `state()`, so the snapshot
            // has to be dropped by hand.
            snapshot_.reset();
            state_ = std::move(saved_.back());
            saved_.pop_back();
            // Letters that began to clip after the matching "q" stop doing so. The minimum keeps
            // `resize` from growing the list, which would add the index 0 and so name the first
            // text.
            clipping_.resize(std::min(clipping_.size(), saved_clipping_.back()));
            saved_clipping_.pop_back();
        }
    }

    void set_font(std::string_view name, QPDFObjectHandle font, double size) {
        // This line goes through `state()` and drops the snapshot, so the two after it can write
        // to `state_` directly.
        state().font = fonts_.read(font);
        state_.font_name = name;
        state_.font_size = size;
    }

    void set_settings(std::string_view name, std::string_view operation) {
        std::vector<std::string_view>& settings = state().settings;
        // Using the same settings again moves them to the end: each operation is listed once, in
        // the order of last use, which decides when two of them set the same thing.
        std::erase(settings, operation);
        settings.push_back(operation);
        QPDFObjectHandle dictionary = resource(resources_, "/ExtGState", name);
        if (!dictionary.isDictionary()) return;
        QPDFObjectHandle font = dictionary.getKey("/Font");
        // Settings can choose a font too, as an array of font and size. No resource name leads to
        // it, so the name is left empty.
        if (font.isArray() && font.getArrayNItems() == 2) {
            set_font({}, font.getArrayItem(0), number_of(font.getArrayItem(1)).value_or(0));
        }
    }

    void next_line(double x, double y) {
        // The step counts from the start of the line, not from the end of the text last shown, and
        // is scaled by the line's matrix: under a scale of 2, a step of 5 moves by 10.
        line_ = Matrix{1, 0, 0, 1, x, y}.then(line_);
        text_ = line_;
        text_follows_ = false;
    }

    void show(const Operation& operation) {
        if (operation.name == "\"") {
            // The operands are word spacing, character spacing and string, here counted from the
            // end.
            state().word_spacing = number(operation, 2);
            state_.char_spacing = number(operation, 1);
        }
        if (operation.name == "'" || operation.name == "\"") next_line(0, -state_.leading);
        if (!state_.font) return;  // no viewer shows it
        PaintedText shown{.begin = operation.begin,
                          .end = operation.end,
                          .name = operation.name,
                          .operand = last(operation),
                          .state = snapshot(),
                          .matrix = text_,
                          .line = line_,
                          .mark = mark_};
        const std::vector<TextElement> elements = text_elements(shown.operand, *state_.font);
        shown.advance = advance_of(elements, state_);
        text_ = moved_along(shown.advance, state_).then(text_);
        // A "TJ" that holds only numbers has moved the text position above but gives no entry.
        // `text_follows_` stays as it was, so the next text still counts as following the last
        // one.
        if (std::ranges::none_of(elements, &TextElement::is_letter)) return;
        if (text_follows_) painting_.texts.back().is_followed = true;
        text_follows_ = true;
        // Marks the current clip and those around it. The walk stops at the first one marked
        // before, because the walk that marked it went on to all those outside it.
        for (int clip = state_.clip; clip >= 0;) {
            PaintedShape& around = painting_.clips[static_cast<std::size_t>(clip)];
            clip = std::exchange(around.cuts_texts, true) ? -1 : around.former_clip;
        }
        // Modes 3 and 7 paint nothing, so such a text cannot be seen through the letters that
        // clip.
        if (state_.render_mode != 3 && state_.render_mode != 7) paint_through_letters();
        // From mode 4 on, letters are added to the clip. The size is taken before the text is
        // pushed, so it is the index that the text is about to get.
        if (state_.render_mode >= 4) clipping_next_.push_back(painting_.texts.size());
        painting_.texts.push_back(std::move(shown));
    }

    void finish_path(const Operation& operation) {
        const bool is_painted = operation.name != "n";
        if (!path_.empty() && (is_painted || path_clips_)) {
            constexpr std::size_t most_figures = 2000;  // beyond this it is a drawing, and no table
            const Rect bounds = bounds_of(0, path_.size());
            if (!is_painted) {
                // `former_clip` takes the clip that held until now; the state must therefore
                // change only after this, as it does further down.
                painting_.clips.push_back({.begin = figures_.front().begin,
                                           .paint = operation.begin,
                                           .end = operation.end,
                                           .matrix = state_.matrix,
                                           .bounds = bounds,
                                           .clips = true,
                                           .former_clip = state_.clip,
                                           .mark = mark_,
                                           .name = operation.name});
            } else if (path_clips_ || !is_ruled_ || figures_.size() == 1 ||
                       figures_.size() > most_figures) {
                // One shape for the whole path: where it clips as well, has a slanted line, is a
                // single figure or has more figures than the limit. Otherwise each figure becomes
                // a shape of its own, so that the lines of a table can be told apart.
                add_shape(figures_.front().begin, operation, bounds);
            } else {
                add_figures(operation);
            }
            if (!is_painted) state().clip = static_cast<int>(painting_.clips.size()) - 1;
            // Narrowed by the bounds of the path and not by its outline, so `seen` can be larger
            // than what really shows. It comes after the shape was added, which the new clip does
            // not cut.
            if (path_clips_) state().seen = state_.seen.intersected(bounds);
        }
        path_.clear();
        figures_.clear();
        is_ruled_ = true;
        path_clips_ = false;
    }

    void draw_object(const Operation& operation) {
        QPDFObjectHandle object = resource(resources_, "/XObject", last(operation));
        if (!object.isStream()) return;
        QPDFObjectHandle dictionary = object.getDict();
        Rect bounds{0, 0, 1, 1};
        // A form has a box, which its own matrix places before the current one does. An image has
        // none and keeps the unit square.
        if (const auto box = read_rect(dictionary.getKey("/BBox"))) {
            bounds = matrix_of(dictionary.getKey("/Matrix")).bounds(box->normalised());
        }
        add_shape(operation.begin, operation, state_.matrix.bounds(bounds));
    }

    PaintedShape& add_shape(std::size_t begin, const Operation& operation, const Rect& bounds) {
        paint_through_letters();
        PaintedShape shape{.begin = begin,
                           .paint = operation.begin,
                           .end = operation.end,
                           .matrix = state_.matrix,
                           .bounds = bounds,
                           .clips = path_clips_,
                           .is_ruled = is_ruled_,
                           .former_clip = state_.clip,
                           .mark = mark_,
                           .name = operation.name,
                           .seen = state_.seen};
        if (operation.name == "Do") shape.object = last(operation);
        static constexpr std::array stroking{"S", "s", "B", "B*", "b", "b*"};
        if (std::ranges::find(stroking, operation.name) != stroking.end()) {
            const Matrix& m = state_.matrix;
            // `line_width` holds the text of the "w" operation, of which number_operand takes the
            // number in front. Without one the width is 1.
            const double width = state_.line_width.empty() ? 1 : number_operand(state_.line_width);
            // The larger scale counts: a width of 2 under a matrix that scales by 3 across and 1
            // upwards gives 6.
            shape.line_width = width * std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
        }
        // The reference holds only until the next shape is added, which may move them all.
        return painting_.shapes.emplace_back(shape);
    }

    void open_mark(const Operation& operation) {
        const Operands& operands = operation.operands;
        Mark mark{.begin = operation.begin, .end = operation.end, .parent = mark_};
        if (!operands.empty()) mark.tag = operands[0];
        if (operation.name == "BDC" && operands.size() >= 2) mark.properties = operands[1];
        // The index is taken before the push, while `parent` above already holds the mark around
        // this one.
        mark_ = static_cast<int>(painting_.marks.size());
        painting_.marks.push_back(mark);
    }

    void paint_through_letters() {
        for (const std::size_t text : clipping_)
            painting_.texts[text].clips = true;
        if (clipping_.empty()) return;
        clipping_.clear();  // they need not be told again
        // The old counts speak of entries that are gone. If a count of 2 stayed and three more
        // texts clipped before the "Q", two of them would wrongly outlast it.
        std::ranges::fill(saved_clipping_, 0);
    }

    std::string_view text(const Operation& operation) const {
        return operation.written_in(content_);
    }
    // From the end, as viewers take them; 0 for what is missing.
    static double number(const Operation& operation, std::size_t from_end) {
        const Operands& operands = operation.operands;
        return from_end < operands.size() ? number_operand(operands[operands.size() - 1 - from_end])
                                          : 0;
    }
    static std::string_view last(const Operation& operation) {
        return operation.operands.empty() ? std::string_view() : operation.operands.back();
    }
    // For every change to the state: a snapshot kept past a change would give the next text the
    // old values.
    GraphicsState& state() {
        snapshot_.reset();
        return state_;
    }
    // Texts shown one after the other without a change between them share one copy.
    std::shared_ptr<const GraphicsState> snapshot() {
        if (!snapshot_) snapshot_ = std::make_shared<const GraphicsState>(state_);
        return snapshot_;
    }

    QPDFObjectHandle resources_;
    std::string_view content_;
    FontTable& fonts_;
    PagePainting painting_;

    GraphicsState state_;
    std::shared_ptr<const GraphicsState> snapshot_;  // null when the state has changed since
    std::vector<GraphicsState> saved_;
    Matrix text_;
    Matrix line_;
    bool text_follows_ = false;  // the next text begins where the last one ended
    // The innermost open mark as an index into the list of marks, or -1 outside of them all.
    int mark_ = -1;

    // Texts whose letters clip: those of the open text object, and those that still do so, in the
    // order of the states that they belong to.
    std::vector<std::size_t> clipping_next_;
    std::vector<std::size_t> clipping_;
    std::vector<std::size_t> saved_clipping_;  // how many there were at each "q"

    // A part of the path that no line joins with the others.
    struct Figure {
        std::size_t begin = 0;
        std::size_t end = 0;
        std::size_t point = 0;  // its first one
    };

    Rect bounds_of(std::size_t first_point, std::size_t end) const {
        // There must be at least one point in the range, as minmax has no answer for none; the
        // callers see to that.
        const std::span points = std::span(path_).subspan(first_point, end - first_point);
        const auto [left, right] = std::ranges::minmax(points, {}, &Point::x);
        const auto [bottom, top] = std::ranges::minmax(points, {}, &Point::y);
        return {left.x, bottom.y, right.x, top.y};
    }

    void add_point(double x, double y) {
        constexpr double straight = 0.1;  // points
        // Points are turned with the matrix in force when they are added, so a path and its bounds
        // are already in the page's own space.
        const Point point = state_.matrix.apply({x, y});
        // The first point of a figure ends no line and is not compared. A line from 0, 0 to 100,
        // 0.05 still counts as level, one to 100, 0.5 does not, and one such line settles it for
        // the whole path.
        if (path_.size() > figures_.back().point)
            is_ruled_ &= std::abs(point.x - path_.back().x) < straight ||
                         std::abs(point.y - path_.back().y) < straight;
        path_.push_back(point);
    }

    void add_figures(const Operation& operation) {
        for (auto figure = figures_.begin(); figure != figures_.end(); ++figure) {
            const auto next = std::next(figure);
            // The points of a figure reach up to the first one of the next figure, or to the end
            // of the path.
            const std::size_t end = next == figures_.end() ? path_.size() : next->point;
            if (figure->point == end) continue;
            PaintedShape& shape =
                add_shape(figure->begin, operation, bounds_of(figure->point, end));
            // The shape covers the operations that build this figure, not the one that paints them
            // all, which it shares with the others. `path` tells where the common path begins.
            shape.paint = shape.end = figure->end;
            shape.is_figure = true;
            shape.path = figures_.front().begin;
        }
    }

    // Those around them come before them.
    void find_cut_areas() {
        const auto show = [&](const Rect& area, int clip) {
            // A negative size means that the two areas do not meet. A size of 0 passes, as a level
            // or upright line has one.
            if (clip < 0 || area.width() < 0 || area.height() < 0) return;
            Rect& all = painting_.clips[static_cast<std::size_t>(clip)].seen;
            all = all == Rect() ? area : united(all, area);
        };
        for (const PaintedShape& shape : painting_.shapes)
            show(shape.bounds.intersected(shape.seen), shape.former_clip);
        // A clip comes after those around it, so going backwards each one has its full area before
        // it hands it on to the next one outside.
        for (const PaintedShape& clip : std::views::reverse(painting_.clips))
            show(clip.seen, clip.former_clip);
    }

    std::vector<Point> path_;
    std::vector<Figure> figures_;
    bool is_ruled_ = true;  // all lines of the path are level or upright
    bool path_clips_ = false;
};

}  // namespace

std::optional<Matrix> inverse_of(const Matrix& m) {
    const double determinant = m.a * m.d - m.b * m.c;
    // A matrix that flattens everything onto a line or a point cannot be undone.
    if (std::abs(determinant) < 1e-12) return std::nullopt;
    const Matrix linear{
        m.d / determinant, -m.b / determinant, -m.c / determinant, m.a / determinant, 0, 0};
    // For 2 0 0 2 10 20 the determinant is 4, the linear part becomes 0.5 0 0 0.5 and the origin
    // lands on 5, 10, so the inverse ends in -5 -10.
    const Point origin = linear.apply({m.e, m.f});
    return Matrix{linear.a, linear.b, linear.c, linear.d, -origin.x, -origin.y};
}

std::shared_ptr<const FontCodes> FontTable::read(QPDFObjectHandle font) {
    // Viewers show text without a font in Helvetica.
    if (!font.isDictionary()) {
        font = QPDFObjectHandle::parse("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    }
    const ObjectId id = id_of(font);
    const auto read_codes = [&] {
        return draw_ ? std::make_shared<FontCodes>(font, draw_(font))
                     : std::make_shared<FontCodes>(font, standard_width_);
    };
    // A font without a number of its own has no key to be found by, so it is read each time.
    if (id.number == 0) return read_codes();
    std::shared_ptr<FontCodes>& codes = fonts_[id];
    if (!codes) codes = read_codes();
    return codes;
}

void FontTable::learn_text(const FontCodes& font, std::uint32_t code, char32_t character) {
    // The caller holds the font as const; the table looks for the same object by its address and
    // changes it there. A font that is not in the table is left alone.
    for (const auto& [id, codes] : fonts_) {
        if (codes.get() == &font) codes->learn_text(code, character);
    }
}

void part_text(PagePainting& painting, std::size_t text, const std::vector<TextPart>& parts) {
    // A copy, since the entry itself is erased below while its values are still needed for the
    // parts.
    const PaintedText whole = painting.texts[text];
    std::vector<PaintedText> texts;
    for (const TextPart& part : parts) {
        std::string& operand = painting.operands.emplace_back(
            show_operation(part.elements, whole.state->font->code_size()));
        // Cuts off the operator behind the array: "[(ab)] TJ" becomes "[(ab)]".
        operand.resize(operand.rfind(']') + 1);
        PaintedText& next = texts.emplace_back(whole);
        next.operand = operand;
        next.matrix = moved_along(part.start, *whole.state).then(whole.matrix);
        next.advance = advance_of(part.elements, *whole.state);
        // Only the last part touches what came after the whole text, so it alone takes over the
        // flag.
        next.is_followed = whole.is_followed && &part == &parts.back();
        next.new_id = part.new_id;
    }
    const auto place = painting.texts.begin() + static_cast<std::ptrdiff_t>(text);
    // The parts take the place of the text, and later texts move: three parts at index 5 fill 5 to
    // 7, and the former 6 becomes 8. Indexes into the texts taken before the call no longer hold
    // behind that place.
    painting.texts.insert(painting.texts.erase(place), texts.begin(), texts.end());
}

bool is_seen_in_scan(const PagePainting& painting, const PaintedText& text) {
    constexpr int invisible = 3;
    // Text outside of any mark, or text that is painted, does not count. Below, only the innermost
    // mark is asked, not those around it.
    if (text.mark < 0 || text.state->render_mode != invisible) return false;
    const Mark& mark = painting.marks[static_cast<std::size_t>(text.mark)];
    return mark.properties.find(scanned_word_key) != mark.properties.npos;
}

PagePainting read_painting(QPDFObjectHandle page, std::string_view content, FontTable& fonts) {
    return Painter(page, content, fonts).paint();
}

}  // namespace orvan::pdfobj
