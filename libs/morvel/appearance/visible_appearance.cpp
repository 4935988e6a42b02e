/*
 * Builds the content stream and resources of a visible signature's box. The constructor checks the
 * size and works out how the box looks on a turned page; finish() then draws background and
 * border, and one of the draw() overloads, picked by the kind of content, adds the rest. The frame
 * and a custom renderer work in the box's own axes, while texts and images first apply the turning
 * and use the upright area. Everything lies between one outer q and Q, which the overloads must
 * keep balanced.
 */
#include "visible_appearance.h"

#include <algorithm>
#include <cmath>

#include "../core/errors.h"
#include "content_text.h"
#include "pdfobj/structure/page_frame.h"
#include "text_block.h"

namespace morvel {

namespace {

// Builds the content of one box. Texts and images are drawn in the box as the user sees it.
class Drawing {
  public:
    Drawing(const VisibleAppearance& options, const AppearanceDetails& details,
            const AppearancePage& page)
        : options_(options), details_(details) {
        const auto [x1, y1, x2, y2] = placement_to_rect(options.placement, page.height);
        width_ = x2 - x1;
        height_ = y2 - y1;
        // Written as a negated comparison so that NaN is refused too; infinity needs its own test.
        if (!(width_ > 0) || !(height_ > 0) || !std::isfinite(width_) || !std::isfinite(height_)) {
            throw AppearanceError(AppearanceError::Kind::InvalidDimensions,
                                  "Visible signature rect has zero or negative dimensions");
        }
        // Treats the box as a small page with the real page's turning, which gives its size as
        // seen and the operation that turns drawings upright.
        const orvan::pdfobj::PageFrame shown{{0, 0, width_, height_}, page.quarter_turns};
        upright_ = {0, 0, static_cast<float>(shown.width()), static_cast<float>(shown.height())};
        turning_ = upright_operation(shown);
        // The final character gives way to a line break, so the string can be put before any
        // operation; it stays empty where nothing needs turning.
        if (!turning_.empty()) turning_.back() = '\n';
        // The box starts at its own origin; of the placement only the size matters here.
        result_.bbox = {0, 0, width_, height_};
    }

    Appearance finish() && {
        content_ = "q\n";
        // Comes first, so that the content lies on top of it.
        draw_frame();
        std::visit([this](const auto& content) { draw(content); }, options_.content);
        content_ += "Q\n";
        result_.content = orvan::to_bytes(content_);
        return std::move(result_);
    }

  private:
    void draw_frame() {
        if (options_.background) {
            append_color(content_, *options_.background, "rg");
            content_ += "0 0 ";
            append_operation(content_, {width_, height_}, 2, "re f");
        }
        if (options_.border) {
            append_color(content_, options_.border->color, "RG");
            // The two zeros are already the rectangle's corner, so the line break behind them
            // becomes a blank: "1.00 w 0 0 200.00 50.00 re S". The stroke is centred on the box's
            // edge, and the bounding box clips its outer half.
            append_operation(content_, {options_.border->width}, 2, "w 0 0");
            content_.back() = ' ';
            append_operation(content_, {width_, height_}, 2, "re S");
        }
    }

    void draw(const AppearanceText& text) {
        if (text.lines.empty()) return;
        content_ += turning_;
        draw_text_block(text, upright_, result_, content_);
    }

    void draw(const AppearanceImage& image) {
        content_ += turning_;
        draw_image(image, upright_);
    }

    void draw(const ImageAndText& both) {
        const auto [image_area, text_area] = split(both.layout);
        content_ += turning_;
        draw_image(both.image, image_area);
        // The image's matrix is still in force here. Q drops it along with the turning, so the
        // turning is written again, and the new q leaves a partner for the Q in finish().
        content_ += "Q\nq\n" + turning_;
        draw_text_block(both.text, text_area, result_, content_);
    }

    void draw(const std::shared_ptr<const AppearanceRenderer>& renderer) {
        // Gets the unturned size and no turning operation. Its font lists replace those in the
        // result.
        RenderedAppearance drawn = renderer->render(details_, width_, height_);
        content_ += orvan::as_text(drawn.content);
        result_.standard_fonts = std::move(drawn.standard_fonts);
        result_.embedded_fonts = std::move(drawn.embedded_fonts);
    }

    std::pair<Area, Area> split(ImageTextLayout layout) const {
        const float w = upright_.width;
        const float h = upright_.height;
        switch (layout) {
            case ImageTextLayout::ImageLeft:
                // The second width is what the first leaves, so the two meet without a gap: 200 is
                // split into 80 and 120. The image's area comes first in each pair.
                return {{0, 0, 0.4f * w, h}, {0.4f * w, 0, w - 0.4f * w, h}};
            case ImageTextLayout::ImageRight:
                return {{0.6f * w, 0, w - 0.6f * w, h}, {0, 0, 0.6f * w, h}};
            case ImageTextLayout::ImageTop:
                return {{0, h - 0.4f * h, w, 0.4f * h}, {0, 0, w, h - 0.4f * h}};
            case ImageTextLayout::ImageBottom:
                break;
        }
        return {{0, 0, w, h - 0.6f * h}, {0, h - 0.6f * h, w, 0.6f * h}};
    }

    void draw_image(const AppearanceImage& image, const Area& area) {
        ImageXObject object = build_image_xobject(image.data, image.format);
        const Area place = fit(image.fit, object, area);
        // An image fills the unit square, so this matrix alone gives it its size and place.
        append_operation(content_, {place.width, 0, 0, place.height, place.x, place.y}, 4, "cm");
        content_ += "/Im1 Do\n";
        result_.images.emplace_back("Im1", std::move(object));
    }

    static Area fit(const ImageFit& fit, const ImageXObject& image, const Area& area) {
        if (std::holds_alternative<StretchFit>(fit)) return area;
        if (const auto* fixed = std::get_if<FixedFit>(&fit)) {
            // An image 60 wide in an area of 100 is moved in by 20. One of 140 would get a
            // negative offset, so it starts at the area's edge and runs over the far side.
            return {area.x + std::max((area.width - fixed->width) / 2, 0.0f),
                    area.y + std::max((area.height - fixed->height) / 2, 0.0f), fixed->width,
                    fixed->height};
        }
        const float ratio = static_cast<float>(image.width) / static_cast<float>(image.height);
        // The tighter side decides: an image of 300 by 100 has ratio 3, an area of 120 by 60 only
        // 2, so it takes the full width, is 40 high and sits 10 above the area's bottom.
        const bool full_height = area.width / area.height > ratio;
        const float width = full_height ? area.height * ratio : area.width;
        const float height = full_height ? area.height : area.width / ratio;
        return {area.x + (area.width - width) / 2, area.y + (area.height - height) / 2, width,
                height};
    }

    // Only references are kept, so the caller's objects must outlive the drawing;
    // build_visible_appearance() uses it up within one expression.
    const VisibleAppearance& options_;
    const AppearanceDetails& details_;
    float width_ = 0;
    float height_ = 0;
    Area upright_;  // the box as people see it
    std::string turning_;
    std::string content_;
    Appearance result_;
};

}  // namespace

Appearance build_visible_appearance(const VisibleAppearance& options,
                                    const AppearanceDetails& details, const AppearancePage& page) {
    return Drawing(options, details, page).finish();
}

}  // namespace morvel
