#include "object_import.h"

#include <algorithm>
#include <array>

namespace orvan::pdfobj {

namespace {

// They tie content to its place in the source's structure tree.
constexpr std::array structure_keys{"/StructParent", "/StructParents", "/SD"};

class SourceData : public QPDFObjectHandle::StreamDataProvider {
  public:
    explicit SourceData(QPDFObjectHandle original) : original_(original) {}

    void provideStreamData(const QPDFObjGen&, Pipeline* pipeline) override {
        original_.pipeStreamData(pipeline, 0, qpdf_dl_none, true);
    }

  private:
    QPDFObjectHandle original_;
};

QPDFObjectHandle new_stream_like(const Document& target, QPDFObjectHandle original) {
    QPDFObjectHandle stream = target.qpdf().newStream();
    stream.replaceStreamData(std::make_shared<SourceData>(original), QPDFObjectHandle::newNull(),
                             QPDFObjectHandle::newNull());
    return stream;
}

}  // namespace

bool ObjectImport::has_copied(QPDFObjectHandle original) const {
    return copies_.contains(id_of(original));
}

QPDFObjectHandle ObjectImport::copy(QPDFObjectHandle original) {
    if (!original.isIndirect()) return copy_contents(original);
    const auto entry = copies_.find(id_of(original));
    if (entry != copies_.end()) return entry->second;
    if (stays_behind_(id_of(original)) || original.isNull()) return QPDFObjectHandle::newNull();

    // Dictionaries and arrays are filled later: chains of references can be endless, the stack is
    // not.
    QPDFObjectHandle copy;
    if (original.isStream()) {
        copy = new_stream_like(target_, original);
    } else {
        copy = target_.qpdf().makeIndirectObject(original.isDictionary()
                                                     ? QPDFObjectHandle::newDictionary()
                                                 : original.isArray() ? QPDFObjectHandle::newArray()
                                                                      : copy_contents(original));
    }
    copies_.emplace(id_of(original), copy);
    unfinished_.emplace_back(original, copy);
    return copy;
}

void ObjectImport::copy_into(QPDFObjectHandle existing, QPDFObjectHandle original) {
    copies_.emplace(id_of(original), existing);
    unfinished_.emplace_back(original, existing);
}

QPDFObjectHandle ObjectImport::copy_as(QPDFObjectHandle entries, QPDFObjectHandle original) {
    QPDFObjectHandle copy = target_.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
    copies_.emplace(id_of(original), copy);
    unfinished_.emplace_back(entries, copy);
    return copy;
}

void ObjectImport::stand_in(QPDFObjectHandle existing, QPDFObjectHandle original) {
    copies_.emplace(id_of(original), existing);
}

void ObjectImport::finish() {
    while (!unfinished_.empty()) {
        auto [original, copy] = unfinished_.front();
        unfinished_.pop_front();
        if (copy.isStream()) {
            QPDFObjectHandle entries = copy.getDict();
            copy_entries(entries, original.getDict());
            entries.removeKey("/Length");  // that of an encrypted source is another
        } else if (copy.isDictionary()) {
            copy_entries(copy, original);
        } else if (copy.isArray()) {
            copy_items(copy, original);
        }
    }
}

void ObjectImport::copy_entries(QPDFObjectHandle copy, QPDFObjectHandle original) {
    for (const auto& [key, value] : original.getDictAsMap()) {
        if (std::ranges::find(structure_keys, key) != structure_keys.end()) {
            if (QPDFObjectHandle number = value; number.isInteger()) {
                structure_numbers_.push_back({copy, key, number.getIntValue()});
            }
            continue;
        }
        copy.replaceKey(key, this->copy(value));
    }
}

// Form fields list their widgets on all pages, pages their notes: what stays behind leaves no gap.
void ObjectImport::copy_items(QPDFObjectHandle copy, QPDFObjectHandle original) {
    for (const QPDFObjectHandle& item : original.aitems()) {
        QPDFObjectHandle copied = this->copy(item);
        const bool stays_behind = copied.isNull() && !QPDFObjectHandle(item).isNull();
        if (!stays_behind) copy.appendItem(copied);
    }
}

// Direct objects nest no deeper than the parser allows.
QPDFObjectHandle ObjectImport::copy_contents(QPDFObjectHandle original) {
    if (original.isDictionary()) {
        QPDFObjectHandle copy = QPDFObjectHandle::newDictionary();
        copy_entries(copy, original);
        return copy;
    }
    if (original.isArray()) {
        QPDFObjectHandle copy = QPDFObjectHandle::newArray();
        copy_items(copy, original);
        return copy;
    }
    return original.isStream() ? QPDFObjectHandle::newNull() : original.shallowCopy();
}

}  // namespace orvan::pdfobj
