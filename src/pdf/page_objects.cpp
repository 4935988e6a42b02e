#include "page_objects.h"

#include <algorithm>
#include <charconv>
#include <unordered_set>

#include "pdfobj/painting_changes.h"
#include "text/page_text_layout.h"

namespace orvan::pdf {

namespace {

// That a text got when an edit added it.
std::optional<std::uint64_t> written_id(FPDF_PAGEOBJECT object) {
    if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_TEXT) return std::nullopt;
    for (int i = FPDFPageObj_CountMarks(object); i-- > 0;) {
        char digits[17];  // more make no id that an edit gives
        unsigned long size = 0;
        const bool has_id = FPDFPageObjMark_GetParamBlobValue(
            FPDFPageObj_GetMark(object, static_cast<unsigned long>(i)), pdfobj::new_text_key,
            reinterpret_cast<unsigned char*>(digits), sizeof digits, &size);
        if (!has_id) continue;
        std::uint64_t id = 0;
        if (size > sizeof digits || std::from_chars(digits, digits + size, id).ec != std::errc())
            return std::nullopt;
        return id;
    }
    return std::nullopt;
}

}  // namespace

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

std::vector<std::uint64_t> page_object_ids(const Page& page) {
    std::vector<std::optional<std::uint64_t>> written;
    std::unordered_set<std::uint64_t> taken;
    const int count = FPDFPage_CountObjects(page.get());  // it takes long to say
    written.reserve(static_cast<std::size_t>(count));
    for (int i = 0; i < count; ++i) {
        written.push_back(written_id(FPDFPage_GetObject(page.get(), i)));
        if (written.back() && !taken.insert(*written.back()).second) written.back().reset();
    }
    std::vector<std::uint64_t> ids;
    ids.reserve(written.size());
    std::uint64_t next = 0;
    for (const std::optional<std::uint64_t>& id : written) {
        while (!id && taken.contains(next))
            ++next;
        ids.push_back(id ? *id : next++);
    }
    return ids;
}

std::optional<std::size_t> place_of_text(const std::vector<std::uint64_t>& ids,
                                         std::uint64_t text) {
    auto place = std::ranges::find(ids, text);
    if (place == ids.end()) place = std::ranges::find(ids, text % next_cell_id);
    if (place == ids.end()) return std::nullopt;
    return static_cast<std::size_t>(place - ids.begin());
}

}  // namespace orvan::pdf
