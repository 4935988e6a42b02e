/*
 * Undoes four encodings of stream data as QPDF pipelines that take their input in pieces of
 * whatever size. A shared base feeds the input byte by byte to the decoder, which keeps half-read
 * groups and codes in its members from one write() to the next and appends its results to out_.
 * The base passes out_ on to the next pipeline. The data ends at the encoding's own end mark or
 * else at finish(), and bytes behind the mark are dropped.
 */
#include "data_decoders.h"

#include <array>
#include <cstdint>
#include <stdexcept>

#include "base/bytes.h"
#include "syntax.h"

namespace orvan::pdfobj {

namespace {

class Decoder : public Pipeline {
  public:
    Decoder(const char* name, Pipeline* next) : Pipeline(name, next) {}

    void write(const unsigned char* data, std::size_t length) final {
        // Checked after each byte of input, so that data which unfolds to a great deal is passed
        // on in portions and doesn't pile up in memory.
        constexpr std::size_t most_held_back = 1 << 16;
        for (std::size_t i = 0; i < length && !has_ended_; ++i) {
            read_byte(data[i]);
            if (out_.size() >= most_held_back) flush();
        }
        flush();
    }

    void finish() final {
        // Data without an end mark ends here, so that a half-read group still comes out. After a
        // mark has_ended_ keeps read_end() from running twice.
        if (!has_ended_) end();
        flush();
        getNext()->finish();
    }

  protected:
    virtual void read_byte(std::uint8_t byte) = 0;
    virtual void read_end() {}

    // Whatever follows is no part of the data.
    void end() {
        has_ended_ = true;
        read_end();
    }

    [[noreturn]] void give_up(const char* reason) {
        // What was decoded before the damage would otherwise be lost with the exception.
        flush();
        throw std::runtime_error(reason);
    }

    Bytes out_;

  private:
    void flush() {
        if (!out_.empty()) getNext()->write(out_.data(), out_.size());
        out_.clear();
    }

    bool has_ended_ = false;
};

// These may stand anywhere in hexadecimal and base 85 data, even within a pair or group.
bool parts_letters(std::uint8_t byte) {
    return is_white_space(static_cast<char>(byte)) || byte == '\v';
}

class HexDecoder : public Decoder {
  public:
    explicit HexDecoder(Pipeline* next) : Decoder("hexadecimal decoder", next) {}

  private:
    void read_byte(std::uint8_t letter) override {
        if (parts_letters(letter)) return;
        if (letter == '>') return end();
        const int digit = hex_digit(static_cast<char>(letter));
        if (digit < 0) give_up("damaged hexadecimal data");
        // -1 means that no digit is waiting. For "4A" the 4 is kept first, then 4 << 4 | 10 gives
        // the byte 0x4A.
        if (high_ < 0) {
            high_ = digit;
            return;
        }
        out_.push_back(static_cast<std::uint8_t>(high_ << 4 | digit));
        high_ = -1;
    }

    void read_end() override {
        // A single digit at the end counts as if a 0 followed: "7>" gives 0x70.
        if (high_ >= 0) out_.push_back(static_cast<std::uint8_t>(high_ << 4));
    }

    int high_ = -1;  // the first digit of a pair
};

class Base85Decoder : public Decoder {
  public:
    explicit Base85Decoder(Pipeline* next) : Decoder("base 85 decoder", next) {}

  private:
    static constexpr int group_letters = 5;  // for four bytes

    // The data ends at "~>", and ">" alone is one of its letters.
    void read_byte(std::uint8_t letter) override {
        if (parts_letters(letter)) return;
        if (letter == '~') return end();
        // Short for four zero bytes, but only between groups. Within one, 'z' falls through to the
        // check below and counts as damage, as it lies above 'u'.
        if (letter == 'z' && letters_ == 0) {
            out_.insert(out_.end(), 4, 0);
            return;
        }
        if (letter < '!' || letter > 'u') give_up("damaged base 85 data");
        // Letters are digits from 0 to 84, the highest first. "9jqo^" has the digits 24, 73, 80,
        // 78 and 61, which make 0x4D616E20, the bytes of "Man ".
        group_ = group_ * 85 + (letter - std::uint32_t{'!'});
        if (++letters_ < group_letters) return;
        for (int shift = 24; shift >= 0; shift -= 8)
            out_.push_back(static_cast<std::uint8_t>(group_ >> shift));
        group_ = 0;
        letters_ = 0;
    }

    // N letters stand for N - 1 bytes, as if the highest letters followed.
    void read_end() override {
        // One letter alone doesn't settle even one byte, so it yields nothing.
        if (letters_ < 2) return;
        // Filling up with zeros would come out too low. The byte 77 is written as the digits 24
        // and 63: with 84s behind them the top byte is 77 again, with zeros it would be 76.
        for (int i = letters_; i < group_letters; ++i)
            group_ = group_ * 85 + 84;
        for (int i = 0; i < letters_ - 1; ++i)
            out_.push_back(static_cast<std::uint8_t>(group_ >> (24 - 8 * i)));
    }

    std::uint32_t group_ = 0;
    int letters_ = 0;  // of the group
};

// While both counts are zero, the next byte is a length code. Otherwise it is data, even if its
// value is 128.
class RunLengthDecoder : public Decoder {
  public:
    explicit RunLengthDecoder(Pipeline* next) : Decoder("run length decoder", next) {}

  private:
    void read_byte(std::uint8_t byte) override {
        constexpr std::uint8_t end_code = 128;
        if (repeats_ > 0) {
            out_.insert(out_.end(), repeats_, byte);
            repeats_ = 0;
        } else if (copies_ > 0) {
            out_.push_back(byte);
            --copies_;
        } else if (byte == end_code) {
            end();
        } else if (byte < end_code) {
            // Codes 0 to 127 announce 1 to 128 bytes to copy.
            copies_ = byte + std::size_t{1};
        } else {
            // Codes 129 to 255 announce 128 down to 2 repeats of the next byte.
            repeats_ = std::size_t{257} - byte;
        }
    }

    std::size_t copies_ = 0;   // bytes to come that stand for themselves
    std::size_t repeats_ = 0;  // of the next byte
};

class LzwDecoder : public Decoder {
  public:
    LzwDecoder(bool early_change, Pipeline* next)
        : Decoder("LZW decoder", next), early_change_(early_change ? 1 : 0) {}

  private:
    static constexpr unsigned clear_code = 256;
    static constexpr unsigned end_code = 257;
    static constexpr unsigned no_code = 4096;

    // A known text is a known shorter one and one byte more.
    struct Entry {
        std::uint16_t shorter = 0;
        std::uint16_t length = 1;
        std::uint8_t last = 0;
    };

    void read_byte(std::uint8_t byte) override {
        bits_ = bits_ << 8 | byte;
        bit_count_ += 8;
        // Codes have at least 9 bits, so one byte of input never completes more than one.
        if (bit_count_ < code_bits_) return;
        bit_count_ -= code_bits_;
        // Codes are packed from the highest bit on. Bits already used still stand above the new
        // code, and the mask cuts them off.
        read_code(bits_ >> bit_count_ & ((1U << code_bits_) - 1));
    }

    void read_code(unsigned code) {
        if (code == end_code) return end();
        if (code == clear_code) {
            next_code_ = end_code + 1;
            // The first code after a clear has no text before it to lengthen, so it adds no entry.
            previous_ = no_code;
            code_bits_ = 9;
            return;
        }
        // The newest text may be used before its last byte, which is its first, is known.
        const bool is_newest = code == next_code_ && previous_ != no_code;
        // After a clear, the codes 65 and 258 give "A" and "AA": 258 is just about to be defined,
        // as the previous text and its own first byte. A code beyond that one has no meaning.
        if (code >= next_code_ && !is_newest) give_up("damaged LZW data");
        const std::uint8_t first = write_text(is_newest ? previous_ : code);
        if (is_newest) out_.push_back(first);
        // A full table stays as it is, with codes of 12 bits, until the next clear code.
        if (previous_ != no_code && next_code_ < entries_.size()) {
            entries_[next_code_++] = {static_cast<std::uint16_t>(previous_),
                                      static_cast<std::uint16_t>(entry(previous_).length + 1),
                                      first};
            // With early change, codes take 10 bits once entry 510 is filled (511 + 1 >= 512),
            // without it once 511 is.
            const bool longer = next_code_ + early_change_ >= 1U << code_bits_;
            if (longer && code_bits_ < 12) ++code_bits_;
        }
        previous_ = code;
    }

    Entry entry(unsigned code) const {
        return code < clear_code ? Entry{0, 1, static_cast<std::uint8_t>(code)} : entries_[code];
    }

    // Answers its first byte.
    std::uint8_t write_text(unsigned code) {
        const std::size_t start = out_.size();
        out_.resize(start + entry(code).length);
        // Entries lead from a text to its shorter one, so the bytes are filled in from the last to
        // the first.
        for (std::size_t at = out_.size(); at > start; code = entry(code).shorter)
            out_[--at] = entry(code).last;
        return out_[start];
    }

    unsigned early_change_;
    std::array<Entry, 4096> entries_;
    unsigned next_code_ = end_code + 1;
    unsigned previous_ = no_code;
    unsigned code_bits_ = 9;
    std::uint32_t bits_ = 0;  // read and not used yet
    unsigned bit_count_ = 0;
};

}  // namespace

// As with the other three, `next` is not owned and must outlive the decoder.
std::unique_ptr<Pipeline> hex_decoder(Pipeline* next) {
    return std::make_unique<HexDecoder>(next);
}

std::unique_ptr<Pipeline> base85_decoder(Pipeline* next) {
    return std::make_unique<Base85Decoder>(next);
}

std::unique_ptr<Pipeline> run_length_decoder(Pipeline* next) {
    return std::make_unique<RunLengthDecoder>(next);
}

std::unique_ptr<Pipeline> lzw_decoder(bool early_change, Pipeline* next) {
    return std::make_unique<LzwDecoder>(early_change, next);
}

}  // namespace orvan::pdfobj
