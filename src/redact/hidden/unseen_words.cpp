/*
 * Draws a page twice, with and without its texts, and reports the words whose letters make no
 * difference between the two pictures. find_unseen_words counts the pages and lets batches of them
 * run in parallel; each batch goes through its pages with unseen_words_on, which asks PagePictures
 * about the boxes of their letters. The batches share the list of words, where each fills the
 * places of its own pages, and an atomic count of pages looked at. From both the text of the
 * finding is put together at the end.
 */
#include "unseen_words.h"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cmath>

#include "base/app_error.h"
#include "base/parallel.h"
#include "base/unicode.h"
#include "finding.h"
#include "pdf/text/page_inspection.h"
#include "pdf/text/search/line_rects.h"
#include "pdf/text/search/matching.h"
#include "redact/reading/page_picture.h"

namespace orvan::redact {

namespace {

using pdf::TextRenderMode;

// A page with all that it shows, and the same without its texts.
class PagePictures {
  public:
    explicit PagePictures(const pdf::Page& page)
        : with_texts_(page, look), without_(without_texts(page), look) {}

    // True at the first pixel in the box where one colour channel differs by more than least_seen.
    // The box is in fractions of the page and is widened to whole pixels: on a picture 700 wide, x
    // 0.101 and width 0.01 reach from 70.7 to 77.7, so columns 70 to 77 are compared. A box wholly
    // beside the page is clamped to an empty range and counts as not shown.
    bool shows(const NormRect& letter) const {
        const auto [width, height] = std::pair(with_texts_.width, with_texts_.height);
        const int right = pixel(std::ceil((letter.x + letter.width) * width), width);
        const int bottom = pixel(std::ceil((letter.y + letter.height) * height), height);
        for (int y = pixel(std::floor(letter.y * height), height); y < bottom; ++y)
            for (int x = pixel(std::floor(letter.x * width), width); x < right; ++x)
                for (const int colour : {0, 1, 2})
                    if (std::abs(with_texts_.at(x, y, colour) - without_.at(x, y, colour)) >
                        least_seen)
                        return true;
        return false;
    }

  private:
    // Both pictures are drawn with this one look, as shows() compares them pixel by pixel and
    // needs the same place at the same index.
    static constexpr DrawnPage::Look look{
        .dots_per_inch = 86, .longest_side = 1600, .has_colours = true};
    static constexpr int least_seen = 8;  // of 255, between two shades

    // Clamped before the cast, so that a letter reaching over the edge of the page never leads to
    // a pixel outside the picture.
    static int pixel(float place, int size) {
        return static_cast<int>(std::clamp(place, 0.0F, static_cast<float>(size)));
    }

    DrawnPage with_texts_, without_;
};

// Overlapping the page by any part is enough; a letter that starts exactly at its right edge, with
// x = 1, is beside it.
bool is_on_page(const NormRect& letter) {
    return letter.x + letter.width > 0 && letter.x < 1 && letter.y + letter.height > 0 &&
           letter.y < 1;
}

std::vector<std::string> unseen_words_on(const pdf::PdfiumDocument& document, std::size_t index,
                                         OffPage off_page) {
    const pdf::PageTextLayout texts =
        pdf::inspect_page_text(document, index, pdf::TextReading::AsDrawn, pdf::CharBoxes::Ink);
    std::vector<std::string> words;
    // Pages without text are done here, before the costly drawing of two pictures.
    if (texts.empty()) return words;
    const pdf::Page page = document.load_page(index);
    const PagePictures pictures(page);
    for (const pdf::TextBlock& block : texts) {
        const pdf::CharacterTable table = pdf::build_character_table(block.runs);
        std::string word;
        // A bar may cover a part of it.
        int letters = 0, unseen = 0, in_a_row = 0, longest_row = 0;
        const auto end_word = [&] {
            // A word counts when two or more unseen letters stand in a row, or when all its
            // letters are unseen. One faint letter in "total" is let pass, while a bar over "ta"
            // reports the whole word, and so does a single unseen letter that is a word by itself.
            if (longest_row > 1 || (letters > 0 && unseen == letters)) words.push_back(word);
            word.clear();
            letters = unseen = in_a_row = longest_row = 0;
        };
        for (const pdf::TextCharacter& character : table) {
            // A character without a visible box divides words.
            const NormRect* box = pdf::visible_box(character);
            if (!box) {
                end_word();
                continue;
            }
            append_utf8(word, character.code);
            const TextRenderMode mode = block.runs[character.run].render_mode;
            // These letters belong to other findings. They still count as letters and interrupt a
            // row, so a word made up of them alone is not reported here. With OffPage::Untold,
            // letters beside the page go on to shows(), which finds no pixels for them, and so
            // they count as unseen.
            const bool is_told = mode == TextRenderMode::Invisible ||
                                 mode == TextRenderMode::Other ||
                                 (off_page == OffPage::Told && !is_on_page(*box));
            const bool is_unseen = !is_told && !pictures.shows(*box);
            ++letters;
            unseen += is_unseen;
            in_a_row = is_unseen ? in_a_row + 1 : 0;
            longest_row = std::max(longest_row, in_a_row);
        }
        end_word();
    }
    return words;
}

}  // namespace

std::optional<HiddenDataFinding> find_unseen_words(pdf::Engine& engine,
                                                   const std::string& document_id,
                                                   OffPage off_page) {
    constexpr pdf::RequestKind kind = pdf::RequestKind::ReadDocument;
    constexpr std::size_t pages_at_once = 8;
    constexpr std::chrono::seconds longest_wait{20};
    constexpr std::chrono::seconds time_for_pages{8};  // for so many
    constexpr const char* unread = "Could not read the document.";
    const std::size_t count = engine.request(kind, document_id, [](auto& document) {
        return static_cast<std::size_t>(document.pdfium().page_count());
    });
    std::vector<std::vector<std::string>> words(count);
    std::atomic<std::size_t> looked_at = 0;
    const auto end_of_wait = std::chrono::steady_clock::now() + longest_wait;
    // Rounded up, so that a last, shorter batch is not lost: 17 pages make (17 + 7) / 8 = 3 parts,
    // which cover pages 0 to 7, 8 to 15, and 16.
    run_parallel((count + pages_at_once - 1) / pages_at_once, [&](std::size_t part, std::size_t) {
        // Checked as a batch begins: one that started in time may still finish after the end of
        // the wait, under its own limit. Skipped batches stay out of looked_at.
        if (std::chrono::steady_clock::now() > end_of_wait) return;
        const std::size_t first = part * pages_at_once;
        const std::size_t end = std::min(first + pages_at_once, count);
        const auto look = [](pdf::EngineDocument& document, std::size_t from, std::size_t to,
                             OffPage beside) {
            std::vector<std::vector<std::string>> unseen;
            for (std::size_t page = from; page < to; ++page)
                unseen.push_back(unseen_words_on(document.pdfium(), page, beside));
            return unseen;
        };
        try {
            // Each batch writes to its own stretch of words, which has its full size from the
            // start, so no lock is needed. If the request throws, nothing has been moved and all
            // pages of the batch count as not searched.
            std::ranges::move(engine.request_apart_within(time_for_pages, kind, document_id, unread,
                                                          look, first, end, off_page),
                              words.begin() + static_cast<std::ptrdiff_t>(first));
            looked_at += end - first;
        } catch (const AppError&) {
            // One that cannot be drawn: people are told how many were not searched.
        }
    });

    std::vector<std::string> pages, samples;
    std::size_t found = 0;
    for (std::size_t page = 0; page < count; ++page) {
        if (words[page].empty()) continue;
        pages.push_back("page " + std::to_string(page + 1));
        found += words[page].size();
        for (const std::string& word : words[page])
            samples.push_back(quoted(word));
    }
    // Pages of skipped and of failed batches alike.
    const std::size_t left_out = count - looked_at;
    const std::string unsearched =
        left_out == 0 ? ""
                      : counted(left_out, "page was", "pages were") +
                            " not searched for words that cannot be seen, as that takes too long.";
    if (found == 0) {
        // Silence would claim that the whole document was searched, so pages left out make a
        // finding even without any words.
        if (left_out == 0) return std::nullopt;
        return HiddenDataFinding{HiddenDataCategory::HiddenText, 0, unsearched, false, false};
    }
    // The number given beside the category is that of pages, while the sentence counts words.
    return HiddenDataFinding{
        HiddenDataCategory::HiddenText, pages.size(),
        counted(found, "word", "words") + " that cannot be seen on " +
            (pages.size() == 1 ? "1 page (" : "several pages (") + sample_list(pages) + ") — " +
            sample_list(samples) + "." + (unsearched.empty() ? "" : " " + unsearched) +
            " They have the colour of what is behind them, lie under something, are too small, or "
            "their font is missing here. Whoever searches or copies the text finds them. "
            "Redaction takes them out.",
        false};
}

}  // namespace orvan::redact
