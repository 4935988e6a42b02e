/*
 * Flattens a page of PDFium into a list of painted objects and a list of the forms around them,
 * and answers where these objects lie and whether anything of them is seen. The walk enters a form
 * before its contents, so each form can take over the matrix, clip and flags of the one around it,
 * and later questions need only the innermost form. Numbers are given after the walk, when the ids
 * that edits have written into the page are known. The results hold PDFium's handles, which are of
 * use only while the page is loaded.
 */
#include "page_objects.h"

#include <algorithm>
#include <charconv>
#include <unordered_map>

#include "base/app_error.h"
#include "pdfobj/painting_changes.h"
#include "text/page_text_layout.h"
#include "unseen_texts.h"

namespace orvan::pdf {

namespace {

// That a text got when an edit added it.
std::optional<std::uint64_t> written_id(FPDF_PAGEOBJECT object) {
    // The id is stored as decimal digits in a parameter of a mark around the text. The first mark
    // found with that parameter decides, searching from the last one; if its value cannot be read,
    // the text counts as having no id.
    if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_TEXT) return std::nullopt;
    for (int i = FPDFPageObj_CountMarks(object); i-- > 0;) {
        char digits[17];  // more make no id that an edit gives
        unsigned long size = 0;
        const bool has_id = FPDFPageObjMark_GetParamBlobValue(
            FPDFPageObj_GetMark(object, static_cast<unsigned long>(i)), pdfobj::new_text_key,
            reinterpret_cast<unsigned char*>(digits), sizeof digits, &size);
        if (!has_id) continue;
        std::uint64_t id = 0;
        // The size has to be tested first: for a longer value it exceeds the array, and
        // from_chars() would read past its end.
        if (size > sizeof digits || std::from_chars(digits, digits + size, id).ec != std::errc())
            return std::nullopt;
        return id;
    }
    return std::nullopt;
}

// Forms may lie in forms; hostile files nest them without end.
constexpr int deepest_form = 16;

bool is_see_through(FPDF_PAGEOBJECT object) {
    unsigned red = 0, green = 0, blue = 0, opacity = 255;
    return FPDFPageObj_GetFillColor(object, &red, &green, &blue, &opacity) && opacity < 255;
}

class ObjectWalk {
  public:
    void add(FPDF_PAGEOBJECT object, int form, int depth) {
        if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_FORM) {
            found_.objects.push_back({.handle = object, .form = form});
            return;
        }
        const DrawnForm around = form < 0 ? DrawnForm() : found_.forms[std::size_t(form)];
        const auto index = static_cast<int>(found_.forms.size());
        // The clip of a form is told in the space around it, so the form's own matrix must not be
        // applied here, as it is for `to_page`.
        const Rect seen_part = around.to_page.bounds(page_object_seen_part(object));
        found_.forms.push_back(
            {.handle = object,
             .parent = form,
             .to_page = page_object_matrix(object).value_or(Matrix()).then(around.to_page),
             .seen_part = form < 0 ? seen_part : seen_part.intersected(around.seen_part),
             .is_see_through = around.is_see_through || is_see_through(object),
             .is_unseen = around.is_unseen || pdf::is_unseen(object)});
        // A form at the deepest level is still recorded, but its contents are not. Since the
        // page's own forms have depth 0, sixteen levels are opened.
        const int count = depth < deepest_form ? FPDFFormObj_CountObjects(object) : 0;
        for (int i = 0; i < count; ++i)
            add(FPDFFormObj_GetObject(object, static_cast<unsigned long>(i)), index, depth + 1);
    }

    // Ends the walk, for it moves the result out. Ids from edits are reserved before any number is
    // given: of three objects where only the second has an id, 1, the others get 0 and 2.
    PageObjects take_numbered() {
        std::unordered_map<std::uint64_t, FPDF_PAGEOBJECT> taken;
        for (const DrawnObject& object : found_.objects) {
            // emplace() keeps the first object with an id. A second one with the same id, as a
            // copied text may have, is numbered like any other object, so ids stay unique.
            if (const auto id = written_id(object.handle)) taken.emplace(*id, object.handle);
        }
        std::unordered_map<FPDF_PAGEOBJECT, std::uint64_t> written;
        for (const auto& [id, object] : taken)
            written.emplace(object, id);
        std::uint64_t next = 0;
        for (DrawnObject& object : found_.objects) {
            if (const auto known = written.find(object.handle); known != written.end()) {
                object.id = known->second;
                continue;
            }
            while (taken.contains(next))
                ++next;
            object.id = next++;
        }
        return std::move(found_);
    }

  private:
    PageObjects found_;
};

}  // namespace

// Texts and images are asked for their four corners, and the box spans the extremes: corners at
// (0,0), (10,10), (0,20) and (-10,10) give -10 to 10 across and 0 to 20 up.
std::optional<Rect> page_object_quad_bounds(FPDF_PAGEOBJECT object) {
    const int type = FPDFPageObj_GetType(object);
    if (type == FPDF_PAGEOBJ_TEXT || type == FPDF_PAGEOBJ_IMAGE) {
        FS_QUADPOINTSF quad;
        if (!FPDFPageObj_GetRotatedBounds(object, &quad)) return std::nullopt;
        const auto [left, right] = std::minmax({quad.x1, quad.x2, quad.x3, quad.x4});
        const auto [bottom, top] = std::minmax({quad.y1, quad.y2, quad.y3, quad.y4});
        return Rect{left, bottom, right, top};
    }
    float left = 0, bottom = 0, right = 0, top = 0;
    if (!FPDFPageObj_GetBounds(object, &left, &bottom, &right, &top)) return std::nullopt;
    return Rect{left, bottom, right, top}.normalised();
}

std::optional<Matrix> page_object_matrix(FPDF_PAGEOBJECT object) {
    FS_MATRIX m;
    if (!FPDFPageObj_GetMatrix(object, &m)) return std::nullopt;
    return Matrix{m.a, m.b, m.c, m.d, m.e, m.f};
}

// In the space around the object, not on the page. Each clip path is taken as the box around its
// points, so the result may be too large but does not cut off what is seen. Without clips it is
// the huge rectangle from the start.
Rect page_object_seen_part(FPDF_PAGEOBJECT object) {
    constexpr double far_off = 1e6;     // any page
    constexpr int most_segments = 100;  // beyond this a path is the outline of a drawing
    Rect seen{-far_off, -far_off, far_off, far_off};
    FPDF_CLIPPATH clip = FPDFPageObj_GetClipPath(object);
    const int paths = FPDFClipPath_CountPaths(clip);
    for (int path = 0; path < paths; ++path) {
        const int segments = FPDFClipPath_CountPathSegments(clip, path);
        if (segments < 1 || segments > most_segments) continue;
        // Starts inside out, so that the first point sets all four sides.
        Rect around{far_off, far_off, -far_off, -far_off};
        for (int i = 0; i < segments; ++i) {
            float x = 0, y = 0;
            FPDFPathSegment_GetPoint(FPDFClipPath_GetPathSegment(clip, path, i), &x, &y);
            around = {std::min<double>(around.left, x), std::min<double>(around.bottom, y),
                      std::max<double>(around.right, x), std::max<double>(around.top, y)};
        }
        seen = seen.intersected(around);
    }
    // Clips without a common part leave crossed sides: 0 to 10 and 20 to 30 give a left of 20 and
    // a right of 10. A point far off any page stands for that instead.
    if (seen.left > seen.right || seen.bottom > seen.top)
        return {far_off, far_off, far_off, far_off};
    return seen;
}

pdfobj::PageFrame displayed_frame(const Page& page) {
    // US Letter, in the order left, top, right, bottom, which stays if PDFium cannot tell the box.
    FS_RECTF box{0, 792, 612, 0};
    FPDF_GetPageBoundingBox(page.get(), &box);
    const int turns = FPDFPage_GetRotation(page.get());
    if (turns < 0 || turns > 3) throw AppError("Could not read the page rotation.");
    return {Rect{box.left, box.bottom, box.right, box.top}.normalised(), turns};
}

std::optional<Rect> PageObjects::place_of(const DrawnObject& object) const {
    const std::optional<Rect> place = page_object_quad_bounds(object.handle);
    return place ? std::optional(to_page(object).bounds(*place)) : std::nullopt;
}

Rect PageObjects::seen_part_of(const DrawnObject& object) const {
    const Rect own = to_page(object).bounds(page_object_seen_part(object.handle));
    if (object.form < 0) return own;
    // The form's part is already on the page and already cut by the forms around it, so one step
    // is enough.
    return own.intersected(forms[static_cast<std::size_t>(object.form)].seen_part);
}

bool PageObjects::is_cut_off(const DrawnObject& object, const Rect& seen_part) const {
    const std::optional<Rect> place = place_of(object);
    if (!place || place->empty()) return false;  // an edit may leave nothing of it
    const Rect seen = place->intersected(seen_part);
    // Only crossed sides count. A place that just touches the seen part, such as 0 to 10 beside 10
    // to 20, is not cut off.
    return seen.left > seen.right || seen.bottom > seen.top;
}

bool PageObjects::is_unseen(const DrawnObject& object) const {
    return (object.form >= 0 && forms[static_cast<std::size_t>(object.form)].is_unseen) ||
           pdf::is_unseen(object.handle);
}

const DrawnObject* PageObjects::text_with_id(std::uint64_t id) const {
    // The number itself goes first. Only if no object bears it is it taken for a cell, whose
    // remainder names the text that draws the row. The pointer leads into `objects` and lasts only
    // as long as that vector is unchanged.
    auto object = std::ranges::find(objects, id, &DrawnObject::id);
    if (object == objects.end())
        object = std::ranges::find(objects, id % next_cell_id, &DrawnObject::id);
    return object == objects.end() ? nullptr : &*object;
}

PageObjects read_page_objects(const Page& page) {
    ObjectWalk walk;
    const int count = FPDFPage_CountObjects(page.get());  // it takes long to say
    for (int i = 0; i < count; ++i)
        walk.add(FPDFPage_GetObject(page.get(), i), -1, 0);
    return walk.take_numbered();
}

}  // namespace orvan::pdf
