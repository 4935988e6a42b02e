#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "image_xobject.h"
#include "pdfobj/embedded_font.h"
#include "placement.h"

namespace morvel {

// Red, green and blue from 0 to 1.
struct Color {
    float red = 0, green = 0, blue = 0;
};

struct Border {
    float width = 1;
    Color color = {};
};

enum class StandardFont : std::uint8_t {
    Helvetica,
    HelveticaBold,
    HelveticaOblique,
    HelveticaBoldOblique,
    TimesRoman,
    TimesBold,
    TimesItalic,
    TimesBoldItalic,
    Courier,
    CourierBold,
    CourierOblique,
    CourierBoldOblique,
    Symbol,
    ZapfDingbats,
};

// A TrueType font file, of which the letters in use go into the document.
struct EmbeddedFont {
    std::shared_ptr<const Bytes> file;
    std::string name;  // its PostScript name in the document
};

using AppearanceFont = std::variant<StandardFont, EmbeddedFont>;

struct AppearanceLine {
    std::string text;  // UTF-8
    std::optional<float> size = std::nullopt;
    std::optional<Color> color = std::nullopt;
    bool bold = false;  // standard fonts only
};

enum class TextAlign : std::uint8_t { Left, Center, Right };

// A standard font shows Latin-1 only, and "?" in place of the rest: names need an embedded one.
struct AppearanceText {
    std::vector<AppearanceLine> lines;
    AppearanceFont font = StandardFont::Helvetica;
    float font_size = 10;
    Color color = {};
    float line_spacing = 1.2f;  // line height as a multiple of font_size
    float padding = 2;
    TextAlign align = TextAlign::Left;
};

struct ContainFit {};
struct StretchFit {};
struct FixedFit {
    float width = 0, height = 0;
};
using ImageFit = std::variant<ContainFit, StretchFit, FixedFit>;

struct AppearanceImage {
    Bytes data;
    ImageFit fit = ContainFit{};
    ImageFormat format = ImageFormat::Png;
};

enum class ImageTextLayout : std::uint8_t { ImageLeft, ImageRight, ImageTop, ImageBottom };

struct ImageAndText {
    AppearanceImage image;
    AppearanceText text;
    ImageTextLayout layout = ImageTextLayout::ImageLeft;
};

// What a renderer may want to show of the signature that is being made.
struct AppearanceDetails {
    std::optional<std::string> signer_name = std::nullopt;
    std::optional<std::string> reason = std::nullopt;
    std::optional<std::string> location = std::nullopt;
    std::optional<std::string> date = std::nullopt;
    std::optional<std::string> contact_info = std::nullopt;
};

// Resource name and font.
using StandardFontResource = std::pair<std::string, std::string>;
using EmbeddedFontResource = std::pair<std::string, orvan::pdfobj::SubsetFont>;
using ImageResource = std::pair<std::string, ImageXObject>;

struct RenderedAppearance {
    Bytes content;
    std::vector<StandardFontResource> standard_fonts;
    std::vector<EmbeddedFontResource> embedded_fonts;
};

// Draws the box in the caller's own way. It gets the box as it lies in the page's user space, and
// turns its drawing itself when the page is shown rotated.
class AppearanceRenderer {
  public:
    virtual ~AppearanceRenderer() = default;
    // Throws AppearanceError.
    virtual RenderedAppearance render(const AppearanceDetails& details, float width,
                                      float height) const = 0;
};

using AppearanceContent = std::variant<AppearanceText, AppearanceImage, ImageAndText,
                                       std::shared_ptr<const AppearanceRenderer>>;

struct VisibleAppearance {
    AppearanceContent content;
    Placement placement;
    std::optional<Color> background = std::nullopt;
    std::optional<Border> border = std::nullopt;
};

// The page that carries the box.
struct AppearancePage {
    float height = 792;     // that a BoxPlacement counts from
    int quarter_turns = 0;  // clockwise, of its /Rotate: the drawing is turned to stand upright
};

// The drawing as plain data; appearance_objects.h turns it into PDF objects.
struct Appearance {
    Bytes content;
    std::vector<StandardFontResource> standard_fonts;
    std::vector<EmbeddedFontResource> embedded_fonts;
    std::vector<ImageResource> images;
    std::array<float, 4> bbox{};
};

// `details` are for a renderer only. Throws AppearanceError.
Appearance build_visible_appearance(const VisibleAppearance& options,
                                    const AppearanceDetails& details, const AppearancePage& page);

}  // namespace morvel
