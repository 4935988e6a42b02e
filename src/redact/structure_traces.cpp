/*
 * Takes the descriptions off structure elements that stand for marked content being cut, and off
 * the elements around them. `silence` goes down the tree by /K and keeps what it meets in one
 * list, where parents are known by index, so that it can climb from a cut number back to the root.
 * A second pass starts from the /StructParents keys of the pages and looks the numbers up in
 * /ParentTree, which reaches elements the walk did not meet.
 */
#include "structure_traces.h"

#include "pdfobj/structure/dictionary_parts.h"
#include "pdfobj/structure/marked_content.h"
#include "pdfobj/structure/name_tree.h"

namespace orvan::redact {

namespace {

using pdfobj::entry_of;
using pdfobj::id_of;

struct Element {
    QPDFObjectHandle object;
    // Index in `elements_`; the root has its own, 0.
    std::size_t parent = 0;
    QPDFObjectHandle page;  // of content that names none itself
};

class Structure {
  public:
    explicit Structure(const StructureNumbers& numbers) : numbers_(numbers) {}

    void silence(QPDFObjectHandle root) {
        elements_.push_back({root, 0, QPDFObjectHandle::newNull()});
        // By index, since `visit` appends to the vector and may move it.
        for (std::size_t i = 0; i < elements_.size(); ++i) {
            QPDFObjectHandle content = entry_of(elements_[i].object, "/K");
            if (content.isArray()) {
                for (const QPDFObjectHandle& item : content.getArrayAsVector())
                    visit(item, i);
            } else {
                visit(content, i);
            }
        }
    }

  private:
    void visit(QPDFObjectHandle item, std::size_t parent) {
        QPDFObjectHandle page = entry_of(item, "/Pg");
        if (!page.isDictionary()) page = elements_[parent].page;
        if (item.isDictionary() && !item.hasKey("/MCID")) {
            // An element met twice, as in a tree that loops, is followed once. Direct objects have
            // no number to know them by.
            const bool is_new = !item.isIndirect() || seen_.insert(id_of(item)).second;
            constexpr std::size_t most_elements = 5'000'000;
            if (is_new && elements_.size() < most_elements) {
                elements_.push_back({item, parent, page});
            }
            return;
        }
        if (item.isDictionary()) item = item.getKey("/MCID");
        const auto cut = numbers_.find(id_of(page));
        if (!item.isInteger() || cut == numbers_.end() ||
            !cut->second.contains(item.getIntValue())) {
            return;
        }
        // Stops at the first element that was silenced before, as its ancestors were too. With 5
        // below 2 below the root, 5 silences 5, 2 and 0, and the root, its own parent, ends the
        // climb; 7 below 2 then silences 7 alone.
        while (silent_.insert(parent).second) {
            pdfobj::drop_element_descriptions(elements_[parent].object, 1);
            parent = elements_[parent].parent;
        }
    }

    const StructureNumbers& numbers_;
    std::vector<Element> elements_;
    pdfobj::ObjectSet seen_;
    std::set<std::size_t> silent_;
};

}  // namespace

void silence_structure(const pdfobj::Document& document, const StructureNumbers& numbers) {
    QPDFObjectHandle root = entry_of(document.catalog(), "/StructTreeRoot");
    if (!root.isDictionary() || numbers.empty()) return;
    Structure(numbers).silence(root);
    // Damaged trees lack some elements that pages refer to.
    std::map<long long, const std::set<long long>*> by_key;
    for (const auto& [page, cut] : numbers) {
        QPDFObjectHandle holder = document.object(page);
        QPDFObjectHandle key =
            entry_of(holder.isStream() ? holder.getDict() : holder, "/StructParents");
        if (key.isInteger()) by_key[key.getIntValue()] = &cut;
    }
    if (by_key.empty()) return;
    for (pdfobj::NumberedObject& entry : pdfobj::read_number_tree(root.getKey("/ParentTree"))) {
        const auto cut = by_key.find(entry.number);
        if (cut == by_key.end() || !entry.object.isArray()) continue;
        for (const long long number : *cut->second) {
            if (number >= 0 && number < entry.object.getArrayNItems()) {
                pdfobj::drop_element_descriptions(
                    entry.object.getArrayItem(static_cast<int>(number)));
            }
        }
    }
}

}  // namespace orvan::redact
