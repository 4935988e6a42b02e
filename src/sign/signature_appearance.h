#pragma once

#include <optional>
#include <string>

#include "morvel/appearance/visible_appearance.h"

namespace orvan::sign {

// The card that a visible signature shows: the signer's name in large letters, and beside it who
// signed, when, why and where.
class SignatureAppearance final : public morvel::AppearanceRenderer {
  public:
    struct Texts {
        std::optional<std::string> signer_name;
        std::string signing_time;
        std::optional<std::string> reason;
        std::optional<std::string> location;
        std::string language;  // "sr-Latn", "sr-Cyrl"; English for all others
    };

    // Throws AppError when no font has the letters of a text.
    SignatureAppearance(Texts texts, int page_turns);

    morvel::RenderedAppearance render(const morvel::AppearanceDetails& details, float width,
                                      float height) const override;

  private:
    Texts texts_;
    int page_turns_;  // quarter turns clockwise
};

}  // namespace orvan::sign
