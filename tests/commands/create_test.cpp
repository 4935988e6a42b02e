/*
 * Makes PDFs from blank pages, picture files, scans, the clipboard and screenshots, and checks
 * them from outside with qpdf, pdfinfo and pdfimages. The fixture points TMPDIR at its own folder,
 * so what the commands create lands there and goes away with it. Helpers produce pictures with
 * predictable pixels and JPEGs with a chosen density, from which the expected page sizes can be
 * worked out by hand. Refusals are compared by their exact text, which also tells how far a
 * command got.
 */
#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "base/image.h"
#include "support/command_caller.h"
#include "support/pdf_reading.h"

namespace orvan::commands {
namespace {

namespace fs = std::filesystem;
using nlohmann::json;

// Members are destroyed in reverse order, so the program is gone before the folder it writes to.
class CreateCommands : public testing::Test {
  protected:
    CreateCommands() { ::setenv("TMPDIR", folder.path().c_str(), 1); }
    ~CreateCommands() override { ::unsetenv("TMPDIR"); }

    // The path of what was made, which must be faultless.
    std::string create(const std::string& command, const json& arguments) {
        // A successful answer is a JSON string. An answer that begins with "error:" is no JSON, so
        // parse throws and the test fails there.
        const std::string path = json::parse(program.text(command, arguments));
        output_of("qpdf", {"--check", path});
        return path;
    }
    // Returns the whole line with its label and padding, without the line break. If the label is
    // missing, at is npos and substr throws, which fails the test.
    std::string info(const std::string& path, const std::string& line) {
        const std::string text = output_of("pdfinfo", {path});
        const std::size_t at = text.find(line + ":");
        return text.substr(at, text.find('\n', at) - at);
    }

    TempFolder folder;
    CommandCaller program;
};

// Rounds i * steps down to a multiple of three and keeps the low eight bits. With 7 steps, i = 5
// gives 35 / 3 * 3 = 33, and i = 40 gives 279, stored as 23.
Image picture(std::uint32_t width, std::uint32_t height, std::uint8_t steps) {
    Image image{width, height, 3, {}};
    for (std::uint32_t i = 0; i < width * height * 3; ++i)
        image.pixels.push_back(static_cast<std::uint8_t>(i * steps / 3 * 3));
    return image;
}

// Borrows the pixels, so the image must outlive the view. A temporary will do within a single
// expression, as in scanned(). Rows follow each other without padding.
ImageView view(const Image& image) {
    return {image.width, image.height, image.channels, std::size_t{image.width} * image.channels,
            image.pixels.data()};
}

TEST_F(CreateCommands, BlankPagesAndWhatTheyLeaveBehind) {
    const std::string path = create("create_blank_pdf", {{"widthPts", 595.5}, {"heightPts", 842}});
    EXPECT_EQ(info(path, "Page size"), "Page size:       595.5 x 842 pts (A4)");
    struct stat status {};
    ASSERT_EQ(::stat(path.c_str(), &status), 0);
    // Only the owner may read or write the new file.
    EXPECT_EQ(status.st_mode & 0777, 0600u);
    EXPECT_EQ(program.text("create_blank_pdf", {{"widthPts", 0}, {"heightPts", 842}}),
              "error: Page size must be positive.");

    // Discarding a file that is already gone succeeds as well, so a caller may repeat it.
    EXPECT_EQ(program.text("discard_temp_pdf", {{"path", path}}), "null");
    EXPECT_EQ(program.text("discard_temp_pdf", {{"path", path}}), "null");
    const std::string name = path.substr(path.rfind('/') + 1);
    // Neither the right folder nor the right name is enough alone, and a path that takes a detour
    // through "x/.." is refused even though it leads back to the folder.
    for (const std::string& foreign :
         {(folder / "my.pdf").string(), (folder / "x/..").string() + "/" + name, "/etc/" + name,
          std::string()}) {
        EXPECT_EQ(program.text("discard_temp_pdf", {{"path", foreign}}),
                  "error: Not a OrvanPDF temporary file.");
    }
}

TEST_F(CreateCommands, PicturesKeepTheirDataAndStandUpright) {
    const Image photo = picture(40, 20, 7);
    Bytes jpeg = encode_jpeg(view(photo), 80);
    // Behind the beginning of the file: a camera's note that it was held sideways.
    const std::string_view exif(
        "\xFF\xE1\x00\x22"
        "Exif\0\0MM\0\x2A\0\0\0\x08\0\x01\x01\x12\0\x03\0\0\0\x01\0\x06\0\0\0\0\0\0",
        36);
    // The first two bytes of a JPEG are its start marker; segments can only follow behind them.
    jpeg.insert(jpeg.begin() + 2, exif.begin(), exif.end());
    write_file(folder / "photo.png", jpeg);  // the name never counts
    const std::string path =
        create("create_pdf_from_image", {{"path", (folder / "photo.png").string()}});
    // Without a usable density a pixel becomes 0.75 points: 40 * 0.75 = 30 and 20 * 0.75 = 15. The
    // size is that of the stored pixels; the turn is left to the page's rotation.
    EXPECT_EQ(info(path, "Page size"), "Page size:       30 x 15 pts");
    EXPECT_EQ(info(path, "Page rot"), "Page rot:        90");
    output_of("pdfimages", {"-all", path, (folder / "out").string()});
    // Equal bytes, the inserted note included, show that the JPEG was embedded as it is and not
    // encoded again.
    EXPECT_EQ(read_file(folder / "out-000.jpg"), jpeg);

    write_file(folder / "text.png", as_bytes("no picture"));
    EXPECT_EQ(program.text("create_pdf_from_image", {{"path", (folder / "text.png").string()}}),
              "error: Could not read this image.");
}

TEST_F(CreateCommands, LosslessPicturesLookTheSame) {
    // Nine pixels do not fill whole bytes at one bit each, so packed rows end in padding. Index 10
    // is the second pixel of the second row.
    Image bilevel{9, 2, 1, Bytes(18, 255)};
    bilevel.pixels[10] = 0;
    // Three colours in all: indices 6 and 9 are the first channels of pixels 2 and 3, and the
    // first channel is the one compared below.
    Image few{5, 3, 3, Bytes(45, 200)};
    few.pixels[6] = 10;
    few.pixels[9] = 77;
    // The last picture has 256 colours: pixel p begins with 15 * p modulo 256, which takes on
    // every value within its 900 pixels.
    for (const Image& image : {bilevel, few, picture(30, 30, 5)}) {
        // The plus turns each lambda into a plain function pointer. Both then have the same type,
        // which the list in braces needs.
        for (const auto encode : {+[](const ImageView& v) { return encode_png(v); },
                                  +[](const ImageView& v) { return encode_tiff(v); }}) {
            write_file(folder / "a", encode(view(image)));
            const std::string path =
                create("create_pdf_from_image", {{"path", (folder / "a").string()}});
            output_of("pdfimages", {"-png", path, (folder / "out").string()});
            const Image found = decode_image(read_file(folder / "out-000.png"));
            ASSERT_EQ(found.width, image.width);
            for (std::size_t i = 0; i < std::size_t{image.width} * image.height; ++i) {
                // The decoded picture may have another number of channels, so each side steps by
                // its own.
                EXPECT_EQ(found.pixels[i * found.channels], image.pixels[i * image.channels]) << i;
            }
        }
    }
}

// Overwrites the density in the JFIF header, which has to be the first segment: the unit at byte
// 13, then across at 14 and down at 16, high byte first. 300 is stored as 1 and 44, since 256 + 44
// = 300.
Bytes scanned(std::uint32_t width, std::uint32_t height, int across, int down) {
    Bytes jpeg = encode_jpeg(view(picture(width, height, 3)), 80);
    jpeg[13] = 1;  // pixels to the inch
    for (const auto& [place, number] : {std::pair(14, across), std::pair(16, down)}) {
        jpeg[static_cast<std::size_t>(place)] = static_cast<std::uint8_t>(number >> 8);
        jpeg[static_cast<std::size_t>(place) + 1] = static_cast<std::uint8_t>(number);
    }
    return jpeg;
}

// The density counts when it makes the picture about as large as a sheet of paper: 827 / 100 * 72
// = 595.44. At 100 to the inch, 1000 by 800 matches no sheet and falls back to 0.75 points a
// pixel. So does 620 by 877 at 75, although 620 / 75 * 72 = 595.2 would be the width of A4.
TEST_F(CreateCommands, APictureOfASheetBecomesThatSheet) {
    const struct {
        std::uint32_t width, height;
        int across, down;
        const char* size;
    } cases[] = {{827, 1169, 100, 100, "595.44 x 841.68 pts (A4)"},
                 {1100, 850, 100, 100, "792 x 612 pts (letter)"},
                 {1728, 1100, 204, 98, "609.882 x 808.163 pts"},
                 {620, 877, 75, 75, "465 x 657.75 pts"},
                 {1000, 800, 100, 100, "750 x 600 pts"}};
    for (const auto& [width, height, across, down, size] : cases) {
        write_file(folder / "a.jpg", scanned(width, height, across, down));
        const std::string path =
            create("create_pdf_from_image", {{"path", (folder / "a.jpg").string()}});
        EXPECT_EQ(info(path, "Page size"), std::string("Page size:       ") + size);
    }
}

TEST_F(CreateCommands, FaxesKeepTheirShape) {
    write_file(folder / "fax.jpg", scanned(40, 20, 200, 100));
    const std::string path =
        create("create_pdf_from_image", {{"path", (folder / "fax.jpg").string()}});
    EXPECT_EQ(info(path, "Page size"), "Page size:       30 x 30 pts");
}

// A scan takes its density at its word, whether or not a sheet results: 300 / 300 * 72 = 72 and
// 600 / 300 * 72 = 144. Each path gives a page, even when it is named twice.
TEST_F(CreateCommands, ScansHaveTheSizeOfTheirPaper) {
    write_file(folder / "1.jpg", scanned(300, 600, 300, 300));
    const std::string page = (folder / "1.jpg").string();
    const std::string path = create("create_pdf_from_scan", {{"paths", {page, page}}});
    EXPECT_EQ(info(path, "Page size"), "Page size:       72 x 144 pts");
    EXPECT_EQ(info(path, "Pages"), "Pages:           2");
    EXPECT_EQ(program.text("create_pdf_from_scan", {{"paths", json::array()}}),
              "error: Nothing was scanned.");
    // One missing file fails the whole request, although the first could be read.
    EXPECT_EQ(program.text("create_pdf_from_scan", {{"paths", {page, page + "x"}}}),
              "error: File error: No such file or directory");
}

TEST_F(CreateCommands, CopiedPictures) {
    EXPECT_EQ(program.text("clipboard_image_preview", json::object()), "null");
    EXPECT_EQ(program.text("clipboard_image_to_pdf", json::object()),
              "error: No image on the clipboard.");
    const struct {
        Image image;
        std::uint32_t width, height;
    } cases[] = {{picture(960, 540, 3), 480, 270}, {picture(10, 5, 3), 480, 240}};
    for (const auto& [image, width, height] : cases) {
        program.system().copy_picture(encode_png(view(image)));
        const std::string address =
            json::parse(program.text("clipboard_image_preview", json::object()));
        ASSERT_TRUE(address.starts_with("data:image/png;base64,"));
        // 22 is the length of the prefix checked above.
        const Image preview = decode_image(base64_decode(address.substr(22)));
        EXPECT_EQ(preview.width, width);
        EXPECT_EQ(preview.height, height);
    }
    // The clipboard still holds the 10 by 5 picture of the last round, and 10 * 0.75 = 7.5.
    EXPECT_EQ(info(create("clipboard_image_to_pdf", json::object()), "Page size"),
              "Page size:       7.5 x 3.75 pts");
    const char* const clear_pixel =
        "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAAC0lEQVR4nGNgAAIAAAUAAXpeqz8AAAAA"
        "SUVORK5CYII=";
    program.system().copy_picture(base64_decode(clear_pixel));
    const std::string address =
        json::parse(program.text("clipboard_image_preview", json::object()));
    EXPECT_EQ(decode_image(base64_decode(address.substr(22))).pixels[0], 255);
    // Now there is something on the clipboard that is no picture, which gets another message than
    // an empty clipboard.
    program.system().copy_picture(Bytes{1, 2, 3});
    EXPECT_EQ(program.text("clipboard_image_to_pdf", json::object()),
              "error: Could not read the clipboard image.");
}

TEST_F(CreateCommands, WebAddresses) {
    // No window can be opened here, so this error means that the address itself was accepted.
    const std::string no_window = "error: Could not open the capture window.";
    // Spaces around the address and a missing scheme are fine, and localhost:8080/x is taken as
    // host and port, unlike foo:bar below.
    for (const char* address : {" example.org ", "http://a/b?c#d", "localhost:8080/x", "file:///a",
                                "https://[::1]:8080/", "HTTPS://ana@example.org"}) {
        EXPECT_EQ(program.text("capture_web_page", {{"url", address}}), no_window) << address;
    }
    // Refused are blank input, other schemes, a missing host, a space inside and a port above
    // 65535.
    for (const char* address : {"", "  ", "ftp://a", "foo:bar", "https://", "http:///a", "a b",
                                "https://a:70000", "javascript:alert(1)"}) {
        EXPECT_EQ(program.text("capture_web_page", {{"url", address}}),
                  "error: Enter a valid web address.")
            << address;
    }
    EXPECT_EQ(program.text("cancel_web_capture", json::object()), "null");
}

TEST_F(CreateCommands, ScreenshotsComeFromTheProgramOfThatName) {
    const fs::path program_file = folder / "screencapture";
    const fs::path log = folder / "log";
    // Installs a shell script as the screenshot program, then calls the command. The script logs
    // its arguments, and its empty loop leaves the last one, the path to write to, in $file for
    // the given script to use.
    const auto answer = [&](const std::string& mode, const std::string& script) {
        // The stream is a temporary, closed at the end of the statement, so the script is complete
        // before it is run.
        std::ofstream(program_file) << "#!/bin/sh\necho \"$@\" > " << log.string() << "\n"
                                    << "for file; do :; done\n"
                                    << script << "\n";
        fs::permissions(program_file, fs::perms::owner_all);
        return program.text("capture_screenshot", {{"mode", mode}, {"windowId", 42}});
    };
    const auto arguments = [&] {
        std::string line;
        std::ifstream file(log);
        std::getline(file, line);
        return line;
    };
    // Copied into a string, because the pointer from getenv may not survive the setenv below.
    const std::string search_path = std::getenv("PATH");
    ::setenv("PATH", (folder.path().string() + ":" + search_path).c_str(), 1);

    const std::string area = json::parse(answer("selection", "echo picture > $file"));
    EXPECT_EQ(arguments(), "-i " + area);
    EXPECT_TRUE(area.starts_with((folder / "orvanpdf-create-").string()) && area.ends_with(".png"));
    const std::string window = json::parse(answer("window", "echo picture > $file"));
    EXPECT_EQ(arguments(), "-i -W " + window);
    // The program succeeds but leaves no picture, as when nothing was selected.
    EXPECT_EQ(answer("selection", "true"), "null");
    EXPECT_EQ(answer("selection", "echo picture > $file; exit 1"), "null");
    // The log reads "-i " and the path, so substr(3) is the path. A picture left by a failed run
    // is removed.
    EXPECT_FALSE(fs::exists(arguments().substr(3)));
    // With the old log gone, a new one could only come from running the program, which an unknown
    // mode must not do.
    fs::remove(log);
    EXPECT_EQ(answer("Window", ""), "error: Unknown capture mode.");
    EXPECT_FALSE(fs::exists(log));
    EXPECT_EQ(program.text("list_capture_windows", json::object()), "[]");
    ::setenv("PATH", search_path.c_str(), 1);
}

}  // namespace
}  // namespace orvan::commands
