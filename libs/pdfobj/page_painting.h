#pragma once

#include <deque>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

#include "base/geometry.h"
#include "document.h"
#include "fonts/font_codes.h"
#include "shown_text.h"

namespace orvan::pdfobj {

// None for a matrix that presses everything flat.
std::optional<Matrix> inverse_of(const Matrix& matrix);

// What a page's own content paints, object by object, with the state that it is painted in and its
// place in the content: all that is needed to change one object and leave the rest as it is.
// Everything that is a view looks into the content.

struct GraphicsState {
    Matrix matrix;  // from user space to the page
    // What clips leave to be seen, on the page. Clips that are no rectangles may leave less.
    Rect seen{-1e6, -1e6, 1e6, 1e6};
    int clip = -1;  // the latest of these, an index into clips

    std::shared_ptr<const FontCodes> font;  // null: none was set
    std::string_view font_name;             // "/F1"; empty when it came with a /ExtGState
    double font_size = 0;
    double char_spacing = 0;
    double word_spacing = 0;
    double scale = 1;  // of widths
    double leading = 0;
    double rise = 0;
    int render_mode = 0;

    // The last operations that set these, to be repeated elsewhere: first the space ("rg" sets one
    // as well), then a colour in it, if there is one.
    std::string_view fill_space, fill, stroke_space, stroke, line_width;
    std::vector<std::string_view> settings;  // "gs"
};

// One operation that shows text. PDFium makes one text object of each, in this order.
struct PaintedText {
    std::size_t begin = 0;
    std::size_t end = 0;
    std::string_view name;                       // Tj, TJ, ' or "
    std::string_view operand;                    // the string, or the list of strings and gaps
    std::shared_ptr<const GraphicsState> state;  // once the operation's own settings have been made
    Matrix matrix;                               // from text space to user space, where it begins
    Matrix line;                                 // what the next Td goes from
    double advance = 0;                          // along the line, in text space
    bool is_followed = false;                    // the next text begins where this one ends
    int mark = -1;                               // the innermost around it, an index into marks
    bool clips = false;  // what is painted later is seen through its letters
    // It shares its operation with others, and gets this number when it is painted on its own.
    std::optional<std::uint64_t> new_id{};
};

// A path, image, form or shading. Tables are often drawn in one path: one of level and upright
// lines counts as so many shapes as it has figures.
struct PaintedShape {
    std::size_t begin = 0;
    std::size_t paint = 0;  // the operation that paints it
    std::size_t end = 0;
    Matrix matrix;              // from user space to the page
    Rect bounds;                // on the page, without the width of lines
    bool clips = false;         // what follows as well
    bool is_ruled = true;       // of level and upright lines only
    bool is_figure = false;     // one of several that are painted together, by what follows them
    std::size_t path = 0;       // where the first of these begins
    int former_clip = -1;       // the latest around it, an index into clips
    bool cuts_texts = false;    // of a clip: otherwise it only gives shapes their form
    double line_width = 0;      // on the page; 0 when no line is drawn
    int mark = -1;              // the innermost around it, an index into marks
    std::string_view name{};    // of the operation that paints it
    std::string_view object{};  // what a "Do" draws: "/Im1"
    // What clips leave to be seen, on the page. Of a clip: where the shapes are that are seen
    // through it, which may be far smaller.
    Rect seen{};
};

// A marked-content sequence.
struct Mark {
    std::size_t begin = 0;  // of the operation that opens it
    std::size_t end = 0;
    std::string_view tag{};         // "/Span"
    std::string_view properties{};  // a name or a dictionary; empty when it has none
    int parent = -1;
};

struct PagePainting {
    std::vector<PaintedText> texts;
    std::vector<PaintedShape> shapes;
    std::vector<PaintedShape> clips;  // paths that only cut off what follows
    std::vector<Mark> marks;
    bool is_whole = true;                // false when the content breaks off
    std::deque<std::string> operands{};  // of texts that were parted
};

// Among the properties of the marked content around each word of a scan that nobody has checked
// yet.
constexpr const char* scanned_word_key = "/OrvanScan";

// People see the ink of such a word in the page's picture, wherever its unseen text goes.
bool is_seen_in_scan(const PagePainting& painting, const PaintedText& text);

// Fonts are read once for all pages of one change.
class FontTable {
  public:
    explicit FontTable(StandardWidth standard_width) : standard_width_(std::move(standard_width)) {}
    // With the place of every letter as the program draws it.
    explicit FontTable(DrawnFont draw) : draw_(std::move(draw)) {}
    std::shared_ptr<const FontCodes> read(QPDFObjectHandle font);

    // For a letter of which the font does not say what it is, but somebody knows.
    void learn_text(const FontCodes& font, std::uint32_t code, char32_t character);

  private:
    StandardWidth standard_width_;
    DrawnFont draw_;  // null: the documents are believed
    std::map<ObjectId, std::shared_ptr<FontCodes>> fonts_;
};

// Some of what an operation shows.
struct TextPart {
    std::vector<TextElement> elements;
    double start = 0;  // along the line, in text space
    std::optional<std::uint64_t> new_id{};
};

// Takes apart what one operation shows, so that each part can change for itself. The parts are in
// the order in which they are shown, and the last one leads to where the text ended. All but one
// have a number.
void part_text(PagePainting& painting, std::size_t text, const std::vector<TextPart>& parts);

PagePainting read_painting(QPDFObjectHandle page, std::string_view content, FontTable& fonts);

}  // namespace orvan::pdfobj
