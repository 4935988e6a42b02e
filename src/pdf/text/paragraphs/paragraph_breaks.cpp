#include <unicode/uchar.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>
#include <set>
#include <span>

#include "base/unicode.h"
#include "paragraphs.h"

namespace orvan::pdf {

namespace {

// Of the type's size: less is no indent yet.
constexpr double least_indent = 0.5;

// Where no running text tells how far its lines stand apart.
constexpr double widest_leading = 1.6;

// How far lines of running text stand apart on the page, by the size of their type.
using UsualDistances = std::map<long, double>;

long size_key(double size) {
    return std::lround(2 * size);
}

// Lines that are set to their ends or around their middles tell what had room on them only when
// they are moved to where they would begin otherwise.
void move_to_begin(std::vector<LineShape>& lines) {
    if (spread(lines, &LineShape::middle) >= same_place &&
        spread(lines, &LineShape::right) >= same_place)
        return;
    const double begin = std::ranges::min(lines, {}, &LineShape::left).left;
    for (LineShape& line : lines) {
        const double by = begin - line.left;
        for (double* place : {&line.left, &line.right, &line.text_left})
            *place += by;
    }
}

// Most programs that mark the content of a page put a text into one piece, with all its lines:
// those that hold sentences. None where the page has lines or whole columns marked instead.
std::set<int> find_marked_texts(const std::vector<Passage>& passages) {
    std::set<int> texts;
    for (const Passage& passage : passages) {
        for (std::size_t i = 1; i < passage.size(); ++i) {
            const LineShape& above = passage[i - 1].shape;
            const LineShape& here = passage[i].shape;
            if (above.last_piece < 0 || above.last_piece != here.first_piece) continue;
            if (!above.flows_into(here, above.left + std::max(above.width(), here.width())))
                return {};
            if (above.is_unfinished(here)) texts.insert(above.last_piece);
        }
    }
    return texts;
}

// Many programs leave the blank at the end of a line that they broke, and none where its writer
// ended it. Where the lines of a page have such blanks:
struct EndBlanks {
    bool behind_broken = false;
    bool behind_ended = false;
};

// The lines of one passage, and where a reader sees new paragraphs among them.
class Reading {
  public:
    Reading(const Passage& passage, const std::set<int>& marked_texts, EndBlanks& blanks)
        : marked_texts_(marked_texts), blanks_(blanks) {
        for (const TextLine& line : passage)
            lines_.push_back(line.shape);
        move_to_begin(lines_);
        for (std::size_t i = 1; i < lines_.size(); ++i)
            look_behind(lines_[i - 1], lines_[i], edge_near(i));
        // Text may go on in the next column.
        blanks_.behind_ended |= lines_.back().ends_blank && !lines_.back().is_long();
    }

    // Once all of the page have been made.
    void tell_running_text() { is_running_text_ = odds_of_lines(0, lines_.size()) < 1; }

    // How much rather their writer ended each of the lines from `first` to `end` than that the next
    // word had no room in it. Each sign counts as much more as it is seen more often in the one
    // than in the other, on pages of which one knows it.
    double odds_of_lines(std::size_t first, std::size_t end) const {
        const std::span<const LineShape> lines = std::span(lines_).subspan(first, end - first);
        const double left = std::ranges::min(lines, {}, &LineShape::left).left;
        const auto longest = std::ranges::max_element(lines, {}, &LineShape::right);
        const double width = longest->right - left;
        // Names and addresses are short.
        constexpr double usual_width = 50;  // type sizes
        double odds = usual_width * longest->size / width;
        for (std::size_t i = first + 1; i < end; ++i) {
            const LineShape& above = lines_[i - 1];
            const LineShape& here = lines_[i];
            if (is_broken_before(i)) {
                odds /= 100;
                continue;
            }
            const bool goes_on =
                is_running_text_ == false
                    ? above.flows_into(here, longest->right)
                    : flows_into(i) || (is_running_text_ && above.is_unfinished(here));
            if (!goes_on) {
                odds *= 10;
                continue;
            }
            // A word that takes a third of the line has no room there by chance. One of the lines
            // is the longest in any case, and words below each other may be equally long.
            const double reach = std::min(width, 2 * above.width());
            if (&above != &*longest) odds *= 3 * here.first_word / reach;
            if (is_stretched(above, lines)) odds /= 10;
            if (above.last == '-' && here.begins_small) odds /= 100;
            // Verses and the lines of an address begin and end with what they say.
            if (above.ends_sentence) odds *= 8;
            if (above.last == ',' || u_isdigit(above.last) || above.is_one_word) odds *= 4;
            if (here.begins_small) {
                odds /= lines.front().begins_small ? 2 : 4;
            } else if (!above.ends_sentence && !here.begins_caseless) {
                odds *= 4;
            }
            // All but the first line of an entry may stand further in.
            if (here.left > lines.front().left + least_indent * here.size) odds /= 4;
        }
        return odds;
    }

    // Whether the line goes on with the text of the one above it, where the page tells.
    std::optional<bool> goes_on_above(std::size_t line) const {
        if (line == 0) return std::nullopt;
        if (is_broken_before(line)) return true;
        if (marked_texts_.empty()) return std::nullopt;
        const LineShape& above = lines_[line - 1];
        const LineShape& here = lines_[line];
        if (above.last_piece != here.first_piece) return false;
        // A text may have lines that its writer ended.
        const bool goes_on = marked_texts_.contains(above.last_piece) && flows_into(line);
        return goes_on ? std::optional(true) : std::nullopt;
    }

    void collect(std::map<long, std::vector<double>>& distances) const {
        for (std::size_t i = 1; i < lines_.size(); ++i) {
            const bool is_near = distance_above(i) < widest_leading * lines_[i].size;
            if (is_rest(i) || (is_near && lines_[i - 1].is_long() && flows_into(i)))
                distances[size_key(lines_[i - 1].size)].push_back(distance_above(i));
        }
    }

    // Whether a paragraph begins with the line, when the one above it belongs to a paragraph that
    // began with the line `first`.
    bool begins_paragraph(std::size_t line, std::size_t first,
                          const UsualDistances& distances) const {
        const LineShape& above = lines_[line - 1];
        const LineShape& here = lines_[line];
        const bool flows = flows_into(line);
        if (above.has_leader || (here.has_leader && !(flows && above.is_unfinished(here))))
            return true;
        if (is_apart(line, distances)) return true;
        const std::optional<int>& before = lines_[first].number;
        if (before && here.number == *before + 1) return true;
        // The indents of a program's lines mean something else.
        if (above.is_typewritten && !*is_running_text_) return false;
        const double indent = (here.left - above.left) / here.size;
        if (here.begins_item && (above.ends_sentence || !flows)) return true;
        const bool is_in_sentence = here.begins_small && !above.ends_sentence;
        if (is_in_sentence && (flows || std::abs(indent) <= least_indent)) return false;
        const bool is_below_heading = above.is_bold && !here.first_look.bold;
        const bool changes_look = (here.first_look.bold && !above.last_look.bold) ||
                                  (here.first_look.italic && !above.last_look.italic);
        // Unlike a name in a sentence.
        const bool is_name_below = line + 1 == lines_.size() && here.last_look.italic;
        if (is_below_heading || (changes_look && (!flows || is_name_below))) return true;
        const bool is_centred =
            std::abs(here.left - above.left - (above.right - here.right)) < 0.3 * here.size;
        if (is_centred) return false;
        if (std::abs(indent) <= least_indent) return *is_running_text_ && !flows;
        // The first line may stand further in than the others, or further out.
        const bool is_hanging = line + 1 < lines_.size() &&
                                lines_[line + 1].left > here.left - least_indent * here.size;
        return !flows || line > first + 1 || (indent > 0 && above.ends_sentence && !is_hanging);
    }

  private:
    void look_behind(const LineShape& line, const LineShape& next, double edge) {
        if (!line.ends_blank) return;
        blanks_.behind_broken |= line.is_unfinished(next);
        blanks_.behind_ended |= !line.flows_into(next, edge);
    }

    // Lines that end together though their blanks differ were stretched to that edge.
    static bool is_stretched(const LineShape& line, std::span<const LineShape> lines) {
        double least = unlimited, most = 0;
        for (const LineShape& other : lines) {
            if (std::abs(other.right - line.right) > same_place || other.word_gap == 0) continue;
            least = std::min(least, other.word_gap);
            most = std::max(most, other.word_gap);
        }
        return most - least > 0.05 * line.size;
    }

    // Whether the blank in front of it says so.
    bool is_broken_before(std::size_t line) const {
        return blanks_.behind_broken && !blanks_.behind_ended && lines_[line - 1].ends_blank;
    }

    // Only lines near by tell how far the text reaches.
    double edge_near(std::size_t line) const {
        constexpr std::size_t reach = 4;
        const std::size_t first = line - std::min(line, reach);
        const std::size_t end = std::min(line + reach, lines_.size());
        return std::ranges::max(std::span(lines_).subspan(first, end - first), {},
                                &LineShape::right)
            .right;
    }

    // The line above the given one.
    bool flows_into(std::size_t line) const {
        if (is_broken_before(line)) return true;
        const LineShape& above = lines_[line - 1];
        // Text may run around a picture. Lines that begin and end together are full; two alone may
        // do so by chance.
        for (std::size_t i = line < 3 ? 0 : line - 3; i < line && i + 3 <= lines_.size(); ++i) {
            const std::span three = std::span(lines_).subspan(i, 3);
            if (spread(three, &LineShape::left) < same_place &&
                spread(three, &LineShape::right) < edge_slack * above.size)
                return true;
        }
        return above.flows_into(lines_[line], edge_near(line));
    }

    bool is_apart(std::size_t line, const UsualDistances& distances) const {
        const double size = lines_[line - 1].size;
        const auto known = distances.find(size_key(size));
        const bool is_sure = is_rest(line);
        double usual = unlimited;
        if (!is_sure) usual = known != distances.end() ? known->second : widest_leading * size;
        // A raised or lowered word can make a line of its own, which is no measure.
        for (const std::size_t other : {line - 1, line + 1}) {
            const double near = distance_above(other);
            if (near > 0.9 * size) usual = std::min(usual, near);
        }
        // Formulas push the lines of a paragraph apart.
        return distance_above(line) > (is_sure ? 1.5 : 1.2) * usual;
    }

    // Whether the line is sure to go on with the one above it. Behind the end of a sentence a full
    // line says nothing, and few lines are full by chance.
    bool is_rest(std::size_t line) const {
        const LineShape& above = lines_[line - 1];
        return above.is_long() && !above.ends_sentence && flows_into(line) &&
               (*is_running_text_ || above.is_unfinished(lines_[line]));
    }

    double distance_above(std::size_t line) const {
        if (line == 0 || line >= lines_.size()) return 0;
        return lines_[line - 1].baseline - lines_[line].baseline;
    }

    std::vector<LineShape> lines_;
    const std::set<int>& marked_texts_;
    EndBlanks& blanks_;                      // of the page
    std::optional<bool> is_running_text_{};  // known once all its lines have been looked at
};

// Objects of a page do not say that a line ends or a blank stands between them.
void add_joints(TextLine& line, bool is_first) {
    const PlacedText* before = nullptr;
    for (PlacedText& text : line.texts) {
        std::string& words = text.run.text;
        if (!before) {
            if (!is_first && !words.starts_with('\n')) words.insert(0, 1, '\n');
        } else if (are_apart(*before, text) && words.starts_with(trimmed(words)) &&
                   before->run.text.ends_with(trimmed(before->run.text))) {
            words.insert(0, 1, ' ');
        }
        before = &text;
    }
}

}  // namespace

Rect Paragraph::band() const {
    Rect around = lines.front().band;
    for (const TextLine& line : lines)
        around = united(around, line.band);
    return around;
}

std::vector<Paragraph> break_into_paragraphs(std::vector<Passage> passages) {
    std::vector<Reading> readings;
    std::map<long, std::vector<double>> all;
    const std::set<int> marked_texts = find_marked_texts(passages);
    EndBlanks blanks;
    for (const Passage& passage : passages)
        readings.emplace_back(passage, marked_texts, blanks);
    for (Reading& reading : readings) {
        reading.tell_running_text();
        reading.collect(all);
    }
    UsualDistances distances;
    for (const auto& [size, of_size] : all)
        distances[size] = nth_of(of_size, of_size.size() / 4);

    std::vector<Paragraph> paragraphs;
    for (std::size_t i = 0; i < passages.size(); ++i) {
        Passage& passage = passages[i];
        std::size_t first = 0;
        while (first < passage.size()) {
            std::size_t end = first + 1;
            while (end < passage.size() && !readings[i].begins_paragraph(end, first, distances))
                ++end;
            Paragraph& paragraph = paragraphs.emplace_back();
            paragraph.odds_of_lines = readings[i].odds_of_lines(first, end);
            for (; first < end; ++first) {
                passage[first].goes_on = readings[i].goes_on_above(first);
                add_joints(passage[first], paragraph.lines.empty());
                paragraph.lines.push_back(std::move(passage[first]));
            }
        }
    }
    return paragraphs;
}

}  // namespace orvan::pdf
