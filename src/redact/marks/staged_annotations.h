#pragma once

#include <vector>

#include "marks.h"
#include "redact/words/compared_words.h"

namespace orvan::redact {

// What an annotation shows stands on a page of its own for a while, behind all others, where it is
// cut and proven like any page. Then the annotation shows what is left, in its place among others:
// as a part of its page it would lie below what it covers.
class StagedAnnotations {
  public:
    // Adds to the areas where the marks lie on these pages.
    StagedAnnotations(pdf::EngineDocument& document, std::vector<Area>& areas);

    // A comment on words that are partly black may quote them: it loses these words, also when they
    // stand elsewhere.
    void put_back(const Words& words) const;

  private:
    struct Staged {
        pdfobj::ObjectId annotation, stage;
    };

    pdf::EngineDocument& document_;
    std::vector<Staged> staged_;
};

}  // namespace orvan::redact
