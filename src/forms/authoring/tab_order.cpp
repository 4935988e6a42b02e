/*
 * Sets the order in which the widgets of a page are tabbed through. A computed order only writes a
 * name to /Tabs; an explicit one rearranges /Annots and removes /Tabs. std::visit picks the
 * overload of apply that fits what the mode holds.
 */
#include <algorithm>

#include "authoring.h"
#include "base/app_error.h"
#include "forms/form_edit.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/structure/page_annotations.h"

namespace orvan::forms {

namespace {

void apply(QPDFObjectHandle page, ComputedTabOrder order) {
    const char* const name = order == ComputedTabOrder::Rows ? "/R" : "/C";
    page.replaceKey("/Tabs", QPDFObjectHandle::newName(name));
}

// The widgets change places among themselves; whatever else the page has keeps its own.
void apply(QPDFObjectHandle page, const std::vector<std::uint64_t>& widget_order) {
    const std::vector<pdfobj::PageAnnotation> annotations = pdfobj::page_annot_refs(page);
    std::vector<std::uint64_t> slots;
    for (std::size_t i = 0; i < annotations.size(); ++i) {
        if (pdfobj::read_widget_summary(annotations[i].object)) slots.push_back(i);
    }
    // Sorted, the wanted indexes must equal those of the widgets, so a missing, repeated or
    // foreign one is refused before the page changes. With widgets at 0, 2 and 3, the order 3, 0,
    // 2 passes and 0, 0, 3 fails.
    std::vector<std::uint64_t> named = widget_order;
    std::ranges::sort(named);
    if (named != slots) throw AppError("Invalid tab order.");
    QPDFObjectHandle list = page.getKey("/Annots");
    if (!list.isArray()) {
        list = page.replaceKeyAndGetNew("/Annots", QPDFObjectHandle::newArray());
    }
    // Objects come from the vector read earlier, so an overwritten list item can still be placed
    // later. In the example, slot 0 gets annotation 3, slot 2 gets 0 and slot 3 gets 2.
    for (std::size_t i = 0; i < slots.size(); ++i) {
        list.setArrayItem(static_cast<int>(annotations[slots[i]].position),
                          annotations[widget_order[i]].object);
    }
    page.removeKey("/Tabs");  // else it would hold instead
}

}  // namespace

AffectedPages set_form_tab_order(pdf::EngineDocument& document, std::size_t page,
                                 const TabOrderMode& mode) {
    edit_form(document, [&](const pdfobj::Document& objects) {
        QPDFObjectHandle target = pdfobj::page_at(objects, page);
        std::visit([&](const auto& order) { apply(target, order); }, mode);
        return std::vector<QPDFObjectHandle>();
    });
    return {page};
}

}  // namespace orvan::forms
