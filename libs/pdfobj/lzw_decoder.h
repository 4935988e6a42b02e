#pragma once

#include <array>
#include <cstdint>
#include <qpdf/Pipeline.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

class LzwDecoder : public Pipeline {
  public:
    // With early change, codes grow longer one code sooner than they must.
    LzwDecoder(bool early_change, Pipeline* target)
        : Pipeline("LZW decoder", target), early_change_(early_change ? 1 : 0) {}

    void write(const unsigned char* data, std::size_t length) override;
    void finish() override;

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

    void flush();
    void read_code(unsigned code);
    Entry entry(unsigned code) const;
    std::uint8_t write_text(unsigned code);  // answers its first byte

    unsigned early_change_;
    std::array<Entry, 4096> entries_;
    unsigned next_code_ = end_code + 1;
    unsigned previous_ = no_code;
    unsigned code_bits_ = 9;
    std::uint32_t bits_ = 0;  // read and not used yet
    unsigned bit_count_ = 0;
    bool ended_ = false;
    Bytes out_;
};

}  // namespace orvan::pdfobj
