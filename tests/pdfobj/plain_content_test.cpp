/*
 * Feeds short pieces of content to a grammar that takes one operation at a time, and checks which
 * pieces it accepts as a whole.
 */
#include "pdfobj/plain_content.h"

#include <gtest/gtest.h>

namespace orvan::pdfobj {
namespace {

// Three things must hold: the grammar takes the operations, the reading reaches the end, and
// nothing is left open there, as it would be in BT (a) Tj.
bool takes_all(std::string_view content, bool may_save_in_text = false) {
    PlainContent grammar(content, may_save_in_text);
    bool takes = true;
    const bool is_whole = for_each_operation(
        content, [&](const Operation& operation) { return takes = grammar.takes(operation); });
    return takes && is_whole && grammar.is_complete();
}

TEST(PlainContent, TakesWhatStandsInTheStandard) {
    for (const char* content : {
             "q 1 0 0 -1 +.5 5. cm /Fm#20a Do Q",
             "BT /F1 12 Tf 1 0 0 1 9 9 Tm [(a\\)) -20.5 <0041 0a>]TJ T* (b) ' ET",
             "/P <</MCID 0/T(x)>> BDC BT (a) Tj ET EMC",
             "0 0 m 9 9 l 1 0 0 RG 2 w S [3 1] 0 d 0 0 9 9 re W n",
             "0 0 m h S 1 J 9 9 m 9 9 l S",
             "% a comment\n/Cs1 cs .5 scn /P1 scn",
             "BI /W 1/H 1/CS/G/BPC 8 ID x EI",
         })
        EXPECT_TRUE(takes_all(content)) << content;
}

TEST(PlainContent, RefusesWhatReadersTakeInDifferentWays) {
    // Some fail by their operands, such as a single number for Td or a negative line width, others
    // by their place, such as q between a path and its painting.
    for (const char* content : {
             "BT <G000390> Tj ET",
             "BT [(a)[]] TJ ET",
             "BT 9999999999 0 Td ET",
             "BT --5 0 Td ET",
             "BT (5) 0 Td ET",
             "BT 5 Td ET",
             "BT q 5 0 Td Q (a) Tj ET",
             "BT /F#00 9 Tf ET",
             "BT /F\x0B 9 Tf ET",
             "BT (a) Tj",
             "(a) Tj",
             "9 9 l S",
             "0 0 9 9 re q f",
             "0 0 9 9 re W 9 9 l n",
             "-3 w",
             "0000000000000000000000000000000000000000000000000000000000000000000000000000000"
             "000000000000000000000000000000000000000000000000001 w",
             "[-3] 0 d",
             "[0 0] 0 d",
             "2 J 9 9 m 9 9 l S",
             "8 Tr",
             "Q",
             "q ) Q",
             "/F <</A>> BDC EMC",
             "5 unknown",
             "[(a) 5 TJ (0) Tj",
         })
        EXPECT_FALSE(takes_all(content)) << content;
}

TEST(PlainContent, TakesLettersBetweenSavedStatesWhereAsked) {
    // One q stands outside the text and one inside, which the flag allows. The refused pieces show
    // its limits: no move inside the saved part, no second q in it, and no pair that crosses BT or
    // ET.
    const char* letters = "q BT (a) Tj q /F 9 Tf 0 g (b) Tj Q (c) Tj ET Q";
    EXPECT_TRUE(takes_all(letters, true));
    EXPECT_FALSE(takes_all(letters));
    for (const char* content :
         {"BT q 5 0 Td Q ET", "BT q q Q Q ET", "BT q ET", "q BT Q ET", "BT q (a) Tj ET Q"})
        EXPECT_FALSE(takes_all(content, true)) << content;
}

}  // namespace
}  // namespace orvan::pdfobj
