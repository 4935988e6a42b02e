/*
 * Turns markup into plain words for searching: words_of_markup walks from tag to tag, collects the
 * text between them twice and the spoken attributes once, and finally resolves the letters written
 * as names.
 */
#include "markup_words.h"

#include <libxml/HTMLparser.h>

#include <algorithm>
#include <cctype>

#include "base/unicode.h"
#include "base/word_list.h"
#include "redact/words/text_readings.h"

namespace orvan::redact {

namespace {

// What attributes say to people, in office files and web pages.
bool speaks(std::string_view attribute) {
    // Drops a prefix, so "xlink:title" counts as "title". Without a colon, npos + 1 wraps to 0 and
    // the whole name is compared.
    return has_word("descr title alt href Target author initials name content value",
                    attribute.substr(attribute.find(':') + 1));
}

// `tag` without its brackets.
void append_spoken(std::string& words, std::string_view tag) {
    std::size_t begin = 0;  // behind the attribute before
    for (std::size_t place = tag.find('='); place < tag.size(); place = tag.find('=', place)) {
        const std::string_view before = tag.substr(begin, place - begin);
        begin = place + 1;
        const std::size_t blank = before.find_last_of(" \t\r\n");
        const char quote = ++place < tag.size() ? tag[place] : ' ';
        // Values without quotes are passed over. The place is already behind the "=", so the loop
        // moves on.
        if (quote != '"' && quote != '\'') continue;
        const std::size_t end = std::min(tag.find(quote, place + 1), tag.size());
        if (blank != before.npos && speaks(before.substr(blank + 1))) {
            words += ' ';
            words += tag.substr(place + 1, end - place - 1);
        }
        // Goes on at the closing quote, so that a "=" within a value isn't taken for an attribute.
        begin = place = end;
    }
}

// What "&eacute;" and the like stand for; 0 for no letter. Web pages know more than two thousand
// such names, most of them for a letter with an accent, which nobody looks for.
char32_t named_letter(const std::string& name) {
    constexpr std::string_view accents =
        "acute caron grave circ uml tilde ring cedil breve dot macr ogon dblac";
    if (const auto* known = htmlEntityLookup(reinterpret_cast<const xmlChar*>(name.c_str()))) {
        return known->value;
    }
    const std::string_view accent =
        std::string_view(name).substr(std::min<std::size_t>(1, name.size()));
    // "ccaron" gives a plain "c" when the table doesn't know it, and "lstrok", handled below,
    // gives "ł" from place 4 of the letters.
    if (has_word(accents, accent)) return static_cast<unsigned char>(name[0]);
    constexpr std::string_view letters = "dDhHlLtT";
    constexpr std::u32string_view with_stroke = U"đđħħłłŧŧ";
    const std::size_t place = accent == "strok" ? letters.find(name[0]) : letters.npos;
    return place == letters.npos ? 0 : with_stroke[place];
}

std::string without_named_letters(std::string_view text) {
    std::string out;
    while (true) {
        const std::size_t begin = std::min(text.find('&'), text.size());
        out += text.substr(0, begin);
        if (begin == text.size()) return out;
        std::size_t end = begin + 1;
        while (end < text.size() && std::isalnum(static_cast<unsigned char>(text[end])))
            ++end;
        const char32_t letter = named_letter(std::string(text.substr(begin + 1, end - begin - 1)));
        if (letter != 0)
            append_utf8(out, letter);
        else
            out += text.substr(begin, end - begin);
        // The semicolon is optional and goes only with a name that was resolved: "Peri&cacute; x"
        // becomes "Peric x". An unknown name stays as it was written.
        if (letter != 0 && end < text.size() && text[end] == ';') ++end;
        text.remove_prefix(end);
    }
}

}  // namespace

std::string words_of_markup(std::string_view text) {
    // "<b>An</b>a" gives "Ana" in joined and " An a " in apart, so the word is found whether the
    // tag splits a word or separates two.
    std::string joined, apart, spoken;
    while (!text.empty()) {
        const std::size_t tag = std::min(text.find('<'), text.size());
        joined += text.substr(0, tag);
        apart += text.substr(0, tag);
        apart += ' ';
        const std::size_t end = std::min(text.find('>', tag), text.size());
        append_spoken(spoken, text.substr(tag, end - tag));
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return without_named_letters(decoded_letters(joined + ' ' + apart + spoken));
}

}  // namespace orvan::redact
