#include "table_grid.h"

#include <algorithm>

#include "pdf/page_objects.h"

namespace orvan::pdf {

namespace {

constexpr double thickest_rule = 2;
constexpr double shortest_rule = 6;

// Rules that are drawn in pieces, or twice, count once.
std::vector<double> thinned(std::vector<double> places) {
    std::ranges::sort(places);
    std::vector<double> kept;
    for (const double place : places) {
        if (kept.empty() || place - kept.back() > thickest_rule) kept.push_back(place);
    }
    return kept;
}

std::optional<std::size_t> band_of(const std::vector<double>& borders, double place) {
    const auto next = std::ranges::upper_bound(borders, place);
    if (next == borders.begin() || next == borders.end()) return std::nullopt;
    return static_cast<std::size_t>(next - borders.begin()) - 1;
}

}  // namespace

std::optional<TableGrid::Cell> TableGrid::cell_at(Point point) const {
    const std::optional<std::size_t> column = band_of(columns, point.x);
    const std::optional<std::size_t> row = band_of(rows, point.y);
    if (!column || !row) return std::nullopt;
    return Cell{*column, *row};
}

std::optional<TableGrid> detect_table_grid(const Page& page) {
    std::vector<double> columns, rows;
    const int count = FPDFPage_CountObjects(page.get());
    for (int i = 0; i < count; ++i) {
        FPDF_PAGEOBJECT object = FPDFPage_GetObject(page.get(), i);
        if (FPDFPageObj_GetType(object) != FPDF_PAGEOBJ_PATH) continue;
        const std::optional<Rect> bounds = page_object_quad_bounds(object);
        if (!bounds) continue;
        if (bounds->width() >= shortest_rule && bounds->height() <= thickest_rule) {
            rows.push_back((bounds->bottom + bounds->top) / 2);
        } else if (bounds->height() >= shortest_rule && bounds->width() <= thickest_rule) {
            columns.push_back((bounds->left + bounds->right) / 2);
        }
    }
    TableGrid grid{thinned(std::move(columns)), thinned(std::move(rows))};
    if (grid.columns.size() < 2 || grid.rows.size() < 2) return std::nullopt;
    if (grid.columns.size() == 2 && grid.rows.size() == 2) return std::nullopt;
    return grid;
}

}  // namespace orvan::pdf
