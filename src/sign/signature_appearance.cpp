#include "signature_appearance.h"

#include <algorithm>
#include <array>

#include "base/fonts/dejavu.h"
#include "base/numbers.h"
#include "base/unicode.h"
#include "morvel/core/errors.h"
#include "pdfobj/embedded_font.h"
#include "pdfobj/upright_drawing.h"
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
    Card(const SignatureAppearance::Texts& texts, float width, float height)
        : texts_(texts),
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
        const WrappedText fitted = fit_text(title, std::max(column, 10.0F), height_ - 2 * margin_,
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
            fit_text(items, std::max(column, 10.0F), height_ - 2 * margin_,
                     {.largest = 9, .smallest = 5, .step = 0.25F, .line_height = 1.28F});
        place_lines(placed_, fitted.lines, fitted.size, 1.28F, 0.78F, x, height_);
    }

    const SignatureAppearance::Texts& texts_;
    const Labels& labels_;
    float width_;
    float height_;
    float margin_;
    std::vector<PlacedText> placed_;
};

// Cuts the face down to what is written in it, and writes that.
void write_texts(bool bold, const std::string& resource, const std::string& font_name,
                 const std::vector<PlacedText>& texts, std::vector<std::string>& operations,
                 morvel::RenderedAppearance& drawing) {
    std::string characters;
    for (const PlacedText& text : texts) {
        if (text.item.bold == bold) characters += text.item.text;
    }
    if (characters.empty()) return;
    pdfobj::SubsetFont font = pdfobj::subset_font_for_text(font_file(bold), font_name, characters);
    for (std::size_t i = 0; i < texts.size(); ++i) {
        const PlacedText& text = texts[i];
        if (text.item.bold != bold) continue;
        std::string& operation = operations[i];
        operation = "BT /" + resource + " " + numbers({text.size}) + "Tf ";
        append_fixed(operation, text.item.gray, 3);
        operation += " g " + numbers({text.x, text.y}) + "Td " +
                     pdfobj::encode_text_as_glyph_hex(text.item.text, font.char_map) + " Tj ET\n";
    }
    drawing.embedded_fonts.emplace_back(resource, std::move(font));
}

}  // namespace

morvel::RenderedAppearance SignatureAppearance::render(const morvel::AppearanceDetails&,
                                                       float width, float height) const {
    const pdfobj::UprightDrawing upright =
        pdfobj::rotation_cm_operator(page_rotation_, width, height);
    std::string content = upright.cm_operator;
    if (!content.empty()) content += '\n';
    Card card(texts_, upright.width, upright.height);
    content += card.draw();

    morvel::RenderedAppearance drawing;
    std::vector<std::string> operations(card.texts().size());
    try {
        write_texts(false, "F1", "OrvanSans", card.texts(), operations, drawing);
        write_texts(true, "F2", "OrvanSans-Bold", card.texts(), operations, drawing);
    } catch (const fonts::FontError& error) {
        throw morvel::AppearanceError(morvel::AppearanceError::Kind::FontSubsetting, error.what());
    }
    for (const std::string& operation : operations)
        content += operation;
    drawing.content = to_bytes(content);
    return drawing;
}

}  // namespace orvan::sign
