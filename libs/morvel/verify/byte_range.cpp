/*
 * Checks the two ranges of a signature's ByteRange against the file. Problems are collected as
 * findings instead of thrown, so one call can report several. The signed spans are handed out
 * whenever both ranges lie within the file, even if there are findings, so a caller has to look at
 * both. The bytes between the ranges must form a hex string in angle brackets.
 */
#include "byte_range.h"

#include <algorithm>
#include <limits>
#include <string_view>

namespace morvel {

namespace {

std::uint64_t sum(std::uint64_t start, std::uint64_t length) {
    constexpr auto largest = std::numeric_limits<std::uint64_t>::max();
    // Stops at the largest value instead of wrapping round. The numbers come from the file, and a
    // wrapped sum could look like a small end within it. The subtraction cannot overflow, whereas
    // testing start + length could.
    return length > largest - start ? largest : start + length;
}

bool is_hex_digit(std::uint8_t c) {
    return (c >= '0' && c <= '9') || (c >= 'A' && c <= 'F') || (c >= 'a' && c <= 'f');
}

bool is_space(std::uint8_t c) {
    return std::string_view("\t\n\f\r ").find(static_cast<char>(c)) != std::string_view::npos;
}

void check_gap(ByteView gap, std::vector<std::string>& findings) {
    if (gap.size() < 2) {
        findings.push_back("gap between ranges is too small: " + std::to_string(gap.size()) +
                           " bytes");
        return;
    }
    if (gap.front() != '<' || gap.back() != '>') {
        findings.push_back(
            "ByteRange gap does not contain a valid hex string (missing '<'/'>' delimiters); "
            "possible signature wrapping attack");
        return;
    }
    const ByteView inside = gap.subspan(1, gap.size() - 2);
    if (inside.empty()) {
        findings.push_back("ByteRange gap hex string is empty");
        return;
    }
    const auto digits = std::ranges::count_if(inside, is_hex_digit);
    const auto spaces = std::ranges::count_if(inside, is_space);
    // For "<12 G4>" there are five bytes inside, three digits and one space, which leaves 5 - 3 -
    // 1 = 1 other byte. The three digits then count as an odd length too.
    if (const auto others = std::ssize(inside) - digits - spaces; others > 0) {
        findings.push_back("ByteRange gap contains " + std::to_string(others) +
                           " non-hex byte(s); possible signature wrapping attack");
    }
    if (digits % 2 != 0) {
        findings.push_back(
            "ByteRange gap hex string has odd length (expected even for byte encoding)");
    }
}

}  // namespace

std::uint64_t end_of(const ByteRange& range) {
    return sum(range[2], range[3]);
}

IntegrityResult check_byte_range_integrity(ByteView file, const ByteRange& range) {
    const std::uint64_t size = file.size();
    const std::uint64_t first_end = sum(range[0], range[1]);
    const std::uint64_t second_start = range[2];
    const std::uint64_t second_end = end_of(range);

    IntegrityResult result;
    std::vector<std::string>& findings = result.findings;
    if (range[0] != 0) {
        findings.push_back("ByteRange does not start at 0 (starts at " + std::to_string(range[0]) +
                           ")");
    }
    const auto check_bound = [&](const char* name, std::uint64_t end) {
        if (end <= size) return;
        findings.push_back(std::string(name) + " range extends beyond file: " +
                           std::to_string(end) + " > " + std::to_string(size));
    };
    check_bound("first", first_end);
    check_bound("second", second_end);
    // With 0, 400, 600, 400 the gap is the 200 bytes from 400 to 599. It is cut out only if the
    // second start lies within the file; first_end is then smaller still, so subspan stays in
    // bounds.
    if (second_start < first_end) {
        findings.push_back("ranges overlap: second range starts at " +
                           std::to_string(second_start) + " before first ends at " +
                           std::to_string(first_end));
    } else if (second_start > first_end && second_start <= size) {
        check_gap(file.subspan(first_end, second_start - first_end), findings);
    }
    // Both ends being within the file is what subspan needs, and a saturated sum fails this test.
    if (first_end <= size && second_end <= size) {
        result.spans =
            SignedSpans{file.subspan(range[0], range[1]), file.subspan(range[2], range[3])};
    }
    // This looks at the end alone; a start other than 0 shows up in the findings.
    result.covers_whole_file = second_end == size;
    return result;
}

}  // namespace morvel
