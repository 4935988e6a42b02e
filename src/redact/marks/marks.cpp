#include "marks.h"

#include <algorithm>

#include "base/app_error.h"
#include "base/json_records.h"

namespace orvan::redact {

namespace {

using pdf::EngineDocument;

[[noreturn]] void refuse_foreign_mark() {
    throw AppError(
        "This redaction mark was created in another app, so OrvanPDF can't change it. Remove it in "
        "the app that made it.");
}

Area read_area(const nlohmann::json& value) {
    return read_members(value, "struct RedactionMark", Member{"page", &Area::page, read_u16},
                        Member{"rect", &Area::rect, read_norm_rect});
}

Marks keep(EngineDocument& document, Marks marks) {
    pdf::set_redaction_marks(document, marks);
    return marks;
}

}  // namespace

std::vector<Area> read_areas(const nlohmann::json& value) {
    return read_list(value, read_area);
}

void write_mark(JsonWriter& json, const pdfobj::RedactionMark& mark) {
    json.object({{"id", mark.id},
                 {"page", mark.page},
                 {"rect", mark.rect, write_norm_rect},
                 {"fill", mark.fill},
                 {"owned", mark.is_own()}});
}

void require_pages(EngineDocument& document, const std::vector<Area>& areas) {
    for (const Area& area : areas) {
        if (area.page < document.pdfium().page_count()) continue;
        throw AppError("Page index " + std::to_string(area.page) + " is out of range.");
    }
}

Marks add_marks(EngineDocument& document, const std::vector<Area>& areas) {
    require_pages(document, areas);
    Marks marks = pdf::redaction_marks(document);
    if (areas.empty()) return marks;
    for (const Area& area : areas)
        marks.push_back(pdfobj::new_redaction_mark(area.page, area.rect));
    return keep(document, std::move(marks));
}

Marks add_page_marks(EngineDocument& document, std::vector<std::uint16_t> pages) {
    std::sort(pages.begin(), pages.end());
    pages.erase(std::unique(pages.begin(), pages.end()), pages.end());
    std::vector<Area> areas;
    for (const std::uint16_t page : pages)
        areas.push_back({page, {0, 0, 1, 1}});
    return add_marks(document, areas);
}

Marks delete_mark(EngineDocument& document, const std::string& id) {
    Marks marks = pdf::redaction_marks(document);
    const auto has_id = [&](const pdfobj::RedactionMark& mark) { return mark.id == id; };
    const auto found = std::find_if(marks.begin(), marks.end(), has_id);
    if (found == marks.end()) {
        throw AppError("That redaction mark is no longer on this document.");
    }
    if (!found->is_own()) refuse_foreign_mark();
    std::erase_if(marks, has_id);
    return keep(document, std::move(marks));
}

Marks clear_marks(EngineDocument& document, std::optional<std::uint16_t> page) {
    Marks marks = pdf::redaction_marks(document);
    const auto in_scope = [&](const pdfobj::RedactionMark& mark) {
        return !page || mark.page == *page;
    };
    const bool has_any = std::any_of(marks.begin(), marks.end(), in_scope);
    const std::size_t removed = std::erase_if(
        marks, [&](const pdfobj::RedactionMark& mark) { return in_scope(mark) && mark.is_own(); });
    if (removed > 0) return keep(document, std::move(marks));
    if (has_any) refuse_foreign_mark();
    return marks;
}

}  // namespace orvan::redact
