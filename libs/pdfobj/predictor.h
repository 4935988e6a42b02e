#pragma once

#include <cstdint>
#include <optional>
#include <qpdf/Pipeline.hh>
#include <qpdf/QPDFObjectHandle.hh>

#include "base/bytes.h"

namespace orvan::pdfobj {

// How a deflated or LZW stream's rows were stored as differences, out of its /DecodeParms.
struct Prediction {
    int predictor = 1;  // 1 none, 2 that of TIFF, from 10 those of PNG
    int columns = 1;
    int colors = 1;
    int bits = 8;

    // None where they make no sense, or where one row would take more memory than any picture's.
    static std::optional<Prediction> read(QPDFObjectHandle parameters);

    std::size_t row_size() const;
    std::size_t pixel_size() const;  // in whole bytes
};

// Turns differences back into samples.
class PredictionDecoder : public Pipeline {
  public:
    PredictionDecoder(const Prediction& prediction, Pipeline* target)
        : Pipeline("predictor", target), prediction_(prediction) {}

    void write(const unsigned char* data, std::size_t length) override;
    void finish() override;

  private:
    void finish_row();
    void undo_png();
    void undo_tiff();

    Prediction prediction_;
    Bytes row_;    // for PNG with the mark of its kind in front
    Bytes above_;  // the same of the row before
};

// PNG's guess of a sample from its three neighbours.
std::uint8_t paeth(int left, int above, int corner);

}  // namespace orvan::pdfobj
