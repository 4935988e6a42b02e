/*
 * Shrinks a picture with weights worked out beforehand for each new column and row. For each new
 * row, the old rows are first mixed into one row of floats at the old width, and the new pixels
 * are then mixed out of that. Values are rounded only once, at the end.
 */
#include "resample.h"

#include <algorithm>
#include <cmath>

namespace orvan::pdfobj {

namespace {

// The old pixels that a new one is made of.
struct Source {
    std::size_t first = 0;
    std::vector<float> weights;  // together 1
};

// Catmull-Rom: keeps edges sharp without visible rings around them.
double kernel(double x) {
    x = std::abs(x);
    if (x < 1) return 1 + x * x * (1.5 * x - 2.5);
    // Negative between 1 and 2, such as -0.0625 at 1.5, so a weighted sum can leave the range of a
    // byte.
    if (x < 2) return 2 + x * (-4 + x * (2.5 - 0.5 * x));
    return 0;
}

std::vector<Source> sources_for(std::size_t old_size, std::size_t new_size) {
    const double ratio = static_cast<double>(old_size) / static_cast<double>(new_size);
    std::vector<Source> sources(new_size);
    for (std::size_t i = 0; i < new_size; ++i) {
        // Measured in old pixels: halving 100 pixels puts new pixel 0 at 1.0, made of old pixels 0
        // to 4. With equal sizes the kernel is 1 at the pixel itself and 0 at the others, so
        // nothing changes.
        const double center = (static_cast<double>(i) + 0.5) * ratio;
        const double begin = std::max(std::floor(center - 2 * ratio), 0.0);
        const double end = std::min(std::ceil(center + 2 * ratio), static_cast<double>(old_size));
        double sum = 0;
        std::vector<double> weights;
        for (double at = begin; at < end; ++at) {
            weights.push_back(kernel((at + 0.5 - center) / ratio));
            sum += weights.back();
        }
        sources[i].first = static_cast<std::size_t>(begin);
        for (const double weight : weights) {
            // The window is cut off at the borders, so the raw weights add up differently there;
            // dividing by their sum keeps an even area at its brightness.
            sources[i].weights.push_back(static_cast<float>(weight / sum));
        }
    }
    return sources;
}

void add_row(std::vector<float>& sum, const std::uint8_t* row, float weight) {
    for (std::size_t i = 0; i < sum.size(); ++i)
        sum[i] += weight * static_cast<float>(row[i]);
}

}  // namespace

Image scaled_down(const Image& image, std::uint32_t width, std::uint32_t height) {
    const std::vector<Source> columns = sources_for(image.width, width);
    const std::vector<Source> rows = sources_for(image.height, height);
    const std::size_t channels = image.channels;
    const std::size_t stride = image.width * channels;

    Image out{width, height, image.channels, Bytes(std::size_t{width} * height * channels)};
    std::uint8_t* pixel = out.pixels.data();
    std::vector<float> mixed(stride);
    for (const Source& row : rows) {
        std::fill(mixed.begin(), mixed.end(), 0.0f);
        for (std::size_t i = 0; i < row.weights.size(); ++i) {
            add_row(mixed, image.pixels.data() + (row.first + i) * stride, row.weights[i]);
        }
        for (const Source& column : columns) {
            for (std::size_t channel = 0; channel < channels; ++channel) {
                const float* from = mixed.data() + column.first * channels + channel;
                // The half makes the cast below round instead of cutting off: 99.6 becomes 100.1
                // and then 100.
                float sum = 0.5f;
                for (const float weight : column.weights) {
                    sum += weight * *from;
                    from += channels;
                }
                *pixel++ = static_cast<std::uint8_t>(std::clamp(sum, 0.0f, 255.0f));
            }
        }
    }
    return out;
}

}  // namespace orvan::pdfobj
