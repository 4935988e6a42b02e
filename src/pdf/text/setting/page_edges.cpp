#include <algorithm>
#include <cmath>
#include <set>
#include <string>

#include "base/unicode.h"
#include "page_setting.h"

namespace orvan::pdf {

namespace {

// "7", "Page 7 of 12", "- 7 -"
bool is_page_number(std::u32string_view text) {
    if (text.find_first_of(U",;:()\u20AC$%") != text.npos) return false;
    std::size_t digits = 0, others = 0;
    for (const char32_t c : text) {
        const bool is_digit = c >= '0' && c <= '9';
        digits += is_digit;
        others += !is_digit && c > ' ';
    }
    return digits > 0 && digits <= 8 && others <= 12;
}

// How high the bands, logos and pictures reach that run off the lower edge of the sheet.
double printed_foot(const Surroundings& page) {
    constexpr double highest = 0.16;  // of the page: more than that is the ground of its text
    constexpr double edge = 1;        // points
    double foot = page.paper.bottom;
    for (const auto* shapes : {&page.shapes.areas, &page.shapes.pictures, &page.shapes.drawings}) {
        for (const Rect& shape : *shapes) {
            if (shape.bottom < page.paper.bottom + edge &&
                shape.top < page.paper.bottom + highest * page.paper.height())
                foot = std::max(foot, shape.top);
        }
    }
    return foot;
}

// Looks at a page from one of its edges. Both edges look alike when the page is turned over.
class EdgeSearch {
  public:
    EdgeSearch(const PageSetting& page, const std::vector<TextPlace>& places, bool is_top)
        : page_(page), paper_(page.around.paper), places_(places), is_top_(is_top) {}

    // What stands at the edge, apart from the text.
    std::vector<std::size_t> run() const {
        const double size = page_.usual_size;
        std::vector<Piece> pieces;
        for (std::size_t i = 0; i < page_.paragraphs.size(); ++i) {
            if (places_[i].kind != TextKind::Mark) pieces.push_back(make_piece(i));
        }
        std::ranges::sort(pieces, {}, &Piece::begin);
        std::vector<std::size_t> found;
        // Notes stand at the foot of the page: near to what is below them, or on a margin as wide
        // as that beside the text. Small print with more white below it belongs to the text.
        constexpr double farthest_note = 6;  // type sizes
        const double margin = paper_.right - page_.margins.right + 1.5 * size;
        double edge = is_top_ ? 0 : printed_foot(page_.around) - paper_.bottom;
        for (std::size_t i = 0; i < pieces.size();) {
            // Side by side, or right after each other.
            double end = pieces[i].end;
            double largest = 0;
            bool is_number = false;
            bool is_short = true;  // no row of a table, nor a sentence behind its number
            std::size_t next = i;
            for (; next < pieces.size() && pieces[next].begin <= end + 0.5 * pieces[next].size;
                 ++next) {
                // Some pages are full right up to their number.
                if (is_number && pieces[next].begin >= end) break;
                end = std::max(end, pieces[next].end);
                largest = std::max(largest, pieces[next].size);
                is_number |= pieces[next].is_number;
                is_short &= pieces[next].is_short;
            }
            const double gap = next < pieces.size() ? pieces[next].begin - end : unlimited;
            const double part = end / paper_.height();
            const bool is_small = largest < 0.93 * size;
            // No row of a table stands so far from the others.
            const bool is_alone = gap > (is_short ? 1.6 : 5) * size;
            const bool is_edge = is_number && is_short
                                     ? gap > 0.15 * size && part < 0.16
                                     : gap >= 0.5 * size && part < 0.12 && (is_small || is_alone);
            const bool is_note = !is_top_ && gap > 0.15 * size &&
                                 pieces[i].begin < std::max(edge + farthest_note * size, margin) &&
                                 is_small && part < 0.3;
            const bool is_printed = pieces[i].begin < edge;
            if (next == pieces.size() || !(is_edge || is_note || is_printed) ||
                heads_columns(pieces, i, next))
                break;
            for (; i < next; ++i)
                found.push_back(pieces[i].index);
            edge = std::max(edge, end);
        }
        return found;
    }

  private:
    struct Piece {
        std::size_t index = 0;
        double begin = 0;  // from the edge
        double end = 0;
        Rect band;
        double size = 0;
        bool is_number = false;
        bool is_short = false;
    };

    Piece make_piece(std::size_t index) const {
        const Paragraph& paragraph = page_.paragraphs[index];
        const LineShape& first = paragraph.lines.front().shape;
        const LineShape& last = paragraph.lines.back().shape;
        const double top = first.baseline + height_of_type * first.size;
        Piece piece;
        piece.index = index;
        piece.begin = is_top_ ? paper_.top - top : last.baseline - paper_.bottom;
        piece.end = is_top_ ? paper_.top - last.baseline : top - paper_.bottom;
        piece.band = paragraph.band();
        piece.size =
            std::ranges::max(paragraph.lines |
                             std::views::transform([](const TextLine& l) { return l.shape.size; }));
        const bool is_cell = paragraph.lines.front().is_cell;
        if (paragraph.lines.size() == 1 && !is_cell && piece.begin < 0.16 * paper_.height()) {
            std::u32string text;
            for (const PlacedText& part : paragraph.lines.front().texts)
                text += code_points(part.run.text);
            piece.is_number = is_page_number(text);
        }
        piece.is_short =
            !is_cell && std::ranges::none_of(places_[index].lines, &LinePlace::flows_on);
        return piece;
    }

    // Whether several of the pieces from `first` to `end` begin columns with what is below each of
    // them, or the columns of a table, which need not begin together. Footers are set in columns.
    bool heads_columns(const std::vector<Piece>& pieces, std::size_t first, std::size_t end) const {
        if (!is_top_) return false;
        std::set<std::size_t> columns;
        for (std::size_t i = first; i < end; ++i) {
            const Rect& own = pieces[i].band;
            const auto next = std::find_if(
                pieces.begin() + static_cast<std::ptrdiff_t>(end), pieces.end(),
                [&](const Piece& p) { return p.band.left < own.right && p.band.right > own.left; });
            if (next == pieces.end()) continue;
            const double left = std::abs(next->band.left - own.left);
            const double right = std::abs(next->band.right - own.right);
            const double middles =
                std::abs(next->band.left + next->band.right - own.left - own.right) / 2;
            const bool is_text = holds_sentences(places_[next->index].kind);
            if ((is_text ? left : std::min({left, right, middles})) < same_place)
                columns.insert(next->index);
        }
        return columns.size() > 1;
    }

    const PageSetting& page_;
    const Rect& paper_;
    const std::vector<TextPlace>& places_;
    bool is_top_;
};

}  // namespace

void mark_page_edges(const PageSetting& page, std::vector<TextPlace>& places) {
    for (const std::size_t header : EdgeSearch(page, places, true).run())
        places[header].kind = TextKind::Header;
    const std::vector<std::size_t> footer = EdgeSearch(page, places, false).run();
    const double size = page.usual_size;
    // Some printers reach no further.
    constexpr double least_margin = 14;
    double foot =
        std::max(page.around.paper.bottom + least_margin, printed_foot(page.around) + 0.5 * size);
    for (const std::size_t block : footer) {
        places[block].kind = TextKind::Footer;
        const LinePlace& first = places[block].lines.front();
        foot = std::max(foot, first.baseline + height_of_type * first.size + size);
    }
    double lowest = unlimited;
    for (const TextPlace& place : places) {
        if (place.kind != TextKind::Footer)
            lowest = std::min(lowest, double{place.lines.back().baseline});
    }
    // With the line above it, or that of a frame around the rest.
    for (const Rect& rule : page.around.shapes.rules) {
        if (!footer.empty() && rule.width() > 3 * size && rule.top < lowest &&
            rule.bottom < foot + 2 * size)
            foot = std::max(foot, rule.top + 0.5 * size);
    }
    for (TextPlace& place : places)
        place.foot =
            static_cast<float>(std::min({foot, lowest, double{place.lines.back().baseline}}));
}

}  // namespace orvan::pdf
