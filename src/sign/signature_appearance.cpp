#include "signature_appearance.h"

#include <algorithm>
#include <array>

#include "base/app_error.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "pdfobj/structure/page_frame.h"
#include "wrapped_text.h"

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

const Labels& labels_for(std::string tag) {
    for (char& letter : tag) {
        if (letter >= 'A' && letter <= 'Z') letter = static_cast<char>(letter - 'A' + 'a');
    }
    if (tag == "sr-latn" || tag == "bs") return serbian_latin;
    if (tag == "sr-cyrl") return serbian_cyrillic;
    return english;
}

// Two decimals and a blank for each.
std::string numbers(std::initializer_list<float> values) {
    std::string text;
    for (const float value : values) {
        append_fixed(text, value, 2);
        text += ' ';
    }
    return text;
}

struct PlacedText {
    TextItem item;
    float size;
    float x;
    float y;
};

// Lines of one size below each other, in the middle of the height.
void place_lines(std::vector<PlacedText>& out, const std::vector<TextItem>& lines, float size,
                 float line_height, float ascent, float x, float height) {
    const float pitch = line_height * size;
    const float top = (height + static_cast<float>(lines.size()) * pitch) / 2;
    for (std::size_t i = 0; i < lines.size(); ++i)
        out.push_back({lines[i], size, x, top - pitch * static_cast<float>(i) - ascent * size});
}

// The nib of a pen, as a watermark behind the text.
std::string draw_logo(float width, float height) {
    using Polygon = std::vector<std::array<float, 2>>;  // as fractions of the logo's box
    static const std::array<Polygon, 2> polygons{
        Polygon{{0.2F, 1}, {0.8F, 1}, {0.88F, 0.84F}, {0.12F, 0.84F}},
        Polygon{{0.15F, 0.78F}, {0.85F, 0.78F}, {1, 0.45F}, {0.54F, 0}, {0.46F, 0}, {0, 0.45F}}};
    constexpr float aspect = 343.0F / 600.0F;
    const float logo_height = std::min(0.95F * height, 0.34F * width / aspect);
    const float logo_width = logo_height * aspect;
    const float left = (width - logo_width) / 2, bottom = (height - logo_height) / 2;

    std::string content = "% OrvanPDF logo watermark\nq\n0.930 g\n";
    for (const Polygon& polygon : polygons) {
        const char* step = "m\n";
        for (const auto& [x, y] : polygon) {
            content += numbers({left + x * logo_width, bottom + y * logo_height}) + step;
            step = "l\n";
        }
        content += "h f\n";
    }
    return content + "Q\n";
}

// The card in the size in which people see it.
class Card {
  public:
    Card(const SignatureAppearance::Texts& texts, const CardFonts& fonts, float width, float height)
        : texts_(texts),
          fonts_(fonts),
          labels_(labels_for(texts.language)),
          width_(width),
          height_(height),
          margin_(std::clamp(0.12F * height, 4.0F, 9.0F)) {}

    std::string draw() {
        std::string content =
            "0.985 g 0 0 " + numbers({width_, height_}) + "re f\n" + "0.74 G 0.6 w 0.3 0.3 " +
            numbers({std::max(width_ - 0.6F, 0.0F), std::max(height_ - 0.6F, 0.0F)}) + "re S\n" +
            draw_logo(width_, height_);
        const float least_column = margin_ + 10;
        if (width_ < 2 * least_column) {  // no room for the large name beside the details
            add_details(margin_, width_ - 2 * margin_);
            return content;
        }
        const float split = std::clamp(0.42F * width_, least_column, width_ - least_column);
        content += "0.72 G 0.6 w " + numbers({split, margin_}) + "m " +
                   numbers({split, height_ - margin_}) + "l S\n";
        add_title(split - 2 * margin_);
        add_details(split + margin_, width_ - split - 2 * margin_);
        return content;
    }

    const std::vector<PlacedText>& texts() const { return placed_; }

  private:
    void add_title(float column) {
        const std::vector<TextItem> title{{texts_.signer_name.value_or(labels_.title), true, 0.1F}};
        const WrappedText fitted =
            fit_text(fonts_, title, std::max(column, 10.0F), height_ - 2 * margin_,
                     {.largest = std::min(height_ - 2 * margin_, 34.0F),
                      .smallest = 6.5F,
                      .step = 0.5F,
                      .line_height = 1.18F});
        place_lines(placed_, fitted.lines, fitted.size, 1.18F, 0.8F, margin_, height_);
    }

    void add_details(float x, float column) {
        std::vector<TextItem> items{{labels_.signed_by, false, 0.38F}};
        if (texts_.signer_name) items.push_back({*texts_.signer_name, true, 0.1F});
        const auto add = [&](const char* label, const std::string& text) {
            items.push_back({std::string(label) + ": " + text, false, 0.3F});
        };
        add(labels_.date, texts_.signing_time);
        if (texts_.reason) add(labels_.reason, *texts_.reason);
        if (texts_.location) add(labels_.location, *texts_.location);
        items.push_back({labels_.closing, false, 0.55F});
        const WrappedText fitted =
            fit_text(fonts_, items, std::max(column, 10.0F), height_ - 2 * margin_,
                     {.largest = 9, .smallest = 5, .step = 0.25F, .line_height = 1.28F});
        place_lines(placed_, fitted.lines, fitted.size, 1.28F, 0.78F, x, height_);
    }

    const SignatureAppearance::Texts& texts_;
    const CardFonts& fonts_;
    const Labels& labels_;
    float width_;
    float height_;
    float margin_;
    std::vector<PlacedText> placed_;
};

std::string write_text(CardFonts& fonts, const PlacedText& text) {
    std::string operation = text.item.bold ? "BT /F2 " : "BT /F1 ";
    operation += numbers({text.size}) + "Tf ";
    append_fixed(operation, text.item.gray, 3);
    return operation + " g " + numbers({text.x, text.y}) + "Td " +
           fonts.face(text.item.bold).show(text.item.text) + " Tj ET\n";
}

}  // namespace

// A box whose name nobody can read would stay in the document for good.
SignatureAppearance::SignatureAppearance(Texts texts, int page_turns)
    : texts_(std::move(texts)), page_turns_(page_turns) {
    const CardFonts fonts;
    for (const auto& text : {texts_.signer_name, texts_.reason, texts_.location}) {
        if (!text || fonts.regular.covers(code_points(*text))) continue;
        throw AppError("No font on this computer has all letters of “" + *text +
                       "”. Install one that has them, or sign without a visible box.");
    }
}

morvel::RenderedAppearance SignatureAppearance::render(const morvel::AppearanceDetails&,
                                                       float width, float height) const {
    const pdfobj::PageFrame upright{{0, 0, width, height}, page_turns_};
    std::string content = pdfobj::upright_operation(upright);
    if (!content.empty()) content += '\n';
    CardFonts fonts;
    Card card(texts_, fonts, static_cast<float>(upright.width()),
              static_cast<float>(upright.height()));
    content += card.draw();

    for (const PlacedText& text : card.texts())
        content += write_text(fonts, text);
    morvel::RenderedAppearance drawing;
    drawing.embedded_fonts.emplace_back("F1", fonts.regular.cut());
    drawing.embedded_fonts.emplace_back("F2", fonts.bold.cut());
    drawing.content = to_bytes(content);
    return drawing;
}

}  // namespace orvan::sign
