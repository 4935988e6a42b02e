#pragma once

#include "object_set.h"

namespace orvan::pdfobj {

// Which layers the window shows: as PDFium decides it.
class ShownLayers {
  public:
    explicit ShownLayers(const Document& document);

    // Of what content names as its layer: one, or a condition on several.
    bool contains(QPDFObjectHandle layer) const;

  private:
    bool contains_one(QPDFObjectHandle layer) const;
    bool meet(QPDFObjectHandle expression, int depth) const;

    ObjectSet listed_, on_, off_;
    bool begin_hidden_ = false;
};

// Viewers differ in what they make of a layer's own wishes: from now on all show the layers that
// the window shows, on paper as well. False when the document leaves no doubt, and is as it was.
bool settle_layers(const Document& document);

}  // namespace orvan::pdfobj
