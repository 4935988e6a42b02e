/*
 * Gives annotations new rectangles, which come as fractions of a page. All moves are applied first
 * and the annotations whose size changed are gathered; only then are the buttons among them drawn
 * anew. The gathered annotations go back to edit_form, while the caller gets the pages.
 */
#include <algorithm>
#include <cmath>

#include "authoring.h"
#include "base/app_error.h"
#include "button_drawing.h"
#include "forms/field_flags.h"
#include "forms/form_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_frame.h"

namespace orvan::forms {

namespace {

// In points. Places come as fractions of the page, so that a mere move changes sizes by a trace.
constexpr double least_change = 0.01;

// A missing old rectangle counts as a changed size. An old width may be negative when its corners
// are swapped, so -80 equals a new width of 80.
bool same_size(const std::optional<Rect>& a, const Rect& b) {
    return a && std::abs(std::abs(a->width()) - b.width()) < least_change &&
           std::abs(std::abs(a->height()) - b.height()) < least_change;
}

// Answers whether its size has changed.
bool place(const pdfobj::Document& document, QPDFObjectHandle annotation,
           const FormFieldMove& move) {
    if (!annotation.isDictionary()) throw AppError(AppError::InvalidPdf);
    const pdfobj::PageFrame frame =
        pdfobj::displayed_media_frame(pdfobj::page_at(document, move.page));
    // Has to be read before /Rect is replaced, or the new size would be compared with itself.
    const std::optional<Rect> before = pdfobj::read_rect(annotation.getKey("/Rect"));
    const Rect rect = pdfobj::norm_rect_to_pdf(frame, move.rect);
    annotation.replaceKey("/Rect", pdfobj::rect_array_object(rect));
    return !same_size(before, rect);
}

bool is_button(QPDFObjectHandle widget) {
    const FormFieldKind kind = kind_of_field(widget);
    return kind == FormFieldKind::Checkbox || kind == FormFieldKind::RadioButton ||
           kind == FormFieldKind::PushButton;
}

}  // namespace

AffectedPages move_form_fields(pdf::EngineDocument& document,
                               const std::vector<FormFieldMove>& moves) {
    AffectedPages pages;
    edit_form(document, [&](const pdfobj::Document& objects) {
        if (moves.empty()) throw AppError("Nothing to move.");
        std::vector<QPDFObjectHandle> resized;
        for (const FormFieldMove& move : moves) {
            QPDFObjectHandle annotation = annotation_at(objects, move.page, move.annot_index);
            if (place(objects, annotation, move)) resized.push_back(annotation);
            // Keeps pages in the order of their first mention: moves on pages 2, 0 and 2 answer 2,
            // 0.
            if (std::ranges::find(pages, move.page) == pages.end()) pages.push_back(move.page);
        }
        pdfobj::form_of(objects);  // drawing a button would make a missing one
        for (const QPDFObjectHandle& widget : resized) {
            // A resized annotation that fails one of these tests isn't drawn here but is still
            // returned.
            const bool is_to_draw =
                pdfobj::is_widget(widget) && is_button(widget) && is_drawn_here(objects, widget);
            if (is_to_draw) draw_button(objects, widget);
        }
        return resized;
    });
    return pages;
}

}  // namespace orvan::forms
