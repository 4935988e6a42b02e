#pragma once

#include <optional>
#include <set>
#include <vector>

#include "whole_page.h"

namespace orvan::edit {

// A level cut across a part of the page. All below it goes down by its height, or up where that is
// less than nothing.
struct Strip {
    double y = 0;
    double height = 0;
};

// What an edit moves: the white of a part of a page, whose upper edge has steps. Nothing else there
// changes its distances.
struct WhiteSpace {
    struct Part {
        double left = 0;
        double right = 0;
        double top = 0;
    };
    std::vector<Part> parts{};
    std::vector<Strip> strips{};

    // Up to where it reaches between these sides, also along its own.
    double top_at(double left, double right) const;
    // Upwards, of what is drawn at this height between these sides.
    double shift_of(const Rect& place, double y) const;
    double shift_at(double y) const;  // where it reaches
};

// A text that has got other lines.
struct GrownText {
    std::size_t block = 0;
    pdf::TextKind kind = pdf::TextKind::Label;
    double size = 0;
    double pitch = 0;                                // from line to line
    std::vector<std::optional<double>> old_lines{};  // how far each has gone up; none: it has gone
    std::vector<Rect> new_lines{};
    bool is_gone = false;   // no empty line stays behind
    bool stays = false;     // nothing makes way for it
    pdf::Edges room{};      // in which nothing stands beside it
    double head = 0;        // nothing moves that lies above
    double foot = 0;        // or below
    double usual_foot = 0;  // texts end here where there is room
};

// A page on which texts make way for each other.
class MovingPage {
  public:
    MovingPage(StandingPage page, std::vector<Rect> figures);

    // Gives the text its lines, opens or closes the narrowest strip with which the page still holds
    // together, and moves all below it. None where the page has no room for that.
    std::optional<WhiteSpace> make_room(const GrownText& text);

    const StandingPage& page() const { return page_; }

  private:
    class Attempt;
    double set_lines(const GrownText& text);
    void centre_cells();

    StandingPage page_;
    const std::vector<Rect> figures_;
    std::vector<std::ptrdiff_t> carriers_;  // of each shape the line that it marks, or -1
    std::set<std::size_t> changed_;         // blocks
};

}  // namespace orvan::edit
