#pragma once

#include "name_tree.h"

namespace orvan::pdfobj {

// From content to the elements that tell of it: pages and annotations know numbers in this list.
class TagPlaces {
  public:
    explicit TagPlaces(QPDFObjectHandle root)
        : root_(root), places_(read_number_tree(root.getKey("/ParentTree"))) {
        for (const NumberedObject& place : places_)
            next_ = std::max(next_, place.number + 1);
    }

    // Null when there is none.
    QPDFObjectHandle at(QPDFObjectHandle number) const {
        for (const NumberedObject& place : places_) {
            if (number.isInteger() && place.number == number.getIntValue()) return place.object;
        }
        return QPDFObjectHandle::newNull();
    }

    // Answers its number.
    QPDFObjectHandle add(QPDFObjectHandle elements) {
        places_.push_back({next_, elements});
        return QPDFObjectHandle::newInteger(next_++);
    }

    void write() {
        QPDFObjectHandle pairs = QPDFObjectHandle::newArray();
        for (const auto& [number, object] : places_) {
            pairs.appendItem(QPDFObjectHandle::newInteger(number));
            pairs.appendItem(object);
        }
        root_.replaceKey("/ParentTree", QPDFObjectHandle::newDictionary({{"/Nums", pairs}}));
        root_.replaceKey("/ParentTreeNextKey", QPDFObjectHandle::newInteger(next_));
    }

  private:
    QPDFObjectHandle root_;
    std::vector<NumberedObject> places_;
    long long next_ = 0;
};

}  // namespace orvan::pdfobj
