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
    double usual_size = 0;  // of the type that most of the page is set in
    double text_left = 0;   // where the first of its lines begins
    Edges margins;          // how far lines may reach on the paper
};

}  // namespace orvan::pdf
