/*
 * Runs the morvel-sign program as a user would, through the shell, and judges it by its output
 * files, error text and exit status. The fixture prepares a key file, a password file and a
 * one-page PDF in a temporary folder, and command() builds the command line that the tests extend.
 * One test signs a file four times and has Poppler's tools confirm the place of the visible box
 * and the signatures; the other goes through failures and checks what is left on disk.
 */
#include <gtest/gtest.h>

#include <regex>

#include "base/file.h"
#include "build_paths.h"
#include "support/http_server.h"
#include "support/key_files.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace {

using orvan::test::run_in;

class MorvelSign : public testing::Test {
  protected:
    // The key file is found by a pattern because its name starts with the holder's Cyrillic name;
    // a plain name keeps the commands simple. The password file ends in CR LF, so signing here
    // also depends on how that line ending is read.
    MorvelSign() {
        orvan::test::make_key_file(folder_.path(), "Жељко Šćepanović");
        run_in(folder_.path(), "mv Ж*.p12 signer.p12 && printf 'secret\\r\\n' > password");
        orvan::write_file(folder_ / "in.pdf", orvan::text_pdf({"page"}));
    }

    // The options come last, so a test can repeat --password-file; the case that does so expects
    // the later one to count.
    static std::string command(const std::string& files, const std::string& options = "") {
        return ORVAN_BUILD "/morvel-sign " + files + " --p12 signer.p12 --password-file password " +
               options;
    }

    std::string text_of(const char* name) {
        return std::string(orvan::as_text(orvan::read_file(folder_ / name)));
    }

    orvan::TempFolder folder_;
};

TEST_F(MorvelSign, BoxStandsUprightInItsRectangleOnEveryPage) {
    std::string kids;
    // Object n of the PDF is element n - 1. The second element, the page tree, stays empty until
    // the loop has collected the page references, which run from 3 to 6.
    std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R>>", ""};
    for (int turns = 0; turns < 4; ++turns) {
        objects.push_back("<</Type/Page/Parent 2 0 R/Rotate " + std::to_string(turns * 90) + ">>");
        kids += std::to_string(turns + 3) + " 0 R ";
    }
    objects[1] = "<</Type/Pages/Count 4/MediaBox[0 0 400 300]/Kids[" + kids + "]>>";
    orvan::write_file(folder_ / "0.pdf", orvan::build_pdf(objects));

    // Where the rectangle 40,60,150,70 lies from the top left of the page as it is shown.
    struct Shown {
        double left, top, right, bottom;
    };
    // The rectangle covers x 40 to 190 and y 60 to 130, measured from the bottom left of a 400 by
    // 300 page. Unrotated, its top is 300 - 130 = 170 and its bottom 300 - 60 = 240. Turned by 90
    // degrees, y becomes the distance from the left and x the distance from the top. At 180
    // degrees the left edge is 400 - 190 = 210, and at 270 degrees it is 300 - 130 = 170 with the
    // top at 400 - 190 = 210.
    const Shown places[] = {
        {40, 170, 190, 240}, {60, 40, 130, 190}, {210, 60, 360, 130}, {170, 210, 240, 360}};
    const std::regex word("xMin=\"(.*)\" yMin=\"(.*)\" xMax=\"(.*)\" yMax=\"(.*)\">(.*)</word>");
    for (int page = 1; page <= 4; ++page) {
        const std::string number = std::to_string(page);
        // Each round signs the output of the round before, 0.pdf into 1.pdf and so on, so file N
        // must hold N valid signatures. This also shows that a new signature leaves the earlier
        // ones intact.
        run_in(folder_.path(),
               command(std::to_string(page - 1) + ".pdf " + number + ".pdf",
                       "--rect 40,60,150,70 --reason 'Сагласан сам' --page " + number) +
                   " && pdftotext -bbox -f " + number + " -l " + number + " " + number +
                   ".pdf words && test $(pdfsig -nocert " + number +
                   ".pdf | grep -c 'Signature is Valid') = " + number);
        const std::string text = text_of("words");
        std::string words;
        const Shown& place = places[page - 1];
        for (std::sregex_iterator i(text.begin(), text.end(), word), end; i != end; ++i) {
            const double left = std::stod((*i)[1]), top = std::stod((*i)[2]);
            const double right = std::stod((*i)[3]), bottom = std::stod((*i)[4]);
            // Poppler's boxes reach a little beyond the letters.
            EXPECT_TRUE(left >= place.left && top >= place.top - 1 && right <= place.right &&
                        bottom <= place.bottom + 1)
                << (*i)[0] << " on page " << page;
            // A word wider than it is high runs across the page as shown, so the text was turned
            // along with the page.
            EXPECT_GT(right - left, bottom - top);
            words += (*i)[5].str() + " ";
        }
        EXPECT_TRUE(words.starts_with("Жељко Šćepanović ")) << words;
        EXPECT_NE(words.find("Reason: Сагласан сам "), std::string::npos) << words;
    }
}

TEST_F(MorvelSign, FailureLeavesNoFile) {
    // The replacement has the same length, so the offsets in the PDF still hold and only the
    // signed content differs.
    run_in(folder_.path(),
           command("in.pdf signed.pdf") + " && sed 's/(page)/(Page)/' signed.pdf > altered.pdf");
    const orvan::HttpServer unfit(
        [](const orvan::ServedRequest&) { return orvan::ServedReply{.status = 503}; });
    // Each case pairs a command with a part of its expected error text. As in.pdf has one page,
    // page 2 is refused as out of range, whereas 0 is refused already as an option value.
    const std::pair<std::string, std::string> cases[] = {
        {command("in.pdf out.pdf", "--tsa " + unfit.url()), "HTTP 503 Service Unavailable"},
        {command("in.pdf out.pdf", "--page 2 --rect 1,2,30,40"), "page is out of range"},
        {command("in.pdf out.pdf", "--page 0"), "--page: not a page number: 0"},
        {command("in.pdf out.pdf", "--rect 1,2,3"), "--rect: not x,y,w,h"},
        {command("in.pdf out.pdf", "--rect 1,2,3,-4"), "--rect: not x,y,w,h"},
        {command("in.pdf out.pdf", "--colour red"), "unknown option --colour"},
        {command("missing.pdf out.pdf"), "missing.pdf: No such file or directory"},
        {command("signer.p12 out.pdf"), "not a valid PDF"},
        {command("in.pdf out.pdf", "--password-file in.pdf"), "the password is wrong"},
        {command("altered.pdf out.pdf"), "The historical signature failed"},
        {command("in.pdf"), "usage: morvel-sign IN.pdf OUT.pdf"},
    };
    for (const auto& [line, message] : cases) {
        // The "!" makes the shell line succeed only if signing fails, and then no output file may
        // exist.
        run_in(folder_.path(), "rm -f out.pdf; ! " + line + " 2> error && test ! -e out.pdf");
        EXPECT_NE(text_of("error").find(message), std::string::npos) << text_of("error");
        // The same failure must also leave an existing output file as it was; grep runs last and
        // decides the result of the line.
        run_in(folder_.path(), "echo old > out.pdf; ! " + line + " 2> error; grep -qx old out.pdf");
    }
}

}  // namespace
