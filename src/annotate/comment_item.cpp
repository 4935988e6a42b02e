/*
 * Turns one annotation dictionary into the CommentItem that stands for it in a list.
 * comment_kind() decides which subtypes count, and read_comment_item() then gathers place,
 * outline, words, author, dates and color, with places turned from page coordinates into fractions
 * of the given frame. Without a readable /Rect there is no item; other entries that are missing
 * leave their field empty or at a fallback. Dates are rewritten as ISO 8601 text and stay in their
 * own zone.
 */
#include "comment_item.h"

#include <algorithm>
#include <cmath>

#include "pdfobj/page_tree.h"
#include "pdfobj/structure/annotation_places.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/syntax.h"
#include "pdfobj/text_string.h"

namespace orvan::annotate {

using pdfobj::entry_of;
using pdfobj::is_digit;
using pdfobj::pdf_object_text;

namespace {

std::optional<std::array<std::uint8_t, 3>> read_color(QPDFObjectHandle parts) {
    const std::vector<double> numbers = pdfobj::numbers_in(parts);
    // Gray and CMYK colors, with one and four numbers, and the empty array give no color here.
    if (numbers.size() != 3) return std::nullopt;
    std::array<std::uint8_t, 3> color{};
    std::ranges::transform(numbers, color.begin(), [](double part) {
        // 0.82 becomes 209, from 209.1. Parts out of range are clamped first, as they would
        // otherwise wrap round in a byte.
        return static_cast<std::uint8_t>(std::lround(std::clamp(part, 0.0, 1.0) * 255));
    });
    return color;
}

// "2024-03-01T14:05:09+01:00", in the zone of the PDF date. Parts that are missing count as their
// smallest value, a missing zone stays away. None for what is no date.
std::optional<std::string> iso_date(std::string_view date) {
    // The offsets below count from the year, with or without the prefix.
    if (date.starts_with("D:")) date.remove_prefix(2);
    // Two digits, or what stands for them when the text ends before; none for other characters.
    const auto digits = [&](std::size_t at, const char* missing) -> std::optional<std::string> {
        if (date.size() < at + 2) return missing;
        if (!is_digit(date[at]) || !is_digit(date[at + 1])) return std::nullopt;
        return std::string(date.substr(at, 2));
    };
    if (date.size() < 4 || !std::ranges::all_of(date.substr(0, 4), is_digit)) return std::nullopt;
    std::string text(date.substr(0, 4));
    // What goes before each part, where it stands in the date and what replaces it when the text
    // ends early: "2024" becomes "2024-01-01T00:00:00".
    const struct {
        char before;
        std::size_t at;
        const char* missing;
    } parts[] = {{'-', 4, "01"}, {'-', 6, "01"}, {'T', 8, "00"}, {':', 10, "00"}, {':', 12, "00"}};
    for (const auto& [before, at, missing] : parts) {
        const std::optional<std::string> part = digits(at, missing);
        if (!part) return std::nullopt;
        text += before + *part;
    }
    if (date.size() <= 14) return text;
    if (date[14] == 'Z') return text + 'Z';
    if (date[14] != '+' && date[14] != '-') return text;
    // In "20240301140509+01'00'" the sign is at 14, the hours are at 15 and the minutes at 18,
    // past the apostrophe.
    return text + date[14] + digits(15, "00").value_or("00") + ':' +
           digits(18, "00").value_or("00");
}

std::optional<std::string> read_date(QPDFObjectHandle date) {
    const std::optional<std::string> text = pdf_object_text(date);
    return text ? iso_date(*text) : std::nullopt;
}

}  // namespace

// /Line has no kind here; kind_of() in comment_threads.cpp adds it where all markup is wanted.
std::optional<CommentKind> comment_kind(QPDFObjectHandle annotation) {
    QPDFObjectHandle subtype = entry_of(annotation, "/Subtype");
    if (!subtype.isName()) return std::nullopt;
    const std::string name = subtype.getName();
    if (name == "/Text") return CommentKind::Note;
    if (name == "/Highlight") return CommentKind::Highlight;
    for (const char* markup : {"/Square", "/Circle", "/Squiggly", "/FreeText", "/Underline",
                               "/StrikeOut", "/Ink", "/Stamp"}) {
        if (name == markup) return CommentKind::Markup;
    }
    return std::nullopt;
}

std::optional<CommentItem> read_comment_item(QPDFObjectHandle annotation, CommentKind kind,
                                             std::size_t page, std::size_t annot_index,
                                             const pdfobj::PageFrame& frame) {
    const std::optional<Rect> rect = pdfobj::read_rect(annotation.getKey("/Rect"));
    if (!rect) return std::nullopt;

    CommentItem item;
    item.page = page;
    item.annot_index = annot_index;
    item.kind = kind;
    item.id = pdf_object_text(annotation.getKey("/NM")).value_or("");
    // Position 5 on page 2 gives "p2i5". Such an id holds only while nothing before it in the
    // page's list is removed.
    if (item.id.empty()) item.id = "p" + std::to_string(page) + "i" + std::to_string(annot_index);
    item.rect = pdfobj::pdf_rect_to_norm(frame, *rect);
    for (const Rect& quad : pdfobj::read_quads(annotation.getKey("/QuadPoints")))
        item.quads.push_back(pdfobj::pdf_rect_to_norm(frame, quad));
    for (const std::vector<double>& points : pdfobj::read_strokes(annotation)) {
        std::vector<float>& stroke = item.strokes.emplace_back();
        // An odd last number has no partner and is dropped: five numbers give two points.
        for (std::size_t i = 0; i + 1 < points.size(); i += 2) {
            // A rectangle without extent, so that the conversion for rectangles serves for single
            // points too.
            const Rect point{points[i], points[i + 1], points[i], points[i + 1]};
            const NormRect place = pdfobj::pdf_rect_to_norm(frame, point);
            stroke.insert(stroke.end(), {place.x, place.y});
        }
    }
    item.contents = pdf_object_text(annotation.getKey("/Contents")).value_or("");
    item.author = pdf_object_text(annotation.getKey("/T"));
    item.created = read_date(annotation.getKey("/CreationDate"));
    item.modified = read_date(annotation.getKey("/M"));
    item.has_appearance = !entry_of(annotation.getKey("/AP"), "/N").isNull();
    QPDFObjectHandle subtype = annotation.getKey("/Subtype");
    item.is_solid = subtype.isNameAndEquals("/Stamp") || subtype.isNameAndEquals("/FreeText");
    item.color = read_color(annotation.getKey("/C"));
    return item;
}

}  // namespace orvan::annotate
