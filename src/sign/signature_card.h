#pragma once

#include <array>
#include <optional>
#include <string>
#include <vector>

#include "wrapped_text.h"

namespace orvan::sign {

struct CardTexts {
    std::optional<std::string> signer_name;
    std::optional<std::string> reason;
    std::optional<std::string> location;
    std::string language;  // "sr-Latn", "sr-Cyrl"; English for all others
    std::string signing_time;
};

// For a signature made now. Blank texts are left out.
CardTexts card_texts_now(const std::optional<std::string>& signer_name,
                         const std::optional<std::string>& reason,
                         const std::optional<std::string>& location, const std::string& language);

// What a visible signature shows: the signer's name in large letters, and beside it who signed,
// when, why and where. In points from the lower left corner, upright as people see it. The file and
// the window's preview are both drawn from this.
struct SignatureCard {
    using Polygon = std::vector<std::array<float, 2>>;
    struct PlacedText {
        TextItem item;
        float size;
        float x;
        float y;  // of the baseline
    };

    float width;
    float height;
    float margin;
    std::vector<Polygon> logo;   // a watermark behind the text
    std::optional<float> split;  // where a line parts the large name from the details
    std::vector<PlacedText> texts;
};

SignatureCard lay_out_card(const CardTexts& texts, const CardFonts& fonts, float width,
                           float height);

}  // namespace orvan::sign
