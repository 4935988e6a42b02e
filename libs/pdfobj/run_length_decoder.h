#pragma once

#include <qpdf/Pipeline.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

// QPDF's own reads on behind the end of the data, where many files have a line break.
class RunLengthDecoder : public Pipeline {
  public:
    explicit RunLengthDecoder(Pipeline* target) : Pipeline("run length decoder", target) {}

    void write(const unsigned char* data, std::size_t length) override;
    void finish() override { getNext()->finish(); }

  private:
    void read_byte(std::uint8_t byte);
    void flush();

    Bytes out_;
    std::size_t copies_ = 0;   // bytes to come that stand for themselves
    std::size_t repeats_ = 0;  // of the next byte
    bool ended_ = false;
};

}  // namespace orvan::pdfobj
