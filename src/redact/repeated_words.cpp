/*
 * Takes words that were removed from the pages out of the places that repeat them unseen.
 * find_said gathers the words that unseen texts hold and takes off those that people still see in
 * a field or typed on a page. The words found in attached files join them, and what the pages
 * still hold is dropped from both lists. What is left in an attachment stops the work with an
 * error, and what is left in the document's own texts is blacked out, then looked for once more.
 */
#include "repeated_words.h"

#include <algorithm>
#include <map>

#include "base/app_error.h"
#include "base/unicode.h"
#include "pdf/object_edit.h"
#include "redact/attachments/attached_words.h"
#include "redact/marks/marks.h"
#include "redact/sayings/file_texts.h"

namespace orvan::redact {

namespace {

// Which of these words the document says unseen, but for those that people see in a field or typed
// on a page.
Words find_said(const pdfobj::Document& objects, const Words& words) {
    Words said, shown;
    std::map<TextPlace, Words> seen;
    visit_texts(objects, [&](TextPlace place, const std::string& text) {
        Words& found = place == TextPlace::Shown ? shown : said;
        const std::u32string letters = code_points(text);
        for_each_word(letters, [&](const std::u32string& word, std::size_t begin, std::size_t end) {
            const bool is_shown = place == TextPlace::Shown;
            // Two words in a row count as seen only when shows_pair agrees, given the letters
            // around them. Unseen texts skip this test.
            if (is_shown && is_pair(word) && !shows_pair(word, letters, begin, end)) return;
            // Each word is looked up once for each place, however often the document repeats it.
            if (seen[place].insert(word).second) found.merge(found_in(word, words));
        });
        return std::nullopt;
    });
    // Waits until all texts are read, since a word may be met unseen first and shown later.
    for (const std::u32string& word : shown)
        said.erase(word);
    return said;
}

}  // namespace

void remove_repeated_words(pdf::EngineDocument& document, const Words& words) {
    if (words.empty()) return;
    const pdfobj::Document objects = pdf::read_objects(document, removal_failure);
    Words said = find_said(objects, words);
    AttachedWords files = read_attachments(objects, words);
    // Thrown before the document is edited, as is the refusal below.
    if (!files.closed.empty()) {
        throw AppError(
            "A file that is attached to this document is protected, damaged or too large, so it "
            "could not be searched for the words under the marks. Remove the attachment first.",
            AppError::AttachmentNotSearched);
    }
    Words& attached = files.found;
    // Joined so that the pages are searched once for both lists.
    Words all = said;
    all.insert(attached.begin(), attached.end());
    if (all.empty()) return;
    for (const std::u32string& word : words_on_pages(document.pdfium(), std::move(all))) {
        said.erase(word);
        attached.erase(word);
    }
    if (!attached.empty()) {
        throw AppError(
            "A file that is attached to this document also holds words under the marks, so this "
            "redaction was refused. Remove the attachment first.",
            AppError::AttachmentNotSearched);
    }
    if (said.empty()) return;
    pdf::edit_objects(document, removal_failure, [&](const pdfobj::Document& edited) {
        visit_texts(edited, [&](TextPlace place, const std::string& text) {
            return place == TextPlace::Said ? blackened(text, said) : std::nullopt;
        });
    });
    // Reads the edited document afresh: a word that is still unseen somewhere makes the whole call
    // fail.
    if (!find_said(pdf::read_objects(document, removal_failure), said).empty())
        throw AppError(removal_failure);
}

std::vector<std::string> unsearched_attachments(pdf::Engine& engine,
                                                const std::string& document_id) {
    const auto names = engine.request_apart(
        pdf::RequestKind::ReadDocument, document_id, "Could not read the document.",
        [](pdf::EngineDocument& document) {
            // With no words to look for, what counts here is which files could not be read, or not
            // in full.
            AttachedWords files =
                read_attachments(pdf::read_objects(document, removal_failure), Words());
            std::ranges::move(files.unsearched, std::back_inserter(files.closed));
            return files.closed;
        });
    // Sorts the names and drops repeated ones: b, a, b gives a, b.
    const std::set<std::string> different(names.begin(), names.end());
    return {different.begin(), different.end()};
}

}  // namespace orvan::redact
