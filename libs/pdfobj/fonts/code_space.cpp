/*
 * Tells how many bytes the first code of a string takes, for encodings that mix lengths. The
 * constructor fills ranges_ from a known name or from the program that the document carries, and
 * is never left with none. first_length then compares the string with these ranges from the last
 * to the first, so their order matters.
 */
#include "code_space.h"

#include <algorithm>
#include <array>

#include "../stream_data.h"
#include "code_map.h"

namespace orvan::pdfobj {

namespace {

// The encodings that every reader knows by name, as far as they mix lengths, with the bytes that
// begin a code of two.
struct MixedEncoding {
    std::string_view name;  // without the direction
    // Bytes at the same place belong together: "\x81\xE0" and "\x9F\xFC" mean 81 to 9F and E0 to
    // FC.
    std::string_view first, last;
};
constexpr std::array mixed_encodings{
    MixedEncoding{"GB-EUC", "\xA1", "\xFE"},
    MixedEncoding{"GBpc-EUC", "\xA1", "\xFC"},
    MixedEncoding{"GBK-EUC", "\x81", "\xFE"},
    MixedEncoding{"GBKp-EUC", "\x81", "\xFE"},
    MixedEncoding{"GBK2K", "\x81", "\xFE"},
    MixedEncoding{"B5pc", "\xA1", "\xFC"},
    MixedEncoding{"HKscs-B5", "\x88", "\xFE"},
    MixedEncoding{"ETen-B5", "\xA1", "\xFE"},
    MixedEncoding{"ETenms-B5", "\xA1", "\xFE"},
    MixedEncoding{"83pv-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"90ms-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"90msp-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"90pv-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"Add-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"Ext-RKSJ", "\x81\xE0", "\x9F\xFC"},
    MixedEncoding{"EUC", "\x8E\xA1", "\x8E\xFE"},
    MixedEncoding{"KSC-EUC", "\xA1", "\xFE"},
    MixedEncoding{"KSCms-UHC", "\x81", "\xFE"},
    MixedEncoding{"KSCms-UHC-HW", "\x81", "\xFE"},
    MixedEncoding{"KSCpc-EUC", "\xA1", "\xFD"},
};

// Counts the leading bytes that lie between low and high, each compared on its own: 81 20 against
// 8140 to 9FFC gives 1. `high` must be as long as `low`.
std::size_t shared_bytes(std::string_view bytes, std::string_view low, std::string_view high) {
    // A plain char may be signed, and then bytes from 0x80 on would compare as negative.
    const auto at = [](std::string_view text, std::size_t i) {
        return static_cast<unsigned char>(text[i]);
    };
    std::size_t count = 0;
    while (count < std::min(bytes.size(), low.size()) && at(bytes, count) >= at(low, count) &&
           at(bytes, count) <= at(high, count)) {
        ++count;
    }
    return count;
}

}  // namespace

CodeSpace::CodeSpace(QPDFObjectHandle encoding) {
    // The name comes with its slash.
    if (encoding.isName()) read_named(encoding.getName().substr(1));
    if (encoding.isStream()) read_carried(encoding);
    // Two bytes for all else, such as Identity-H, unknown names and programs without a usable
    // range. The length is given because a literal would end at its first zero.
    if (ranges_.empty()) ranges_.push_back({{"\0\0", 2}, "\xFF\xFF"});
}

void CodeSpace::read_named(std::string name) {
    if (name.ends_with("-H") || name.ends_with("-V")) name.resize(name.size() - 2);
    const auto found = std::ranges::find(mixed_encodings, name, &MixedEncoding::name);
    if (found == mixed_encodings.end()) return;
    // Takes every byte, so it has to come first: the ranges of two bytes are then asked before it.
    ranges_.push_back({{"\0", 1}, "\xFF"});
    for (std::size_t i = 0; i < found->first.size(); ++i)
        ranges_.push_back({{found->first[i], '\0'}, {found->last[i], '\xFF'}});
}

void CodeSpace::read_carried(QPDFObjectHandle encoding) {
    Bytes program;
    append_decoded_data(program, encoding);  // a damaged one counts as far as it goes
    for (auto& [low, high] : read_code_ranges(as_text(program))) {
        // The other methods rely on this: equal lengths for the comparison, and four bytes at most
        // for the loop in first_length.
        const bool is_good = !low.empty() && low.size() <= 4 && low.size() == high.size();
        if (is_good) ranges_.push_back({std::move(low), std::move(high)});
    }
}

std::size_t CodeSpace::first_length(std::string_view bytes) const {
    // With a single length there is nothing to find out.
    if (ranges_.size() == 1) return std::min(bytes.size(), ranges_[0].low.size());
    // In GBK-EUC, 41 fits only the range of one byte and gives 1. 81 fits the one of two, so the
    // loop goes on and gives 2.
    for (std::size_t size = 1; size <= std::min<std::size_t>(bytes.size(), 4); ++size) {
        const std::string_view code = bytes.substr(0, size);
        // The first byte decides: a second one outside the range still belongs to the code, so
        // that the codes after it stay in step.
        const auto fits = std::find_if(ranges_.rbegin(), ranges_.rend(), [&](const Range& range) {
            return range.low.size() >= size && shared_bytes(code, range.low, range.high) > 0;
        });
        // A byte that begins no range is a code by itself.
        if (fits == ranges_.rend() || fits->low.size() == size) return size;
    }
    // Reached when the string ends within a code, which then takes what is left, and for an empty
    // string, which gives 0.
    return std::min<std::size_t>(bytes.size(), 4);
}

}  // namespace orvan::pdfobj
