/*
 * Turns the picture of one page into a PageLayer and a list of doubtful words. PageReader whitens
 * the paper, has the picture read, turns it and reads again where the words suggest it, and then
 * goes after ink that got no word. Its ReadPage keeps words, writing, angle and frame together,
 * because the boxes of the words are pixels of the turned and straightened writing and mean
 * nothing without the other three. recognise_page then settles how the page itself will change,
 * and after that places the words, since the places of suspects depend on it. For editable pages
 * the words are also matched with typefaces and colours.
 */
#include "page_recognition.h"

#include <algorithm>

#include "base/file.h"
#include "base/unicode.h"
#include "base/uuid.h"
#include "deskew.h"
#include "hocr.h"
#include "ink_proof.h"
#include "letter_ink.h"
#include "paper.h"
#include "pdfobj/page_painting.h"
#include "writing.h"

namespace orvan::ocr {

namespace {

// Exactly 75 still counts as sure. The same limit serves for single words and for the mean of a
// page.
constexpr float doubtful = 75;  // below

Image to_grey(const Image& image) {
    if (image.channels == 1) return image;
    Image grey{image.width, image.height, 1, Bytes(std::size_t{image.width} * image.height)};
    const std::uint8_t* pixel = image.pixels.data();
    for (std::uint8_t& value : grey.pixels) {
        // The weights add up to 1000, so white stays 255; pure red becomes 76.
        value =
            static_cast<std::uint8_t>((299 * pixel[0] + 587 * pixel[1] + 114 * pixel[2]) / 1000);
        pixel += image.channels;
    }
    return grey;
}

constexpr std::size_t few = 10;  // words, which tell little

// How sure the recognition is of its words.
float sense_of(const std::vector<Word>& words) {
    float confidence = 0;
    for (const Word& word : words)
        confidence += word.confidence;
    // No words give 0, which also avoids dividing by zero.
    return words.empty() ? 0 : confidence / static_cast<float>(words.size());
}

// Fewer than ten words get the benefit of the doubt, so that is_grain does not empty a page with
// just a short title.
bool make_sense(const std::vector<Word>& words) {
    return words.size() < few || sense_of(words) >= doubtful;
}

// Upside-down text is read as words that make no sense. Text on its side is often read as it lies,
// and that well, so that only the words' boxes tell.
bool may_be_turned(const std::vector<Word>& words) {
    // More than half of the words must stand: of 20 words 11 are enough, 10 are not. Fewer than
    // ten words are always worth a second look.
    const auto stands = [](const Word& word) { return word.line.running != Running::Right; };
    return words.size() < few || !make_sense(words) ||
           2 * static_cast<std::size_t>(std::ranges::count_if(words, stands)) > words.size();
}

// Order matters: typefaces are sought for the whole list at once, and a size can be fitted only to
// a word that has got one. Words without a typeface keep a null pointer, which callers have to
// check.
std::vector<SeenWord> see_words(const std::vector<Word>& read, const Image& writing) {
    std::vector<SeenWord> words;
    for (const Word& word : read)
        words.push_back({word, darkness_of(writing, word)});
    find_typesetting(writing, words);
    prove_words(writing, words);
    for (SeenWord& seen : words) {
        if (seen.typeface != nullptr) fit_size(seen);
    }
    return words;
}

// Strong grain is read as words all over the page, none of which looks like it; but a speck may
// well look like some sign.
bool is_grain(const std::vector<Word>& words, const Image& writing) {
    // Comes first because it spares pages that read well the matching of typefaces.
    if (make_sense(words)) return false;
    return std::ranges::none_of(see_words(words, writing), [](const SeenWord& seen) {
        return seen.is_proven && code_points(seen.word.text).size() > 1;
    });
}

// Behind what stands before it in its row, and as large. Parts of drawings look like words, too,
// but there are no sure ones beside them.
void add_in_row(std::vector<Word>& words, Word word) {
    // A word belongs to a row when the middle of its height lies within the box of another word
    // there, so a small sign beside tall letters still fits.
    const float middle = (word.box.y0 + word.box.y1) / 2;
    const auto is_in_row = [&](const Word& other) {
        return middle > other.box.y0 && middle < other.box.y1;
    };
    const auto is_sure = [&](const Word& other) {
        return other.confidence >= doubtful && is_in_row(other);
    };
    if (word.confidence < doubtful && std::ranges::none_of(words, is_sure)) return;
    // Searched from the end, so this is the last word in reading order that ends to the left of
    // the new one in its row. The new word goes right behind it, or to the end of the list if
    // there is none.
    const auto before = std::find_if(words.rbegin(), words.rend(), [&](const Word& other) {
        return other.box.x1 <= word.box.x0 && is_in_row(other);
    });
    if (before != words.rend() && word.line.size > 0) word.line.size = before->line.size;
    words.insert(before == words.rend() ? words.end() : before.base(), word);
}

// Tesseract may read a column of digits from its side. Text that stands hangs together, and has no
// words of level lines in it.
void drop_columns(std::vector<Word>& words, std::vector<PixelBox> level) {
    // The list was passed by value and is extended here: it holds the boxes of ink without a word,
    // and now those of level words as well.
    for (const Word& word : words) {
        if (word.line.running == Running::Right) level.push_back(word.box);
    }
    const auto is_there = [&](const Word& word) {
        return std::ranges::any_of(
            level, [&](const PixelBox& box) { return !common_part(word.box, box).is_empty(); });
    };
    // Lines are told apart by their boxes. One is kept whole as soon as a single word of it is
    // clear of everything level; a column of three digits is dropped if all three overlap level
    // boxes.
    std::vector<PixelBox> standing;
    for (const Word& word : words) {
        if (word.line.running != Running::Right && !is_there(word))
            standing.push_back(word.line.box);
    }
    std::erase_if(words, [&](const Word& word) {
        return word.line.running != Running::Right &&
               std::ranges::find(standing, word.line.box) == standing.end();
    });
}

struct ReadPage {
    std::vector<Word> words{};
    bool has_text = false;  // without doubt
    Image writing{};        // that the words were read from
    float angle = 0;        // by which this one was straightened
    PictureFrame frame{};

    // The straightening is known in pixels of the writing but wanted in points of the page. So a
    // point goes from the page to the picture, is straightened there, and goes back. There is none
    // if the angle is 0 or the placing has no inverse.
    std::optional<Matrix> straightening() const {
        if (angle == 0) return std::nullopt;
        const Matrix placing = to_page(frame);
        const std::optional<Matrix> back = pdfobj::inverse_of(placing);
        if (!back) return std::nullopt;
        return back->then(ocr::straightening(writing.width, writing.height, angle)).then(placing);
    }
};

// Reads one page, once: read() moves the result out. The picture, the run and the cancel flag are
// held by reference and must outlive it. Its temporary file is named after the page alone, so two
// readers of the same page must not share a folder at the same time.
class PageReader {
  public:
    PageReader(const PagePicture& picture, std::uint16_t page, const Run& run,
               const std::filesystem::path& folder, const CancelFlag& cancelled)
        : picture_(picture),
          run_(run),
          file_(folder / ("page-" + std::to_string(page) + ".png")),
          cancelled_(cancelled),
          drawn_(to_grey(picture.image)) {
        // Pixels to the point times 72 are pixels to the inch.
        whiten_paper(drawn_, picture.scale() * 72);
    }

    // A destructor must not throw, and the file may never have been written.
    ~PageReader() {
        std::error_code ignored;
        std::filesystem::remove(file_, ignored);
    }
    // A copy would delete the file that the other one still uses.
    PageReader(const PageReader&) = delete;
    PageReader& operator=(const PageReader&) = delete;

    ReadPage read() {
        std::vector<Word>& words = page_.words;
        read_turned_by(0);
        if (run_.knows_orientation && may_be_turned(words)) {
            // Looks at the file that read_turned_by(0) has just written, so it cannot come before
            // it.
            const int orientation = find_orientation(run_.tesseract, file_, cancelled_);
            if (orientation != 0) {
                // Upside down, text makes no sense: what did before is right.
                const ReadPage before = page_;
                read_turned_by(orientation);
                // Going back restores writing, angle and frame along with the words. Only half
                // turns are compared by confidence, as text on its side may be read well before it
                // is turned.
                if (orientation == 180 && sense_of(before.words) > sense_of(words)) page_ = before;
            }
        }
        if (is_grain(words, page_.writing)) words.clear();
        // Settled before the second search, so that small finds there cannot make the page count
        // as one with text.
        page_.has_text = std::ranges::any_of(
            words, [](const Word& word) { return word.confidence >= doubtful; });
        read_what_was_left_out();
        return std::move(page_);
    }

  private:
    // Starts from drawn_, which stays as it is, so a second call does not build on the turn or
    // straightening of the first. It replaces everything in page_ but has_text.
    void read_turned_by(int orientation) {
        const bool is_sideways = orientation % 180 != 0;
        const std::uint32_t width = is_sideways ? drawn_.height : drawn_.width;
        const std::uint32_t height = is_sideways ? drawn_.width : drawn_.height;
        auto& [words, has_text, writing, angle, frame] = page_;
        frame = {picture_.scale(), picture_.page, orientation, static_cast<double>(width),
                 static_cast<double>(height)};
        // For a quarter turn width and height have changed places: 2479 by 3508 pixels become 3508
        // by 2479.
        writing = orientation == 0 ? drawn_ : moved(drawn_, to_drawn_picture(frame), width, height);
        angle = measure_skew(writing);
        // From here on 0 means that nothing was straightened; other methods rely on that.
        if (!is_worth_straightening(angle)) angle = 0;
        if (angle != 0) writing = straightened(writing, angle);
        remove_lines(writing, picture_.scale() * 72);
        words = recognise(writing, Search::WholePage);
    }

    // Single digits and other small things are found when nothing else is there.
    void read_what_was_left_out() {
        auto& [words, has_text, writing, angle, frame] = page_;
        const std::vector<PixelBox> left_out = share_ink(writing, words);
        if (left_out.empty()) return;
        drop_columns(words, left_out);
        // A white picture as large as the writing. Ink copied to the same spot gives words whose
        // boxes need no shifting.
        Image rest{writing.width, writing.height, 1, Bytes(writing.pixels.size(), 255)};
        for (const PixelBox& box : left_out) {
            // A margin of a quarter of its height goes along with each box.
            const auto [left, top, right, bottom] = area_around(box, box.height() / 4, writing);
            for (std::int64_t y = top; y < bottom; ++y) {
                const std::int64_t row = y * writing.width;
                // The end is formed from the last pixel, because an index one further would lie
                // outside the vector in the bottom row.
                std::copy(&writing.pixels[static_cast<std::size_t>(row + left)],
                          &writing.pixels[static_cast<std::size_t>(row + right - 1)] + 1,
                          &rest.pixels[static_cast<std::size_t>(row + left)]);
            }
        }
        for (const Word& word : recognise(rest, Search::Rows))
            add_in_row(words, word);
        // What still has no word is entered as `unread`, so that it can be shown to somebody.
        // add_in_row lets it in under the same conditions as other words.
        for (const PixelBox& box : share_ink(writing, words)) {
            add_in_row(words,
                       {.text = unread, .box = box, .baseline = box.y1, .line = {.box = box}});
        }
    }

    std::vector<Word> recognise(const Image& image, Search search) const {
        // Without a resolution the program guesses one, and loses the letters of tables over it.
        ImageView view = image.view();
        view.dots_per_inch = picture_.scale() * 72;
        // Each call overwrites the file of the one before.
        write_file(file_, encode_png(view));
        return read_hocr(
            recognise_picture(run_.tesseract, file_, run_.languages, search, cancelled_));
    }

    const PagePicture& picture_;
    const Run& run_;
    const std::filesystem::path file_;
    const CancelFlag& cancelled_;
    Image drawn_;
    ReadPage page_;
};

std::string snippet_of(const Image& image, const PixelBox& word) {
    constexpr float margin = 4;
    // Cuts the word out without copying: the view starts at its top left pixel and keeps the whole
    // picture's width as its stride. That holds only for pictures with one channel.
    const auto [left, top, right, bottom] = area_around(word, margin, image);
    if (left >= right || top >= bottom) return {};
    return base64_encode(encode_png(ImageView{
        static_cast<std::uint32_t>(right - left), static_cast<std::uint32_t>(bottom - top), 1,
        image.width, &image.pixels[static_cast<std::size_t>(top * image.width + left)]}));
}

// On the page as it looks with this layer.
NormRect place_on_page(const ReadPage& page, PixelBox box, const PageLayer& layer) {
    const PictureFrame& frame = page.frame;
    // Undoes what was done for reading, the last step first: the straightening, then the turn.
    // Each is undone only if the layer will not apply it to the page. straightens_scan and
    // rotation must therefore be set before this is called.
    if (page.angle != 0 && !layer.straightens_scan) {
        box = bounds(straightening(page.writing.width, page.writing.height, -page.angle), box);
    }
    const Matrix turn = layer.rotation ? Matrix() : to_drawn_picture(frame);
    const Rect whole = turn.bounds({0, 0, frame.width, frame.height});
    box = bounds(turn, box);
    // Fractions of the page: in a width of 2480 pixels, 248 becomes 0.1. Boxes that stick out are
    // cut to the range from 0 to 1.
    const auto part = [](double length, double all) {
        return static_cast<float>(std::clamp(length / all, 0.0, 1.0));
    };
    return {part(box.x0, whole.width()), part(box.y0, whole.height()),
            part(box.width(), whole.width()), part(box.height(), whole.height())};
}

// `size` is that of its line.
ScannedLook look_of(const SeenWord& seen, const Image& picture, const PictureFrame& frame,
                    double size) {
    const PixelBox& box = seen.word.box;
    const WordColours colours = sample_word_colours(picture, box);
    // The size in pixels becomes points: 50 pixels at 300 to the inch are 12. Words without a
    // typeface of their own get the first usual one, and those without a size that of their line.
    return {to_page(frame).bounds({box.x0 - word_margin, box.y0 - word_margin, box.x1 + word_margin,
                                   box.y1 + word_margin}),
            colours.paper, colours.ink,
            seen.typeface != nullptr ? seen.typeface->name : usual_typefaces().front().name,
            seen.size > 0 ? seen.size / frame.scale : size};
}

// Its ink doesn't fill the room that a word has in its typeface.
void add_room(WordPlace& place, const SeenWord& seen, double scale) {
    // Needs a typeface. `stretch` is points per pixel. With 4 pixels to the point, letters 40
    // pixels wide and a place of 8 points it is 0.2, which a proven word raises to 0.9 / 4 =
    // 0.225. The letters then take 9 points, centred on the old 8. With 2 pixels of room on either
    // side the origin moves by -0.5 - 0.45 = -0.95, and the width becomes 44 * 0.225 = 9.9.
    const std::u32string text = code_points(seen.word.text);
    const DrawnLetters letters(seen.typeface->program, seen.size);
    const auto [before, behind] = letters.room_beside(text);
    const double drawn = std::max(letters.places_of(text).back(), 1.0);
    double stretch = place.width / drawn;
    // A box lacks thin strokes, which matters in short words.
    if (seen.is_proven) stretch = std::clamp(stretch, 0.9 / scale, 1.1 / scale);
    const double begin = (place.width - drawn * stretch) / 2 - before * stretch;
    place.origin.x += begin * place.direction.x;
    place.origin.y += begin * place.direction.y;
    place.width = (before + drawn + behind) * stretch;
}

// What hardly differs from the colour of most words has been printed in it.
void unite_colours(std::vector<LayerWord>& words) {
    constexpr int hardly = 200;
    std::vector<Colour> colours;
    for (const LayerWord& word : words) {
        if (word.look) colours.push_back(word.look->ink);
    }
    // The median needs at least one colour. Pages that are not editable have none and end here.
    if (colours.empty()) return;
    // The median by distance from a default Colour, so a few headings in another colour do not
    // shift it.
    const Colour usual =
        middle_of(colours, [](const Colour& colour) { return difference(colour, {}); });
    for (LayerWord& word : words) {
        if (word.look && difference(word.look->ink, usual) < hardly) word.look->ink = usual;
    }
}

}  // namespace

PageResult recognise_page(const PagePicture& picture, std::uint16_t page, const PageKind& kind,
                          const Run& run, const std::filesystem::path& folder, bool wants_snippets,
                          const CancelFlag& cancelled) {
    // The reader lives only for this statement, so its file is gone before the words are worked
    // on.
    const ReadPage read = PageReader(picture, page, run, folder, cancelled).read();
    PageResult result{.status = PageStatus::Recognized, .layer = PageLayer{.page = page}};
    PageLayer& layer = *result.layer;
    layer.straightening = read.straightening();
    std::vector<SeenWord> words;
    Image in_colour;
    const bool is_upright = picture.quarter_turns == 0 && read.frame.orientation == 0;
    const bool is_editable = run.spec.output == Output::Editable && is_upright;
    if (is_editable) {
        words = see_words(read.words, read.writing);
        // Straightened by the same angle as the writing, or the boxes would miss the words when
        // their colours are sampled.
        in_colour = read.angle == 0 ? picture.image : straightened(picture.image, read.angle);
    } else {
        // These have no typeface, so add_room passes them over below.
        for (const Word& word : read.words)
            words.push_back({word});
        if (run.spec.output == Output::Editable) result.status = PageStatus::EditableFallback;
    }
    if (run.spec.output == Output::Searchable) {
        // A photograph has lines as well, and is not to hang askew for these.
        layer.straightens_scan = kind.has_one_image && !kind.has_annotations && read.has_text;
        if (kind.has_one_image) layer.downsample_dpi = run.spec.downsample_dpi;
        if (read.frame.orientation != 0) {
            // The turn that was found is added to the one the page has: 270 and one quarter turn
            // give 360, which becomes 0. The mask keeps the quarter turns within 0 to 3.
            layer.rotation = (read.frame.orientation + 90 * (picture.quarter_turns & 3)) % 360;
        }
    }
    for (const SeenWord& seen : words) {
        const Word& word = seen.word;
        layer.words.push_back({word.text, place_word(read.frame, word)});
        LayerWord& written = layer.words.back();
        if (is_editable) written.look = look_of(seen, in_colour, read.frame, written.place.size);
        if (seen.typeface != nullptr) add_room(written.place, seen, read.frame.scale);
        // Where the word replaces its ink, confidence is not enough: its shape must have been
        // proven.
        written.is_certain = is_editable ? seen.is_proven : word.confidence >= doubtful;
        if (written.is_certain) continue;
        result.suspects.push_back({random_uuid(), page, place_on_page(read, word.box, layer),
                                   std::string(trimmed(word.text)), word.confidence,
                                   wants_snippets ? snippet_of(read.writing, word.box) : ""});
    }
    // Needs the looks of all words, so it comes after the loop.
    unite_colours(layer.words);
    return result;
}

}  // namespace orvan::ocr
