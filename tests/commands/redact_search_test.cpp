/*
 * Searches small generated PDFs for phrases and built-in patterns and compares the texts and areas
 * of the hits. The fixture writes content streams by hand, opens the result and sends the query,
 * and its helpers reduce the answer to the matched texts. A match over several lines comes as
 * several entries, numbered by segment, with areas as fractions of the page from its top left. The
 * tests go from plain lines to scans with invisible text, tables, annotations and page ends, and
 * some redact the area of a hit and read the saved file again.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "base/file.h"
#include "base/fonts/dejavu.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"
#include "support/temp_folder.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class RedactionSearch : public OpenFile {
  protected:
    // Each line a text object of one paragraph.
    void open(const std::vector<std::string>& lines) {
        // A line goes into its PDF string as it is. Tests rely on this to write octal escapes, and
        // to close the string and add operators of their own, as in ") Tj 0 -13 Td ("; what they
        // leave open has to fit the ") Tj T*" that follows. The first baseline is at 700 and T*
        // goes down by 14. The second page has no content, and the search reports on it too.
        std::string content = "BT /F1 12 Tf 14 TL 50 700 Td";
        for (const std::string& line : lines)
            content += " (" + line + ") Tj T*";
        OpenFile::open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                                  "<</Type/Pages/Kids[3 0 R 5 0 R]/Count 2"
                                  "/MediaBox[0 0 600 800]>>",
                                  "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources"
                                  "<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                                  "/Encoding/WinAnsiEncoding>>>>>>>>",
                                  stream_object(content + " ET"), "<</Type/Page/Parent 2 0 R>>"}));
    }
    // Answers what is found of a pattern in each line, which stands on a page of its own.
    std::vector<std::vector<std::string>> found_in_each(const std::string& pattern,
                                                        const std::vector<const char*>& lines) {
        // Object 2 stays empty until the loop has collected the kids. Each line adds its content
        // and then its page: after the three objects at the start, the first line gets 4 and 5,
        // the second 6 and 7. Pages follow the order of the lines, so the page index of a hit is
        // the index of its line.
        std::string kids;
        std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", "",
                                         "<</Type/Font/Subtype/Type1/BaseFont/Helvetica"
                                         "/Encoding/WinAnsiEncoding>>"};
        for (const char* line : lines) {
            const std::string content = std::to_string(objects.size() + 1);
            objects.push_back(
                stream_object("BT /F1 12 Tf 50 700 Td (" + std::string(line) + ") Tj ET"));
            objects.push_back("<</Type/Page/Parent 2 0 R/Contents " + content + " 0 R>>");
            kids += std::to_string(objects.size()) + " 0 R ";
        }
        objects[1] = "<</Type/Pages/Kids[" + kids + "]/Count " + std::to_string(lines.size()) +
                     "/MediaBox[0 0 600 800]/Resources<</Font<</F1 3 0 R>>>>>>";
        OpenFile::open(build_pdf(objects));
        std::vector<std::vector<std::string>> texts(lines.size());
        const json spec = {{"query", {{"kind", "pattern"}, {"value", pattern}}}};
        const json answer = search(spec);
        for (const json& hit : answer["hits"])
            if (hit["segment"] == 0) texts[hit["page"]].push_back(hit["matched"]);
        return texts;
    }
    // What recognition wrote over its picture, in which letters stand on one line: from and to
    // where.
    struct Letter {
        // Pixel columns, the right one not included. The picture has one pixel per point, so these
        // are points as well. By default rows 92 to 99 are black, just above the baseline at 700
        // points, which is 100 rows from the top.
        int left, right;
        int top = 92;
    };
    // Text mode 3 puts the words over the picture without drawing them. Courier at 10 points makes
    // each letter 6 points wide unless Tz changes that. Without letters the picture is blank, and
    // the place of a word can be told from the text alone.
    void open_scan(const std::string& words, const std::vector<Letter>& letters = {}) {
        std::string picture(600 * 800, 'w');
        for (const auto& [left, right, top] : letters)
            for (int y = top; y < top + 8; ++y)
                std::fill_n(picture.begin() + y * 600 + left, right - left, '\0');
        OpenFile::open(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R"
             "/Resources<</XObject<</X 5 0 R>>/Font<</F1<</Type/Font/Subtype"
             "/Type1/BaseFont/Courier/Encoding/WinAnsiEncoding>>>>>>>>",
             stream_object("q 600 0 0 800 0 0 cm /X Do Q BT 3 Tr /F1 10 Tf " + words + " ET"),
             stream_object(picture,
                           "/Type/XObject/Subtype/Image/Width 600/Height 800"
                           "/ColorSpace/DeviceGray/BitsPerComponent 8")}));
    }
    json search(const json& spec) { return answer("redact_search", {{"spec", spec}}); }
    std::vector<std::string> found(const json& spec) {
        std::vector<std::string> texts;
        const json answer = search(spec);
        // A match over several lines has an entry for each segment. Counting segment 0 alone keeps
        // it one text.
        for (const json& hit : answer["hits"]) {
            if (hit["segment"] == 0) texts.push_back(hit["matched"]);
        }
        return texts;
    }
    std::vector<std::string> found_pattern(const std::string& name) {
        json spec;
        spec["query"] = {{"kind", "pattern"}, {"value", name}};
        return found(spec);
    }
};

using Texts = std::vector<std::string>;

// Recognition guesses where the letters of a word lie.
TEST_F(RedactionSearch, CoversWholeWordsOfScans) {
    open_scan("60 700 Td (to XSmithX now) Tj");
    const json spec = {{"query", {{"kind", "phrase"}, {"value", "Smith"}}}};
    const json hit = search(spec)["hits"].at(0);
    // The text keeps the five letters of the phrase, while the area has to cover all seven of
    // "XSmithX".
    EXPECT_EQ(hit["matched"], "Smith");
    const double left = hit["rect"]["x"].get<double>() * 600;
    const double right = left + hit["rect"]["width"].get<double>() * 600;
    EXPECT_GT(left, 76);  // each letter is 6 points wide: the word stands from 78 to 120
    EXPECT_LT(left, 79);
    EXPECT_GT(right, 119);
    EXPECT_LT(right, 123);
}

// Which may take each word for a text of its own.
TEST_F(RedactionSearch, WordsOfAScanAreReadOnAlongTheirLine) {
    // Td counts from the start of the current line: 38 steps to the next group, and -76 goes back
    // over two of them, 14 points lower. This gives four rows of three groups that also line up in
    // columns. The phrase is the second row; read down the columns, its groups would not follow
    // each other.
    const std::string next_group = ") Tj 38 0 Td (", next_row = ") Tj -76 -14 Td (";
    open_scan("60 700 Td (01632" + next_group + "960" + next_group + "184" + next_row + "07700" +
              next_group + "900" + next_group + "185" + next_row + "02079" + next_group + "460" +
              next_group + "958" + next_row + "01184" + next_group + "961" + next_group +
              "331) Tj");
    EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", "07700 900 185"}}}}),
              (Texts{"07700 900 185"}));
}

TEST_F(RedactionSearch, Patterns) {
    // The first of each pair is the name that a query passes as its value.
    EXPECT_EQ(program.text("list_redact_patterns", json::object()),
              R"([["phoneNumbers","Phone Numbers"],["creditCards","Credit Cards"],)"
              R"(["socialSecurityNumbers","Social Security Numbers"],)"
              R"(["emailAddresses","Email Addresses"],["dates","Dates"],["jmbg","JMBG"]])");
    // 31.13.2024 has no such month and is left to the phone numbers, while 31.12.2024 is not. By
    // the Luhn rule the card ending in 1486 adds up to 80, a multiple of ten, and the one ending
    // in 1487 to 81. \226 is an en dash in WinAnsi. A date may name 30 February but not month 13.
    // For the first jmbg the weighted sum is 102, and 11 - 102 % 11 gives its last digit, 8; the
    // second ends in 7 and the third begins with day 32.
    const struct {
        const char* pattern;
        const char* line;
        Texts found;
    } cases[] = {
        {"phoneNumbers",
         "Tel. 011/3248-555, 123456 or 31.12.2024, 31.13.2024",
         {"011/3248-555", "31.13.2024"}},
        {"phoneNumbers", "4539578763621486", {}},
        {"creditCards", "4539 5787 6362 1486 and 4539 5787 6362 1487", {"4539 5787 6362 1486"}},
        {"creditCards", "VISA 4111 1111 1111 1111", {"4111 1111 1111 1111"}},
        {"creditCards", "4539\\2265787\\2266362\\2261486", {"4539–5787–6362–1486"}},
        {"socialSecurityNumbers",
         "078-05-1120 000-05-1120 666-05-1120 078-00-1120 x078-05-1120",
         {"078-05-1120"}},
        {"emailAddresses", "<ana.petrovic+x@primer.co.rs>, a@b", {"ana.petrovic+x@primer.co.rs"}},
        {"dates",
         "2024-02-30 2024-13-01, 5. maj 2026., March 3rd, 2025; 13/13/2024",
         {"2024-02-30", "5. maj 2026", "March 3rd, 2025"}},
        {"jmbg", "0101990710008 0101990710007 3201990710006", {"0101990710008"}},
    };
    for (const auto& [pattern, line, texts] : cases) {
        open({line});
        EXPECT_EQ(found_pattern(pattern), texts) << line;
    }
}

// As people here write them, and what only looks like it.
TEST_F(RedactionSearch, PatternsAsPeopleWriteThem) {
    // Entries of lines must be found whole, and entries of others must give nothing for the same
    // pattern. Shape alone doesn't decide: the plain "3248557" is a phone number, "Kundennummer:
    // 1002345" is none. Two of the others for cards even pass the check digit, as 1996 1997 1998
    // 1999 adds up to 110 and 4050821808442 to 50, so a correct sum is not enough to take a
    // number.
    const struct {
        const char* pattern;
        std::vector<const char*> lines;
        std::vector<const char*> others;
    } cases[] = {
        {"phoneNumbers",
         {"+33 1 23 45 67 89",   "+385 1 4567 890",        "+43 1 23456-78",    "00381 11 3248 555",
          "+381 (0)11 3248-555", "+49 (0) 221 / 12 34 56", "0221 12345-0",      "011 - 3248 555",
          "+44(0)1632960001",    "+49 (0)89 1234567",      "1-800-555-0199",    "1.800.555.0199",
          "1 (800) 555-0199",    "1 212 555 0187",         "3248557",           "62.12.34.56",
          "064 / 123 - 4567",    "011 3 248 555",          "+ 381 64 123 4567", "06 1 234 5678",
          "06 1 234 56 78",      "(06 1) 234 5678",        "(0 30) 1 23 45 67", "030/1 23 45 67",
          "0221 / 55 66 - 29",   "0221 12345 / 23",        "(555) 23 78 -51",   "0 800 123 4567",
          "0 1 6 3 2 9 6 0 9 8", "06/30/123-4567",         "381641234567",      "333.5550184",
          "0 341 / 55 50 18"},
         {"01.01.24 - 31.12.24",
          "01 02 03 04 05 06 07 08 09 10",
          "from 2023/2024",
          "1 050 000 000",
          "1. 2. 2024",
          "DE92 7607 0012 0750 0077 00",
          "192.168.100.25",
          "0101990710008",
          "29.03.2024 14:30",
          "Invoice No. 2024-00123",
          "Rechnung 1002345678",
          "PIB: 101234567",
          "Maticni broj 07123456",
          "Kundennummer: 1002345",
          "Belegnummer 20180921",
          "INC-20240312",
          "I. 567/2023",
          "Case #00123456",
          "NT 0045678",
          "meternummer is 0042 118 877",
          "Kabel, Art. 0815 4711 22",
          "UStId DE 232 446 240",
          "Steuer-Nr. 044 241 601 03",
          "broj 03-412/2024",
          "GLN 4304171000002",
          "Capital 10 000 000 EUR",
          "Broj polise 0012345678",
          "EIN 12-3456789",
          "open 13.30-17.30",
          "Steuer-Identifikationsnummer: 86 095 742 719",
          "Charge 0815 4711",
          "TAJ: 123 456 788",
          "Vertragskonto 200 4711 0815",
          "Postfach 10 06 14 04006 Leipzig",
          "IBAN SI56 0110 0600 0008 0520",
          "GPS 48.137154 11.576124",
          "Davcna st.: 87654321",
          "4012345678901",
          "12 345 678",
          "Sendungsnummer 00340 4341 6109 5550 184",
          "Numero de commande 01 18 77 24 50",
          "share 112/1000",
          "1200/800/750 mm",
          "RE-819-9931",
          "parcel 1Z 999 AA1 01 2345 6784",
          "offer 2024-098-112",
          "tax 09/123/45678",
          "bus 05221-12",
          "65 120348 G 512",
          "03 18 22 27 29 36",
          "01 13 25 37 49",
          "08.00 08.50 09.40 10.45",
          "1 85 05 78 006 084 36"}},
        {"dates",
         {"12. januara 2024",
          "1. 2. 2024",
          "15. XI 1987",
          "12. Marz 2024",
          "12th of May 2024",
          "3. dec. 2024",
          "12. marta",
          "March 12th",
          "March 12,2024",
          "Jan 15",
          "12 March",
          "March 2024",
          "mart 2024",
          "31st of January 2025",
          "2nd day of May 2024",
          "12.03.",
          "12. i 13. maja 2024",
          "3. bis 5. Juni",
          "09/2015 - 02/2019",
          "12.-15.03.2024",
          "12. 3. i 15. 3. 2024",
          "12/III/2024",
          "April-May 2024",
          "3November 2026",
          "1 er decembre 2026",
          "12./13. Oktober",
          "1er fevrier 2024",
          "15 aout",
          "3 mei 2024",
          "augustus 2023",
          "novembru 2023",
          "7. studenoga 1991",
          "7 de noviembre de 1991",
          "7 Nov. '91",
          "1966. marcius 3",
          "2024. 03. 12",
          "2024. III. 12",
          "2024. szept. 5",
          "marcius 12-en",
          "12. 3. 85",
          "14. februarja 2024",
          "3. januarja",
          "1o maggio 2024",
          "10 al 12 luglio 2024",
          "15 lug. 2023",
          "ozujku 2024",
          "15-og marta 2024",
          "March 12-15, 2024",
          "12 / 03 / 2024",
          "12/2023 bis 03/2024",
          "24. Feber 1946",
          "09/2019. - danas"},
         {"1. 2. 3.", "5 i 2024", "192.168.1.20", "tacka 12. stav 2. red 15", "10.20.30.40",
          "Section 5 may apply", "12 avg 5", "clause 12 may be", "12.10. Haftung", "3.1. und 3.2.",
          "Sl. glasnik 12/2024", "for $12.05."}},
        {"socialSecurityNumbers", {"078-05-1120", "078051120"}, {"PIB 101234567", "+381 11 3248"}},
        {"creditCards",
         {"4539 5787 6362 1486"},
         {"DE61 3704 0044 0532 0130 02", "1996 1997 1998 1999", "4050821808442"}},
    };
    for (const auto& [pattern, lines, others] : cases) {
        // One document holds all lines of a pattern. A line that comes back in two pieces, or
        // without its opening bracket, fails just as one that isn't found.
        const std::vector<Texts> found = found_in_each(pattern, lines);
        for (std::size_t i = 0; i < lines.size(); ++i)
            EXPECT_EQ(found[i], Texts{lines[i]});
        const std::vector<Texts> taken = found_in_each(pattern, others);
        for (std::size_t i = 0; i < others.size(); ++i)
            EXPECT_EQ(taken[i], Texts{}) << others[i];
    }
    // The 08 behind the comma could pass for a short year and has to stay out.
    open({"Delivery 12 March, 08:00-12:00"});
    EXPECT_EQ(found_pattern("dates"), Texts{"12 March"});
    // Nothing but blanks divides two phone numbers and a date, so the cuts have to come from the
    // shape of the groups.
    open({"Ana Kos 011 3248 555 064 123 4567 12.05.2024"});
    EXPECT_EQ(found_pattern("phoneNumbers"), (Texts{"011 3248 555", "064 123 4567"}));
    open({"1-800-555-0199 1-212-555-0187 or 212-555-0187"});
    EXPECT_EQ(found_pattern("phoneNumbers"),
              (Texts{"1-800-555-0199", "1-212-555-0187", "212-555-0187"}));
}

TEST_F(RedactionSearch, PhoneNumbersBesideOthers) {
    // Words beside a number decide for or against it: in one line "Rufnummer 3248557" is taken and
    // "Kundennummer 3248558" is not. It isn't enough that a word begins alike: "Racunovodstvo" and
    // "Tickets" leave their numbers in, "racun" and "Ticket-Nr." rule theirs out. Times, dates,
    // postcodes and prices next to a number are cut off, while a short ending such as the -85
    // behind "Fax" is a hit of its own.
    const struct {
        const char* line;
        Texts found;
    } cases[] = {
        {"Ihre Rufnummer 3248557, Kundennummer 3248558", {"3248557"}},
        {"pozovite broj 0641234567 ili racun 0641234568", {"0641234567"}},
        {"Order 4711 0221 12345, tel. no. 3248-555", {"0221 12345", "3248-555"}},
        {"Racunovodstvo 0641234567, za porudzbine 0641234568", {"0641234567", "0641234568"}},
        {"Customer service 5550199, our new number 555-0198", {"5550199", "555-0198"}},
        {"Invoice queries 5550199, invoice 5550198", {"5550199"}},
        {"period 01.05.14-31.05.14", {}},
        {"Tel 0117 496 0777 0117 496 0778", {"0117 496 0777", "0117 496 0778"}},
        {"Tel 030 1234567 030 1234568 Fax", {"030 1234567", "030 1234568"}},
        {"01 42 68 53 00 06 12 34 56 78", {"01 42 68 53 00", "06 12 34 56 78"}},
        {"ring 07700 900 461 12 March or 0117 496 0777 9 to 17",
         {"07700 900 461", "0117 496 0777"}},
        {"Tel. 030 5550184 8-12 Uhr", {"030 5550184"}},
        {"Tel. 030 5550184 \\(9 bis 17 Uhr\\)", {"030 5550184"}},
        {"Tel. 030 5550184 / 1. Stock", {"030 5550184"}},
        {"Tel. 030 5550184. 14 Tage", {"030 5550184"}},
        {"24.11. 0341 5557122 Kos", {"0341 5557122"}},
        {"13.11. 08:05 0177 5550 83 Kos", {"0177 5550 83"}},
        {"14.11. 9:03 0345/555018 Kos", {"0345/555018"}},
        {"Tel. 1:06 12 34 56 78", {"06 12 34 56 78"}},
        {"Kos \\(0351 5550-184\\)", {"0351 5550-184"}},
        {"Tel. 021/555-018, 555-019", {"021/555-018", "555-019"}},
        {"Tel. 030 5550-1840 bis -1844, 845 EUR", {"030 5550-1840", "-1844"}},
        {"0151 496 0400 ext. 2214", {"0151 496 0400 ext. 2214"}},
        {"847-555-0133 ext. 204", {"847-555-0133 ext. 204"}},
        {"Telefon 030 90175-0, Durchwahl 030 90175-418", {"030 90175-0", "030 90175-418"}},
        {"Tel \\(089\\) 555 01 84, Fax -85", {"(089) 555 01 84", "-85"}},
        {"Ph: 9437545260", {"9437545260"}},
        {"unter 04681 5550 12 an", {"04681 5550 12"}},
        {"Telekom Kundennr. 2204718834, 030 5550184", {"030 5550184"}},
        {"Fax 0 61 31/55 50 18, Telefon 0 89 / 5 55 01 84",
         {"0 61 31/55 50 18", "0 89 / 5 55 01 84"}},
        {"Rechnung: 0341 5557122, Accounts 020 7946 0958", {"0341 5557122", "020 7946 0958"}},
        {"richiamare al numero 333-5550177", {"333-5550177"}},
        {"0221 471088 50667 Bonn", {"0221 471088"}},
        {"011 3248 555/011 3248 556", {"011 3248 555", "011 3248 556"}},
        {"212-555-0187 212-555-0188", {"212-555-0187", "212-555-0188"}},
        {"4539 5787 6362 1486 0117 496 0777", {"0117 496 0777"}},
        {"Tickets 0221 47 10 88, Ticket-Nr. 0221 47 10 89", {"0221 47 10 88"}},
    };
    for (const auto& [line, texts] : cases) {
        open({line});
        EXPECT_EQ(found_pattern("phoneNumbers"), texts) << line;
    }
    // An expiry date, a day or an amount behind a card begins with digits too and must not be
    // drawn into its number.
    for (const char* behind : {"12/27 CVV 123", "03.11.2026", "34.20 EUR", "850.00"}) {
        open({"Card 4539 5787 6362 1486 " + std::string(behind)});
        EXPECT_EQ(found_pattern("creditCards"), Texts{"4539 5787 6362 1486"}) << behind;
    }
    // The label in brackets behind the first number says that it is an article code. It must rule
    // out that number without touching the card further on.
    open({"KR3M 4012345001235 \\(GTIN\\), card 4539578763621486 \\(Ana Kos\\)"});
    EXPECT_EQ(found_pattern("creditCards"), Texts{"4539578763621486"});
    // Eight equal groups have to come out as two cards of sixteen digits. Both pass the Luhn rule,
    // with sums of 80 and 60.
    open({"4539 5787 6362 1486 5555 5555 5555 4444"});
    EXPECT_EQ(found_pattern("creditCards"), (Texts{"4539 5787 6362 1486", "5555 5555 5555 4444"}));
    // "Mary" begins like a month and "May" is one, but here they are names behind dates that are
    // already complete.
    open({"born 12 March 1984 Mary Maynard, 3 April 85 May Smith"});
    EXPECT_EQ(found_pattern("dates"), (Texts{"12 March 1984", "3 April 85"}));
    // The line end appears as a blank in the matched text, even behind a hyphen that splits the
    // month.
    open({"by 15 Decem-", "ber 2026"});
    EXPECT_EQ(found_pattern("dates"), Texts{"15 Decem- ber 2026"});
    // A range counts as two dates. The phone numbers above take nothing from the same digits.
    open({"for the period", "01.05.14-31.05.14"});
    EXPECT_EQ(found_pattern("dates"), (Texts{"01.05.14", "31.05.14"}));
}

// The postcode below a house number is no part of a phone number, but the next groups of one are.
TEST_F(RedactionSearch, PhoneNumbersOverLineEnds) {
    // A number that is complete is not extended: "0941 55 50 18" stops before "3 Zimmer". One that
    // ends with a hyphen or is still short goes on, so "0941 550187-" takes the 23 and "011 3248"
    // the 55512, with a blank for the line end. A line that starts with a year, as "2011 - 2014",
    // is no continuation either.
    const struct {
        std::vector<std::string> lines;
        Texts found;
    } cases[] = {
        {{"Ana Kos", "Njegoseva 12", "11000 Beograd"}, {}},
        {{"Ana Kos", "Bulevar 112", "21000 Novi Sad"}, {}},
        {{"Ana Kos", "Bulevar 112", "1000 Ljubljana"}, {}},
        {{"Ana Kos", "Cara Dusana 112/4", "18000 Bonn"}, {}},
        {{"ACME, Bonn", "PIB", "101234567"}, {}},
        {{"Hauptstr. 12", "50667 Bonn, 0221 12345"}, {"0221 12345"}},
        {{"Please call Ana at 011 3248", "55512 Monday"}, {"011 3248 55512"}},
        {{"Please call Ana at 555", "0199 or write"}, {"555 0199"}},
        {{"(Telefon 0732 555 018)", "2011 - 2014 Bonn"}, {"0732 555 018"}},
        {{"Ana Kos, Tel. 0732 55501 84", "93055 Regensburg"}, {"0732 55501 84"}},
        {{"Ana Kos, Tel. 0941 55 50 18", "3 Zimmer"}, {"0941 55 50 18"}},
        {{"Ana Kos, Tel. 0941 550187-", "23 anrufen"}, {"0941 550187- 23"}},
        {{"Ana Kos, Tel. 0176 555 018", "40 anrufen"}, {"0176 555 018 40"}},
    };
    for (const auto& [lines, texts] : cases) {
        open(lines);
        EXPECT_EQ(found_pattern("phoneNumbers"), texts) << lines[0];
    }
}

// Its words stand for themselves, and those of a stretched line far apart.
TEST_F(RedactionSearch, PhoneNumbersOverLineEndsOfScans) {
    // last ends the upper row and next begins the lower one. "0113 496 0123" is complete and
    // doesn't take the 13, and 1250 with 3000 makes no phone number. The case with +49 closes its
    // string and puts 171 at 255 itself, so that the number consists of three separate words.
    const struct {
        const char *last, *next;
        Texts found;
    } cases[] = {
        {"212-", "555-0111", {"212- 555-0111"}},
        {"0113 496", "0123", {"0113 496 0123"}},
        {"0113 496 0123", "13", {"0113 496 0123"}},
        {"1250", "3000", {}},
        {"+49 ) Tj 1 0 0 1 255 700 Tm (171 ", "234", {"+49 171 234"}},
    };
    for (const auto& [last, next, texts] : cases) {
        // An absolute Tm places each word: at 60, 150 and 210 in the upper row, at 60, 150 and 250
        // in the lower. The wide gaps within a row must not keep the end of one from being joined
        // to the start of the next.
        open_scan(
            "1 0 0 1 60 700 Tm (reached ) Tj 1 0 0 1 150 700 Tm (me ) Tj 1 0 0 1 210 700 Tm (" +
            std::string(last) + " ) Tj 1 0 0 1 60 686 Tm (" + next +
            " ) Tj 1 0 0 1 150 686 Tm (and ) Tj 1 0 0 1 250 686 Tm (wrote ) Tj");
        EXPECT_EQ(found_pattern("phoneNumbers"), texts) << last;
    }
}

// Recognition doesn't know each sign in each language.
TEST_F(RedactionSearch, AddressesInScans) {
    // A Q stands where the address had its @. The hit keeps the text as it was recognised.
    open_scan("60 700 Td (write to ana.kosQfirma.hr or call) Tj");
    EXPECT_EQ(found_pattern("emailAddresses"), Texts{"ana.kosQfirma.hr"});
}

// In lines that are stretched to the edges of their column, in short ones below each other, and not
// over the columns of a table.
TEST_F(RedactionSearch, NumbersThatThePageSpreads) {
    // Numbers in TJ are thousandths of the font size: at 12 points, -700 opens a gap of 8.4 points
    // and -3000 one of 36. Three groups with equal gaps are read on even at -3000, but after -700
    // a gap of -3000 looks like the next column and nothing is found. Groups below each other are
    // joined if they make up a number, as 064 above 123 4567, and not if they merely count, as 14,
    // 15, 16, 17.
    const struct {
        const char* pattern;
        const char* groups;  // letters are 12 points high
        Texts found;
    } cases[] = {
        {"phoneNumbers", "[(011)-700(3248)-700(555)-700(ends)] TJ", {"011 3248 555"}},
        {"phoneNumbers", "[(call)-2400(011)-2400(3248)-2400(555)] TJ", {"011 3248 555"}},
        {"creditCards",
         "[(4111)-700(1111)-700(1111)-700(1111)-700(x)] TJ",
         {"4111 1111 1111 1111"}},
        {"dates", "[(on)-2000(12.)-2000(March)-2000(2024)] TJ", {"12. March 2024"}},
        {"phoneNumbers", "[(011)-3000(3248)-3000(555)] TJ", {"011 3248 555"}},
        {"phoneNumbers", "[(011)-700(3248)-3000(555)] TJ", {}},
        {"phoneNumbers", "(Tel: 064) Tj T* (123 4567) Tj T* (Bonn) Tj", {"064 123 4567"}},
        {"phoneNumbers", "(14) Tj T* (15) Tj T* (16) Tj T* (17) Tj", {}},
        {"phoneNumbers", "(+39 06) Tj T* (1234) Tj T* (5678) Tj", {"+39 06 1234 5678"}},
        {"phoneNumbers", "(01 42) Tj T* (68 53) Tj T* (00) Tj", {"01 42 68 53 00"}},
        {"phoneNumbers",
         "(064 123 4567) Tj T* (064 123 4568) Tj T* (12) Tj",
         {"064 123 4567", "064 123 4568"}},
        {"phoneNumbers", "(011) Tj T* (012) Tj T* (013) Tj T* (014) Tj", {}},
        {"phoneNumbers", "[(1,019)-2000(642)-2000(690)] TJ", {}},
        {"phoneNumbers", "(0307) Tj T* (0511.91) Tj", {}},
        {"phoneNumbers", "[(0113 496 0456)-2500(1250)-2500(3000)] TJ", {"0113 496 0456"}},
        {"phoneNumbers", "[(+381)-2000(64)-2000(1234)-2000(567)] TJ", {"+381 64 1234 567"}},
        {"dates", "(page 10.) Tj T* (11. Link) Tj", {}},
        // Between the edges of a justified column: all these letters are equally wide.
        {"phoneNumbers",
         "(dudendonabepagodehubanugedopenoquadabenu) Tj T* 30.02 Tw (0421 33 44 55 66 ned) Tj "
         "0 Tw T* (dudendonabepagodehubanugedopenoquadabenu) Tj",
         {"0421 33 44 55 66"}},
        {"dates", "(4 May) Tj T* (19 May) Tj", {"4 May", "19 May"}},
        {"dates", "(until 20.I.) Tj T* (2024. Or) Tj", {"20.I. 2024"}},
        // Letters that stand as far apart as words do elsewhere.
        {"phoneNumbers", "2 Tc (Phone 0221 471088 or) Tj 0 Tc", {"0221 471088"}},
        {"phoneNumbers", "(0851 93 12 34 5 or) Tj", {"0851 93 12 34 5"}},
    };
    for (const auto& [pattern, groups, texts] : cases) {
        // Closes the string of the first line and goes 40 points down, so that this line is no
        // close neighbour of the groups. The bracket at the end opens a string for the closing
        // part that open() adds.
        open({"Whoever wants to know more) Tj 0 -40 Td " + std::string(groups) + " ("});
        EXPECT_EQ(found_pattern(pattern), texts) << groups;
    }
}

// Whatever stands beside its lines: without rules, nobody can tell cells from lines.
TEST_F(RedactionSearch, ReadsOnAlongEveryWay) {
    struct Text {
        int x, y;
        const char* words;  // letters are 10 points high and 6 wide
    };
    // Each page is a list of words at fixed places, written to the file in this order. A cell is
    // read on downwards past what stands to its right: "ana.kos@werk-" at 90 continues with
    // "bonn.rs" at 90 and not with the 120 at 200. Cases that find nothing have close relatives
    // that do: "Studio Mirko" beside "Tot Ivana" are two people, while "Mirko" and "Tot", alone in
    // their cells, are one name.
    const struct {
        const char* kind;
        const char* value;
        std::vector<Text> page;
        Texts found;
    } cases[] = {
        {"pattern",
         "emailAddresses",
         {{60, 700, "1"}, {90, 700, "ana.kos@werk-"}, {200, 700, "120"}, {90, 688, "bonn.rs"}},
         {"ana.kos@werk- bonn.rs"}},
        {"pattern",
         "emailAddresses",
         {{90, 700, "ana@mail"}, {200, 700, "12"}, {90, 688, "haus.rs"}, {90, 676, "ben@kos.rs"}},
         {"ana@mail haus.rs", "ben@kos.rs"}},
        // A narrow cell breaks words anywhere.
        {"pattern",
         "emailAddresses",
         {{60, 700, "Kos"}, {90, 700, "ana.kos@firma.exa"}, {260, 700, "120"}, {90, 688, "mple"}},
         {"ana.kos@firma.exa mple"}},
        {"pattern",
         "emailAddresses",
         {{60, 700, "1"}, {90, 700, "a.kosovic"}, {160, 700, "3.01"}, {90, 688, "ka@kb.rs"}},
         {"a.kosovic ka@kb.rs"}},
        {"pattern",
         "dates",
         {{60, 700, "Kos 28."},
          {126, 700, "030"},
          {84, 688, "May"},
          {126, 688, "555"},
          {84, 676, "2025"},
          {60, 664, "Anna"}},
         {"28. May 2025"}},
        {"pattern",
         "phoneNumbers",
         {{60, 700, "0160"}, {120, 700, "9551"}, {60, 688, "2074"}, {260, 688, "85"}},
         {"0160 9551 2074"}},
        {"pattern",
         "phoneNumbers",
         {{60, 700, "Tel."},
          {144, 700, "02"},
          {216, 700, "99"},
          {288, 700, "55"},
          {360, 700, "12"},
          {432, 700, "48"}},
         {"02 99 55 12 48"}},
        {"pattern",
         "phoneNumbers",
         {{60, 700, "2250"},
          {120, 700, "980"},
          {180, 700, "2500"},
          {60, 688, "0102"},
          {60, 676, "0104"}},
         {}},
        {"pattern",
         "phoneNumbers",
         {{60, 700, "Kos"},
          {120, 700, "Jena"},
          {180, 700, "03641 5550-"},
          {300, 700, "120"},
          {180, 688, "24"},
          {60, 676, "Ilic"}},
         {"03641 5550- 24"}},
        // The code of an area stands alone above its number.
        {"pattern",
         "phoneNumbers",
         {{60, 700, "Ana Kos"},
          {160, 700, "021"},
          {240, 700, "29"},
          {160, 688, "555-123"},
          {60, 670, "Ben Tot"},
          {160, 670, "0221"},
          {240, 670, "36"},
          {160, 658, "5550184"}},
         {"021 555-123", "0221 5550184"}},
        // Neither the next column nor the next row of a list goes on with a number.
        {"pattern",
         "phoneNumbers",
         {{60, 700, "0345/555546"},
          {160, 700, "34"},
          {200, 700, "06771"},
          {260, 700, "Halle"},
          {60, 688, "0345/555547"},
          {160, 688, "35"},
          {200, 688, "06566"},
          {260, 688, "Burg"}},
         {"0345/555546", "0345/555547"}},
        // A column goes on beneath its lines, not in the column before it.
        {"pattern",
         "phoneNumbers",
         {{60, 700, "since"},
          {300, 700, "desks 030 555"},
          {300, 688, "every day of the"},
          {300, 676, "week"},
          {60, 688, "0184"}},
         {}},
        {"pattern", "dates", {{60, 700, "Row 5"}, {160, 700, "May 2024"}}, {"May 2024"}},
        // The number of a row was taken into its name.
        {"phrase",
         "Kos, Eva-Maria",
         {{72, 700, "Kos,"}, {60, 688, "2 Eva-Maria"}, {260, 688, "85"}},
         {"Kos, Eva-Maria"}},
        // The next column was taken into the line.
        {"phrase",
         "Eva-Maria Kos",
         {{60, 700, "ask Eva-Maria 28. May"}, {60, 688, "Kos"}, {144, 688, "2025"}},
         {"Eva-Maria Kos"}},
        {"phrase",
         "Annabel",
         {{60, 700, "2 Anna 28. May"}, {72, 688, "bel"}, {102, 688, "2025"}},
         {"Anna bel"}},
        {"phrase",
         "Eva-Maria Kos",
         {{60, 700, "ask Eva-Maria about the"}, {60, 688, "Kos family"}},
         {}},
        // Two texts in two columns, one above the other.
        {"phrase",
         "Anna Kos",
         {{60, 700, "all goes to my niece Anna"},
          {300, 700, "Kos and to her son"},
          {60, 683, "The other text stands"},
          {300, 683, "in columns as well"}},
         {"Anna Kos"}},
        // Three texts side by side, as at the foot of a letter.
        {"phrase",
         "Eva-Maria Kos",
         {{60, 700, "Harbour House"},
          {200, 700, "Eva-Maria"},
          {340, 700, "DE80 8105 3272"},
          {60, 688, "12 Long Street"},
          {200, 688, "Kos"},
          {340, 688, "0641 0044 71"}},
         {"Eva-Maria Kos"}},
        // Rows stand further apart than the lines of a cell.
        {"phrase",
         "Anna Maria",
         {{60, 700, "Anna"},
          {160, 700, "Kos"},
          {260, 700, "Bonn"},
          {60, 684, "Maria"},
          {160, 684, "Tot"},
          {260, 684, "Jena"},
          {60, 668, "Anna"},
          {160, 668, "Beck"},
          {260, 668, "Ulm"},
          {60, 656, "Maria"}},
         {"Anna Maria"}},
        // The title of both columns stands above neither.
        {"phrase",
         "Anna Kos",
         {{160, 720, "Contract about the house in Bonn"},
          {60, 700, "the house in the old town"},
          {60, 688, "of Bonn belongs to Anna"},
          {300, 700, "Kos and to her son as"},
          {300, 688, "well as to the others"}},
         {"Anna Kos"}},
        // Two people side by side.
        {"phrase",
         "Mirko Tot",
         {{60, 700, "Studio Mirko"},
          {200, 700, "Tot Ivana"},
          {60, 688, "Harbour 12"},
          {200, 688, "Long Street 5"}},
         {}},
        // But a name may have two cells.
        {"phrase",
         "Mirko Tot",
         {{60, 700, "Mirko"}, {200, 700, "Tot"}, {60, 688, "Ivana"}, {200, 688, "Kos"}},
         {"Mirko Tot"}},
        // A printed mail that quotes another one.
        {"phrase",
         "Anna Kos",
         {{60, 700, "> Could you please ask Anna"}, {60, 688, "> Kos for the key of the house?"}},
         {"Anna > Kos"}},
        {"pattern",
         "phoneNumbers",
         {{60, 700, "> Could you call 020 7946"}, {60, 688, "> 0018 for the key of it?"}},
         {"020 7946 > 0018"}},
        // Each cell holds two lines, which stand closer than the rows.
        {"phrase",
         "Anna Kos",
         {{60, 700, "Anna"},
          {160, 700, "DE92 7607"},
          {260, 700, "rent"},
          {60, 689, "Kos"},
          {160, 689, "0012 0750"},
          {260, 689, "11/24"},
          {60, 667, "Ben"},
          {160, 667, "DE92 7607"},
          {260, 667, "rent"}},
         {"Anna Kos"}},
    };
    for (const auto& [kind, value, page, texts] : cases) {
        // Tm sets an absolute place, so no text depends on the one before it. The leading "ET " is
        // three characters long, and substr(3) below drops it again, which leaves a stream that
        // begins with BT.
        std::string content = "ET BT /F1 10 Tf ";
        for (const auto& [x, y, words] : page)
            content += "1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + words +
                       ") Tj ";
        OpenFile::open(build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                                  "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                                  "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1"
                                  "<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
                                  stream_object(content.substr(3) + "ET")}));
        EXPECT_EQ(found({{"query", {{"kind", kind}, {"value", value}}}}), texts) << page[0].words;
    }
}

// A cell has its text to itself, whatever stands beside its lines.
TEST_F(RedactionSearch, NumbersInCells) {
    // Draws a box 100 points wide and 40 high and writes two lines into it, 25 and 11 points above
    // its bottom. Paths can't be drawn within a text object, hence the ET at the start; the last
    // BT stays open for whatever comes next. The font that open() has set stays in force over
    // these text objects.
    const auto cell = [](int x, const std::string& first, const std::string& next,
                         int bottom = 500) {
        const std::string left = std::to_string(x), right = std::to_string(x + 100);
        const std::string low = std::to_string(bottom), high = std::to_string(bottom + 40);
        std::string content = "ET ";
        for (const std::string& height : {low, high})
            content += left + " " + height + " m " + right + " " + height + " l S ";
        for (const std::string& side : {left, right})
            content += side + " " + low + " m " + side + " " + high + " l S ";
        return content + "BT 1 0 0 1 " + left + " " + std::to_string(bottom + 25) + " Tm 3 0 Td (" +
               first + ") Tj 0 -14 Td (" + next + ") Tj ";
    };
    // The boxes at 50, 150 and 250 share their sides. Read straight across, the lower lines would
    // run together as "6362 1486 0188 1993"; the drawn rules have to keep each of them with the
    // line above it.
    open({"Statement) Tj " + cell(50, "Card 4539 5787", "6362 1486") +
          cell(150, "+44 114 496", "0188") + cell(250, "19 August", "1993") + "("});
    EXPECT_EQ(found_pattern("creditCards"), Texts{"4539 5787 6362 1486"});
    EXPECT_EQ(found_pattern("phoneNumbers"), Texts{"+44 114 496 0188"});
    EXPECT_EQ(found_pattern("dates"), Texts{"19 August 1993"});

    // What stands over a column tells what its numbers are.
    open({"List) Tj " + cell(50, "Sifra", "", 540) + cell(150, "Telefon", "", 540) +
          cell(50, "0641112233", "") + cell(150, "0641112244", "") + "("});
    // The upper boxes have their bottom at 540, where the lower ones end, so each heading stands
    // right above its number. Both numbers look like phone numbers, and the one below "Sifra" is
    // left out.
    EXPECT_EQ(found_pattern("phoneNumbers"), Texts{"0641112244"});

    // Forms have a box for each digit.
    std::string form = "JMBG) Tj ET 50 500 m 310 500 l S 50 520 m 310 520 l S ";
    // Fourteen upright lines from 50 to 310 make thirteen boxes of 20 points. The next loop puts a
    // digit 6 points into each, every one in a text object of its own, and the search has to read
    // them as one number in spite of the lines between them.
    for (int side = 50; side <= 310; side += 20)
        form += std::to_string(side) + " 500 m " + std::to_string(side) + " 520 l S ";
    for (std::size_t i = 0; i < 13; ++i)
        form += "BT /F1 12 Tf " + std::to_string(56 + 20 * i) + " 506 Td (" + "0101990710008"[i] +
                ") Tj ET ";
    open({form + "BT /F1 12 Tf ("});
    EXPECT_EQ(found_pattern("jmbg"), Texts{"0101990710008"});
}

TEST_F(RedactionSearch, TakesAddressesWithoutWhatStandsAroundThem) {
    const struct {
        std::vector<std::string> lines;
        Texts found;
    } cases[] = {
        {{"ACME d.o.o.", "50667 Bonn.", "info@firma.de", "www.firma.de"}, {"info@firma.de"}},
        {{"Valid until 12.05.2024.", "a@firma.de", "No. 2024-", "b@firma.de"},
         {"a@firma.de", "b@firma.de"}},
        {{"annamaria-", "petrovic@firma.de"}, {"annamaria- petrovic@firma.de"}},
        {{"Whoever wants to know more writes to anna@firma.de.", "Ben"}, {"anna@firma.de"}},
        {{"anna@", "firma.de"}, {"anna@ firma.de"}},
        {{"annamariapetrovic@firma.de", "born"}, {"annamariapetrovic@firma.de"}},
        {{"write to anna@firma.exam-", "ple. Thank you"}, {"anna@firma.exam- ple"}},
        {{"anna@firma", ".de"}, {"anna@firma .de"}},
        {{"anna@firma.de/ben@firma.de"}, {"anna@firma.de", "ben@firma.de"}},
    };
    for (const auto& [lines, texts] : cases) {
        open(lines);
        const Texts all = found_pattern("emailAddresses");
        // Each expected text must be there exactly once. Two lines may give further readings
        // besides, such as an address with and without the line next to it; for other numbers of
        // lines the count has to be exact.
        for (const std::string& text : texts)
            EXPECT_EQ(std::ranges::count(all, text), 1) << text;
        EXPECT_TRUE(lines.size() == 2 || all.size() == texts.size()) << lines[0];
    }
}

// The mark of a footnote belongs to no word, letters that stand evenly apart are one, and the rows
// of a table are several numbers.
TEST_F(RedactionSearch, FindsWholeWordsAsTheyLook) {
    // Ts lifts the small 12 by 4 points as a footnote mark. It doesn't spoil "Kozlowski", but
    // stays in the text when it is inside a phrase, as in "Ana12 Kos". Small capitals belong to
    // the K before them, so "K" is no whole word there. In "Hoffmann" gaps of 1.2 to 1.8 points
    // are spacing, and 14.4 points before "said" are a blank. Amounts may use other separators but
    // need the same digits: "1,234.56" finds "1 234,56" and not "1,234.57".
    const struct {
        const char* line;  // letters are 12 points high
        const char* word;
        Texts found;
    } cases[] = {
        {"Mr. Kozlowski) Tj /F1 7 Tf 4 Ts (12) Tj /F1 12 Tf 0 Ts ( said",
         "Kozlowski",
         {"Kozlowski"}},
        {"Ana) Tj /F1 7 Tf 4 Ts (12) Tj /F1 12 Tf 0 Ts ( Kos said", "Ana Kos", {"Ana12 Kos"}},
        {"K) Tj /F1 9 Tf (OS) Tj /F1 12 Tf ( said", "K", {}},
        {"Mr.) Tj 25 0 Td [(H)-150(o)-100(f)-150(f)-100(m)-150(a)-100(n)-150(n)-1200(said)] TJ (",
         "Hoffmann",
         {"Hoffmann"}},
        {"of an) Tj 50 0 Td (a", "Ana", {}},
        {"Mr. Hoff mann said", "Hoffmann", {"Hoff mann"}},
        {"5) Tj 0 -13 Td (7", "57", {}},
        {"signed: ____Kos____", "Kos", {"Kos"}},
        {"owes 7.890,10 din", "7890,10", {"7.890,10"}},
        {"owes 1 234,56 and 1,234.57", "1,234.56", {"1 234,56"}},
    };
    for (const auto& [line, word, texts] : cases) {
        open({line});
        const json spec = {{"query", {{"kind", "phrase"}, {"value", word}}}, {"wholeWord", true}};
        EXPECT_EQ(found(spec), texts) << line;
    }
}

TEST_F(RedactionSearch, OverLineEndsAndHiddenHyphens) {
    // The card number is divided in the middle of its digits. \255 is code 173, the soft hyphen of
    // Latin-1.
    open({"My card, which is the one", "with the number 4539578763",
          "621486 ends soon, well\\255known"});
    EXPECT_EQ(found_pattern("creditCards"), Texts{"4539578763 621486"});
    const json phrases = {{"kind", "phrases"},
                          {"value", {"ONE with", "well-known", "", "wellknown"}}};
    const json answer = search({{"query", phrases}});
    // One entry for each page, with or without hits; the second page has no content.
    EXPECT_EQ(answer["pages"], json({"searchable", "empty"}));
    // "ONE with" runs over a line end and gives two entries, since case is ignored by default.
    // "well-known" and "wellknown" fit the same place, which is reported once, and the empty
    // phrase adds nothing. With caseSensitive "ONE with" drops out and one hit is left.
    ASSERT_EQ(answer["hits"].size(), 3u);
    EXPECT_EQ(answer["hits"][0]["segmentCount"], 2);
    EXPECT_EQ(answer["hits"][1]["segment"], 1);
    EXPECT_EQ(answer["hits"][1]["snippet"],
              "My card, which is the one with the number 4539578763 6…");
    EXPECT_EQ(found({{"query", phrases}, {"caseSensitive", true}}).size(), 1u);
    EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", "car"}}}, {"wholeWord", true}}),
              Texts{});
}

TEST_F(RedactionSearch, TellsEachPlaceOnce) {
    open({"Ana Kos and Mr. Kos"});
    // "Ana Kos" takes in "Ana" and the first "Kos", so three phrases give two places, in the order
    // of the page.
    const json phrases = {{"kind", "phrases"}, {"value", {"Kos", "Ana Kos", "Ana"}}};
    EXPECT_EQ(found({{"query", phrases}}), (Texts{"Ana Kos", "Kos"}));
    const json others = {{"kind", "phrases"}, {"value", {"Kos", "Petar Kos", "", "Ana Kos"}}};
    // "Kos" and "Ana Kos" both count as found, although they share a place, and the empty phrase
    // is not reported as missing.
    EXPECT_EQ(search({{"query", others}})["missing"], json({"Petar Kos"}));
}

// Whatever it is made of.
TEST_F(RedactionSearch, FindsWhatAnnotationsShow) {
    const std::string font =
        "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>";
    const std::string form = "/Type/XObject/Subtype/Form/BBox[0 0 100 20]";
    const std::string words = stream_object("BT /F1 10 Tf 0 5 Td (Ana Kos) Tj ET", form + font);
    const std::string around = stream_object("/X Do", form + "/Resources<</XObject<</X 5 0 R>>>>");
    // The word has three letters of 6 points, and the annotation is 100 points wide. The tolerance
    // of 0.02 is 12 points, so 24 leaves some room around the letters and can't be mistaken for
    // the whole width.
    const double word = 24.0 / 600, whole = 100.0 / 600;
    // Object 5 draws the words, and object 6 draws object 5 from within another form. An
    // annotation with an appearance gives the area of the word; one with nothing but Contents or a
    // field value gives its whole Rect, as there are no letters to measure. F 2 is the hidden
    // flag, and a Text annotation doesn't show its Contents on the page, so neither may give a
    // hit.
    const struct {
        const char* annotation;
        std::vector<double> widths;
    } cases[] = {
        {"/Subtype/FreeText/AP<</N 5 0 R>>", {word}},
        {"/Subtype/Stamp/AP<</N 6 0 R>>", {word}},
        {"/Subtype/Watermark/AP<</N 6 0 R>>", {word}},
        {"/Subtype/FreeText/Contents(by Ana Kos)", {whole}},
        {"/Subtype/Widget/FT/Tx/T(name)/V(Kos)/DA(/Helv 10 Tf)", {whole}},  // goes as a whole
        {"/Subtype/Stamp/F 2/AP<</N 6 0 R>>", {}},                          // hidden
        {"/Subtype/Text/Contents(by Ana Kos)", {}},                         // shows an icon
    };
    for (const auto& [annotation, widths] : cases) {
        write_file(pdf,
                   build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
                              "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                              "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                              "<</Type/Annot/Rect[50 700 150 720]" + std::string(annotation) + ">>",
                              words, around}));
        id = program.open(pdf);
        const json hits = search({{"query", {{"kind", "phrase"}, {"value", "Kos"}}}})["hits"];
        ASSERT_EQ(hits.size(), widths.size()) << annotation;
        for (std::size_t i = 0; i < hits.size(); ++i)
            EXPECT_NEAR(hits[i]["rect"]["width"], widths[i], 0.02) << annotation;
    }
}

// Whatever the page says that they read as, and wherever a form was moved to.
TEST_F(RedactionSearch, FindsWordsWhereTheyAreDrawn) {
    // A word counts both by its ActualText, as over the glyphs 1234567, and by its drawn letters,
    // as where ActualText says "none". The replacement may cover a part of the word, enclose
    // another span, come from the Properties entry /Said or enclose nothing at all. The hex string
    // starts with FEFF and is UTF-16, so 0076 0069 0107 are v, i and the c with an acute.
    const struct {
        const char* content;  // each letter is 6 points wide; "Vukovic" begins at 160
        const char* word;
    } cases[] = {
        {"/Span<</ActualText(Vukovic)>>BDC (Vukovic) Tj EMC", "Vukovic"},
        {"(Vuko) Tj /Span<</ActualText<FEFF007600690107>>>BDC (vic) Tj EMC", "Vukovi\u0107"},
        {"/Span<</ActualText(Vukovic)>>BDC (Vu) Tj (ko) Tj /Span<</ActualText(x)>>BDC (vic) Tj EMC "
         "EMC",
         "Vukovic"},
        {"/Span/Said BDC (1234567) Tj EMC", "Vukovic"},
        {"/Span<</ActualText(none)>>BDC (Vukovic) Tj EMC", "Vukovic"},
        {"/Span<</ActualText(Vukovic)>>BDC EMC (Vukovic) Tj", "Vukovic"},
    };
    const std::string resources =
        "/Resources<</Font<</F1<</Type/Font/Subtype/Type1/BaseFont/Courier/Encoding"
        "/WinAnsiEncoding>>>>/Properties<</Said<</ActualText(Vukovic)>>>>>>";
    for (const auto& [content, word] : cases) {
        write_file(
            pdf,
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                       "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                       "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</XObject"
                       "<</X 5 0 R>>>>>>",
                       stream_object("q 1 0 0 1 100 -50 cm /X Do Q"),
                       stream_object("BT /F1 10 Tf 60 700 Td " + std::string(content) +
                                         " ( and others) Tj ET",
                                     "/Type/XObject/Subtype/Form/BBox[0 0 600 800]" + resources)}));
        id = program.open(pdf);
        const json hits = search({{"query", {{"kind", "phrase"}, {"value", word}}}})["hits"];
        ASSERT_EQ(hits.size(), 1u) << content;
        // The page moves the form by 100 and -50, so the word begins at 60 + 100 = 160 and its
        // baseline is at 700 - 50 = 650. Seven letters of 6 points are 42 wide. The top lies 7.5
        // points above the baseline, and 800 - 657.5 = 142.5.
        const json& rect = hits[0]["rect"];
        EXPECT_NEAR(rect["x"].get<double>() * 600, 160, 0.1) << content;
        EXPECT_NEAR(rect["width"].get<double>() * 600, 42, 0.1) << content;
        EXPECT_NEAR(rect["y"].get<double>() * 800, 142.5, 0.1) << content;
        // The area goes back unchanged as a redaction. It has to take the word away and spare the
        // text that follows directly behind it.
        const json areas = {{{"page", 0}, {"rect", rect}}};
        text("apply_redactions", {{"redactions", areas}});
        text("save_document", {{"outputPath", folder / "out.pdf"}});
        EXPECT_EQ(pages_of(folder / "out.pdf"), "and others|") << content;
    }
}

// Whoever copies the page or searches the file would find them.
TEST_F(RedactionSearch, FindsWordsThatAClipHides) {
    // "By " takes 60 to 78 and the name 78 to 120. The first clip shows both, the second ends at
    // 50 and hides the whole line, and the third ends at 70, within "By". The area must be the
    // same for all three.
    for (const char* clip : {"0 0 200 800", "0 0 50 800", "0 0 70 800"}) {
        OpenFile::open(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 600 800]/Contents 4 0 R/Resources<</Font<<"
             "/F1<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
             stream_object("q " + std::string(clip) +
                           " re W n BT /F1 10 Tf 60 700 Td (By Vukovic) Tj ET Q "
                           "BT /F1 10 Tf 60 600 Td (and others) Tj ET")}));
        const json hits = search({{"query", {{"kind", "phrase"}, {"value", "Vukovic"}}}})["hits"];
        ASSERT_EQ(hits.size(), 1u) << clip;
        const json& rect = hits[0]["rect"];
        EXPECT_NEAR(rect["x"].get<double>() * 600, 78, 0.1) << clip;
        EXPECT_NEAR(rect["width"].get<double>() * 600, 42, 0.1) << clip;
        text("apply_redactions", {{"redactions", {{{"page", 0}, {"rect", rect}}}}});
        text("save_document", {{"outputPath", folder / "out.pdf"}});
        // Letters outside the clip have to be removed from the file too, not just painted over.
        EXPECT_EQ(pages_of(folder / "out.pdf").find("Vukovic"), std::string::npos) << clip;
    }
}

// The black would go on telling whether letters reached up or down.
TEST_F(RedactionSearch, CoversTheLineAndNotTheLetters) {
    open({"arose", "gypsy", "Hilfe"});
    // Starts as null, which += turns into an array. "arose" has small letters alone, "gypsy"
    // reaches below the line and "Hilfe" above it, and their areas must not tell which is which.
    json rects;
    for (const char* word : {"arose", "gypsy", "Hilfe"})
        rects += search({{"query", {{"kind", "phrase"}, {"value", word}}}})["hits"].at(0)["rect"];
    for (const json& rect : rects) {
        EXPECT_EQ(rect["x"], rects[0]["x"]);
        EXPECT_NEAR(rect["height"].get<double>(), rects[0]["height"].get<double>(), 2e-5);
    }
}

// The dots on a capital stand above the line, and are a text of their own.
TEST_F(RedactionSearch, CoversAccentsOnCapitals) {
    // \250 is the dieresis, drawn 3 points up and before the U that it belongs to. Both have to be
    // read as one letter for the phrase to match.
    open({"Herr ) Tj 29 3 Td (\\250) Tj -2.3 -3 Td (Unsal"});
    const json hits = search({{"query", {{"kind", "phrase"}, {"value", "\u00DCnsal"}}}})["hits"];
    ASSERT_EQ(hits.size(), 1u);
    // Turned into points from the bottom of the page. The area has to reach above 700 + 3 + 7.8 =
    // 710.8, or the dots would show over the black.
    const double top = 800 * (1 - hits[0]["rect"]["y"].get<double>());
    EXPECT_GT(top, 700 + 3 + 0.65 * 12);
}

// In some fonts they stand below the room of all other letters.
TEST_F(RedactionSearch, CoversUnderscores) {
    // The embedded font is used at 100 points, where the Descent of -200 ends at 380. Widths
    // starts with code 95, so 500 belongs to the underscore, 596 to a and 640 to b.
    OpenFile::open(build_pdf(
        {"<</Type/Catalog/Pages 2 0 R>>",
         "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
         "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>>>>>",
         stream_object("BT /F 100 Tf 50 400 Td (a_b) Tj ET"),
         "<</Type/Font/Subtype/TrueType/BaseFont/Serif/FirstChar 95/LastChar 98/Widths[500 0 596 "
         "640]"
         "/Encoding/WinAnsiEncoding/FontDescriptor 6 0 R>>",
         "<</Type/FontDescriptor/FontName/Serif/Flags 32/FontBBox[0 -300 999 999]/ItalicAngle 0"
         "/Ascent 900/Descent -200/CapHeight 700/StemV 80/FontFile2 7 0 R>>",
         stream_object(std::string(as_text(fonts::dejavu_serif())))}));
    const json hits = search({{"query", {{"kind", "phrase"}, {"value", "a_b"}}}})["hits"];
    ASSERT_EQ(hits.size(), 1u);
    const double y = hits[0]["rect"]["y"], height = hits[0]["rect"]["height"];
    // The lower edge has to be below 377, so an area made from the Descent alone would leave a
    // part of the underscore in sight.
    EXPECT_LT(800 * (1 - y - height), 400 - 23);
}

TEST_F(RedactionSearch, FindsOtherSpellings) {
    // These are WinAnsi codes: \222 is a curly apostrophe, \337 the sharp s and \330 the O with a
    // stroke.
    open({"Mr. O\\222Brien of Stra\\337e 5 and Mrs. \\330stergaard"});
    for (const char* word : {"O'Brien", "STRASSE", "Ostergaard", "Oestergaard", "\u00D8stergaard"})
        EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", word}}}}).size(), 1u) << word;
    // The sharp s matches "ss", but a hit can't end between the two, as half a letter can't be
    // covered.
    EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", "Stras"}}}}), Texts{});
    open({"Ljiljana Njego\\232 D\\236eki\\346, \\216arko"});
    // Cyrillic phrases fit the Latin spelling, even where one letter stands for two as with Lj.
    // U+01C8 is that pair as a single character. Case is ignored here too, and the pair alone is
    // no whole word within "Ljiljana".
    for (const char* word : {"Љиљана Његош", "ЏЕКИ", "жарко", "\u01C8iljana"})
        EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", word}}}}).size(), 1u) << word;
    EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", "Љ"}}}, {"wholeWord", true}}),
              Texts{});
}

// A name in a narrow cell or in the boxes of a form, and nothing that stands elsewhere.
TEST_F(RedactionSearch, FindsWhatTheEyeReadsOn) {
    // Every text gets an absolute place, so the stream order differs from the order of reading:
    // "Novi" is written between "12" and "Harbour".
    const auto text_at = [](double x, double y, const std::string& text) {
        return "1 0 0 1 " + std::to_string(x) + " " + std::to_string(y) + " Tm (" + text + ") Tj ";
    };
    std::string content = "BT /F1 10 Tf ";
    content += text_at(60, 700, "Brown") + text_at(160, 700, "12") + text_at(260, 700, "Novi");
    content += text_at(60, 688, "Harbour") + text_at(260, 688, "Sad");
    content += text_at(60, 676, "Limited");
    // Seven letters stand 25 points apart with no lines around them. The braces make a string out
    // of a single character.
    for (std::size_t i = 0; i < 7; ++i)
        content += text_at(60 + 25.0 * static_cast<double>(i), 600, {"VUKOVIC"[i]});
    content += text_at(60, 400, "signed") + text_at(120, 400, "by") + text_at(170, 400, "Petar");
    content += text_at(60, 388, "Njegovan for himself");
    content += text_at(60, 300, "and last of all Luka") + text_at(400, 700, "Ilic from Nis");
    content += text_at(60, 500, "An") + text_at(160, 500, "a");
    content += text_at(60, 200, "Pradesh") + text_at(160, 200, "-") + text_at(260, 200, "8.02");
    write_file(pdf, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                               "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                               "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F1"
                               "<</Type/Font/Subtype/Type1/BaseFont/Courier>>>>>>>>",
                               stream_object(content + "ET")}));
    id = program.open(pdf);
    // "Brown", "Harbour" and "Limited" stand below each other at 60, "Novi" and "Sad" at 260, so
    // "Brown Sad" would jump between columns. "Luka" ends a line low on the left and "Ilic" begins
    // one at the top right, where the text of a next column would go on. "An" and "a" are 100
    // points apart and make no word, and the dash in a cell between them keeps "Pradesh" from
    // "8.02".
    const struct {
        const char* phrase;
        Texts found;
    } cases[] = {
        {"Brown Harbour Limited", {"Brown Harbour Limited"}},
        {"Novi Sad", {"Novi Sad"}},
        {"Vukovi\u0107", {"VUKOVIC"}},
        {"Brown Sad", {}},
        {"Petar Njegovan", {"Petar Njegovan"}},
        {"Luka Ilic", {"Luka Ilic"}},
        {"Ana", {}},
        {"Pradesh 8.02", {}},
    };
    for (const auto& [phrase, texts] : cases)
        EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", phrase}}}}), texts) << phrase;
}

// A name's own hyphen at the end of a line, and an ending.
TEST_F(RedactionSearch, FindsDoubleNamesOverLineEnds) {
    // The hyphen belongs to the phrase and has to match, instead of being dropped as the sign of a
    // divided word. The hit stops before the last letter of "Jonesa".
    open({"Herrn Smith-", "Jonesa und andere"});
    EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", "Smith-Jones"}}}}),
              Texts{"Smith- Jones"});
}

TEST_F(RedactionSearch, FindsWordsWithOtherGaps) {
    // Blanks within a number, an address or a spaced-out name don't count. In account numbers the
    // zeros that fill up the middle part don't count either: 205-123456-78 with 123456 padded to
    // thirteen digits is 205000000012345678. The (0) of a phone number may be missing in the
    // phrase. "ofBonn" still finds nothing, since the gap between two ordinary words does count.
    open({"Mr. H a r t w i g of Bonn, 12. 05. 1980,", "DE89 3704 0044 0532 01, ana@", "kos.rs",
          "160-0000123456789-12, 205-123456-78, +381 (0)64 123 456"});
    const struct {
        const char* phrase;
        Texts found;
    } cases[] = {
        {"Hartwig", {"H a r t w i g"}},
        {"DE89370400440532", {"DE89 3704 0044 0532"}},
        {"12.05.1980", {"12. 05. 1980"}},
        {"160-123456789-12", {"160-0000123456789-12"}},
        {"205000000012345678", {"205-123456-78"}},
        {"+381 64 123456", {"+381 (0)64 123 456"}},
        {"ana@kos.rs", {"ana@ kos.rs"}},
        {"ofBonn", {}},
        {"art", {"a r t"}},  // as in "J o h n S m i t h", whose last name has to be found
    };
    for (const auto& [phrase, texts] : cases)
        EXPECT_EQ(found({{"query", {{"kind", "phrase"}, {"value", phrase}}}}), texts) << phrase;
}

// Recognition begins words in the middle of a letter, ends them before their last one, and
// stretches them with the blank behind over the place of the word: the ink tells.
TEST_F(RedactionSearch, CoversAllInkOfAWordInScans) {
    // "Smith" has its ink from 60 to 89. The letter at 40 and the word from 100 on are neighbours
    // that must stay outside.
    const std::vector<Letter> letters{{40, 45}, {60, 65},   {66, 71},   {72, 77},  {78, 83},
                                      {84, 89}, {100, 105}, {106, 111}, {112, 117}};
    // At 50 Tz a letter is 3 points wide, so "Smith " lies from 63 to 81 and misses ink on both
    // sides. At 80 Tz it is 4.8 points, and the word ends at 84, before its last letter. The third
    // text is turned by about one degree as well. The area has to widen to the ink each time, with
    // at most 2 points to spare on the left and 3 on the right.
    for (const char* words :
         {"50 Tz 63 700 Td (Smith ) Tj 40 0 Td (now ) Tj", "80 Tz 60 700 Td (Smith) Tj",
          "80 Tz 1 0.02 -0.02 1 60 700 Tm (Smith) Tj"}) {
        open_scan(words, letters);
        const json rect =
            search({{"query", {{"kind", "phrase"}, {"value", "Smith"}}}})["hits"].at(0)["rect"];
        const double left = rect["x"].get<double>() * 600;
        EXPECT_LE(left, 60) << words;
        EXPECT_GE(left, 58) << words;
        const double right = left + rect["width"].get<double>() * 600;
        EXPECT_GE(right, 89) << words;
        EXPECT_LE(right, 92) << words;
    }
}

// As programs leave them that set a page straight before they read it.
TEST_F(RedactionSearch, CoversAWordAndNoNeighboursInScansThatLieAskew) {
    for (const double slope : {0.03, -0.03}) {
        const auto top = [&](int line, int x) {
            return 92 + 12 * line + static_cast<int>(std::lround(slope * (x - 140)));
        };
        std::vector<Letter> letters;
        // Each ninth place stays blank, which gives three words of eight letters, just as in the
        // lines of text below.
        for (int line = 0; line < 3; ++line)
            for (int i = 0; i < 26; ++i)
                if (i % 9 != 8) letters.push_back({60 + 6 * i, 65 + 6 * i, top(line, 60 + 6 * i)});
        open_scan(
            "12 TL 60 700 Td (Smithson Kowalski Petrovic) Tj T* (Rudinski Horvatic Jankovic) "
            "Tj T* (Lindgren Novakova Ferreira) Tj",
            letters);
        for (const int word : {0, 1, 2}) {
            const char* const names[] = {"Rudinski", "Horvatic", "Jankovic"};
            const json rect =
                search({{"query", {{"kind", "phrase"}, {"value", names[word]}}}})["hits"].at(
                    0)["rect"];
            const double above = rect["y"].get<double>() * 800;
            const double below = above + rect["height"].get<double>() * 800;
            const int left = 60 + 54 * word, right = left + 42;
            EXPECT_LE(above, std::min(top(1, left), top(1, right))) << slope << names[word];
            EXPECT_GE(below, std::max(top(1, left), top(1, right)) + 8) << slope << names[word];
            EXPECT_GE(above, std::max(top(0, left), top(0, right)) + 8) << slope << names[word];
            EXPECT_LE(below, std::min(top(2, left), top(2, right))) << slope << names[word];
        }
    }
}

// The gaps between these are as narrow as those between letters.
TEST_F(RedactionSearch, CoversWordsThatRecognitionPutBesideAllInk) {
    // At 130 Tz a letter is 7.8 points wide, so the text puts "six" at 60 + 8 * 7.8 = 122.4, while
    // the ink already ends at 107. An area taken from the text would cover blank paper; it has to
    // come back to 96 or further.
    open_scan("130 Tz 60 700 Td (one two six) Tj",
              {{60, 65}, {66, 71}, {72, 77}, {78, 83}, {84, 89}, {90, 95}, {96, 101}, {102, 107}});
    const json spec = {{"query", {{"kind", "phrase"}, {"value", "six"}}}};
    EXPECT_LE(search(spec)["hits"].at(0)["rect"]["x"].get<double>() * 600, 96);
}

TEST_F(RedactionSearch, FindsWordsThatGoOnOnTheNextPage) {
    // Each string becomes a page. The hyphen at the end of the first page divides the name, and
    // "vicar" on the third is another word that must give no hit.
    write_file(pdf, text_pdf({"signed by Mr. Petro-", "vic and others", "vicar"}));
    id = program.open(pdf);
    const json hits = search(
        {{"query", {{"kind", "phrase"}, {"value", "Petrovic"}}}, {"wholeWord", true}})["hits"];
    ASSERT_EQ(hits.size(), 2u);
    EXPECT_EQ(hits[0]["page"], 0);
    EXPECT_EQ(hits[1]["page"], 1);
    // On the first page the area begins where the name does and not at the start of the line. Each
    // part has its own id, so the two pages can be told apart.
    EXPECT_GT(hits[0]["rect"]["x"].get<double>(), 0.3);
    EXPECT_NE(hits[0]["id"], hits[1]["id"]);

    // The same without a hyphen. The surname alone on the last page is no match for the full name.
    write_file(pdf, text_pdf({"signed by Mr. Petar", "Vukovic and others", "Vukovic"}));
    id = program.open(pdf);
    const json name = search({{"query", {{"kind", "phrase"}, {"value", "Petar Vukovi\u0107"}}}});
    ASSERT_EQ(name["hits"].size(), 2u);
    EXPECT_EQ(name["hits"][1]["page"], 1);

    write_file(pdf, text_pdf({"call Petar on 064 123", "4567 or write"}));
    id = program.open(pdf);
    // Each page has its part as segment 0 with the whole number as its text, so it appears twice
    // here. A line end within a page would give it once.
    EXPECT_EQ(found_pattern("phoneNumbers"), (Texts{"064 123 4567", "064 123 4567"}));
}

// Browsers draw a line through which a page ends on both pages.
TEST_F(RedactionSearch, FindsBothHalvesOfALineThatIsTornBetweenPages) {
    // The second page repeats the last line of the first and goes on below it. Read straight on,
    // "according" would follow the first "Petar", so the repeated line has to be recognised for
    // the name to match.
    write_file(pdf,
               text_pdf({"according to Petar", "according to Petar) Tj 0 -14 Td (Vukovic", ""}));
    id = program.open(pdf);
    const json hits = search({{"query", {{"kind", "phrase"}, {"value", "Petar Vukovic"}}}})["hits"];
    ASSERT_EQ(hits.size(), 3u);
    EXPECT_EQ(hits[0]["page"], 0);
    // The same place on both pages: covering one copy alone would leave the name readable on the
    // other.
    EXPECT_EQ(hits[0]["rect"], hits[1]["rect"]);
    EXPECT_EQ(hits[1]["page"], 1);
}

TEST_F(RedactionSearch, TellsWhatPagesItCannotRead) {
    // /Odd maps a and b to F061 and F062, private codes that name no letter. One of them alone, as
    // in front of a list, leaves the page searchable; a whole word of them, or one within a word,
    // makes it imageOnly, since a search could miss words there. Invisible text over a picture is
    // invisibleOcrOnly, and a visible "1" of 2 points doesn't change that. A page with nothing but
    // a filled rectangle is empty.
    const struct {
        const char* content;
        const char* kind;
    } cases[] = {
        {"BT /F1 9 Tf (seen) Tj ET", "searchable"},
        {"BT /F1 9 Tf (a list) Tj /Odd 9 Tf (a) Tj ET", "searchable"},
        {"BT /F1 9 Tf (a word) Tj /Odd 9 Tf (abba) Tj ET", "imageOnly"},
        {"BT /F1 9 Tf (Ljubi) Tj /Odd 9 Tf (a) Tj /F1 9 Tf (ic) Tj ET", "imageOnly"},
        {"600 0 0 800 0 0 cm /Im Do", "imageOnly"},
        {"BT 3 Tr /F1 9 Tf (read) Tj ET 600 0 0 800 0 0 cm /Im Do", "invisibleOcrOnly"},
        {"BT /F1 2 Tf (1) Tj 3 Tr /F1 9 Tf (read) Tj ET 600 0 0 800 0 0 cm /Im Do",
         "invisibleOcrOnly"},
        {"0 0 9 9 re f", "empty"},
    };
    for (const auto& [content, kind] : cases) {
        write_file(
            pdf,
            build_pdf(
                {"<</Type/Catalog/Pages 2 0 R>>",
                 "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 600 800]>>",
                 "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</XObject<</Im 5 0 R>>/Font"
                 "<</F1<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>/Odd<</Type/Font/Subtype"
                 "/Type1/BaseFont/Helvetica/ToUnicode 6 0 R>>>>>>>>",
                 stream_object(content),
                 stream_object("x",
                               "/Type/XObject/Subtype/Image/Width 1/Height 1"
                               "/BitsPerComponent 8/ColorSpace/DeviceGray"),
                 stream_object("begincmap 1 begincodespacerange <00> <ff> endcodespacerange 1 "
                               "beginbfrange <61> <62> <f061> endbfrange endcmap")}));
        id = program.open(pdf);
        EXPECT_EQ(search({{"query", {{"kind", "phrase"}, {"value", "x"}}}})["pages"], json({kind}))
            << content;
    }
}

TEST_F(RedactionSearch, WordAtAPoint) {
    open({"one two-three four"});
    // Takes points from the top left of the page. The baseline at 700 is therefore y 100, and y 97
    // runs through the small letters.
    const auto word_at = [&](double x, double y) {
        return text("redact_word_at", {{"page", 0}, {"x", x / 600}, {"y", y / 800}});
    };
    const json word = json::parse(word_at(90, 97));  // Helvetica: it goes from 73.3 to 129
    // The line begins at 50 and "one " is about 23.3 points wide. The hyphen doesn't end the word,
    // so the width takes in "three" as well.
    EXPECT_NEAR(word["x"].get<double>() * 600, 73.3, 1);
    EXPECT_NEAR(word["width"].get<double>() * 600, 51, 4);
    // A point further right, in "three", has to give the same area, from 7.5 points above the
    // baseline down to 2 below it.
    for (const double small_letter_to_deep_one : {92.5, 102.0})
        EXPECT_EQ(json::parse(word_at(112, small_letter_to_deep_one)), word)
            << small_letter_to_deep_one;
    // 71.5 is in the blank before the word, 112 is below the line, and the last point is far from
    // any text. Such points answer null and not the nearest word.
    EXPECT_EQ(word_at(71.5, 97), "null");
    EXPECT_EQ(word_at(90, 112), "null");
    EXPECT_EQ(word_at(300, 400), "null");
}

}  // namespace
}  // namespace orvan::commands
