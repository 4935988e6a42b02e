#include "stream_decoders.h"

#include <memory>
#include <optional>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFStreamFilter.hh>

#include "lzw_decoder.h"
#include "predictor.h"

namespace orvan::pdfobj {

namespace {

class PredictedFilter : public QPDFStreamFilter {
  public:
    bool setDecodeParms(QPDFObjectHandle parameters) override {
        const std::optional<Prediction> prediction = Prediction::read(parameters);
        if (prediction) prediction_ = *prediction;
        return prediction.has_value();
    }

    Pipeline* getDecodePipeline(Pipeline* next) override {
        if (prediction_.predictor > 1) {
            predictor_ = std::make_unique<PredictionDecoder>(prediction_, next);
            next = predictor_.get();
        }
        decoder_ = make_decoder(next);
        return decoder_.get();
    }

  protected:
    virtual std::unique_ptr<Pipeline> make_decoder(Pipeline* next) = 0;

  private:
    Prediction prediction_;
    std::unique_ptr<Pipeline> predictor_;
    std::unique_ptr<Pipeline> decoder_;
};

class FlateFilter : public PredictedFilter {
    std::unique_ptr<Pipeline> make_decoder(Pipeline* next) override {
        return std::make_unique<Pl_Flate>("inflate", next, Pl_Flate::a_inflate);
    }
};

class LzwFilter : public PredictedFilter {
  public:
    bool setDecodeParms(QPDFObjectHandle parameters) override {
        if (parameters.isDictionary()) {
            QPDFObjectHandle early_change = parameters.getKey("/EarlyChange");
            early_change_ = !early_change.isInteger() || early_change.getIntValue() != 0;
        }
        return PredictedFilter::setDecodeParms(parameters);
    }

  private:
    std::unique_ptr<Pipeline> make_decoder(Pipeline* next) override {
        return std::make_unique<LzwDecoder>(early_change_, next);
    }

    bool early_change_ = true;
};

}  // namespace

void install_stream_decoders() {
    [[maybe_unused]] static const bool installed = [] {
        QPDF::registerStreamFilter("/FlateDecode", [] { return std::make_shared<FlateFilter>(); });
        QPDF::registerStreamFilter("/LZWDecode", [] { return std::make_shared<LzwFilter>(); });
        return true;
    }();
}

}  // namespace orvan::pdfobj
