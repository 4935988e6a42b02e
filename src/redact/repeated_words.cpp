#include "repeated_words.h"

#include <map>

#include "base/app_error.h"
#include "base/unicode.h"
#include "file_texts.h"
#include "pdf/object_edit.h"

namespace orvan::redact {

namespace {

constexpr const char* failure = "Could not remove redacted content.";

struct Repeats {
    Words said;
    Words attached;
};

Repeats find_repeats(const pdfobj::Document& objects, const Words& words) {
    Repeats repeats;
    Words shown;
    std::map<TextPlace, Words> seen;
    visit_texts(objects, [&](TextPlace place, const std::string& text) {
        Words& found = place == TextPlace::Shown        ? shown
                       : place == TextPlace::Attachment ? repeats.attached
                                                        : repeats.said;
        for_each_word(code_points(text), [&](const std::u32string& word, std::size_t, std::size_t) {
            if (seen[place].insert(word).second) found.merge(found_in(word, words));
        });
        return std::nullopt;
    });
    for (const std::u32string& word : shown) {
        repeats.said.erase(word);
        repeats.attached.erase(word);
    }
    return repeats;
}

std::optional<std::string> blackened(const std::string& text, const Words& words) {
    const std::u32string characters = code_points(text);
    std::string out;
    std::size_t copied = 0;
    const auto copy_to = [&](std::size_t end) {
        for (; copied < end; ++copied)
            append_utf8(out, characters[copied]);
    };
    for_each_word(characters, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
        if (found_in(word, words).empty()) return;
        copy_to(begin);
        append_utf8(out, U'\u2588');  // a black box, which does not tell how long the word was
        copied = end;
    });
    if (copied == 0) return std::nullopt;
    copy_to(characters.size());
    return out;
}

}  // namespace

void remove_repeated_words(pdf::EngineDocument& document, const Words& words) {
    if (words.empty()) return;
    Repeats repeats = find_repeats(pdf::read_objects(document, failure), words);
    Words all = repeats.said;
    all.insert(repeats.attached.begin(), repeats.attached.end());
    if (all.empty()) return;
    for (const std::u32string& word : words_on_pages(document.pdfium(), std::move(all))) {
        repeats.said.erase(word);
        repeats.attached.erase(word);
    }
    if (!repeats.attached.empty()) {
        throw AppError(
            "A file that is attached to this document also holds words under the marks, so this "
            "redaction was refused. Remove the attachment first.");
    }
    if (repeats.said.empty()) return;
    pdf::edit_objects(document, failure, [&](const pdfobj::Document& objects) {
        visit_texts(objects, [&](TextPlace place, const std::string& text) {
            return place == TextPlace::Said ? blackened(text, repeats.said) : std::nullopt;
        });
    });
    if (!find_repeats(pdf::read_objects(document, failure), repeats.said).said.empty()) {
        throw AppError(failure);
    }
}

}  // namespace orvan::redact
