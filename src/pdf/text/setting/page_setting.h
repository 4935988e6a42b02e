#pragma once

#include "text_columns.h"

namespace orvan::pdf {

// How the texts of a page that run one way are set, all taken together: single ones are judged by
// it.
struct PageSetting {
    PageSetting(const std::vector<Paragraph>& all, const Surroundings& surroundings);

    const std::vector<Paragraph>& paragraphs;
    const Surroundings& around;
    TextColumns columns;
    LineRoom rooms;
    double usual_size = 0;              // of the type that most of the page is set in
    Edges text{unlimited, -unlimited};  // from where the first of its lines begins to the last end
    Edges margins;                      // how far lines may reach on the paper
};

// The room that all of its lines have.
Edges room_of(const TextPlace& place);

// What each of the paragraphs is, in their order. Those that run one way are told together.
std::vector<TextPlace> tell_places(const PageSetting& page);

// Between which edges they are set, and by which of them, and which lines go on in a new one when
// they get longer. It has to be known by then which of them are cells, TextPlace::in_table.
void tell_edges(const PageSetting& page, std::vector<TextPlace>& places);

// text_anchors.cpp: by which edge texts are set.

// As the lines of a paragraph tell it themselves: those that begin in different places and end
// together, or have only their middles in common. `column` is that of the running text around it,
// if any.
TextAnchor anchor_of_lines(const Paragraph& paragraph, const TextColumn* column);

// page_edges.cpp

// Tells header and footer from the text of the page, and how far down the text may come.
void mark_page_edges(const PageSetting& page, std::vector<TextPlace>& places);

}  // namespace orvan::pdf
