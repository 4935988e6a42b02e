/*
 * Checks how page content is split into operators with their operands, and how the streams behind
 * it are joined and unpacked. The parser tests go through read(), which writes the operations as
 * one line of text, so that a case is a pair of strings. Broken input has to end in a partial
 * result and a false return value, both for operations and for stream data.
 */
#include "pdfobj/content_stream.h"

#include <gtest/gtest.h>

#include "pdfobj/full_writer.h"
#include "pdfobj/page_tree.h"
#include "pdfobj/stream_data.h"
#include "support/pdf_builder.h"

namespace orvan::pdfobj {
namespace {

using namespace std::string_literals;

// "Td(1,2) Tj((a))", with a final "..." when the content breaks off.
std::string read(const std::string& content) {
    std::string text;
    // Returning true from the callback asks for the next operation. The overall result is false
    // when the content ends in the middle of something, even if earlier operations were delivered.
    const bool whole = for_each_operation(content, [&](const Operation& operation) {
        if (!text.empty()) text += ' ';
        text += std::string(operation.name) + "(";
        for (std::size_t i = 0; i < operation.operands.size(); ++i) {
            if (i > 0) text += ',';
            text += operation.operands[i];
        }
        text += ")";
        return true;
    });
    return whole ? text : text + "...";
}

TEST(ForEachOperation, ReadsWhatViewersRead) {
    // Names and brackets need no space around them. In a string, an escaped bracket does not
    // count, a nested pair does, and an escaped backslash leaves the next bracket to close it. A
    // comment ends at "\r" too. Stray closing signs are skipped, while operands without an
    // operator count as broken off.
    const std::pair<std::string, std::string> cases[] = {
        {"", ""},
        {"q 1 0 0 1 0 0 cm/F1 12 Tf(a)Tj", "q() cm(1,0,0,1,0,0) Tf(/F1,12) Tj((a))"},
        {"[(a) -20 <6263>]TJ T*", "TJ([(a) -20 <6263>]) T*()"},
        {"/P <</A[1 <</B(>>)>>]>> BDC", "BDC(/P,<</A[1 <</B(>>)>>]>>)"},
        {"(a\\)(b)\\\\)Tj % (comment\r1 w", "Tj((a\\)(b)\\\\)) w(1)"},
        {"true null (x)'", "'(true,null,(x))"},
        {") ] > } 1 g", "g(1)"},
        {"1 2", "..."},
        {"q (abc", "q()..."},
        {"q [1 2", "q()..."},
        {"q <</A 1", "q()..."},
        {"q (a\\", "q()..."},
        {"q <41", "q()..."},
    };
    for (const auto& [content, operations] : cases)
        EXPECT_EQ(read(content), operations) << content;
}

TEST(ForEachOperation, TakesInlineImagesWhole) {
    const std::string binary = "\x01 EI \xFF\xFE\x02\x03\x04 EI";
    const std::string pixels = "abcd EI text";  // twelve bytes of grey
    // The end of the pixels has to be found despite an "EI" among them. In the first case the
    // bytes after it are no content. In the next two only the size helps: 6 by 2 pixels of 8 bits
    // are 12 bytes. A size far beyond the content must not be believed, hex data ends at ">", and
    // data without any "EI" breaks off.
    const std::pair<std::string, std::string> cases[] = {
        {"q BI /W 9 /F /Fl ID " + binary + "\nQ", "q() BI(/W,9,/F,/Fl) Q()"},
        {"BI /W 6/H 2/BPC 8/CS /G ID " + pixels + "\nEI Q", "BI(/W,6,/H,2,/BPC,8,/CS,/G) Q()"},
        {"BI /W 6/H 2/BPC 8/CS /G ID " + pixels + "EI Q", "BI(/W,6,/H,2,/BPC,8,/CS,/G) Q()"},
        {"BI /W 99999/H 99999 ID ab\nEI Q", "BI(/W,99999,/H,99999) Q()"},
        {"BI /F /AHx ID 00FF>EI Q", "BI(/F,/AHx) Q()"},
        {"BI /W 1 ID \xFF\xFE", "BI(/W,1)..."},
    };
    for (const auto& [content, operations] : cases)
        EXPECT_EQ(read(content), operations) << content;
}

TEST(ForEachOperation, StandsHostileContent) {
    // A million open brackets must not lead to a million nested calls, which would exhaust the
    // stack.
    EXPECT_EQ(read(std::string(1'000'000, '[')), "...");
    EXPECT_EQ(read(std::string(1'000'000, '(')), "...");
    std::string numbers;
    for (int i = 0; i < 1'000'000; ++i)
        numbers += "1 ";
    // If every number were kept as an operand, the text would have about two million characters,
    // so the list has to be bounded.
    EXPECT_LT(read(numbers + "m").size(), 1000u);
}

TEST(PageContent, JoinsStreamsAndTellsWhatIsMissing) {
    // Object 6 is a good stream, 7 claims a compression that it does not have, and 9 does not
    // exist.
    const Document document = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R>>",
        "<</Type/Pages/Kids[3 0 R 4 0 R 5 0 R]/Count 3>>",
        "<</Type/Page/Contents[6 0 R 6 0 R]>>",
        "<</Type/Page/Contents[6 0 R 9 0 R]>>",
        "<</Type/Page/Contents 7 0 R>>",
        stream_object("0 g"),
        stream_object("not deflated", "/Filter/FlateDecode"),
    })));
    const std::vector<QPDFObjectHandle> pages = read_pages(document);
    EXPECT_EQ(page_content(pages[0]).text, "0 g\n0 g\n");
    EXPECT_TRUE(page_content(pages[0]).whole);
    // The missing stream still contributes its line break, and the good one before it is kept.
    EXPECT_EQ(page_content(pages[1]).text, "0 g\n\n");
    EXPECT_FALSE(page_content(pages[1]).whole);
    EXPECT_FALSE(page_content(pages[2]).whole);
}

TEST(StreamData, StopsUnpackingAtTheLimit) {
    const Document document = Document::create_empty();
    const QPDFObjectHandle stream = new_stream(document, Bytes(1'000'000, 'x'));
    Bytes out;
    EXPECT_TRUE(append_decoded_data(out, stream));
    EXPECT_EQ(out.size(), 1'000'000u);
    // The function appends, so the first result has to go before the size can be measured again.
    out.clear();
    // Reaching the limit counts as failure, and what has been unpacked by then may stay in the
    // output but not exceed it.
    EXPECT_FALSE(append_decoded_data(out, stream, 300'000));
    EXPECT_LE(out.size(), 300'000u);
}

// QPDF's own decoding ends the program here.
TEST(StreamData, StandsDamageInEncryptedFiles) {
    const Protection protection = Protection::create("user", "", {});
    const Document plain = Document::open(share(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/Image 3 0 R>>",
        "<</Type/Pages/Kids[]/Count 0>>",
        stream_object("no JPEG", "/Filter/DCTDecode/Width 9/Height 9"),
    })));
    const Bytes file = write_document(plain, {.protection = &protection});
    const Document document = Document::open(share(file), {.password = "user"});
    Bytes out;
    // The data is decrypted but is no JPEG, so decoding fails. It must leave the output empty,
    // because the stored bytes are appended to the same buffer and compared as a whole.
    EXPECT_FALSE(append_decoded_data(out, document.object({3, 0})));
    append_stored_data(out, document.object({3, 0}));
    EXPECT_EQ(as_text(out), "no JPEG");
}

}  // namespace
}  // namespace orvan::pdfobj
