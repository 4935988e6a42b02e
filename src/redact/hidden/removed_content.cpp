#include "removed_content.h"

#include "redact/traces.h"

namespace orvan::redact {

void RemovedContent::prepare(QPDFObjectHandle holder) {
    own_resources(holder);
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

void RemovedContent::remove_traces() const {
    for (const auto& [resources, content] : changed_)
        prune_resources(resources, content, objects_);
    redact::remove_traces(document_, objects_, fonts_);
}

}  // namespace orvan::redact
