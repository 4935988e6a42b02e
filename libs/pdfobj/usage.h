#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <utility>
#include <vector>

#include "base/geometry.h"
#include "content_stream.h"
#include "document.h"
#include "shown_codes.h"

namespace orvan::pdfobj {

// What a document does with its images and fonts, by their object numbers.
struct Usage {
    struct Image {
        Size largest;          // as drawn, in points
        bool unclear = false;  // drawn in a way that was not followed
    };
    std::map<std::uint32_t, Image> images;
    // By font: the codes of the text that is shown in it, which are bytes or pairs of them.
    std::map<std::uint32_t, std::vector<bool>> codes;
    std::set<std::uint32_t> whole_fonts;       // that may be needed for other text as well
    std::set<std::uint32_t> whole_font_files;  // likewise
    std::set<std::uint32_t> followed;          // whatever contents draw with, and forms that may be
    // The same for what is no object of its own, by its group of resources and its name there.
    std::set<std::pair<std::string, std::string>> followed_names;
    // Fonts that contents name and nobody finds, by the page or form whose resources lack them.
    std::set<std::pair<std::uint32_t, std::string>> lost_fonts;
    // Pages and forms that may draw with all that their resources hold.
    std::set<std::uint32_t> unclear;

    void merge(const Usage& other);
};

// Reads the content of pages with all that they draw: forms, patterns, annotations.
class UsageSurvey {
  public:
    explicit UsageSurvey(Usage& usage, ShownCodes* shown = nullptr)
        : usage_(usage), shown_(shown) {}

    void add_page(QPDFObjectHandle page, std::size_t most_read = 1 << 28);

    // Whatever these resources hold may be used in ways that cannot be known.
    void add_unclear(QPDFObjectHandle resources);

    // The streams of the document that no page led to, and the fonts that forms offer for new text.
    void add_rest(const Document& document, const std::vector<QPDFObjectHandle>& reachable_objects);

  private:
    struct Scope;
    struct State;
    // Where streams begin in a content, with their object numbers.
    using Streams = std::vector<std::pair<std::size_t, std::uint32_t>>;
    void read_content(std::string_view content, bool whole, const Scope& scope, const State& start,
                      const Streams& streams);
    QPDFObjectHandle ask(const Operation& operation, const Scope& scope);
    void read_all_of(const Scope& scope);
    void leave_unread(QPDFObjectHandle drawing, const Scope& drawer);
    void note_texts(const std::vector<ShownCodes::Place>& places, const Streams& streams);
    void read_form(QPDFObjectHandle form, const Scope& outer, const State& state);
    void read_annotation(QPDFObjectHandle annotation, const Scope& page, const State& start);
    void read_appearance(QPDFObjectHandle form, QPDFObjectHandle annotation, const Scope& page,
                         State start);
    void use_pattern(QPDFObjectHandle pattern, const Scope& scope, const State& start);
    void follow(QPDFObjectHandle object);
    void draw(QPDFObjectHandle object, const Scope& scope, const State& state);
    void show_text(QPDFObjectHandle font, std::string_view operand);
    void follow_letters(QPDFObjectHandle font);
    void offer(QPDFObjectHandle font);  // for new text
    void keep_font_whole(QPDFObjectHandle font);

    Usage& usage_;
    ShownCodes* shown_;
    std::set<std::vector<double>> read_forms_;  // what their images and text depend on
    std::set<std::uint32_t> unclear_;
    std::uint32_t pages_without_number_ = 0;  // counted downwards, away from the others' numbers
    // Forms that draw each other many times over could keep a reader busy for ever.
    std::size_t bytes_left_ = 1u << 30;
};

// The embedded program of a font dictionary, a null object when there is none.
QPDFObjectHandle font_file(QPDFObjectHandle font);

}  // namespace orvan::pdfobj
