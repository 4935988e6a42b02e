#pragma once

#include <cstdint>
#include <qpdf/Pipeline.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

// Data written in letters, up to the first END. Any other letter that has no place there throws
// std::runtime_error, after what came before it has been handed on.
class LetterDecoder : public Pipeline {
  public:
    LetterDecoder(const char* name, char end, Pipeline* target)
        : Pipeline(name, target), end_(end) {}

    void write(const unsigned char* data, std::size_t length) final;
    void finish() final;

  protected:
    virtual void read_letter(char letter) = 0;
    virtual void read_end() = 0;  // the last letters may be fewer than usual

    Bytes out_;

  private:
    void flush();

    char end_;
    bool ended_ = false;
};

class HexDecoder : public LetterDecoder {
  public:
    explicit HexDecoder(Pipeline* target) : LetterDecoder("hexadecimal decoder", '>', target) {}

  private:
    void read_letter(char letter) override;
    void read_end() override;

    int high_ = -1;  // the first digit of a pair
};

class Ascii85Decoder : public LetterDecoder {
  public:
    // The data ends at "~>", and ">" alone is one of its letters.
    explicit Ascii85Decoder(Pipeline* target) : LetterDecoder("base 85 decoder", '~', target) {}

  private:
    void read_letter(char letter) override;
    void read_end() override;

    std::uint32_t group_ = 0;
    int letters_ = 0;  // of the group
};

}  // namespace orvan::pdfobj
