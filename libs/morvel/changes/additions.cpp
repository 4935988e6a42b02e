/*
 * Finds the connected groups of changed pixels in each marked place of a page part and joins near
 * ones into boxes. find_additions calls find_pieces for each place at two contrasts, and gather
 * merges each group into the boxes collected so far.
 */
#include "additions.h"

#include <algorithm>

#include "page_ink.h"

namespace morvel {

namespace {

// Letters become words, and lines of one block: these lie no further apart than the lower one is
// high. So a minus stays one, whatever stands above it.
void gather(PixelBox piece, std::vector<PixelBox>& pieces) {
    const auto belongs = [&](const PixelBox& other) {
        // A gap is negative where the boxes overlap in that direction, which passes. With heights
        // 12 and 3, pieces may stand 12 pixels apart sideways but only 3 one above the other.
        const int beside = std::max(other.left - piece.right, piece.left - other.right);
        const int above = std::max(other.top - piece.bottom, piece.top - other.bottom);
        return beside <= std::max(piece.height(), other.height()) &&
               above <= std::min(piece.height(), other.height());
    };
    for (auto other = pieces.begin(); other != pieces.end();) {
        if (!belongs(*other)) {
            ++other;
            continue;
        }
        // The united box may reach boxes that were out of reach before, so the search starts again
        // from the front. It ends because each union removes one entry.
        piece = united(piece, *other);
        pieces.erase(other);
        other = pieces.begin();
    }
    pieces.push_back(piece);
}

std::vector<PixelBox> find_pieces(const PartOfPage& part, const PixelBox& place, int contrast) {
    const int width = static_cast<int>(part.before.width);
    // right and bottom are inclusive: a place that ends at 120 in a picture 100 wide is cut to 99.
    const int right = std::min(place.right, width - 1);
    const int bottom = std::min(place.bottom, static_cast<int>(part.before.height) - 1);
    const auto index = [&](int x, int y) {
        return static_cast<std::size_t>(y) * part.before.width + static_cast<std::size_t>(x);
    };
    // The map has the size of the whole picture, so index fits both, and whatever lies outside the
    // place stays 0 and counts as no ink.
    std::vector<std::uint8_t> ink(part.before.width * part.before.height);
    for (int y = std::max(place.top, 0); y <= bottom; ++y) {
        for (int x = std::max(place.left, 0); x <= right; ++x)
            ink[index(x, y)] = difference_at(part, index(x, y)) > contrast;
    }
    std::vector<PixelBox> pieces;
    for (int y = std::max(place.top, 0); y <= bottom; ++y) {
        for (int x = std::max(place.left, 0); x <= right; ++x) {
            if (ink[index(x, y)] == 0) continue;
            PixelBox piece{x, y, x, y};
            for (const PixelBox& pixel : take_piece(ink, width, x, y))
                piece = united(piece, pixel);
            gather(piece, pieces);
        }
    }
    return pieces;
}

}  // namespace

std::vector<Addition> find_additions(const PartOfPage& part) {
    std::vector<Addition> additions;
    for (const auto& [place, colour] : part.places) {
        const std::size_t count = additions.size();
        // Also without the ground that they bring.
        for (const int contrast : {tint_step, strong_step}) {
            // A piece that shows at both contrasts is listed once for each.
            for (const PixelBox& piece : find_pieces(part, place, contrast))
                additions.push_back({piece, colour});
        }
        // Nothing was found at either contrast: the whole place is reported instead, with is_seen
        // false.
        if (additions.size() == count) additions.push_back({place, colour, false});
    }
    return additions;
}

}  // namespace morvel
