#pragma once

#include "morvel/appearance/visible_appearance.h"
#include "signature_card.h"

namespace orvan::sign {

// Draws the card of a visible signature into its file.
class SignatureAppearance final : public morvel::AppearanceRenderer {
  public:
    // Throws AppError when no font has the letters of a text.
    SignatureAppearance(CardTexts texts, int page_turns);

    morvel::RenderedAppearance render(const morvel::AppearanceDetails& details, float width,
                                      float height) const override;

  private:
    CardTexts texts_;
    int page_turns_;  // quarter turns clockwise
};

}  // namespace orvan::sign
