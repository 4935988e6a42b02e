#include "alike_names.h"

#include <unicode/normalizer2.h>
#include <unicode/translit.h>
#include <unicode/uscript.h>
#include <unicode/uspoof.h>

#include <algorithm>
#include <memory>
#include <stdexcept>

#include "base/unicode.h"

namespace orvan::sign {

namespace {

icu::UnicodeString looks_of(const icu::UnicodeString& name) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::LocalUSpoofCheckerPointer checker(uspoof_open(&error));
    icu::UnicodeString looks;
    if (U_SUCCESS(error))
        uspoof_getSkeletonUnicodeString(checker.getAlias(), 0, name, looks, &error);
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    // Unicode knows one letter that looks like two: "rn" for "m".
    return looks.toLower().findAndReplace("vv", "w").findAndReplace("cl", "d");
}

icu::UnicodeString in_latin(icu::UnicodeString name) {
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::Transliterator> latin(icu::Transliterator::createInstance(
        "Serbian-Latin/BGN; Any-Latin; Latin-ASCII", UTRANS_FORWARD, error));
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    latin->transliterate(name);
    name.findAndReplace("Dj", "D");  // as some write one letter
    return name.findAndReplace("dj", "d");
}

// Its letters and digits alone, in small letters and in the order of their numbers: marks can turn
// a name round, and other letters look like blanks or like nothing.
std::string letters_of(const icu::UnicodeString& name) {
    UErrorCode error = U_ZERO_ERROR;
    icu::UnicodeString parts;
    if (const auto* forms = icu::Normalizer2::getNFKDInstance(error))
        forms->normalize(name, parts, error);
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    std::u32string letters;
    for (int i = 0; i < parts.length(); i = parts.moveIndex32(i, 1)) {
        const UChar32 letter = parts.char32At(i);
        if (u_isalnum(letter)) letters += static_cast<char32_t>(u_tolower(letter));
    }
    std::ranges::sort(letters);
    return utf8_of(letters);
}

// Hardly any name has it, beside European letters at least: nobody knows all that look like others.
bool is_odd(UChar32 letter) {
    UErrorCode error = U_ZERO_ERROR;
    const icu::UnicodeSet* usual = uspoof_getRecommendedUnicodeSet(&error);
    const UScriptCode script = uscript_getScript(letter, &error);
    if (U_FAILURE(error)) throw std::runtime_error(u_errorName(error));
    return u_isalnum(letter) &&
           (!usual->contains(letter) || (script != USCRIPT_LATIN && script != USCRIPT_CYRILLIC &&
                                         script != USCRIPT_GREEK && script != USCRIPT_COMMON));
}

// The name with each letter that such odd ones may stand for, or two of them.
std::set<std::string> without_odd_letters(const icu::UnicodeString& name) {
    icu::UnicodeString usual, odd;
    for (int i = 0; i < name.length(); i = name.moveIndex32(i, 1))
        (is_odd(name.char32At(i)) ? odd : usual).append(name.char32At(i));
    std::set<std::string> names;
    if (odd.isEmpty() || odd.countChar32() > usual.countChar32()) return names;
    for (char letter = 'a'; letter <= 'z'; ++letter) {
        icu::UnicodeString whole = usual;
        for (int i = 0; i < 2 * odd.countChar32(); ++i) {
            whole.append(' ').append(static_cast<UChar32>(letter));
            names.insert(letters_of(looks_of(whole)));
        }
    }
    return names;
}

}  // namespace

std::set<std::string> guises_of(std::string_view name) {
    const auto text = icu::UnicodeString::fromUTF8(seen_text(name));
    std::set<std::string> guises = without_odd_letters(text);
    guises.merge(std::set{letters_of(looks_of(text)),
                          letters_of(looks_of(icu::UnicodeString(text).toLower())),
                          letters_of(in_latin(text))});
    guises.erase("");
    return guises;
}

}  // namespace orvan::sign
