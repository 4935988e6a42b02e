#pragma once

#include <array>
#include <map>
#include <optional>

#include "pdfobj/document.h"

namespace morvel {

struct WidgetPlacement {
    std::optional<std::size_t> page_index;     // from 0
    std::optional<std::array<float, 4>> rect;  // /Rect as stored; none when nothing can be seen
};

// Finds the page and the place of form fields.
class WidgetPlacements {
  public:
    explicit WidgetPlacements(const orvan::pdfobj::Document& document);

    // Of the field's own widget, or of the first of its kids that can be seen.
    WidgetPlacement of_field(QPDFObjectHandle field) const;

  private:
    WidgetPlacement of_widget(QPDFObjectHandle widget) const;

    std::map<orvan::pdfobj::ObjectId, std::size_t> pages_;
    std::map<orvan::pdfobj::ObjectId, std::size_t> pages_by_annotation_;
};

}  // namespace morvel
