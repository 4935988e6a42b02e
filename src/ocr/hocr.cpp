#include "hocr.h"

#include <libxml/parser.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <optional>

#include "base/numbers.h"
#include "base/unicode.h"
#include "base/word_list.h"

namespace orvan::ocr {

namespace {

std::string_view view(const xmlChar* text) {
    return text != nullptr ? reinterpret_cast<const char*>(text) : std::string_view();
}

// The first numbers of a property in an element's title, such as "bbox 10 20 110 60; x_wconf 87".
// None unless there are so many.
std::optional<std::vector<float>> property(std::string_view title, std::string_view name,
                                           std::size_t count) {
    constexpr std::string_view separators = " ;";
    const std::size_t at = title.find(name);
    if (at == title.npos) return std::nullopt;
    title.remove_prefix(at + name.size());
    std::vector<float> numbers;
    while (numbers.size() < count) {
        title.remove_prefix(std::min(title.find_first_not_of(separators), title.size()));
        const std::string_view text = title.substr(0, title.find_first_of(separators));
        const auto number = parse_number<float>(text);
        if (!number || !std::isfinite(*number)) return std::nullopt;
        numbers.push_back(*number);
        title.remove_prefix(text.size());
    }
    return numbers;
}

// Lines that stand upright have no baseline or one that is steeper than any text. They are read
// downwards, unless the turn is told.
Running running_of(std::string_view title, const PixelBox& box,
                   const std::optional<std::vector<float>>& baseline) {
    if (const auto angle = property(title, "textangle", 1)) {
        constexpr Running turned[] = {Running::Right, Running::Up, Running::Left, Running::Down};
        return turned[std::lround(angle->front() / 90) & 3];
    }
    const bool has_level_baseline = baseline && std::abs(baseline->front()) <= 1;
    return !has_level_baseline && box.height() > box.width() ? Running::Down : Running::Right;
}

Line read_line(std::string_view title, const PixelBox& box) {
    Line line{.box = box};
    const auto baseline = property(title, "baseline", 2);
    line.running = running_of(title, box, baseline);
    if (baseline && line.running == Running::Right) {
        line.slope = (*baseline)[0];
        line.offset = (*baseline)[1];
    }
    const auto size = property(title, "x_size", 1);
    const auto descent = property(title, "x_descenders", 1);
    if (size && size->front() > 0) line.size = size->front();
    if (descent && line.size > 0) line.descent = std::clamp(descent->front(), 0.0F, line.size / 2);
    return line;
}

class HocrReader {
  public:
    void open(std::string_view kind, std::string_view title) {
        const auto corners = property(title, "bbox", 4);
        const PixelBox box =
            corners ? PixelBox{(*corners)[0], (*corners)[1], (*corners)[2], (*corners)[3]}
                    : PixelBox();
        if (has_word("ocr_line ocr_header ocr_caption ocr_textfloat", kind)) {
            if (corners) line_ = read_line(title, box);
        } else if (kind == "ocr_photo") {
            if (corners) page.photographs.push_back(box);
        } else if (kind == "ocrx_word") {
            if (!corners) return;
            constexpr float usual_confidence = 95;
            const auto confidence = property(title, "x_wconf", 1);
            word_ = Word{.text = {},
                         .box = box,
                         .confidence = confidence ? confidence->front() : usual_confidence,
                         .line = line_};
            depth_ = 0;
        } else if (word_) {
            ++depth_;
        }
    }

    void add_text(std::string_view text) {
        if (word_) word_->text += text;
    }

    void close() {
        if (!word_) return;
        if (depth_ > 0) {
            --depth_;
            return;
        }
        word_->text = std::string(trimmed(word_->text));
        word_->baseline =
            line_.box.y1 + line_.offset + line_.slope * (word_->box.x0 - line_.box.x0);
        if (!word_->text.empty()) page.words.push_back(std::move(*word_));
        word_.reset();
    }

    RecognisedPage page;

  private:
    Line line_;
    std::optional<Word> word_;  // that is open
    int depth_ = 0;             // of elements inside it
};

}  // namespace

RecognisedPage read_hocr(std::string_view hocr) {
    if (hocr.size() > std::numeric_limits<int>::max()) return {};
    HocrReader reading;
    // Events come one by one up to the first error. Libxml2's reader would take back some of them.
    xmlSAXHandler events{};
    events.startElement = [](void* reader, const xmlChar*, const xmlChar** attributes) {
        std::string_view kind, title;
        for (; attributes != nullptr && *attributes != nullptr; attributes += 2) {
            if (view(attributes[0]) == "class") kind = view(attributes[1]);
            if (view(attributes[0]) == "title") title = view(attributes[1]);
        }
        static_cast<HocrReader*>(reader)->open(kind, title);
    };
    events.endElement = [](void* reader, const xmlChar*) {
        static_cast<HocrReader*>(reader)->close();
    };
    events.characters = [](void* reader, const xmlChar* text, int length) {
        static_cast<HocrReader*>(reader)->add_text(
            {reinterpret_cast<const char*>(text), static_cast<std::size_t>(length)});
    };
    const std::unique_ptr<xmlParserCtxt, void (*)(xmlParserCtxtPtr)> parser(
        xmlCreatePushParserCtxt(&events, &reading, nullptr, 0, nullptr), xmlFreeParserCtxt);
    if (!parser) return {};
    // Its document type names a file on the network, which nobody needs.
    xmlCtxtUseOptions(parser.get(), XML_PARSE_NONET | XML_PARSE_NOERROR | XML_PARSE_NOWARNING);
    xmlParseChunk(parser.get(), hocr.data(), static_cast<int>(hocr.size()), 1);
    if (parser->myDoc != nullptr) xmlFreeDoc(parser->myDoc);
    return std::move(reading.page);
}

}  // namespace orvan::ocr
