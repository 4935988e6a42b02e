#include "page_kind.h"

#include <unicode/uchar.h>

#include <string>
#include <string_view>
#include <vector>

#include "base/app_error.h"
#include "pdf/page_content.h"
#include "pdf/text/letters/text_objects.h"
#include "pdfobj/fonts/joined_glyphs.h"

namespace orvan::redact {

namespace {

using namespace pdf;

// Some fonts number their letters and do not say which is which, or give numbers that mean
// something in their own program only. A bullet or an arrow of that kind hides no word.
bool is_unreadable(char32_t code) {
    return code < ' ' || code == 0xFFFD || pdfobj::is_private(code);
}

bool parts_words(char32_t code) {
    return code == ' ' || code == '\r' || code == '\n' || code == '\t';
}

// Whether some letters in a row can't be read, or one between others.
bool has_unreadable_words(std::u32string_view text) {
    constexpr int shortest_word = 3;
    int in_a_row = 0;
    bool is_in_word = false;  // what was read last
    for (const char32_t code : text) {
        if (parts_words(code)) {
            is_in_word = false;
        } else if (is_unreadable(code)) {
            if (++in_a_row == shortest_word) return true;
        } else {
            const bool is_letter = u_isalpha(static_cast<UChar32>(code)) != 0;
            if (is_letter && is_in_word && in_a_row > 0) return true;
            is_in_word = is_letter;
            in_a_row = 0;
        }
    }
    return false;
}

bool has_unreadable_words(const Page& page) {
    constexpr unsigned line_end_hyphen = 2;
    std::u32string read;
    bool has_errors = false;
    const TextPage text(FPDFText_LoadPage(page.get()));
    for (int i = 0; i < FPDFText_CountChars(text.get()); ++i) {
        const unsigned code = FPDFText_GetUnicode(text.get(), i);
        if (FPDFText_IsGenerated(text.get(), i) != 0 && !parts_words(code)) continue;
        const bool is_error = FPDFText_HasUnicodeMapError(text.get(), i) == 1;
        has_errors |= is_error;
        read += is_error ? U'\uFFFD' : code == line_end_hyphen ? U'-' : char32_t{code};
    }
    if (!has_unreadable_words(read)) return false;
    if (has_errors) return true;
    // The fonts of this computer may tell the letters.
    read.clear();
    const TextObject* last = nullptr;
    const std::vector<TextObject> objects = read_text_objects(page);
    for (const TextObject& object : objects) {
        const bool goes_on = last && last->line == object.line &&
                             object.room.left - last->room.right < 0.5 * object.blank;
        if (!goes_on) read += U' ';
        read += object.text;
        last = &object;
    }
    return has_unreadable_words(read);
}

PageKind kind_of(const Page& page, const PageContentTally& found) {
    const bool is_written = found.has_visible_text || found.has_stamped_text;
    if (found.is_scan() || (!is_written && found.image_count > 0))
        return found.has_invisible_text ? PageKind::InvisibleOcrOnly : PageKind::ImageOnly;
    if (!is_written) return PageKind::Empty;
    return has_unreadable_words(page) ? PageKind::ImageOnly : PageKind::Searchable;
}

}  // namespace

const char* name_of(PageKind kind) {
    constexpr const char* names[] = {"searchable", "imageOnly", "invisibleOcrOnly", "empty"};
    return names[static_cast<std::size_t>(kind)];
}

PageNature page_nature(const PdfiumDocument& document, std::size_t index) {
    const Page page = document.load_page(index);
    if (!page) throw AppError("That page does not exist.");
    const PageContentTally found = walk_page_objects(page);
    const bool is_misleading = has_misleading_texts(page);  // it forgets that when it is read
    return {kind_of(page, found), found.image_count > 0, is_misleading};
}

}  // namespace orvan::redact
