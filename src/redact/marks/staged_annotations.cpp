#include "staged_annotations.h"

#include <algorithm>

#include "marked_annotations.h"
#include "pdf/object_edit.h"
#include "pdf/text/annotation_texts.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/page_order.h"

namespace orvan::redact {

namespace {

using pdfobj::id_of;

void show(QPDFObjectHandle annotation, const pdfobj::Document& document, QPDFObjectHandle resources,
          const std::string& content) {
    QPDFObjectHandle form = pdfobj::new_stream(document, as_bytes(content));
    QPDFObjectHandle entries = form.getDict();
    entries.replaceKey("/Type", QPDFObjectHandle::newName("/XObject"));
    entries.replaceKey("/Subtype", QPDFObjectHandle::newName("/Form"));
    entries.replaceKey("/BBox", annotation.getKey("/Rect"));
    entries.replaceKey("/Resources", resources);
    annotation.replaceKey("/AP", QPDFObjectHandle::newDictionary({{"/N", form}}));
}

// In its place, without what it says and where it leads.
QPDFObjectHandle mere_drawing(const pdfobj::Document& document, QPDFObjectHandle page,
                              QPDFObjectHandle annotation) {
    QPDFObjectHandle drawing = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Stamp>>");
    for (const char* key : {"/Rect", "/F", "/P", "/OC", "/BM", "/CA"})
        if (annotation.hasKey(key)) drawing.replaceKey(key, annotation.getKey(key));
    drawing = document.qpdf().makeIndirectObject(drawing);
    std::vector<QPDFObjectHandle> list = page.getKey("/Annots").getArrayAsVector();
    const auto place = std::ranges::find(list, id_of(annotation), pdfobj::id_of);
    list.insert(place, drawing);
    page.replaceKey("/Annots", QPDFObjectHandle::newArray(list));
    return drawing;
}

}  // namespace

StagedAnnotations::StagedAnnotations(pdf::EngineDocument& document, std::vector<Area>& areas)
    : document_(document) {
    const auto has_none = [](const MarkedPage& page) { return annotations_to_cut(page).empty(); };
    const pdfobj::Document present = pdf::read_objects(document, removal_failure);
    if (std::ranges::all_of(find_marked_pages(present, areas), has_none)) return;
    pdf::edit_objects(document, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(objects), changed;
        std::vector<Area> marks;
        pdfobj::ObjectSet replaced;
        for (const MarkedPage& page : find_marked_pages(objects, areas)) {
            for (QPDFObjectHandle annotation : annotations_to_cut(page)) {
                const pdfobj::ShownAppearance shown = *pdfobj::shown_appearance(annotation);
                if (!is_signature_field(annotation)) {
                    replaced.insert(id_of(annotation));
                    annotation = mere_drawing(objects, page.page, annotation);
                }
                for (const Area& area : areas)
                    if (area.page == page.index)
                        marks.push_back({static_cast<std::uint16_t>(pages.size()), area.rect});
                pages.push_back(pdf::stage_of(objects, page.page, shown));
                staged_.push_back({id_of(annotation), id_of(pages.back())});
                show(annotation, objects, QPDFObjectHandle::newDictionary(), "");
            }
            changed.push_back(page.page);
        }
        areas.insert(areas.end(), marks.begin(), marks.end());
        remove_annotations(objects, changed, std::move(replaced));
        pdfobj::set_pages(objects, pages);
    });
}

void StagedAnnotations::put_back() const {
    if (staged_.empty()) return;
    pdf::edit_objects(document_, removal_failure, [&](const pdfobj::Document& objects) {
        std::vector<QPDFObjectHandle> pages = pdfobj::free_pages(objects);
        pages.resize(pages.size() - staged_.size(), QPDFObjectHandle::newNull());
        pdfobj::ObjectSet stages;
        for (const Staged& staged : staged_) {
            QPDFObjectHandle stage = objects.object(staged.stage);
            show(objects.object(staged.annotation), objects, stage.getKey("/Resources"),
                 pdfobj::page_content(stage).text);
            stages.insert(staged.stage);
        }
        pdfobj::set_pages(objects, pages);
        pdfobj::erase_objects(objects, stages);
    });
}

}  // namespace orvan::redact
