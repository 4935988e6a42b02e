#pragma once

#include <utility>
#include <vector>

#include "pdfobj/value.h"
#include "visible_appearance.h"

namespace morvel {

struct AppearanceObjects {
    // In the order of their numbers, which follow one another.
    std::vector<std::pair<orvan::pdfobj::ObjectId, orvan::pdfobj::Value>> objects;
    orvan::pdfobj::ObjectId form;  // for the widget's /AP << /N form >>
};

AppearanceObjects make_appearance_objects(const Appearance& appearance, std::uint32_t first_number);

}  // namespace morvel
