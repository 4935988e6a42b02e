/*
 * Deflates 8-bit samples either as they are or as PNG row differences, whichever a quick trial of
 * both finds smaller. The same differences and quick compression, run on some of the rows, give
 * the size estimate without packing the whole picture.
 */
#include "png_rows.h"

#include <array>
#include <cstdlib>

#include "../predictor.h"
#include "base/deflate.h"

namespace orvan::pdfobj {

namespace {

constexpr int quick = 1;

// Writes each row as its difference from a guess out of the pixels around, in whichever of PNG's
// five ways leaves the smallest numbers.
Bytes predicted_rows(const Image& samples) {
    const std::size_t pixel = samples.channels;
    const std::size_t stride = samples.width * pixel;
    const Bytes nothing(stride);
    std::array<Bytes, 5> tries;
    for (Bytes& row : tries)
        row.resize(stride);

    Bytes out;
    out.reserve((stride + 1) * samples.height);
    const std::uint8_t* above = nothing.data();
    for (std::size_t y = 0; y < samples.height; ++y) {
        const std::uint8_t* row = samples.pixels.data() + y * stride;
        std::array<std::size_t, 5> sums{};
        for (std::size_t i = 0; i < stride; ++i) {
            // Pixels left of the edge count as zero, like the row above the first, because a PNG
            // decoder assumes the same.
            const int left = i < pixel ? 0 : row[i - pixel];
            const int corner = i < pixel ? 0 : above[i - pixel];
            const std::array<int, 5> guesses{0, left, above[i], (left + above[i]) / 2,
                                             paeth(left, above[i], corner)};
            for (std::size_t way = 0; way < 5; ++way) {
                // The difference wraps at 256, and decoding wraps it back. Read as signed it shows
                // its true distance: 10 against a guess of 12 gives 254, which counts as 2.
                const auto difference = static_cast<std::uint8_t>(row[i] - guesses[way]);
                tries[way][i] = difference;
                sums[way] +=
                    static_cast<std::size_t>(std::abs(static_cast<std::int8_t>(difference)));
            }
        }
        std::size_t best = 0;
        for (std::size_t way = 1; way < 5; ++way) {
            if (sums[way] < sums[best]) best = way;
        }
        // The decoder learns each row's way from this byte, so the guesses must stay in the order
        // of PNG's filter types 0 to 4.
        out.push_back(static_cast<std::uint8_t>(best));
        append(out, tries[best]);
        above = row;
    }
    return out;
}

QPDFObjectHandle predictor_for(const Image& samples) {
    constexpr int any_png_predictor = 15;
    return QPDFObjectHandle::newDictionary(
        {{"/Predictor", QPDFObjectHandle::newInteger(any_png_predictor)},
         {"/Colors", QPDFObjectHandle::newInteger(samples.channels)},
         {"/Columns", QPDFObjectHandle::newInteger(samples.width)}});
}

}  // namespace

void pack_rows(PackedStream& stream, const Image& samples) {
    const Bytes predicted = predicted_rows(samples);
    if (deflate(predicted, quick).size() < deflate(samples.pixels, quick).size()) {
        pack_plain(stream, predicted, predictor_for(samples));
    } else {
        pack_plain(stream, samples.pixels, QPDFObjectHandle::newNull());
    }
}

std::size_t estimated_size(const Image& samples) {
    // Every eighth band of rows stands for its neighbours.
    constexpr std::size_t band = 16;
    constexpr std::size_t step = 8;
    const std::size_t stride = std::size_t{samples.width} * samples.channels;
    Image bands{samples.width, 0, samples.channels, {}};
    // Takes whole bands only. A height of 1000 has them at 0, 128 and so on up to 896, so 128 rows
    // are packed and the size is scaled by 1000 / 128.
    for (std::size_t y = 0; y + band <= samples.height; y += band * step) {
        append(bands.pixels, ByteView(samples.pixels).subspan(y * stride, band * stride));
        bands.height += band;
    }
    // Fewer than 16 rows hold no band; the 0 lets such pictures pass a test for being small
    // enough.
    if (bands.height == 0) return 0;
    return deflate(predicted_rows(bands), quick).size() * samples.height / bands.height;
}

}  // namespace orvan::pdfobj
