/*
 * Copies objects and all they refer to without recursing along references. copy() makes an empty
 * object in the target, records it in copies_ under the original's id and queues the pair;
 * finish() fills the queued pairs, which calls copy() for their values and may queue more, until
 * none are left. As the id is recorded before the contents are read, circles end at the copy
 * already made. The first record for an id stays, so copy_into(), copy_as() and stand_in() have to
 * come before anything that leads to their original is copied.
 */
#include "object_import.h"

#include <algorithm>
#include <array>
#include <qpdf/Pipeline.hh>

#include "../stream_data.h"

namespace orvan::pdfobj {

namespace {

// They tie content to its place in the source's structure tree.
constexpr std::array structure_keys{"/StructParent", "/StructParents", "/SD"};

class SourceData : public QPDFObjectHandle::StreamDataProvider {
  public:
    SourceData(QPDFObjectHandle original, std::recursive_mutex* turn)
        : original_(original), turn_(turn) {}

    void provideStreamData(const QPDFObjGen&, Pipeline* pipeline) override {
        if (turn_ == nullptr) {
            // The bytes are passed on without decoding their filters, so they fit the /Filter
            // entry that finish() copies.
            original_.pipeStreamData(pipeline, 0, qpdf_dl_none, true);
            return;
        }
        Bytes data;  // what is made of it takes longer than to get it
        {
            // Held only while reading from the source. As the mutex is recursive, a thread that
            // already has its turn can come through here.
            const std::lock_guard lock(*turn_);
            append_stored_data(data, original_);
        }
        pipeline->write(data.data(), data.size());
        pipeline->finish();
    }

  private:
    QPDFObjectHandle original_;
    std::recursive_mutex* turn_;
};

}  // namespace

QPDFObjectHandle ObjectImport::copy_of(ObjectId original) const {
    const auto entry = copies_.find(original);
    return entry == copies_.end() ? QPDFObjectHandle::newNull() : entry->second;
}

QPDFObjectHandle ObjectImport::copy(QPDFObjectHandle original) {
    // Direct values have no id to be found by, so each use gets a copy of its own, made at once.
    if (!original.isIndirect()) return copy_contents(original);
    const auto entry = copies_.find(id_of(original));
    // Asked before stays_behind_: an object that was given for an original is used even if that
    // original stays behind.
    if (entry != copies_.end()) return entry->second;
    if (stays_behind_(id_of(original)) || original.isNull()) return QPDFObjectHandle::newNull();

    // Dictionaries and arrays are filled later: chains of references can be endless, the stack is
    // not.
    QPDFObjectHandle copy;
    // The stream's dictionary is still without the source's entries; finish() copies them.
    if (original.isStream()) {
        copy = target_.qpdf().newStream();
        copy.replaceStreamData(std::make_shared<SourceData>(original, turn_),
                               QPDFObjectHandle::newNull(), QPDFObjectHandle::newNull());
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

// The entries are read in finish(), not here, while references to the original already lead to the
// new object.
QPDFObjectHandle ObjectImport::copy_as(QPDFObjectHandle entries, QPDFObjectHandle original) {
    QPDFObjectHandle copy = target_.qpdf().makeIndirectObject(QPDFObjectHandle::newDictionary());
    copies_.emplace(id_of(original), copy);
    unfinished_.emplace_back(entries, copy);
    return copy;
}

void ObjectImport::stand_in(QPDFObjectHandle existing, QPDFObjectHandle original) {
    // Not queued, so finish() does not fill it.
    copies_.emplace(id_of(original), existing);
}

void ObjectImport::finish() {
    while (!unfinished_.empty()) {
        // Taken out of the queue before it is filled, since filling adds to the queue. Numbers,
        // strings and other plain values are complete already and fall through.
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
            // The holder can also be a direct dictionary inside the copied object. Values that are
            // no integers are dropped without a record.
            if (QPDFObjectHandle number = value; number.isInteger()) {
                structure_numbers_.push_back({copy, key, number.getIntValue()});
            }
            continue;
        }
        // A null entry in a dictionary is the same as none, so references to what stays behind
        // vanish here.
        copy.replaceKey(key, this->copy(value));
    }
}

// Form fields list their widgets on all pages, pages their notes: what stays behind leaves no gap.
void ObjectImport::copy_items(QPDFObjectHandle copy, QPDFObjectHandle original) {
    for (const QPDFObjectHandle& item : original.aitems()) {
        QPDFObjectHandle copied = this->copy(item);
        // A null that the original itself holds is kept, as places in an array can have a meaning:
        // [A null B] with A staying behind becomes [null B].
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
