/*
 * Switches the language of the toolkit at run time by rewriting the LANGUAGE variable in place.
 * prepare_languages puts a static buffer into the environment; choose_language later writes into
 * that buffer and raises gettext's counter, and in_language picks between the program's own texts
 * by the same choice.
 */
#include "language.h"

#include <array>
#include <cstdlib>
#include <string>

#include "latin_texts.h"

// Part of gettext's interface: a new value makes it look for translations anew.
extern "C" int _nl_msg_cat_cntr;  // NOLINT(bugprone-reserved-identifier)

namespace orvan::desktop {

namespace {

constexpr std::string_view variable = "LANGUAGE=";
// putenv keeps this very array instead of a copy, so it has to last as long as the program.
std::array<char, 256> environment_entry{};
Language chosen = Language::English;

void write_entry(std::string_view languages) {
    char* value = environment_entry.data() + variable.size();
    // 256 less 9 for the name and 1 for the final zero leaves 246 characters; a longer value is
    // cut off.
    const std::size_t room = environment_entry.size() - variable.size() - 1;
    value[languages.copy(value, room)] = '\0';
}

}  // namespace

void prepare_languages() {
    const char* former = std::getenv("LANGUAGE");
    const std::string languages = former != nullptr ? former : "";
    variable.copy(environment_entry.data(), variable.size());
    write_entry(languages);
    ::putenv(environment_entry.data());
}

void choose_language(Language language) {
    chosen = language;
    write_entry(language == Language::SerbianLatin ? "sr@latin" : "en");
    ++_nl_msg_cat_cntr;
}

void complete_toolkit_texts() {
    if (chosen == Language::SerbianLatin) complete_latin_texts();
}

const char* in_language(const char* english, const char* serbian) {
    return chosen == Language::SerbianLatin ? serbian : english;
}

}  // namespace orvan::desktop
