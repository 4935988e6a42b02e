/*
 * Decodes hexadecimal and base 85 data as pipeline stages. The base class skips white space,
 * watches for the end letter and gives the rest to read_letter(), which gathers bytes in out_ for
 * flush() to hand on. Unfinished groups stay in members between calls, so a write may stop in the
 * middle of one.
 */
#include "ascii_decoders.h"

#include <stdexcept>

#include "syntax.h"

namespace orvan::pdfobj {

namespace {

constexpr int group_letters = 5;  // for four bytes

int digit_value(char letter) {
    if (is_digit(letter)) return letter - '0';
    // Setting this bit turns capitals into small letters: 'A', 0x41, becomes 0x61.
    const char lower = static_cast<char>(letter | 0x20);
    return lower >= 'a' && lower <= 'f' ? lower - 'a' + 10 : -1;
}

}  // namespace

void LetterDecoder::write(const unsigned char* data, std::size_t length) {
    for (std::size_t i = 0; i < length && !ended_; ++i) {
        const char letter = static_cast<char>(data[i]);
        if (is_white_space(letter) || letter == '\v') continue;
        if (letter == end_) {
            ended_ = true;
            read_end();
            break;
        }
        try {
            read_letter(letter);
        } catch (const std::runtime_error&) {
            flush();
            throw;
        }
    }
    flush();
}

void LetterDecoder::flush() {
    if (!out_.empty()) getNext()->write(out_.data(), out_.size());
    out_.clear();
}

void LetterDecoder::finish() {
    // Data may stop without its end letter; the last group is then completed here, and not twice
    // if write() has done it.
    if (!ended_) read_end();
    ended_ = true;
    flush();
    getNext()->finish();
}

void HexDecoder::read_letter(char letter) {
    const int digit = digit_value(letter);
    if (digit < 0) throw std::runtime_error("damaged hexadecimal data");
    if (high_ < 0) {
        high_ = digit;
        return;
    }
    out_.push_back(static_cast<std::uint8_t>(high_ << 4 | digit));
    high_ = -1;
}

void HexDecoder::read_end() {
    // A lone last digit counts as if 0 followed: "7" gives 0x70.
    if (high_ >= 0) out_.push_back(static_cast<std::uint8_t>(high_ << 4));
}

void Ascii85Decoder::read_letter(char letter) {
    // Short for four zero bytes, but only between groups; within one it fails the range check
    // below.
    if (letter == 'z' && letters_ == 0) {
        out_.insert(out_.end(), 4, 0);
        return;
    }
    if (letter < '!' || letter > 'u') throw std::runtime_error("damaged base 85 data");
    group_ = group_ * 85 + static_cast<std::uint32_t>(letter - '!');
    if (++letters_ < group_letters) return;
    for (int shift = 24; shift >= 0; shift -= 8)
        out_.push_back(static_cast<std::uint8_t>(group_ >> shift));
    group_ = 0;
    letters_ = 0;
}

// N letters stand for N - 1 bytes, as if the highest letters followed.
void Ascii85Decoder::read_end() {
    if (letters_ < 2) return;
    // "5l" has the digits 20 and 75, so 1775; three times 84 behind it makes 1090685999, whose top
    // byte is 65. Zeros instead would give 64.
    for (int i = letters_; i < group_letters; ++i)
        group_ = group_ * 85 + 84;
    for (int i = 0; i < letters_ - 1; ++i)
        out_.push_back(static_cast<std::uint8_t>(group_ >> (24 - 8 * i)));
}

}  // namespace orvan::pdfobj
