/*
 * Checks latin_catalog on catalogs built byte by byte: once through gettext itself, which has to
 * find and read the converted file, and once with input that must be refused.
 */
#include "desktop/latin_texts.h"

#include <gtest/gtest.h>
#include <libintl.h>
#include <locale.h>
#include <stdlib.h>

#include "base/file.h"
#include "support/temp_folder.h"

namespace orvan::desktop {
namespace {

// A catalog with a single text.
Bytes catalog_of(std::string_view original, std::string_view translation) {
    // Seven numbers of 4 bytes make the head of 28, and two pairs of length and offset follow, so
    // the texts start at 44. For "Type" the original lies at 44, its closing zero at 48 and the
    // translation at 49. Lengths leave the zeros out.
    constexpr std::uint32_t head = 28, texts = head + 16;
    const auto length = static_cast<std::uint32_t>(original.size());
    const std::uint32_t numbers[] = {0x950412DE,
                                     0,
                                     1,
                                     head,
                                     head + 8,
                                     0,
                                     texts,
                                     length,
                                     texts,
                                     std::uint32_t(translation.size()),
                                     texts + length + 1};
    Bytes catalog = to_bytes(std::string_view(reinterpret_cast<const char*>(numbers), texts));
    append(catalog, original);
    catalog.push_back(0);
    append(catalog, translation);
    catalog.push_back(0);
    return catalog;
}

TEST(LatinTexts, GettextFindsCyrillicTranslationsInLatinLetters) {
    const TempFolder folder;
    const std::filesystem::path texts = folder.path() / "sr@latin/LC_MESSAGES";
    std::filesystem::create_directories(texts);
    // Љ and џ each become two letters, so the text changes its length, while %d must come through
    // untouched.
    write_file(texts / "sample.mo", latin_catalog(catalog_of("Type", "Врста: Љубав, џеп (%d)")));
    // The only locale that every system has, under another name: for "C" nothing is translated.
    std::filesystem::create_directory_symlink("/usr/lib/locale/C.utf8", folder.path() / "sr");
    setenv("LOCPATH", folder.path().c_str(), 1);
    ASSERT_NE(setlocale(LC_ALL, "sr"), nullptr);
    setenv("LANGUAGE", "sr@latin", 1);
    bindtextdomain("sample", folder.path().c_str());
    EXPECT_STREQ(dgettext("sample", "Type"), "Vrsta: Ljubav, džep (%d)");
}

TEST(LatinTexts, WhatIsNoCatalogGivesNone) {
    Bytes catalog = catalog_of("Type", "Врста");
    EXPECT_FALSE(latin_catalog(catalog).empty());
    // The table still promises the full translation, which now runs past the end.
    catalog.resize(catalog.size() - 4);
    EXPECT_TRUE(latin_catalog(catalog).empty());
    // These 38 bytes exceed the head's 28, so being too short for a head is not what rules them
    // out.
    EXPECT_TRUE(latin_catalog(to_bytes("%PDF-1.4, and more than enough letters")).empty());
}

}  // namespace
}  // namespace orvan::desktop
