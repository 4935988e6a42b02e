#include "page_setting.h"

#include <algorithm>
#include <cmath>
#include <map>

namespace orvan::pdf {

PageSetting::PageSetting(const std::vector<Paragraph>& all, const Surroundings& surroundings)
    : paragraphs(all), around(surroundings), columns(all), rooms(all, surroundings) {
    std::map<long, double> widths;  // of all lines set in a size
    double widest = 0;
    for (const Paragraph& paragraph : paragraphs) {
        for (const TextLine& line : paragraph.lines) {
            // Dots to write on say nothing about the text.
            if (line.shape.content == LineContent::Mark) continue;
            double& width = widths[std::lround(2 * line.shape.size)];
            width += line.shape.width();
            if (width <= widest) continue;
            widest = width;
            usual_size = line.shape.size;
        }
    }
    for (const Paragraph& paragraph : paragraphs) {
        for (const TextLine& line : paragraph.lines) {
            // Programs sign their pages at the edge of the paper, too small to be read.
            if (line.shape.size < usual_size / 3) continue;
            text.left = std::min(text.left, line.band.left);
            text.right = std::max(text.right, line.band.right);
        }
    }
    // Nobody writes nearer to the edge of the paper without need.
    constexpr double least_margin = 36;
    margins.left = std::min(text.left, around.paper.left + least_margin);
    // Both are taken to be alike, but where a line alone begins says nothing: many papers have one
    // along their edge.
    const bool is_alone = paragraphs.size() == 1 && paragraphs.front().lines.size() == 1;
    const double margin = std::clamp(text.left - around.paper.left, 0.0,
                                     is_alone ? least_margin : around.paper.width());
    margins.right = std::max(text.right, around.paper.right - margin);
}

Edges room_of(const TextPlace& place) {
    return {std::ranges::max(place.lines, {}, &LinePlace::room_left).room_left,
            std::ranges::min(place.lines, {}, &LinePlace::room_right).room_right};
}

}  // namespace orvan::pdf
