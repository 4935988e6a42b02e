#include "removed_content.h"

#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/resources.h"
#include "pdfobj/stream_data.h"
#include "pdfobj/structure/dictionary_parts.h"
#include "redact/traces.h"

namespace orvan::redact {

void RemovedContent::prepare(QPDFObjectHandle holder) {
    pdfobj::own_resources(holder);
    fonts_.merge(fonts_in(holder));
    // Both can hold a picture of the page as it was.
    holder.removeKey("/Thumb");
    holder.removeKey("/PieceInfo");
}

std::string RemovedContent::finish(QPDFObjectHandle holder, const std::string& content,
                                   const CutSequences& sequences) {
    changed_.emplace_back(
        holder.getKey("/Resources"),
        sequences.empty() ? content : without_descriptions(document_, holder, content, sequences));
    return changed_.back().second;
}

void RemovedContent::take(QPDFObjectHandle object) {
    if (object.isIndirect()) objects_.insert(pdfobj::id_of(object));
}

void RemovedContent::take_listed_objects() {
    const auto is_whole = [](std::string_view content) {
        return pdfobj::for_each_operation(content, [](const auto&) { return true; });
    };
    pdfobj::ObjectSet listed;
    for (const QPDFObjectHandle& page : pdfobj::read_pages(document_)) {
        const pdfobj::PageContent content = pdfobj::page_content(page);
        if (!content.whole || !is_whole(content.text)) return;
        QPDFObjectHandle objects =
            pdfobj::entry_of(pdfobj::inherited(page, "/Resources"), "/XObject");
        if (!objects.isDictionary()) continue;
        for (const auto& [name, object] : objects.getDictAsMap()) {
            if (!object.isIndirect() || !listed.insert(pdfobj::id_of(object)).second) continue;
            Bytes data;
            QPDFObjectHandle form = object;
            if (!form.isStream() || !form.getDict().getKey("/Subtype").isNameAndEquals("/Form")) {
                continue;
            }
            if (!pdfobj::append_decoded_data(data, form) || !is_whole(as_text(data))) return;
        }
    }
    objects_.merge(listed);
}

void RemovedContent::remove_traces() const {
    for (const auto& [resources, content] : changed_)
        prune_resources(resources, content, objects_);
    redact::remove_traces(document_, objects_, fonts_);
}

}  // namespace orvan::redact
