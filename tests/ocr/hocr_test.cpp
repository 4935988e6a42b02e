/*
 * Checks how words, their places and the direction of their lines are read from hOCR, the HTML
 * that Tesseract writes. page wraps a line's title and its words into a whole document, read_hocr
 * turns that into words, and texts joins them for comparison. Broken markup is expected to end the
 * reading without losing the words before it.
 */
#include "ocr/hocr.h"

#include <gtest/gtest.h>

namespace orvan::ocr {
namespace {

// A line of one word, as Tesseract writes it.
std::string page(const std::string& line_title, const std::string& words) {
    return "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n"
           "<!DOCTYPE html PUBLIC \"-//W3C//DTD XHTML 1.0 Transitional//EN\" "
           "\"http://www.w3.org/TR/xhtml1/DTD/xhtml1-transitional.dtd\">\n"
           "<html><body><div class='ocr_page' title='bbox 0 0 900 900'><span class='ocr_line' "
           "title=\"" +
           line_title + "\">" + words + "</span></div></body></html>";
}

// A bar follows each word, so that an empty word would show up and an empty result means no words.
std::string texts(const std::string& hocr) {
    std::string all;
    for (const Word& word : read_hocr(hocr))
        all += word.text + '|';
    return all;
}

TEST(Hocr, WordsWithTheirPlaces) {
    const std::vector<Word> words =
        read_hocr(page("bbox 10 20 400 60; baseline 0.1 -8; x_size 40; x_descenders 9",
                       "<span class='ocrx_word' title='bbox 110 20 210 60; x_wconf 87'>fish</span>"
                       "<span class='ocrx_word' title='bbox 310 20 350 60'>and</span>"));
    ASSERT_EQ(words.size(), 2U);
    EXPECT_EQ(words[0].text, "fish");
    EXPECT_EQ(words[0].box.x1, 210);
    EXPECT_EQ(words[0].confidence, 87);
    // The baseline is a slope and an offset from the lower left corner of the line, taken at the
    // word's left edge: 60 - 8 + 0.1 * (110 - 10) = 62.
    EXPECT_FLOAT_EQ(words[0].baseline, 60 - 8 + 0.1F * 100);
    EXPECT_EQ(words[0].line.size, 40);
    // The value for a word whose title has no x_wconf.
    EXPECT_EQ(words[1].confidence, 95);
}

TEST(Hocr, TextOfWords) {
    const std::string begin = "<span class='ocrx_word' title='bbox 1 2 3 4'>";
    // Entities are resolved, outer spaces cut and nested tags joined to one word. Blank words and
    // those without a bbox are dropped. At a tag that is cut off or malformed the reading stops,
    // so "two" is lost and "one" stays.
    const std::pair<std::string, std::string> cases[] = {
        {begin + " R&amp;D&#39;s </span>", "R&D's|"},
        {begin + "  </span>" + begin + "a</span>", "a|"},
        {begin + "<strong>bo<em>ld</em></strong>ly</span>" + begin + "x</span>", "boldly|x|"},
        {"<span class='ocrx_word' title='x_wconf 9'>no place</span>", ""},
        {begin + "whole</span>" + begin + "brok<", "whole|"},
        {begin + "one</span><a <b>" + begin + "two</span>", "one|"},
    };
    for (const auto& [words, expected] : cases)
        EXPECT_EQ(texts(page("bbox 1 2 3 4", words)), expected) << words;
    EXPECT_EQ(texts("no markup"), "");
}

TEST(Hocr, LinesThatStandUpright) {
    // Without a textangle the shape of the box decides, and a tall one runs down. A given
    // textangle goes before the shape: the same tall box with 90 runs up, and a wide one with 180
    // runs left.
    const std::pair<const char*, Running> cases[] = {
        {"bbox 0 0 400 40; baseline 0 -9", Running::Right},
        {"bbox 0 0 400 40", Running::Right},
        {"bbox 0 0 40 400; x_size 40", Running::Down},
        {"bbox 0 0 40 400; baseline -1350 13500", Running::Down},
        {"bbox 0 0 40 400; textangle 90; x_size 40", Running::Up},
        {"bbox 0 0 400 40; textangle 180; x_size 40", Running::Left},
    };
    for (const auto& [title, running] : cases) {
        const auto words =
            read_hocr(page(title, "<span class='ocrx_word' title='bbox 0 0 9 9'>a</span>"));
        EXPECT_EQ(words.at(0).line.running, running) << title;
    }
}

}  // namespace
}  // namespace orvan::ocr
