#include "list_rows.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "field_flags.h"
#include "field_fonts.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/shown_text.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "shown_value.h"

namespace orvan::forms {

namespace {

constexpr double row_height = 1.2;  // in sizes of the letters, whatever font they are in

struct DrawnLine {
    std::string letters;
    double size = 0;
    bool is_marked = false;  // as chosen, by a ground of its own
};
// By the way from the field's upper edge to the middle of the line. None where letters are turned.
using DrawnLines = std::map<double, DrawnLine>;

std::optional<DrawnLines> read_lines(const pdfobj::Glance& widget, const WidgetFrame& frame) {
    QPDFObjectHandle look = pdfobj::entry_of(widget.entry("/AP"), "/N");
    Bytes content;
    if (!look.isStream() || !pdfobj::append_decoded_data(content, look)) return std::nullopt;
    const auto box = pdfobj::read_rect(look.getDict().getKey("/BBox"));
    if (!box || !(box->height() > 0)) return std::nullopt;
    pdfobj::FontTable fonts(standard_width);
    const pdfobj::PagePainting painting =
        pdfobj::read_painting(look.getDict(), as_text(content), fonts);
    const double scale = frame.height / box->height();
    const auto down_to = [&](double height) { return (box->top - height) * scale; };
    DrawnLines lines;
    for (const pdfobj::PaintedText& text : painting.texts) {
        const Matrix matrix = text.matrix.then(text.state->matrix);
        if (matrix.b != 0 || matrix.c != 0) return std::nullopt;
        const double size = text.state->font_size * std::abs(matrix.d) * scale;
        const double baseline = down_to(matrix.apply({}).y);
        // What lies outside is drawn, too, but not seen.
        const double middle = std::round((baseline - row_middle * size) * 100) / 100;
        if (middle <= 0 || middle >= frame.height) continue;
        DrawnLine& line = lines[middle];
        line.letters += pdfobj::letters_of(text);
        line.size = size;
        line.is_marked = std::ranges::any_of(painting.shapes, [&](const auto& shape) {
            const double top = down_to(shape.bounds.top), bottom = down_to(shape.bounds.bottom);
            const bool is_filled = shape.name.find_first_of("fFbB") == 0;
            return is_filled && top < middle && middle < bottom && bottom - top < 2 * size;
        });
    }
    return lines;
}

// Whether people see what is chosen, if anything is.
bool shows_choice(const std::vector<std::uint32_t>& selected, std::size_t first,
                  std::size_t count) {
    return selected.empty() || std::ranges::any_of(selected, [&](std::size_t index) {
               return index >= first && index < first + count;
           });
}

// Whether what looks chosen is. A single row has a ground of its own whatever it means.
bool marks_choice(const DrawnLines& lines, std::size_t first,
                  const std::vector<std::uint32_t>& selected) {
    return lines.size() == 1 || std::ranges::all_of(lines, [&](const auto& line) {
               return line.second.is_marked == (std::ranges::count(selected, first++) > 0);
           });
}

}  // namespace

std::optional<ListRows> read_drawn_rows(const pdfobj::Glance& widget, const WidgetFrame& frame,
                                        const std::vector<FormFieldOption>& options,
                                        const std::vector<std::uint32_t>* selected) {
    const auto lines = read_lines(widget, frame);
    if (!lines || lines->empty()) return std::nullopt;
    const auto found =
        std::ranges::search(options, *lines, [](const FormFieldOption& option, const auto& line) {
            return letters_in(option.label) == letters_in(line.second.letters);
        });
    if (found.empty()) return std::nullopt;
    const auto first = static_cast<std::size_t>(found.begin() - options.begin());
    if (selected &&
        (!shows_choice(*selected, first, lines->size()) || !marks_choice(*lines, first, *selected)))
        return std::nullopt;
    const auto& [middle, line] = *lines->begin();
    const double height = lines->size() > 1 ? (lines->rbegin()->first - middle) /
                                                  static_cast<double>(lines->size() - 1)
                                            : std::min(line.size * row_height, frame.height);
    return ListRows{
        .first = first, .size = line.size, .height = height, .top = middle - height / 2};
}

ListRows new_rows(const pdfobj::Glance& widget, const WidgetFrame& frame, double size,
                  const std::vector<FormFieldOption>& options,
                  const std::vector<std::uint32_t>& selected) {
    const auto former = read_drawn_rows(widget, frame, options);
    const bool is_kept = former && std::abs(former->size - size) < 0.1;
    const double area = frame.inside(frame.border).height();
    ListRows rows = is_kept ? *former
                            : ListRows{.size = size,
                                       .height = std::min(size * row_height, area),
                                       .top = frame.border};
    const double room = frame.height - frame.border - rows.top;
    const double fitting = rows.height > 0 ? room / rows.height + 0.1 : 1;
    const auto whole =
        static_cast<std::size_t>(std::clamp(fitting, 1.0, static_cast<double>(options.size()) + 1));
    const std::size_t last = options.size() - std::min(options.size(), whole);
    const auto stated = read_integer_attribute(widget, "/TI");
    const auto drawn = static_cast<std::int64_t>(former ? former->first : 0);
    rows.first =
        static_cast<std::size_t>(std::clamp<std::int64_t>(stated.value_or(drawn), 0, last));
    // Programs that choose another option often leave the list where it was.
    if (!shows_choice(selected, rows.first, whole))
        rows.first = std::min<std::size_t>(selected.front(), last);
    return rows;
}

}  // namespace orvan::forms
