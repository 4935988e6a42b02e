/*
 * Refuses, by throwing, to take off images whose loss would go far beyond the marks. A scan that
 * the marks do not cover in full is refused first, then an image with more than four times the
 * area of all marks together. Both tests rest on the area that boxes cover jointly, so overlapping
 * marks count once.
 */
#include "image_removals.h"

#include <algorithm>

#include "base/app_error.h"

namespace orvan::redact {

namespace {

// That the boxes cover together.
double union_area(const Boxes& boxes) {
    // Left and right edges divide the plane into upright strips, which a box either spans or stays
    // out of. Each strip adds its width times the merged heights: {0, 0, 2, 2} and {1, 1, 3, 3}
    // give 2 + 3 + 2 = 7.
    std::vector<double> edges;
    for (const Rect& box : boxes) {
        if (!box.empty()) edges.insert(edges.end(), {box.left, box.right});
    }
    std::sort(edges.begin(), edges.end());
    double area = 0;
    for (std::size_t i = 0; i + 1 < edges.size(); ++i) {
        std::vector<std::pair<double, double>> columns;
        for (const Rect& box : boxes) {
            if (!box.empty() && box.left <= edges[i] && box.right >= edges[i + 1]) {
                columns.emplace_back(box.bottom, box.top);
            }
        }
        std::sort(columns.begin(), columns.end());
        double covered = 0, reached = columns.empty() ? 0 : columns.front().first;
        for (const auto& [bottom, top] : columns) {
            // Only what rises above the height reached so far is new, and a gap below `bottom` is
            // left out.
            if (top > reached) covered += top - std::max(bottom, reached);
            reached = std::max(reached, top);
        }
        area += (edges[i + 1] - edges[i]) * covered;
    }
    return area;
}

// What no mark covers of the image.
double uncovered_area(const Boxes& marks, const Rect& image) {
    Boxes all = marks;
    all.push_back(image);
    return union_area(all) - union_area(marks);
}

}  // namespace

void check_image_removals(const Boxes& images, const Boxes& marks, bool is_scan) {
    for (const Rect& image : images) {
        const double area = image.area();
        // A small remainder still passes as covered: 4.8 for an image of 600 by 800, and 0.01 for
        // tiny ones.
        const bool is_covered =
            area > 0 && uncovered_area(marks, image) <= std::max(area * 0.00001, 0.01);
        if (is_scan && !is_covered) {
            throw AppError(
                "This page is a scan — a single page-sized image — and this image cannot be edited "
                "in place, so redacting any part of it would destroy the whole page. Save the page "
                "as a picture, make a new document of that, and black it out there.");
        }
    }
    for (const Rect& image : images) {
        // To take it off for what is marked would harm the page.
        if (image.area() > 4 * union_area(marks)) {
            throw AppError(
                "An image on this page is far larger than the marked region, and redacting part of "
                "an image removes the whole image. Crop or replace the image instead, or mark the "
                "whole of it.");
        }
    }
}

}  // namespace orvan::redact
