/*
 * Unpacks run-length data byte by byte. The counts are members, so a run may go on from one write
 * to the next: a 2 announces three plain bytes, a 254 repeats the next byte three times.
 */
#include "run_length_decoder.h"

namespace orvan::pdfobj {

void RunLengthDecoder::write(const unsigned char* data, std::size_t length) {
    constexpr std::size_t enough = 1 << 16;
    for (std::size_t i = 0; i < length && !ended_; ++i) {
        read_byte(data[i]);
        // Output can be 64 times the input, so it is passed on in portions.
        if (out_.size() >= enough) flush();
    }
    flush();
}

void RunLengthDecoder::read_byte(std::uint8_t byte) {
    constexpr std::uint8_t end = 128;
    // Pending counts come first: within a run, 128 is data and not the end.
    if (repeats_ > 0) {
        out_.insert(out_.end(), repeats_, byte);
        repeats_ = 0;
    } else if (copies_ > 0) {
        out_.push_back(byte);
        --copies_;
    } else if (byte == end) {
        ended_ = true;
    } else if (byte < end) {
        copies_ = byte + std::size_t{1};
    } else {
        repeats_ = std::size_t{257} - byte;
    }
}

void RunLengthDecoder::flush() {
    if (!out_.empty()) getNext()->write(out_.data(), out_.size());
    out_.clear();
}

}  // namespace orvan::pdfobj
