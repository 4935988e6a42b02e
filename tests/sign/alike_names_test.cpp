#include "sign/alike_names.h"

#include <gtest/gtest.h>

#include <algorithm>

namespace orvan::sign {
namespace {

TEST(AlikeNames, AreThoseThatPeopleTakeForOneAnother) {
    struct Pair {
        const char *one, *other;
        bool are_alike = true;
    };
    for (const Pair& pair : {
             Pair{"Ivan Ilić", "lvan llić"},      // with a small L
             Pair{"Ana Popović", "Аnа Popović"},  // with Cyrillic letters
             Pair{"Ana Popovic", "Ana Pοpovic"},  // with a Greek one
             Pair{"Ana Popović", "Ана Поповић"},
             Pair{"Ljiljana Džadžić", "Љиљана Џаџић"},
             Pair{"Đorđe", "Djordje"},
             Pair{"Ana Popović", "POPOVIC ANA"},
             Pair{"Ana", "Аnа\u200B"},
             Pair{"Ivan Ilić", "\u202EćilI navI"},  // shown from right to left
             Pair{"Ivan Ilić", "Ivan\u3164Ilić"},   // with a letter that looks like a blank
             Pair{"Ivan Ilić", "Ivan\u180EIlić"},
             Pair{"Ewa Wolf", "Evva VVolf"},
             Pair{"Adam Merć", "Aclam Rnerć"},
             Pair{"Ilija", "ǃlija"},  // with letters that hardly any name has
             Pair{"Ivan Ilic", "Ivan 丨lic"},
             Pair{"Otto", "Oꝷo"},
             Pair{"Marko Petrović", "Petar Marković", false},
             Pair{"Ана", "Вера", false},
             Pair{"Ana Ilić", "Ana Lalić", false},
             Pair{"", "", false},
         }) {
        const std::set<std::string> one = guises_of(pair.one), other = guises_of(pair.other);
        EXPECT_EQ(std::ranges::any_of(
                      one, [&](const std::string& guise) { return other.contains(guise); }),
                  pair.are_alike)
            << pair.one << ", " << pair.other;
    }
}

}  // namespace
}  // namespace orvan::sign
