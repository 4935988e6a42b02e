/*
 * Moves what is painted or annotated around the words of a block, such as underlines, badges,
 * leaders, small pictures and highlights, to where the words stand after an edit. Marks reads the
 * old and the new text with the place of each letter, and places() ties the two together. For
 * shapes and clips follow() finds the words or the neighbour they belong to and hands the ways to
 * their new places to the page. Annotations share targets() with them, but get their areas
 * rewritten. What belongs to the block is reported even if it did not have to move.
 */
#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <set>

#include "block_edit.h"
#include "pdf/text/search/word_matching.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/redaction_marks.h"

namespace orvan::edit {

namespace {

using pdf::is_new;
using pdf::match_words;

// start and end run along the line in the coordinates of the block, and line is an index into the
// baselines of the same PlacedText.
struct Letter {
    std::size_t line = 0;
    double start = 0;
    double end = 0;
};

// The letters of a block in reading order. Words are parted by one blank, which has no place.
struct PlacedText {
    std::u32string text;
    // One for each item of text, blanks included, so that one index serves both.
    std::vector<Letter> letters;
    std::vector<double> baselines;

    void add_blank() {
        // Runs of blanks shrink to one and none opens the text, so letters has a last item to copy
        // below.
        if (text.empty() || text.back() == ' ') return;
        text += U' ';
        // The copy also puts the blank on the line of the letter before it, which targets() relies
        // on where words break.
        letters.push_back(letters.back());
    }

    void add(const ShownText& shown, const pdfobj::GraphicsState& state, std::size_t line,
             double start, double end, double unit) {
        std::vector<double> widths = widths_of(shown, state);
        // Without widths the letters share the way from start to end evenly. Dividing by unit
        // undoes the multiplication below: 30 for 3 letters at unit 10 gives widths of 1 and steps
        // of 10.
        if (widths.empty()) {
            const auto count = static_cast<double>(shown.text.size());
            widths.assign(shown.text.size(), (end - start) / count / unit);
        }
        for (std::size_t i = 0; i < widths.size(); ++i) {
            const double next = start + widths[i] * unit;
            if (is_blank(shown.text[i])) {
                add_blank();
            } else {
                text += shown.text[i];
                letters.push_back({line, start, next});
            }
            // Blanks move start on as well, or the letters behind them would stand too far to the
            // left.
            start = next;
        }
    }
};

class Marks {
  public:
    // The block must have at least one piece, as the size of the first is what the limits for
    // lines, badges and gaps are measured by. Page, block and lines are kept as references and
    // have to outlive this object.
    Marks(EditedPage& page, const BlockText& block, const std::vector<NewLine>& lines)
        : page_(page), block_(block), lines_(lines), size_(block.pieces[0].size) {
        read_old();
        read_new();
    }

    BlockMarks move() {
        // May throw, and so comes before anything on the page is moved.
        check_fields();
        BlockMarks own;
        const pdfobj::PagePainting& painting = page_.painting();
        for (std::size_t i = 0; i < painting.shapes.size();) {
            // Dots that continue one another are taken together, so that a dotted underline is
            // judged by its full length. follow() still gets them one by one.
            Rect line = place_of(painting.shapes[i]);
            std::size_t end = i + 1;
            for (; continues_line(end); ++end)
                line = pdf::united(line, place_of(painting.shapes[end]));
            for (; i < end; ++i) {
                if (painting.shapes[i].clips) continue;
                const Rect place = place_of(painting.shapes[i]);
                const bool is_own = follow(place, line, [&](const std::vector<Matrix>& ways) {
                    page_.place_shape(i, ways);
                });
                // Recorded even if follow() found that it can stay where it is.
                if (is_own) own.shapes.insert(i);
            }
        }
        for (std::size_t i = 0; i < painting.clips.size(); ++i) {
            if (painting.clips[i].cuts_texts) continue;
            const Rect place = place_of(painting.clips[i]);
            const bool is_own = follow(place, place, [&](const std::vector<Matrix>& ways) {
                // A clip gets one way only, the first, even if its words stand on several lines
                // now. If they are gone it stays.
                if (!ways.empty()) page_.place_clip(i, ways.front());
            });
            if (is_own) own.clips.insert(i);
        }
        own.annotations = move_annotations();
        return own;
    }

  private:
    struct Range {
        // Both ends are included, so one letter has first equal to last.
        std::size_t first = 0;
        std::size_t last = 0;
        // What is written beside them is marked as well: on a badge, which leaves room around them,
        // and where a whole line is underlined.
        bool takes_others = false;
    };

    // Whether the area holds the middle of this letter.
    bool lies_in(const Rect& area, const PlacedText& text, std::size_t i) const {
        const Letter& letter = text.letters[i];
        // A letter counts by its middle, and by a height of 0.3 of the size above the baseline, so
        // an area that cuts off its edges still holds it.
        const double x = (letter.start + letter.end) / 2;
        const double y = text.baselines[letter.line] + 0.3 * size_;
        return text.text[i] != ' ' && x > area.left && x < area.right && y > area.bottom &&
               y < area.top;
    }

    Rect place_of(const pdfobj::PaintedShape& shape) const {
        return block_.from_page.bounds(shape.bounds);
    }

    // Some programs draw a line dot by dot.
    bool continues_line(std::size_t shape) const {
        // Looks at the shape before as well, so shape must be at least 1.
        const std::vector<pdfobj::PaintedShape>& shapes = page_.painting().shapes;
        if (shape == shapes.size()) return false;
        const Rect last = place_of(shapes[shape - 1]), next = place_of(shapes[shape]);
        const double gap = next.left - last.right, width = last.width();
        // Sliding the next dot onto the last one compares width and bottom at once. A dot that is
        // 1 wide may be followed at a gap below 3.
        return width < 0.5 * size_ && gap > 0 && gap < 3 * width &&
               is_near({last.left, next.bottom, last.left + next.width(), next.top}, last);
    }

    // Nobody could read what lies under a field. Dots that lead on may.
    void check_fields() const {
        for (const Rect& field : page_.fields()) {
            const Rect place = block_.from_page.bounds(field);
            // Lines are counted and compared with the old text, so an edit is not refused because
            // of words that lay under a field before.
            const auto covered_lines = [&](const PlacedText& text) {
                std::set<std::size_t> lines;
                for (std::size_t i = 0; i < text.text.size(); ++i) {
                    if (text.text[i] != '.' && lies_in(place, text, i))
                        lines.insert(text.letters[i].line);
                }
                return lines.size();
            };
            if (covered_lines(new_) > covered_lines(old_)) throw AppError(no_room);
        }
    }

    // Tables are told by shading that goes on beside it or in the next row, and by borders that go
    // on beyond the words.
    bool is_of_table(const Rect& place) const {
        constexpr double near = 1;  // points
        const auto are_near = [](double a, double b) { return std::abs(a - b) < near; };
        // A fifth of the letter size parts lines from shading: at size 10, what is less than 2
        // high is a line.
        const bool is_line = place.height() < 0.2 * size_;
        // In text that holds sentences shading is not taken for that of a table, whatever lies
        // beside it.
        if (!is_line && pdf::holds_sentences(block_.place.kind)) return false;
        const Edges own = block_.edges(), column = block_.column();
        // Shading that passes the column on both sides is taken for that of the cell, provided the
        // column is wider than the words. Otherwise there is no telling it from a badge.
        if (!is_line && block_.place.kind == pdf::TextKind::Cell && column.width() > own.width() &&
            place.left < column.left && place.right > column.right)
            return true;
        const auto goes_on = [&](const auto& shape) {
            const Rect other = block_.from_page.bounds(shape.bounds);
            const bool is_beside =
                are_near(other.left, place.right) || are_near(other.right, place.left);
            const bool has_sides =
                are_near(other.left, place.left) && are_near(other.right, place.right);
            // The next area must have the same sides and lie right above or below, or have the
            // same top and bottom and lie right beside.
            if (!is_line) {
                return (has_sides &&
                        (are_near(other.top, place.bottom) || are_near(other.bottom, place.top))) ||
                       (is_beside && are_near(other.top, place.top) &&
                        are_near(other.bottom, place.bottom));
            }
            // A border is told by what it meets at its end: an upright line taller than the
            // letters, or a flat one that goes more than a letter size past the edges of the
            // block. Two underlines that merely meet are not enough.
            const bool touches =
                is_beside && other.bottom < place.top + near && other.top > place.bottom - near;
            const bool is_beyond = other.left < own.left - size_ || other.right > own.right + size_;
            const bool is_upright = other.width() < near && other.height() > size_;
            return touches && (is_upright || (is_beyond && other.height() < 0.2 * size_));
        };
        return std::ranges::any_of(page_.painting().shapes, goes_on) ||
               (!is_line && std::ranges::any_of(page_.painting().clips, goes_on));
    }

    // Of old letters in the new text. Few texts have marks, and to match long ones takes its time.
    const std::vector<std::size_t>& places() const {
        // Gives the place in the new text for each old letter, or is_new for one that is gone.
        // Both texts are complete once the constructor is done, so the first answer can be kept.
        if (!places_) places_ = match_words(new_.text, old_.text);
        return *places_;
    }

    void read_old() {
        for (const BlockPiece& piece : block_.pieces) {
            if (!piece.joint.empty()) old_.add_blank();
            old_.add(piece.shown, *piece.state, piece.line, piece.start, piece.end, piece.unit);
        }
        for (const BlockLine& line : block_.lines)
            old_.baselines.push_back(line.baseline);
    }

    void read_new() {
        for (std::size_t i = 0; i < lines_.size(); ++i) {
            // One for each line, empty ones too, so that i below is the right index.
            new_.baselines.push_back(lines_[i].baseline);
            // A new line parts words as a blank does. Before the first line this does nothing, as
            // the text is still empty.
            new_.add_blank();
            for (const NewPiece& piece : lines_[i].pieces) {
                const BlockPiece& old = block_.pieces[piece.piece];
                // At size 10 a gap of 1.2 counts as a blank, one of 0.8 does not.
                if (piece.gap > 0.1 * old.size) new_.add_blank();
                new_.add({piece.letters, piece.text, block_.right_to_left}, piece.state, i,
                         piece.start, piece.start + piece.width, old.unit);
            }
        }
    }

    // Smaller differences count as none, so a mark that would hardly move is left alone.
    static constexpr double unseen = 0.05;

    // Tops are not compared, so dots of different height can still be near.
    static bool is_near(const Rect& a, const Rect& b) {
        return std::abs(a.left - b.left) < unseen && std::abs(a.right - b.right) < unseen &&
               std::abs(a.bottom - b.bottom) < unseen;
    }

    std::optional<std::size_t> line_at(const Rect& place) const {
        for (std::size_t i = 0; i < old_.baselines.size(); ++i) {
            // Both distances have a sign. At size 10 and baseline 100 an underline from 98 to 98.5
            // has below 2 and above -1.5, and a highlight from 97 to 109 is 12 high with below 3
            // and above 9: the first is a line, the second lies behind the letters. A taller shape
            // that starts more than 0.5 over the baseline is neither. The first line that fits is
            // the answer.
            const double below = old_.baselines[i] - place.bottom;
            const double above = place.top - old_.baselines[i];
            const bool is_line =
                place.height() < 0.2 * size_ && below < 0.4 * size_ && above < 0.7 * size_;
            const bool is_behind = place.height() < 1.9 * size_ && below > -0.05 * size_ &&
                                   below < 0.7 * size_ && above > 0.5 * size_;
            if (is_line || is_behind) return i;
        }
        return std::nullopt;
    }

    // False for what does not belong to the words. `move` takes one way for each line that they
    // stand on now, and is called only where there is something to do. `line` is what a dot is one
    // of.
    template <typename Move>
    bool follow(Rect place, const Rect& line, const Move& move) const {
        if (!line_at(place)) return false;
        std::vector<Rect> places;
        // Asked with the single dot, so that dots which the words now reach can go while the
        // others stay. For what is no leader, the whole dotted line counts from here on.
        const auto leader = shorter_leader(place);
        if (!leader) place = line;
        // The order matters: the border of a table can run right under a word, and words_at()
        // would take it for an underline if it were asked first.
        if (leader) {
            places = *leader;
        } else if (is_of_table(place)) {
            return false;
        } else if (const std::optional<Range> words = words_at(place)) {
            places = targets(place, *words);
        } else if (const std::optional<Point> by = way_of_neighbour(place)) {
            places = {
                {place.left + by->x, place.bottom + by->y, place.right + by->x, place.top + by->y}};
        } else {
            return false;
        }
        // An empty list does not end here. It reaches move() as no way at all, which means that no
        // place is left.
        if (places.size() == 1 && is_near(place, places[0])) return true;
        std::vector<Matrix> ways;
        for (const Rect& target : places)
            ways.push_back(way_to(place, target));
        move(ways);
        return true;
    }

    // A line or dots beside the text, as from a dish to its price or to write on, give way to
    // longer words. None when they need not.
    std::optional<std::vector<Rect>> shorter_leader(Rect place) const {
        // The answer is used untested, so line_at() must know the place; follow() has asked
        // before.
        const std::size_t own = *line_at(place);
        const BlockLine& old = block_.lines[own];
        const auto now = std::ranges::find(lines_, own, &NewLine::old_line);
        const bool is_behind = place.left > old.right;
        const bool is_leader = place.height() < 0.2 * size_ &&
                               place.bottom > old.baseline - 0.2 * size_ &&
                               (is_behind || place.right < old.left);
        // If no new line comes from this old one, there is nothing to give way to.
        if (!is_leader || now == lines_.end()) return std::nullopt;
        const double distance = 0.2 * size_;
        // At size 10, words that now end at 150 let a leader from 120 to 200 start at 152. A dot
        // from 130 to 131 would get a negative width and goes at the last line.
        const double end = is_behind ? now->right() + distance : now->left - distance;
        // The words do not reach it. Nor is a leader drawn out when they become shorter.
        if (is_behind ? end < place.left : end > place.right) return std::nullopt;
        (is_behind ? place.left : place.right) = end;
        // An empty list is not the same as none: it tells follow() that the leader has gone, not
        // that it can stay.
        return place.width() > distance ? std::vector{place} : std::vector<Rect>();
    }

    // Small pictures in a line, and boxes where words were blacked out, keep to the word before
    // them or else to the next. What stands behind a line's end is not of the line, as the boxes of
    // a form are.
    std::optional<Point> way_of_neighbour(const Rect& place) const {
        const std::size_t line = *line_at(place);
        const double middle = (place.left + place.right) / 2;
        const BlockLine& own = block_.lines[line];
        // On a line that flows on, the room up to the right edge of the block belongs to it as
        // well.
        const double end = own.flows_on ? block_.edges().right : own.right;
        const bool is_inside =
            place.left > block_.edges().left - size_ / 2 && place.right < end + size_ / 2;
        const bool is_rule = std::min(place.width(), place.height()) < 0.2 * size_;
        if (!is_inside || is_rule) return std::nullopt;
        std::optional<std::size_t> neighbour;
        for (std::size_t i = 0; i < old_.letters.size(); ++i) {
            const Letter& letter = old_.letters[i];
            // A letter that is gone cannot show the way, and lying over it does not count below.
            if (old_.text[i] == ' ' || letter.line != line || places()[i] == is_new) continue;
            // What overlaps a letter that stayed does not stand between words, so it follows none.
            if (letter.start < place.right && letter.end > place.left) return std::nullopt;
            // Ends with the last letter that starts before the middle. If there is none, the first
            // one behind it is taken.
            if (neighbour && letter.start > middle) break;
            neighbour = i;
        }
        if (!neighbour) return std::nullopt;
        const Letter& from = old_.letters[*neighbour];
        const Letter& to = new_.letters[places()[*neighbour]];
        // Takes the difference of the baselines too, so a picture follows its word into another
        // line.
        return Point{to.start - from.start, new_.baselines[to.line] - old_.baselines[from.line]};
    }

    // The letters that it marks. None when it goes on beyond them, as the rules of a table do.
    std::optional<Range> words_at(const Rect& place) const {
        const std::optional<std::size_t> line = line_at(place);
        if (!line) return std::nullopt;
        std::optional<Range> range;
        bool is_whole_line = true;
        for (std::size_t i = 0; i < old_.letters.size(); ++i) {
            const Letter& letter = old_.letters[i];
            const double middle = (letter.start + letter.end) / 2;
            if (old_.text[i] == ' ' || letter.line != *line) continue;
            // One letter outside is enough for the mark not to cover the whole line.
            if (middle < place.left || middle > place.right) {
                is_whole_line = false;
                continue;
            }
            if (!range) range = Range{i, i};
            range->last = i;
        }
        if (!range) return std::nullopt;
        // How far the mark reaches past its words, negative where it stops short. At size 10 a
        // line must stay below 6 on either side and anything taller below 10, or it does not
        // belong to these words. More than 3 on both sides makes it a badge that takes in what is
        // written beside them.
        const double before = old_.letters[range->first].start - place.left;
        const double behind = place.right - old_.letters[range->last].end;
        const bool is_line = place.height() < 0.2 * size_;
        const double most = (is_line ? 0.6 : 1) * size_;
        const double blank = 0.3 * size_;
        range->takes_others = is_line ? is_whole_line : std::min(before, behind) > blank;
        return before < most && behind < most ? range : std::nullopt;
    }

    // Of an area that people have drawn: larger than its words, perhaps. None for several lines.
    std::optional<Range> words_under(const Rect& mark) const {
        std::optional<Range> range;
        for (std::size_t i = 0; i < old_.letters.size(); ++i) {
            if (!lies_in(mark, old_, i)) continue;
            if (range && old_.letters[range->first].line != old_.letters[i].line)
                return std::nullopt;
            range = Range{range ? range->first : i, i};
        }
        return range;
    }

    // Not the line of a table, nor the ground that words stand on. On a scan the words that people
    // read are in the picture.
    bool lies_on_picture(const Rect& mark) const {
        constexpr double thickest_line = 3;
        constexpr int invisible = 3;
        const pdfobj::PagePainting& painting = page_.painting();
        return std::ranges::any_of(painting.shapes, [&](const pdfobj::PaintedShape& shape) {
            // These are the coordinates of the page, so the mark must not have gone through
            // from_page.
            const Rect& place = shape.bounds;
            const bool is_line = std::min(place.width(), place.height()) < thickest_line;
            if (is_line || place.intersected(mark).empty()) return false;
            const bool holds_mark = place.left <= mark.left && place.right >= mark.right &&
                                    place.bottom <= mark.bottom && place.top >= mark.top;
            // Do paints a stored object and BI begins an inline image. One that holds the whole
            // mark is mere ground, unless text on the page was painted before it or is invisible,
            // which is render mode 3 in PDF.
            const bool is_image = shape.name == "Do" || shape.name == "BI";
            // What covers only a part of the mark counts as a picture, whatever it is.
            return !holds_mark ||
                   (is_image && std::ranges::any_of(painting.texts, [&](const auto& text) {
                        return text.begin < shape.begin || text.state->render_mode == invisible;
                    }));
        });
    }

    // Where the words went, with what is new in their place: all between what stayed around them.
    // The title of an entry is marked up to its dots.
    std::optional<Range> new_words(const Range& words) const {
        const auto stays = [&](std::size_t i) {
            return places()[i] != is_new && old_.text[i] != ' ';
        };
        // If nothing stayed before the words or behind them, the range runs to that end of the new
        // text.
        std::size_t begin = 0;
        std::size_t end = new_.text.size();
        // Goes back to the nearest letter that stayed. This starts at the first marked letter, so
        // that what was typed right before it stays out; with takes_others it starts one earlier,
        // and such letters are taken in.
        for (std::size_t i = words.first + !words.takes_others; i-- > 0;) {
            if (!stays(i)) continue;
            // If 'pay Ann now' becomes 'pay Eve Lee now' with 'pay' and 'now' kept, begin is 2 + 1
            // = 3 and end is 12. Without the blanks, 4 to 10 is left, which is 'Eve Lee'.
            begin = i == words.first ? places()[i] : places()[i] + 1;
            break;
        }
        const std::size_t next = old_.text.find_first_not_of(U' ', words.last + 1);
        // For a title the search for the end starts at its first dot, so words added to the title
        // are marked too. Dots in front of that end are taken off below.
        const bool is_title = block_.place.kind == pdf::TextKind::Entry && next != old_.text.npos &&
                              old_.text[next] == '.';
        const std::size_t last = words.last + words.takes_others;
        for (std::size_t i = is_title ? next : last; i < places().size(); ++i) {
            if (!stays(i)) continue;
            end = i == words.last ? places()[i] + 1 : places()[i];
            break;
        }
        while (begin < end && new_.text[begin] == ' ')
            ++begin;
        while (end > begin &&
               (new_.text[end - 1] == ' ' || (is_title && new_.text[end - 1] == '.')))
            --end;
        return begin < end ? std::optional(Range{begin, end - 1}) : std::nullopt;
    }

    // One place for each line that the words stand on now.
    std::vector<Rect> targets(const Rect& place, const Range& words) const {
        const std::optional<Range> range = new_words(words);
        // No place at all, which differs from the old place: the words have gone and nothing
        // stands for them.
        if (!range) return {};
        const Letter& old_first = old_.letters[words.first];
        const Letter& old_last = old_.letters[words.last];
        std::vector<Rect> found;
        for (std::size_t first = range->first; first <= range->last;) {
            const std::size_t line = new_.letters[first].line;
            std::size_t last = first;
            std::size_t end = first;
            // The blank at a break has the line of the letter before it. It is passed here, but
            // does not widen the target.
            for (; end <= range->last && new_.letters[end].line == line; ++end) {
                if (new_.text[end] != ' ') last = end;
            }
            const double by = new_.baselines[line] - old_.baselines[old_first.line];
            Rect target{new_.letters[first].start, place.bottom + by, new_.letters[last].end,
                        place.top + by};
            // The outer ends keep their distance to the words, while at a break the target ends
            // with the letters. With the first old letter at 100, a mark from 98 and the first new
            // letter at 120, it starts at 118.
            if (first == range->first) target.left += place.left - old_first.start;
            if (last == range->last) target.right += place.right - old_last.end;
            if (new_.text[first] != ' ' && target.right > target.left) found.push_back(target);
            first = end;
            while (first <= range->last && new_.text[first] == ' ')
                ++first;
        }
        return found;
    }

    Matrix way_to(const Rect& place, const Rect& target) const {
        // Stretches along the line and leaves the height alone. From 100 to 150 onto 200 to 300
        // the scale is 2 and the shift 200 - 2 * 100 = 0, so 150 lands on 300. A place without
        // width cannot be divided by and is moved at scale 1.
        const double width = place.width();
        const double scale = width > 0 ? target.width() / width : 1;
        const Matrix move{
            scale, 0, 0, 1, target.left - scale * place.left, target.bottom - place.bottom};
        // The way is worked out in the coordinates of the block but used in those of the page, so
        // it is set between the change into the block and the one back.
        return block_.from_page.then(move).then(block_.to_page);
    }

    std::unordered_map<int, std::vector<bool>> move_annotations() {
        static constexpr std::array kinds{"/Link", "/Highlight", "/Underline", "/StrikeOut",
                                          "/Squiggly"};
        std::unordered_map<int, std::vector<bool>> own;
        for (pdfobj::PlacedAnnotation& annotation : pdfobj::placed_annotations(page_.page())) {
            QPDFObjectHandle kind = annotation.object.getKey("/Subtype");
            const bool may_mark_words =
                (kind.isName() && std::ranges::find(kinds, kind.getName()) != kinds.end()) ||
                pdfobj::is_own_redaction_mark(annotation.object);
            if (!may_mark_words) continue;
            std::vector<bool> areas = move_annotation(annotation.object, annotation.place);
            // Annotations without an area on words of the block do not appear in the answer, and
            // an empty list counts as such.
            if (std::ranges::find(areas, true) != areas.end())
                own.emplace(annotation.position, std::move(areas));
        }
        return own;
    }

    // Answers which of its areas mark words of the block.
    std::vector<bool> move_annotation(QPDFObjectHandle annotation, const Rect& frame) {
        const bool is_redaction = annotation.getKey("/Subtype").isNameAndEquals("/Redact");
        std::vector<Rect> quads = pdfobj::read_quads(annotation.getKey("/QuadPoints"));
        const bool has_quads = !quads.empty();
        // Without quads the frame stands for the one area.
        if (!has_quads) quads.push_back(frame);
        // One area on a picture is enough to leave the whole mark untouched and to call none of it
        // the block's own.
        if (is_redaction &&
            std::ranges::any_of(quads, std::bind_front(&Marks::lies_on_picture, this)))
            return {};
        std::vector<Rect> moved;
        std::vector<bool> were_own, are_own;
        bool is_same = true;
        for (const Rect& quad : quads) {
            const Rect place = block_.from_page.bounds(quad);
            // Redaction marks may be drawn freely, so the words under the area count. The other
            // kinds have to fit their words as closely as a painted line or badge.
            const std::optional<Range> words = is_redaction ? words_under(place) : words_at(place);
            were_own.push_back(words.has_value());
            // An area on no words of the block goes into the list as it is, since the areas are
            // set together and it would be lost otherwise.
            const std::vector<Rect> now = words ? targets(place, *words) : std::vector{place};
            is_same &= now.size() == 1 && is_near(now[0], place);
            for (const Rect& target : now)
                moved.push_back(block_.to_page.bounds(target));
            // resize() fills only the new items, so each target gets the answer for its quad:
            // words that now break into two lines add two items, words that are gone add none.
            are_own.resize(moved.size(), words.has_value());
        }
        // A mark on words that are gone stays where they were: it may hold somebody's comment.
        if (is_same || moved.empty()) return were_own;
        pdfobj::set_areas(annotation, moved, has_quads || moved.size() > 1);
        annotation.removeKey("/AP");  // viewers draw it along the new points
        // These flags go with the new areas, while were_own goes with the old ones, which is why
        // the returns differ.
        return are_own;
    }

    EditedPage& page_;
    const BlockText& block_;
    const std::vector<NewLine>& lines_;
    const double size_;
    PlacedText old_;
    PlacedText new_;
    mutable std::optional<std::vector<std::size_t>> places_;
};

}  // namespace

// block must still describe the old text, as the new lines point into its lines and pieces by
// index. If a field would cover more lines than before, this throws and no mark has been moved.
BlockMarks move_marks(EditedPage& page, const BlockText& block, const std::vector<NewLine>& lines) {
    return Marks(page, block, lines).move();
}

}  // namespace orvan::edit
