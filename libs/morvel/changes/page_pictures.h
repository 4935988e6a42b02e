#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <utility>
#include <vector>

#include "../verify/later_addition.h"
#include "base/image.h"
#include "base/page_values.h"
#include "pdfobj/document.h"

namespace morvel {

// An annotation that came after somebody had signed, or that was filled in.
struct LaterLook {
    orvan::pdfobj::ObjectId annotation;
    // Stands where the signer saw a field for it, or is a comment that he allows: it may cross and
    // join words, but not hide them. All else has to keep away from them.
    bool is_foreseen = false;
    std::size_t revision = 0;  // that brought it, an index into the analysis

    auto operator<=>(const LaterLook&) const = default;
};

// A page on which something may be seen that was not there before.
struct DrawnPage {
    std::size_t page = 0;
    std::vector<LaterLook> looks = {};

    bool operator==(const DrawnPage&) const = default;
};

enum class Harm : std::uint8_t {
    None,
    Added,
    Changed,  // words, numbers or drawings; or it lies where nothing new is known of
};

// What the file now shows on a page that it did not show when it was signed.
struct PageHarm {
    std::size_t page = 0;
    std::optional<std::size_t> revision =
        {};  // that brought it; none for what no look accounts for
    Harm harm = Harm::None;
    std::vector<LaterAddition> additions = {};
    // Where the page may show something new.
    std::vector<orvan::NormRect> places = {};
    bool is_pink = false;  // in parts, as what came later is marked in the window
};

struct PageComparison {
    std::vector<PageHarm> harms;
    std::size_t page_count = 0;
    std::size_t compared_count = 0;  // from the first page on: time is limited
};

// Draws pages of a signed file twice, as the viewer shows the file when it ends after `length`
// bytes and as it shows all of it: those of `later`, which accounts for what is known to be new
// there, and if wanted all others, on which nothing is. None when either cannot be shown.
using PageComparer = std::function<std::optional<PageComparison>(
    std::uint64_t length, std::span<const DrawnPage> later, bool others_too)>;

// Drawing pages takes a renderer, which this library has not.
using ComparerOf = std::function<PageComparer(
    const orvan::SharedBytes& pdf, const std::optional<orvan::pdfobj::Password>& password)>;

// In pixels, with the last ones.
struct PixelBox {
    int left = 0, top = 0, right = -1, bottom = -1;
    bool operator==(const PixelBox&) const = default;
    int width() const { return right - left + 1; }
    int height() const { return bottom - top + 1; }
    bool holds(int x, int y) const { return left <= x && x <= right && top <= y && y <= bottom; }
    bool holds_middle_of(const PixelBox& other) const {
        return holds((other.left + other.right) / 2, (other.top + other.bottom) / 2);
    }
    PixelBox intersected(const PixelBox& other) const {
        return {std::max(left, other.left), std::max(top, other.top), std::min(right, other.right),
                std::min(bottom, other.bottom)};
    }
    PixelBox united(const PixelBox& other) const {
        return {std::min(left, other.left), std::min(top, other.top), std::max(right, other.right),
                std::max(bottom, other.bottom)};
    }
};

struct PrintedLetter {
    static constexpr char32_t unknown = 0xFFFD;

    PixelBox box;
    char32_t code = 0;
    bool begins_word = false;
    int quarter_turns = 0;  // to the left, by which its line is turned
};
using PrintedLine = std::vector<PrintedLetter>;  // none is empty

}  // namespace morvel
