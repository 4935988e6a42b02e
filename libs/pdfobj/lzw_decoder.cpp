/*
 * Turns a stream of LZW codes into bytes and hands them to the next pipeline stage. Bits collect
 * until a code is complete, a code writes a known text and may enter a new one in the table, and
 * the output goes on in portions. Table, code length and leftover bits last between writes, so the
 * input may be split anywhere.
 */
#include "lzw_decoder.h"

#include <stdexcept>

namespace orvan::pdfobj {

namespace {

constexpr std::size_t most_held_back = 1 << 16;

}

void LzwDecoder::write(const unsigned char* data, std::size_t length) {
    for (std::size_t i = 0; i < length && !ended_; ++i) {
        bits_ = bits_ << 8 | data[i];
        bit_count_ += 8;
        // Codes have at least 9 bits, so one more byte completes at most one.
        if (bit_count_ < code_bits_) continue;
        bit_count_ -= code_bits_;
        read_code(bits_ >> bit_count_ & ((1U << code_bits_) - 1));
        if (out_.size() >= most_held_back) flush();
    }
    flush();
}

void LzwDecoder::flush() {
    getNext()->write(out_.data(), out_.size());
    out_.clear();
}

void LzwDecoder::finish() {
    getNext()->finish();
}

void LzwDecoder::read_code(unsigned code) {
    if (code == end_code) {
        ended_ = true;
        return;
    }
    if (code == clear_code) {
        next_code_ = end_code + 1;
        previous_ = no_code;
        code_bits_ = 9;
        return;
    }
    // The newest text may be used before its last byte, which is its first, is known.
    const bool is_newest = code == next_code_ && previous_ != no_code;
    if (code >= next_code_ && !is_newest) {
        flush();
        throw std::runtime_error("damaged LZW data");
    }
    // When 65 is followed by 258 and 258 is the next code, the text of 65 and its first byte again
    // give "AA".
    const std::uint8_t first = write_text(is_newest ? previous_ : code);
    if (is_newest) out_.push_back(first);
    if (previous_ != no_code && next_code_ < entries_.size()) {
        entries_[next_code_++] = {static_cast<std::uint16_t>(previous_),
                                  static_cast<std::uint16_t>(entry(previous_).length + 1), first};
        // With early change, 10 bits start once next_code_ is 511, otherwise at 512.
        const bool longer = next_code_ + early_change_ >= 1U << code_bits_;
        if (longer && code_bits_ < 12) ++code_bits_;
    }
    previous_ = code;
}

LzwDecoder::Entry LzwDecoder::entry(unsigned code) const {
    return code < clear_code ? Entry{0, 1, static_cast<std::uint8_t>(code)} : entries_[code];
}

std::uint8_t LzwDecoder::write_text(unsigned code) {
    const std::size_t start = out_.size();
    out_.resize(start + entry(code).length);
    // The links lead from the last byte to the first, so the text is filled in from its end.
    for (std::size_t at = out_.size(); at > start; code = entry(code).shorter)
        out_[--at] = entry(code).last;
    return out_[start];
}

}  // namespace orvan::pdfobj
