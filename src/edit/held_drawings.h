#pragma once

#include <map>
#include <qpdf/QPDFObjectHandle.hh>
#include <vector>

#include "base/json_writer.h"
#include "base/packed_values.h"
#include "base/page_values.h"

namespace orvan::edit {

// What the window has drawn on a page and keeps to itself until files are made of the document. It
// goes where it would go as an annotation when texts are edited.
struct HeldDrawing {
    std::size_t page = 0;
    bool is_highlight = false;
    std::vector<NormRect> places;  // one for each line of a highlight, of the page as displayed
};

HeldDrawing read_held_drawing(const nlohmann::json& value);  // throws ValueError
// The places of each.
void write_places(JsonWriter& json, const std::vector<HeldDrawing>& drawings);

// Makes the drawings annotations of their pages for as long as these are edited.
class LaidDrawings {
  public:
    LaidDrawings(const std::vector<QPDFObjectHandle>& pages, std::vector<HeldDrawing> drawings);

    // Answers them in the places that they have now. The pages are without them again.
    std::vector<HeldDrawing> take_back();

  private:
    std::vector<QPDFObjectHandle> pages_;
    std::vector<HeldDrawing> drawings_;
    std::vector<QPDFObjectHandle> annotations_;
    std::map<std::size_t, QPDFObjectHandle> lists_;  // of the pages' own annotations
};

}  // namespace orvan::edit
