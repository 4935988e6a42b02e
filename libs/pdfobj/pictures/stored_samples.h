#pragma once

#include "picture.h"

namespace orvan::pdfobj {

// Pixels from the top left; the ends are exclusive.
struct PixelRect {
    std::uint32_t left, top, right, bottom;
};

// The samples of an image as its stream has them once it is unpacked, in whatever depth and colour
// space: what is changed in them leaves all others as they were.
struct StoredSamples {
    PixelSize size;
    std::uint32_t channels = 1;
    std::uint32_t bits = 8;  // of one sample
    Bytes rows;              // each in whole bytes

    std::size_t stride() const { return (std::size_t{size.width} * channels * bits + 7) / 8; }
    // `pixel` has a sample for each channel.
    void fill(const PixelRect& rect, const std::vector<std::uint32_t>& pixel);
    // Whether they show one colour there.
    bool are_plain(const std::vector<PixelRect>& rects) const;
    // As most of what stands right beside it to the left and right.
    void fill_like_sides(const PixelRect& rect);
    // Gives everything outside of a part the samples at its edge, each those that are nearest. The
    // rects lie all around that part. Nothing is left when they leave none.
    void spread_edges_over(const std::vector<PixelRect>& rects);

  private:
    std::vector<std::uint32_t> pixel_at(std::uint32_t x, std::uint32_t y) const;
};

// None for damaged images, and for those in formats of their own: JPEG and the like.
std::optional<StoredSamples> stored_samples(const PackedStream& image, PixelSize size);

// The darkest pixel that the image can have; for one that is a mask, what lets colours through.
std::vector<std::uint32_t> darkest_pixel(const PackedStream& image, const StoredSamples& samples);

// Makes them the stream's only content, in the smallest form without any loss.
void pack_samples(PackedStream& image, StoredSamples samples);

}  // namespace orvan::pdfobj
