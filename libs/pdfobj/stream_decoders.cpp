/*
 * Gives QPDF its decoders for five stream filters and stops streams that unfold to too much. Each
 * filter wraps its decoder between an Inlet, which counts what goes in, and an Outlet, which
 * checks what comes out before passing it to the next filter or the final reader. QPDF first hands
 * a filter its parameters, which can refuse the stream, and then asks for its pipeline.
 * install_stream_decoders has to run before streams are read for any of this to apply.
 */
#include "stream_decoders.h"

#include <memory>
#include <optional>
#include <qpdf/Pl_Buffer.hh>
#include <qpdf/Pl_DCT.hh>
#include <qpdf/Pl_Flate.hh>
#include <qpdf/QPDF.hh>
#include <qpdf/QPDFStreamFilter.hh>
#include <stdexcept>

#include "data_decoders.h"
#include "file_input.h"
#include "predictor.h"

namespace orvan::pdfobj {

namespace {

// Decoders write to each other, so each takes its part of the stack.
constexpr int most_filters = 16;

// Packed data that is packed again hardly changes its size. A file that unfolds once to gigabytes
// and then to little would cost the time all the same.
constexpr std::size_t most_growth_between = 20;
// Short data may grow by any factor up to this size.
constexpr std::size_t always_allowed = 1 << 20;

// Takes what a decoder gives.
class Outlet : public Pipeline {
  public:
    // Defined behind Inlet, as its casts need the complete type.
    explicit Outlet(Pipeline* target);

    void write(const unsigned char* data, std::size_t length) override {
        // Checked before the subtraction, which would wrap around, and before any of the piece is
        // passed on.
        if (length > left_) throw std::runtime_error("the stream unfolds to too much");
        left_ -= length;
        std::string_view piece(reinterpret_cast<const char*>(data), length);
        if (is_parsed_) piece = FileInput::read_unpacked(piece);
        // The piece has to come back as long as it was, since length still tells how much is
        // written.
        getNext()->write(as_bytes(piece).data(), length);
    }
    void finish() override { getNext()->finish(); }

    void count_input(std::size_t length) {
        // After 100000 bytes of input, 1048576 + 2000000 bytes may come out in all. Without the
        // condition, an unlimited outlet would wrap around from SIZE_MAX to a small allowance.
        if (is_between_) left_ += most_growth_between * length;
    }

  private:
    bool is_between_ = false;  // another decoder follows
    // QPDF keeps what it decodes for itself whole: cross-reference and object streams.
    bool is_parsed_ = false;
    std::size_t left_ = SIZE_MAX;
};

// Stands before a decoder.
class Inlet : public Pipeline {
  public:
    Inlet(Pipeline* decoder, Outlet& outlet) : Pipeline("inlet", decoder), outlet_(outlet) {}

    void write(const unsigned char* data, std::size_t length) override {
        // Counted first, because the decoder may write its output during the next call.
        outlet_.count_input(length);
        getNext()->write(data, length);
    }
    void finish() override { getNext()->finish(); }

  private:
    Outlet& outlet_;
};

// Our own readers state how much they take.
Outlet::Outlet(Pipeline* target) : Pipeline("outlet", target) {
    // The Inlet of a following filter is recognized by its type, so getDecodePipeline has to
    // return the Inlet itself.
    is_between_ =
        dynamic_cast<Inlet*>(target) != nullptr || dynamic_cast<Pl_DCT*>(target) != nullptr;
    if (is_between_) left_ = always_allowed;
    is_parsed_ = dynamic_cast<Pl_Buffer*>(target) != nullptr;
}

class Filter : public QPDFStreamFilter {
  public:
    Filter() { ++alive_; }
    ~Filter() override { --alive_; }

    bool setDecodeParms(QPDFObjectHandle parameters) final {
        // With 17 of these filters on a stream, all are alive when the first is asked, and it
        // refuses. The count is kept per thread, so streams read in other threads don't add to it.
        return alive_ <= most_filters && read_parameters(parameters);
    }

    Pipeline* getDecodePipeline(Pipeline* next) final {
        // Built from the end: the decoder writes to the outlet, and the inlet needs both. They
        // hold plain pointers to each other, so the filter has to live as long as data flows.
        outlet_.emplace(next);
        decoder_ = make_decoder(&*outlet_);
        inlet_.emplace(decoder_.get(), *outlet_);
        return &*inlet_;
    }

  protected:
    virtual bool read_parameters(QPDFObjectHandle) { return true; }
    virtual std::unique_ptr<Pipeline> make_decoder(Pipeline* next) = 0;

  private:
    // QPDF makes all filters of a stream before it asks the first about its parameters.
    static thread_local int alive_;

    std::optional<Outlet> outlet_;
    std::unique_ptr<Pipeline> decoder_;
    std::optional<Inlet> inlet_;
};

thread_local int Filter::alive_ = 0;

// For decoders without parameters: whatever the stream gives is accepted unread.
template <std::unique_ptr<Pipeline> make(Pipeline* next)>
class PlainFilter : public Filter {
    std::unique_ptr<Pipeline> make_decoder(Pipeline* next) override { return make(next); }
};

class PredictedFilter : public Filter {
  protected:
    bool read_parameters(QPDFObjectHandle parameters) override {
        const std::optional<Prediction> prediction = Prediction::read(parameters);
        if (prediction) prediction_ = *prediction;
        return prediction.has_value();
    }

    std::unique_ptr<Pipeline> make_decoder(Pipeline* next) final {
        // Predictor 1 means none. Others are undone after unpacking, so their decoder stands
        // between the unpacker and the outlet, which counts the final bytes.
        if (prediction_.predictor > 1) {
            predictor_ = std::make_unique<PredictionDecoder>(prediction_, next);
            next = predictor_.get();
        }
        return make_unpacker(next);
    }

  private:
    virtual std::unique_ptr<Pipeline> make_unpacker(Pipeline* next) = 0;

    Prediction prediction_;
    std::unique_ptr<Pipeline> predictor_;
};

class FlateFilter : public PredictedFilter {
    std::unique_ptr<Pipeline> make_unpacker(Pipeline* next) override {
        return std::make_unique<Pl_Flate>("inflate", next, Pl_Flate::a_inflate);
    }
};

class LzwFilter : public PredictedFilter {
    bool read_parameters(QPDFObjectHandle parameters) override {
        if (parameters.isDictionary()) {
            QPDFObjectHandle early_change = parameters.getKey("/EarlyChange");
            // Only an integer 0 turns it off; a missing or odd entry leaves the default.
            early_change_ = !early_change.isInteger() || early_change.getIntValue() != 0;
        }
        return PredictedFilter::read_parameters(parameters);
    }

    std::unique_ptr<Pipeline> make_unpacker(Pipeline* next) override {
        return lzw_decoder(early_change_, next);
    }

    bool early_change_ = true;
};

template <typename Decoder>
void install(const char* name) {
    // Each use gets a decoder of its own, as it keeps state while data flows.
    QPDF::registerStreamFilter(name, [] { return std::make_shared<Decoder>(); });
}

}  // namespace

void install_stream_decoders() {
    // A static is initialized once, even when several threads call at the same time.
    [[maybe_unused]] static const bool installed = [] {
        install<FlateFilter>("/FlateDecode");
        install<LzwFilter>("/LZWDecode");
        install<PlainFilter<run_length_decoder>>("/RunLengthDecode");
        install<PlainFilter<hex_decoder>>("/ASCIIHexDecode");
        install<PlainFilter<base85_decoder>>("/ASCII85Decode");
        return true;
    }();
}

}  // namespace orvan::pdfobj
