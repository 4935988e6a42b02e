/*
 * Works out on which page a form field shows and in what rectangle. The constructor goes through
 * the pages once and indexes them, and the annotations they list, by object id. Later lookups
 * combine these maps with the widget's own /P and /Rect.
 */
#include "widget_placement.h"

#include <cmath>
#include <limits>

#include "pdfobj/page_tree.h"

namespace morvel {

namespace {

using orvan::pdfobj::id_of;

// Needs exactly four numbers. The corners may come in either order, but both sides must differ:
// [100 50 100 90] has no width and gives none.
std::optional<std::array<float, 4>> visible_rect(QPDFObjectHandle array) {
    if (!array.isArray() || array.getArrayNItems() != 4) return std::nullopt;
    std::array<float, 4> rect{};
    for (int i = 0; i < 4; ++i) {
        const auto number = orvan::pdfobj::number_of(array.getArrayItem(i));
        if (!number) return std::nullopt;
        rect[static_cast<std::size_t>(i)] = static_cast<float>(*number);
    }
    constexpr float nothing = std::numeric_limits<float>::epsilon();
    const bool visible =
        std::abs(rect[2] - rect[0]) > nothing && std::abs(rect[3] - rect[1]) > nothing;
    return visible ? std::optional(rect) : std::nullopt;
}

}  // namespace

WidgetPlacements::WidgetPlacements(const orvan::pdfobj::Document& document) {
    std::size_t index = 0;
    for (QPDFObjectHandle page : orvan::pdfobj::read_pages(document)) {
        // Here and below the first entry stays, so a page or annotation listed twice keeps its
        // lowest index.
        pages_.try_emplace(id_of(page), index);
        QPDFObjectHandle annotations = page.getKey("/Annots");
        for (int i = 0; annotations.isArray() && i < annotations.getArrayNItems(); ++i) {
            QPDFObjectHandle annotation = annotations.getArrayItem(i);
            if (annotation.isIndirect()) pages_by_annotation_.try_emplace(id_of(annotation), index);
        }
        ++index;
    }
}

WidgetPlacement WidgetPlacements::of_widget(QPDFObjectHandle widget) const {
    WidgetPlacement placement{{}, visible_rect(widget.getKey("/Rect"))};
    const auto look_up = [&](const auto& map, QPDFObjectHandle key) {
        if (placement.page_index || !key.isIndirect()) return;
        const auto found = map.find(id_of(key));
        if (found != map.end()) placement.page_index = found->second;
    };
    // The order is the precedence: the page named by /P wins, and the /Annots lists are consulted
    // only if it is missing or unknown.
    look_up(pages_, widget.getKey("/P"));
    look_up(pages_by_annotation_, widget);
    return placement;
}

WidgetPlacement WidgetPlacements::of_field(QPDFObjectHandle field) const {
    WidgetPlacement own = of_widget(field);
    QPDFObjectHandle kids = field.getKey("/Kids");
    // Kids are tried only while the field itself has no visible rectangle. A visible kid is
    // returned whole, so that page and rectangle belong together; otherwise the first page found
    // is kept without a rectangle.
    for (int i = 0; !own.rect && kids.isArray() && i < kids.getArrayNItems(); ++i) {
        if (!kids.getArrayItem(i).isDictionary()) continue;
        const WidgetPlacement kid = of_widget(kids.getArrayItem(i));
        if (kid.rect) return kid;
        if (!own.page_index) own.page_index = kid.page_index;
    }
    return own;
}

}  // namespace morvel
