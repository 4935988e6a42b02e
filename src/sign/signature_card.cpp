/*
 * Lays out the card of a visible signature: what it says, in which size and where, without drawing
 * anything. The texts are gathered once, with the local time, and can then be laid out for a box
 * of any size. A wide box gets a large name on the left and the details on the right of a dividing
 * line, a narrow one only the details. Text is fitted to its column by shrinking it, and the
 * details give up their less important lines when that is not enough.
 */
#include "signature_card.h"

#include <algorithm>
#include <ctime>

#include "base/unicode.h"

namespace orvan::sign {

namespace {

struct Labels {
    const char* title;
    const char* signed_by;
    const char* date;
    const char* reason;
    const char* location;
    const char* closing;
};
constexpr Labels english{"Signed",   "Digitally signed by", "Date", "Reason",
                         "Location", "Signed with OrvanPDF"};
constexpr Labels serbian_latin{"Potpisano", "Digitalno potpisano",        "Datum", "Razlog",
                               "Lokacija",  "Potpisano pomoću OrvanPDF-a"};
constexpr Labels serbian_cyrillic{"Потписано", "Дигитално потписано",        "Датум", "Разлог",
                                  "Локација",  "Потписано помоћу OrvanPDF-а"};

// Compares the whole tag after lowering its ASCII letters, so "sr-Latn" finds the Latin labels. A
// tag not listed, plain "sr" among them, gets English.
const Labels& labels_for(std::string tag) {
    for (char& letter : tag) {
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    }
    if (tag == "sr-latn" || tag == "bs") return serbian_latin;
    if (tag == "sr-cyrl") return serbian_cyrillic;
    return english;
}

// Lines of one size below each other, in the middle of the height.
void place_lines(SignatureCard& card, const WrappedText& text, float line_height, float ascent,
                 float x) {
    const float pitch = line_height * text.size;
    // The top edge of the block, with y counted from the bottom. One line of size 20 at a line
    // height of 1.18 takes 23.6; in a height of 60 the top is 41.8, and with an ascent of 0.8 the
    // baseline lies at 25.8.
    const float top = (card.height + static_cast<float>(text.lines.size()) * pitch) / 2;
    for (std::size_t i = 0; i < text.lines.size(); ++i) {
        card.texts.push_back({text.lines[i], text.size, x,
                              top - pitch * static_cast<float>(i) - ascent * text.size});
    }
}

// The nib of a pen.
std::vector<SignatureCard::Polygon> place_logo(float width, float height) {
    // As fractions of the logo's box.
    std::vector<SignatureCard::Polygon> polygons{
        {{0.2F, 1}, {0.8F, 1}, {0.88F, 0.84F}, {0.12F, 0.84F}},
        {{0.15F, 0.78F}, {0.85F, 0.78F}, {1, 0.45F}, {0.54F, 0}, {0.46F, 0}, {0, 0.45F}}};
    constexpr float aspect = 343.0F / 600.0F;
    // The tighter of two limits wins: 95 % of the height, or 34 % of the width. A box of 200 by 60
    // gives a height of 57 and a width of about 32.6, so the logo starts at about 83.7 and 1.5.
    const float logo_height = std::min(0.95F * height, 0.34F * width / aspect);
    const float logo_width = logo_height * aspect;
    const float left = (width - logo_width) / 2, bottom = (height - logo_height) / 2;
    for (SignatureCard::Polygon& polygon : polygons) {
        for (auto& [x, y] : polygon) {
            x = left + x * logo_width;
            y = bottom + y * logo_height;
        }
    }
    return polygons;
}

// Fills the left column with the signer's name, or with the word for "signed" where no name is
// shown. The size starts at no more than 34 and no more than the free height.
void add_title(SignatureCard& card, const CardTexts& texts, const CardFonts& fonts, float column) {
    const float room = card.height - 2 * card.margin;
    const std::vector<TextItem> title{
        {texts.signer_name.value_or(labels_for(texts.language).title), true, 0.1F}};
    const WrappedText fitted = fit_text(
        fonts, title, std::max(column, 10.0F), room,
        {.largest = std::min(room, 34.0F), .smallest = 3, .step = 0.5F, .line_height = 1.18F});
    place_lines(card, fitted, 1.18F, 0.8F, card.margin);
}

// Places the details at x, trying the full list first and dropping lines only when it does not
// fit.
void add_details(SignatureCard& card, const CardTexts& texts, const CardFonts& fonts, float x,
                 float column) {
    const Labels& labels = labels_for(texts.language);
    std::vector<TextItem> items;
    if (texts.signer_name) items.push_back({*texts.signer_name, true, 0.1F});
    const auto add = [&](const char* label, const std::string& text) {
        items.push_back({std::string(label) + ": " + text, false, 0.3F});
    };
    add(labels.date, texts.signing_time);
    if (texts.reason) add(labels.reason, *texts.reason);
    if (texts.location) add(labels.location, *texts.location);
    const auto fit = [&](float smallest) {
        return fit_text(fonts, items, std::max(column, 10.0F), card.height - 2 * card.margin,
                        {.largest = 9, .smallest = smallest, .step = 0.25F, .line_height = 1.28F});
    };
    // In a small box, who signed, when and why has to be read before the rest.
    constexpr float legible = 5, least = 2;
    // Has to stay the first item and the closing line the last, since the steps below drop them by
    // position.
    items.insert(items.begin(), {labels.signed_by, false, 0.38F});
    items.push_back({labels.closing, false, 0.55F});
    WrappedText fitted = fit(legible);
    // The closing line goes first, and the size still may not fall below 5.
    if (!fitted.fits) {
        items.pop_back();
        fitted = fit(legible);
    }
    // Only now does the line above the name go too, and the size may shrink to 2. This result is
    // placed even if it does not fit.
    if (!fitted.fits) {
        items.erase(items.begin());
        fitted = fit(least);
    }
    place_lines(card, fitted, 1.28F, 0.78F, x);
}

// "2025.03.01 14:05:09 +0100"
std::string local_time_text() {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    ::localtime_r(&now, &local);
    char text[40];
    // strftime answers the length without the final zero, which becomes the length of the string.
    // The 25 characters of the pattern above fit well into 40.
    return {text, std::strftime(text, sizeof text, "%Y.%m.%d %H:%M:%S %z", &local)};
}

}  // namespace

CardTexts card_texts_now(const std::optional<std::string>& signer_name,
                         const std::optional<std::string>& reason,
                         const std::optional<std::string>& location, const std::string& language) {
    // A text of nothing but blanks counts as not given, so it leaves no label without a value and
    // no empty title.
    const auto shown = [](const std::optional<std::string>& text) {
        return text && !is_all_white_space(*text) ? text : std::nullopt;
    };
    return {shown(signer_name), shown(reason), shown(location), language, local_time_text()};
}

SignatureCard lay_out_card(const CardTexts& texts, const CardFonts& fonts, float width,
                           float height) {
    // A height of 50 gives a margin of 6; 30 would give 3.6 and is raised to 4, and 100 would give
    // 12 and is cut to 9.
    const float margin = std::clamp(0.12F * height, 4.0F, 9.0F);
    SignatureCard card{width, height, margin, place_logo(width, height), {}, {}};
    const float least_column = margin + 10;
    if (width < 2 * least_column) {  // no room for the large name beside the details
        add_details(card, texts, fonts, margin, width - 2 * margin);
        return card;
    }
    // The early return above guarantees that the lower limit is not over the upper one, which
    // clamp needs. With a width of 200 and a margin of 6 the line stands at 84, the title gets 72,
    // and the details start at 90 with 104.
    const float split = std::clamp(0.42F * width, least_column, width - least_column);
    card.split = split;
    add_title(card, texts, fonts, split - 2 * margin);
    add_details(card, texts, fonts, split + margin, width - split - 2 * margin);
    return card;
}

}  // namespace orvan::sign
