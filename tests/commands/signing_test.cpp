#include <gtest/gtest.h>

#include <numeric>

#include "base/app_error.h"
#include "base/file.h"
#include "base/image.h"
#include "morvel_verify/signed_file.h"
#include "pdfobj/full_writer.h"
#include "support/drawn_box.h"
#include "support/key_files.h"
#include "support/open_file.h"
#include "support/pdf_builder.h"
#include "support/pdf_reading.h"
#include "support/test_card.h"

namespace orvan::commands {
namespace {

using nlohmann::json;

class Signing : public OpenFile {
  protected:
    static void SetUpTestSuite() { test::make_key_file(keys->path(), "Ana"); }
    static void TearDownTestSuite() { keys.reset(); }

    std::string load(const std::string& name, const std::string& password = "secret") {
        return program.json("load_certificate",
                            {{"path", *keys / name}, {"password", password}})["id"];
    }

    json request(const std::string& document, const std::string& certificate) {
        return {{"documentId", document},
                {"certificateId", certificate},
                {"appearance", "invisible"},
                {"outputPath", signed_path},
                {"embedLtv", false}};
    }

    std::string sign(const json& request) {
        return program.text("sign_pdf", {{"request", request}});
    }

    std::string verdict(const std::string& path) { return output_of("pdfsig", {"-nocert", path}); }

    static inline std::optional<TempFolder> keys{std::in_place};
    const std::string signed_path = folder / "signed.pdf";
};

TEST_F(Signing, OthersAcceptSignaturesOfEveryKindOfKey) {
    struct Case {
        const char* name;
        const char* key;
        const char* export_options = "";
        const char* file = ".p12";
    };
    const Bytes original = text_pdf({"Contract"});
    for (const Case& kind : {
             Case{"RSA", "RSA -pkeyopt rsa_keygen_bits:2048", "-legacy"},
             Case{"P-384", "EC -pkeyopt ec_paramgen_curve:P-384"},
             Case{"PEM", "RSA -pkeyopt rsa_keygen_bits:3072", "", ".both"},
         }) {
        SCOPED_TRACE(kind.name);
        test::make_key_file(keys->path(), kind.name, kind.key, kind.export_options);
        test::run_in(keys->path(), "cat '" + std::string(kind.name) + ".key' '" + kind.name +
                                       ".pem' > '" + kind.name + ".both'");
        const json answer =
            json::parse(sign(request(open(original), load(std::string(kind.name) + kind.file))));
        EXPECT_EQ(answer["padesLevel"], "B-B");
        EXPECT_EQ(answer["readiness"]["aggregateStatus"], "ready");
        EXPECT_NE(verdict(signed_path).find("Signature is Valid."), std::string::npos);
        EXPECT_NE(verdict(signed_path).find("Total document signed"), std::string::npos);
        const Bytes result = read_file(signed_path);
        EXPECT_TRUE(std::ranges::equal(original, ByteView(result).first(original.size())));
        EXPECT_EQ(pages_of(signed_path), "Contract|");
    }
}

TEST_F(Signing, TheAnswerSaysWhichDataAreMissingForLaterYears) {
    json request = this->request(open(text_pdf({"Contract"})), load("Ana.p12"));
    request["embedLtv"] = true;
    const json answer = json::parse(sign(request));
    EXPECT_EQ(answer["ltvEmbedded"], false);
    EXPECT_EQ(answer["ltvMissing"].dump(), R"([{"certificate":"Ana","data":"revocation"}])");
}

TEST_F(Signing, TheBoxLiesWhereItWasDrawn) {
    const std::string certificate = load("Ana.p12");
    for (const int rotation : {0, 90, 180, 270}) {
        SCOPED_TRACE(rotation);
        const std::string id = open(build_pdf(
            {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Kids[3 0 R]/Count 1>>",
             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 700 700]/CropBox[100 50 500 650]/Rotate " +
                 std::to_string(rotation) + "/Resources<<>>>>"}));
        json request = this->request(id, certificate);
        request["appearance"] = "Visible";
        request["rect"] = {0, 0.25, 0.5, 0.5, 0.125};
        request["signerName"] = "Ана Петровић";
        request["reason"] = "Сагласан";
        request["language"] = "sr-Cyrl";
        ASSERT_EQ(sign(request).find("error"), std::string::npos) << sign(request);

        const int width = rotation % 180 == 0 ? 400 : 600, height = 1000 - width;
        const Box box = drawn_box(signed_path);
        EXPECT_NEAR(box.left, width / 4, 1);
        EXPECT_NEAR(box.top, height / 2, 1);
        EXPECT_NEAR(box.right, width * 3 / 4, 1);
        EXPECT_NEAR(box.bottom, height * 5 / 8, 1);
        // Turned text would come out letter by letter.
        EXPECT_NE(output_of("pdftotext", {"-layout", signed_path, "-"}).find("Разлог: Сагласан"),
                  std::string::npos);

        const std::string opened = program.open(signed_path);
        const json rect =
            program.json("list_signature_widgets", {{"documentId", opened}})[0]["rect"];
        EXPECT_NEAR(rect["x"].get<double>(), 0.25, 1e-5);
        EXPECT_NEAR(rect["y"].get<double>(), 0.5, 1e-5);
    }
}

TEST_F(Signing, AKeyThatCannotSignIsNotBlamedOnThePassword) {
    for (const char* key : {"ED25519", "EC -pkeyopt ec_paramgen_curve:P-521"}) {
        test::make_key_file(keys->path(), "odd", key);
        EXPECT_EQ(
            program.text("load_certificate", {{"path", *keys / "odd.p12"}, {"password", "secret"}}),
            "error: Keys of this kind cannot be used for signing.");
    }
}

TEST_F(Signing, ABoxOverAnEmptyFieldSignsThatField) {
    // The field lies within another one, and has a name by both.
    const std::string id =
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[5 0 R]>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                        "<</Type/Annot/Subtype/Widget/FT/Sig/T(buyer)/TU(Sign here)/Parent 5 0 R"
                        "/Rect[100 100 300 200]>>",
                        "<</T(contract)/Kids[4 0 R]>>"}));
    const std::string certificate = load("Ana.p12");
    json request = this->request(id, certificate);
    request["appearance"] = "Visible";
    request["rect"] = {0, 0.25, 0.5, 0.5, 0.25};
    EXPECT_EQ(json::parse(sign(request))["fieldName"], "contract.buyer");
    const auto fields = [&] {
        const std::string text =
            output_of("qpdf", {"--json=2", "--json-key=acroform", signed_path});
        return json::parse(text)["acroform"]["fields"];
    };
    ASSERT_EQ(fields().size(), 1U);
    EXPECT_EQ(fields()[0]["alternativename"], "Sign here");
    EXPECT_NE(verdict(signed_path).find("Total document signed"), std::string::npos);
    EXPECT_NEAR(drawn_box(signed_path).top, 200, 1);

    // The place is taken now.
    request["documentId"] = program.open(signed_path);
    request["rect"] = {0, 0.25, 0.1, 0.5, 0.25};
    sign(request);
    EXPECT_EQ(fields().size(), 2U);
    EXPECT_EQ(verdict(signed_path).find("Signature is Invalid"), std::string::npos);
}

TEST_F(Signing, AFurtherSignatureLeavesTheFirstOneGood) {
    const std::string certificate = load("Ana.p12");
    sign(request(open(text_pdf({"Contract"})), certificate));
    const std::string again = program.open(signed_path);
    sign(request(again, certificate));  // over the open document itself
    const auto reports_of = [&](const std::string& document) -> json {
        return program.json("validate_signatures", {{"documentId", document}})["signatures"];
    };
    EXPECT_EQ(reports_of(again).size(), 1U);  // which is still shown as it was
    const json reports = reports_of(program.open(signed_path));
    ASSERT_EQ(reports.size(), 2U);
    for (const json& report : reports) {
        EXPECT_EQ(report["documentIntact"], true);
        EXPECT_EQ(report["coversWholeDocument"], true);
    }
    EXPECT_EQ(verdict(signed_path).find("Signature is Invalid"), std::string::npos);
}

TEST_F(Signing, TheNextPersonCommentsAndSigns) {
    const std::string certificate = load("Ana.p12"), further = folder / "further.pdf";
    const Bytes original = text_pdf({"Contract"});
    sign(request(open(original), certificate));
    const auto comment = [&](const std::string& document, const json& op) {
        return program.text("mutate_comments", {{"documentId", document}, {"op", op}});
    };
    const auto are_intact = [&](const std::string& document) {
        const json answer = program.json("validate_signatures", {{"documentId", document}});
        return std::ranges::all_of(answer["signatures"],
                                   [](const json& one) { return one["documentIntact"] == true; });
    };
    const std::string document = program.open(signed_path);
    const json words = {{"x", 0.1}, {"y", 0.05}, {"width", 0.5}, {"height", 0.1}};
    for (const json& op : std::vector<json>{
             {{"kind", "addNote"}, {"x", 0.15}, {"y", 0.08}},
             {{"kind", "addHighlight"}, {"quads", {words}}},
             {{"kind", "reply"}, {"annotIndex", 1}},
             {{"kind", "edit"}, {"annotIndex", 1}},
         }) {
        json whole = op;
        whole.update({{"page", 0}, {"text", "Agreed"}, {"author", "Mia"}});
        EXPECT_FALSE(comment(document, whole).starts_with("error")) << whole;
        EXPECT_TRUE(are_intact(document)) << whole;
    }
    json again = request(document, certificate);
    again["outputPath"] = further;
    ASSERT_FALSE(sign(again).starts_with("error")) << sign(again);
    const std::string closed = program.open(further);
    EXPECT_TRUE(are_intact(closed));
    // What has been signed by then stays as it is.
    EXPECT_EQ(comment(closed, {{"kind", "delete"}, {"page", 0}, {"annotIndex", 1}}),
              "error: " + std::string(AppError(AppError::SignedDocumentReadOnly).what()));
}

TEST_F(Signing, SignedPagesShowLaterThingsInTheirPlacesOnly) {
    const std::string certificate = load("Ana.p12");
    sign(request(open(text_pdf({"Contract"})), certificate));
    const std::string first = program.open(signed_path);
    json further = request(first, certificate);
    further["appearance"] = "Visible";
    further["rect"] = {0, 0.1, 0.5, 0.5, 0.1};
    sign(further);
    const std::string second = program.open(signed_path);
    const json report =
        program.json("validate_signatures", {{"documentId", second}})["signatures"][0];
    for (const double scale : {0.2, 1.0, 3.1}) {
        SCOPED_TRACE(scale);
        const auto picture = [&](const std::string& id) {
            return decode_image(std::get<Bytes>(
                program.call("render_page", {{"documentId", id}, {"index", 0}, {"scale", scale}})));
        };
        const auto largest_difference = [](const Image& one, const Image& other) {
            return std::transform_reduce(
                one.pixels.begin(), one.pixels.end(), other.pixels.begin(), 0,
                [](int a, int b) { return std::max(a, b); },
                [](int a, int b) { return std::abs(a - b); });
        };
        const auto show = [&](const json& later) -> std::string {
            return program.json("show_as_signed", {{"documentId", second},
                                                   {"signedLength", report["signedLength"]},
                                                   {"later", later}});
        };
        const Image all = picture(program.open(signed_path));
        EXPECT_EQ(show(json::array()), "signed");
        EXPECT_EQ(largest_difference(picture(second), picture(first)), 0);
        EXPECT_EQ(show(report["laterPlaces"]), "signed");
        EXPECT_LE(largest_difference(picture(second), all), 8);  // nobody sees such a ground
        EXPECT_GT(largest_difference(picture(first), all), 100);
        // Others would see more than is marked.
        const json edge = {{"x", 0.1}, {"y", 0.5}, {"width", 0.01}, {"height", 0.01}};
        EXPECT_EQ(show({{{"page", 0}, {"rect", edge}}}), "more");
        EXPECT_EQ(largest_difference(picture(second), all), 0);
    }
}

TEST_F(Signing, FieldsThatViewersWouldDrawAreSignedAsTheyLook) {
    json request = this->request(
        open(build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]/NeedAppearances true"
                        "/DA(/Helv 12 Tf 0 g)>>>>",
                        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                        "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                        "<</Type/Annot/Subtype/Widget/FT/Tx/T(rent)/V(750)/Rect[20 20 120 40]>>"})),
        load("Ana.p12"));
    request["appearance"] = "Visible";
    request["rect"] = {0, 0.25, 0.1, 0.5, 0.2};
    ASSERT_EQ(sign(request).find("error"), std::string::npos);
    EXPECT_NE(output_of("pdftotext", {signed_path, "-"}).find("750"), std::string::npos);
    const Box box = drawn_box(signed_path);
    EXPECT_NEAR(box.top, 40, 1);  // poppler draws no signatures where it is to draw fields
}

TEST_F(Signing, AllReadersSeeTheSamePagesInASignedPaper) {
    struct Case {
        const char* what;
        std::string page, contents;
        const char* shown;  // by poppler; none: refused
    };
    const std::string over = "1 g 9 9 30 9 re f 0 g BT /F 9 Tf 9 9 Td (750) Tj ET";
    const std::string length = "/Length " + std::to_string(over.size()) + ">>stream\n";
    for (const Case& test : {
             Case{"a page that is a node, too", "/Contents 4 0 R/Kids[7 0 R]/Count 1", "", "750"},
             Case{"a number among the contents", "/Contents[4 0 R 5 6 0 R]",
                  "<<" + length + over + "\nendstream", "750550"},
             Case{"an unknown filter", "/Contents[4 0 R 6 0 R]",
                  "<</Filter/Odd" + length + over + "\nendstream", "750550"},
             Case{"a state that nobody has saved", "/Contents[4 0 R 6 0 R]",
                  stream_object("q Q Q Q " + over), "750550"},
             Case{"properties that are none", "/Contents[4 0 R 6 0 R]",
                  stream_object("/A<</B>>BDC " + over), "750550"},
             Case{"a picture's filter", "/Contents[4 0 R 6 0 R]",
                  "<</Filter/DCTDecode" + length + over + "\nendstream", nullptr},
             Case{"letters drawn in no known way", "/Contents[4 0 R 6 0 R]",
                  stream_object("-1 Tr " + over), "750550"},
             Case{"a picture in colours that nobody knows", "/Contents[4 0 R 6 0 R]",
                  stream_object("q BI/W 200/H 1/BPC 8/CS/Odd ID x EI Q " + over +
                                std::string(99, ' ') + "\nEI Q"),
                  nullptr},
             Case{"a name with a zero byte", "/Resources<</Font<</F#00 5 0 R>>>>", "", nullptr},
         }) {
        SCOPED_TRACE(test.what);
        const std::string document = open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]/Resources<</Font<</F 5 0 "
            "R>>>>>>",
            "<</Type/Page/Parent 2 0 R" + test.page + ">>",
            stream_object("BT /F 9 Tf 9 9 Td (550) Tj ET"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
            test.contents.empty() ? "null" : test.contents,
            "<</Type/Page/Parent 2 0 R/Contents 8 0 R>>",
            stream_object(over),
        }));
        const std::string answer = sign(request(document, load("Ana.p12")));
        if (test.shown == nullptr) {
            EXPECT_NE(answer.find("Other programs would show something else"), std::string::npos);
            continue;
        }
        ASSERT_EQ(answer.find("error"), std::string::npos) << answer;
        EXPECT_EQ(pages_of(signed_path), std::string(test.shown) + "|");
    }
}

// It cannot be written anew for him.
TEST_F(Signing, TheSecondSignerSeesWhatOthersSee) {
    struct Case {
        const char* what;
        std::string page, note;
        bool is_seen_by_all = false;
    };
    const std::string over = "/Rect[20 20 120 40]/AP<</N 9 0 R>>",
                      beside = "/Rect[20 80 120 99]/AP<</N 9 0 R>>";
    for (const Case& test : {
             Case{"nothing else", "", "", true},
             Case{"a page that is a node, too", "/Kids[6 0 R]/Count 1", ""},
             Case{"a stamp below a field", "", "/Subtype/Stamp" + over},
             Case{"a stamp elsewhere", "", "/Subtype/Stamp/Rect[20 80 120 99]/AP<</N 9 0 R>>",
                  true},
             Case{"a stamp in a hidden layer", "", "/Subtype/Stamp/OC 10 0 R" + beside},
             Case{"the window of a note", "", "/Subtype/Popup" + over},
         }) {
        SCOPED_TRACE(test.what);
        const std::string look = "/Type/XObject/Subtype/Form/BBox[0 0 100 20]";
        const std::string document = open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[4 0 R 7 0 R]>>"
            "/OCProperties<</OCGs[10 0 R]/D<</OFF[10 0 R]>>>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 7 0 R 11 0 R]" + test.page + ">>",
            "<</Type/Annot/Subtype/Widget/FT/Sig/T(first)/Rect[0 0 0 0]/V 5 0 R>>",
            "<</Type/Sig/Filter/A/SubFilter/adbe.pkcs7.detached/Contents<00>/ByteRange[0 9 12 9]>>",
            "<</Type/Page/Parent 2 0 R>>",
            "<</Type/Annot/Subtype/Widget/FT/Tx/T(Sum)/F 4/Rect[20 20 120 40]/AP<</N 8 0 R>>>>",
            stream_object("1 0 0 rg 0 0 100 20 re f", look),
            stream_object("0 0 1 rg 0 0 100 20 re f", look),
            "<</Type/OCG/Name(a)>>",
            "<</Type/Annot/F 4" + test.note + ">>",
        }));
        const std::string answer = sign(request(document, load("Ana.p12")));
        EXPECT_EQ(answer.find("Other programs would show") == std::string::npos,
                  test.is_seen_by_all)
            << answer;
    }
}

// The window shows what is stored, others draw the values of such a form, until somebody signs it.
TEST_F(Signing, TheSecondSignerOfADraftReadsWhatOthersRead) {
    for (const std::string stored : {"750", "550"}) {
        const std::string document = open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</SigFlags 3/Fields[4 0 R 6 0 R]/NeedAppearances "
            "true/DA(/Helv 9 Tf 0 g)>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 6 0 R]>>",
            "<</Type/Annot/Subtype/Widget/FT/Sig/T(first)/Rect[0 0 0 0]/V 5 0 R>>",
            "<</Type/Sig/Filter/A/SubFilter/adbe.pkcs7.detached/Contents<00>/ByteRange[0 9 12 9]>>",
            "<</Type/Annot/Subtype/Widget/FT/Tx/T(Sum)/F 4/V(750)/Rect[20 20 120 40]/AP<</N 7 0 R>>"
            ">>",
            stream_object("BT /F 9 Tf 9 5 Td (" + stored + ") Tj ET",
                          "/Type/XObject/Subtype/Form/BBox[0 0 100 20]/Resources<</Font<</F 8 0 "
                          "R>>>>"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
        }));
        const std::string answer = sign(request(document, load("Ana.p12")));
        EXPECT_EQ(answer.find("Other programs would show") == std::string::npos, stored == "750")
            << answer;
    }
}

TEST_F(Signing, TheSecondSignerOfADraftSignsTheLooksThatHeSees) {
    const auto look = [](const std::string& words) {
        return stream_object("BT /F1 9 Tf 2 5 Td (" + words + ") Tj ET",
                             "/Type/XObject/Subtype/Form/BBox[0 0 100 20]/Resources<<"
                             "/Font<</F1 5 0 R>>>>");
    };
    morvel::SignedFile file(keys->path());
    file.show({.objects = {
                   {3, morvel::SignedFile::page_head + std::string("/Annots[50 0 R 10 0 R]>>")},
                   {6, "<</Fields[50 0 R 10 0 R]/SigFlags 3/NeedAppearances true>>"},
                   {50,
                    "<</Subtype/Widget/FT/Btn/T(Sum)/F 4/Rect[72 600 172 620]/V/Yes/AS/Off"
                    "/AP<</N<</Yes 51 0 R/Off 52 0 R>>>>>>"},
                   {51, look("900")},
                   {52, look("euros")},
               }});
    const std::string document = open(*file.sign("Ana").bytes()), shown = "Pay 100euros|";
    const json print = program.json("prepare_print_document", {{"documentId", document}});
    EXPECT_EQ(pages_of(print["path"].get<std::string>()), shown);
    const std::string copy = folder / "copy.pdf";
    program.text(
        "extract_pages",
        {{"documentId", document}, {"indices", {0}}, {"outputPath", copy}, {"unsigned", true}});
    const json unsigned_print =
        program.json("prepare_print_document", {{"documentId", program.open(copy)}});
    EXPECT_EQ(pages_of(unsigned_print["path"].get<std::string>()), shown);
    const std::string answer = sign(request(document, load("Ana.p12")));
    ASSERT_EQ(answer.find("error"), std::string::npos) << answer;
    EXPECT_EQ(pages_of(signed_path), shown);
    // From now on all viewers go by them.
    EXPECT_EQ(output_of("qpdf", {"--show-object=6", signed_path}).find("/NeedAppearances"),
              std::string::npos);
}

TEST_F(Signing, NotesInHiddenLayersAreSignedAsTheyAreShown) {
    const std::string document = open(build_pdf({
        "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R]/D<</OFF[6 0 R]>>>>>>",
        "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
        "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
        "<</Type/Annot/Subtype/Stamp/F 4/Rect[20 20 120 40]/OC 6 0 R/AP<</N 5 0 R>>>>",
        stream_object("0 0 100 20 re f", "/Type/XObject/Subtype/Form/BBox[0 0 100 20]"),
        "<</Type/OCG/Name(a)>>",
    }));
    ASSERT_EQ(sign(request(document, load("Ana.p12"))).find("error"), std::string::npos);
    EXPECT_NEAR(drawn_box(signed_path).left, 20, 1);
}

TEST_F(Signing, LayersAreSignedAsTheyAreShown) {
    struct Case {
        std::string layer, settings;
        const char* shown;
    };
    for (const Case& test : {
             Case{"", "", "7509"},
             Case{"", "/OFF[6 0 R]", "750"},
             Case{"/Usage<</View<</ViewState/OFF>>>>", "", "750"},
             Case{"/Intent/Design", "/OFF[6 0 R]", "7509"},
             Case{"/Usage<</Print<</PrintState/OFF>>>>",
                  "/AS[<</Event/Print/Category[/Print]/OCGs[6 0 R]>>]", "7509"},
         }) {
        SCOPED_TRACE(test.layer + test.settings);
        const std::string document = open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/OCProperties<</OCGs[6 0 R]/D<<" + test.settings + ">>>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Contents 4 0 R/Resources<</Font<</F 5 0 R>>/Properties<</L "
            "6 0 R>>>>>>",
            stream_object("BT /F 9 Tf 9 9 Td (750) Tj /OC /L BDC (9) Tj EMC ET"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
            "<</Type/OCG/Name(a)" + test.layer + ">>",
        }));
        const std::string answer = sign(request(document, load("Ana.p12")));
        ASSERT_EQ(answer.find("error"), std::string::npos) << answer;
        EXPECT_EQ(pages_of(signed_path), std::string(test.shown) + "|");
        const std::string file = output_of("qpdf", {"--qdf", signed_path, "-"});
        EXPECT_EQ(file.find("State /OFF"), std::string::npos);
    }
}

TEST_F(Signing, PaperShowsWhatWasSignedOnTheScreen) {
    constexpr int printed = 4, not_on_screen = 32;
    for (const auto& [flags, now] : {std::pair{0, printed}, {printed | not_on_screen, 2}}) {
        const std::string document = open(
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                       "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                       "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                       "<</Type/Annot/Subtype/Stamp/Rect[20 20 120 40]/AP<</N 5 0 R>>/F " +
                           std::to_string(flags) + ">>",
                       stream_object("0 0 9 9 re f", "/Type/XObject/Subtype/Form/BBox[0 0 9 9]")}));
        ASSERT_EQ(sign(request(document, load("Ana.p12"))).find("error"), std::string::npos);
        EXPECT_NE(output_of("qpdf", {"--show-object=4", signed_path})
                      .find("/F " + std::to_string(now) + " "),
                  std::string::npos);
    }
}

// Some go by what a comment marks or encloses, and some draw no looks of links.
TEST_F(Signing, OthersShowTheLooksOfComments) {
    for (const std::string kind : {"/Polygon", "/Highlight", "/Link"}) {
        SCOPED_TRACE(kind);
        const std::string document = open(
            build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                       "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
                       "<</Type/Page/Parent 2 0 R/Annots[4 0 R]>>",
                       "<</Type/Annot/Subtype" + kind + "/Rect[20 20 120 40]/F 4/AP<</N 5 0 R>>>>",
                       stream_object("0 0 9 9 re f", "/Type/XObject/Subtype/Form/BBox[0 0 9 9]")}));
        ASSERT_EQ(sign(request(document, load("Ana.p12"))).find("error"), std::string::npos);
        EXPECT_NE(output_of("qpdf", {"--show-object=4", signed_path}).find("/Subtype /Stamp"),
                  std::string::npos);
        const std::string all = output_of("qpdf", {"--qdf", signed_path, "-"});
        EXPECT_EQ(all.find("/Subtype /Link") != std::string::npos, kind == "/Link");
    }
}

// The window draws fields over everything else.
TEST_F(Signing, OthersShowTheSameLooksInTheSameOrder) {
    const std::string place = "<</Type/Annot/F 4/Rect[20 20 120 40]";
    const auto look = [](const std::string& text) {
        return stream_object("BT /F 9 Tf 9 5 Td (" + text + ") Tj ET",
                             "/Type/XObject/Subtype/Form/BBox[0 0 100 20]/Resources<</Font<</F 8 0 "
                             "R>>>>");
    };
    for (const auto& [other, shown] : {std::pair{"/Subtype/Stamp/AP<</N 7 0 R>>", "750550|"},
                                       {"/Subtype/Popup/AP<</N 7 0 R>>", "750|"},
                                       {"/Subtype/Stamp/AP<</N<</On 7 0 R>>>>", "750|"}}) {
        const std::string document = open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R 5 0 R]>>",
            place + "/Subtype/Widget/FT/Tx/Ff 1/T(Sum)/V(750)/AP<</N 6 0 R>>>>",
            place + other + ">>",
            look("750"),
            look("550"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
        }));
        const std::string answer = sign(request(document, load("Ana.p12")));
        ASSERT_EQ(answer.find("error"), std::string::npos) << answer;
        EXPECT_EQ(pages_of(signed_path), shown) << other;
        const std::string page = output_of("qpdf", {"--show-object=3", signed_path});
        EXPECT_NE(page.find("/Annots [ 5 0 R 4 0 R "), std::string::npos) << page;
    }
}

TEST_F(Signing, NoWordsAreCutOffInASmallBox) {
    for (const auto& [width, height] : {std::pair{220, 72}, {130, 44}, {90, 24}, {40, 60}}) {
        const json card = program.json("signature_card", {{"width", width},
                                                          {"height", height},
                                                          {"name", "Boris Petrov"},
                                                          {"reason", "Saglasan"},
                                                          {"location", ""},
                                                          {"language", "sr-Latn"}});
        std::string shown;
        for (const json& line : card["texts"]) {
            const double size = line["size"], y = line["y"];
            EXPECT_GT(y - 0.24 * size, 0) << width << " x " << height;
            EXPECT_LT(y + 0.76 * size, height) << width << " x " << height;
            shown += line["text"].get<std::string>() + " ";
        }
        EXPECT_NE(shown.find("Saglasan"), std::string::npos) << shown;
    }
}

TEST_F(Signing, ABoxMayNotHideWhatOthersHaveSigned) {
    const std::string certificate = load("Ana.p12");
    sign(request(open(text_pdf({"Contract"})), certificate));
    const Bytes first = read_file(signed_path);
    json further = request(program.open(signed_path), certificate);
    further["appearance"] = "Visible";
    further["rect"] = {0, 0.1, 0.05, 0.5, 0.1};  // over the text
    EXPECT_EQ(sign(further),
              "error: There the signature would lie on what others have signed or too close to it. "
              "Choose an empty place.");
    EXPECT_EQ(read_file(signed_path), first);
    further["rect"] = {0, 0.1, 0.5, 0.5, 0.1};
    EXPECT_EQ(json::parse(sign(further))["outputPath"], signed_path);
}

TEST_F(Signing, OthersSignInTheirFieldBesideWhatIsPrintedThere) {
    const std::string certificate = load("Ana.p12");
    sign(request(
        open(build_pdf({
            "<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>",
            "<</Type/Pages/Kids[3 0 R]/Count 1/MediaBox[0 0 400 400]>>",
            "<</Type/Page/Parent 2 0 R/Annots[4 0 R]/Contents 5 0 R/Resources<</Font<</F 6 0 R>>>>"
            ">>",
            "<</Type/Annot/Subtype/Widget/FT/Sig/T(Buyer)/F 4/Rect[100 100 300 160]>>",
            stream_object("BT /F 9 Tf 150 110 Td (Ivan 750) Tj ET"),
            "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
        })),
        certificate));
    json further = request(program.open(signed_path), certificate);
    further["appearance"] = "Visible";
    for (const auto& [height, is_empty] : {std::pair{0.15, false}, {0.08, true}}) {
        further["rect"] = {0, 0.25, 0.6, 0.5, height};
        EXPECT_EQ(sign(further).find("error") == std::string::npos, is_empty) << height;
    }
    EXPECT_NE(verdict(signed_path).find("Signature Field Name: Buyer"), std::string::npos);
}

// Readers find the objects all the same.
TEST_F(Signing, TwoCanSignAFileWhoseTableIsWrong) {
    std::string file(as_text(text_pdf({"Contract"})));
    const std::size_t last_row = file.rfind(" 00000 n");
    ASSERT_NE(last_row, std::string::npos);
    file[last_row - 1] = file[last_row - 1] == '9' ? '0' : '9';
    const std::string certificate = load("Ana.p12");
    EXPECT_EQ(json::parse(sign(request(open(to_bytes(file)), certificate)))["outputPath"],
              signed_path);
    EXPECT_EQ(json::parse(sign(request(program.open(signed_path), certificate)))["outputPath"],
              signed_path);
    EXPECT_EQ(pages_of(signed_path), "Contract|");

    // One that was damaged after can't be mended without breaking what others signed.
    Bytes damaged = read_file(signed_path);
    append(damaged, "startxref\n9\n%%EOF\n");
    const std::string answer = sign(request(open(damaged), certificate));
    EXPECT_NE(answer.find("would break the signatures"), std::string::npos) << answer;
}

TEST_F(Signing, UnsavedChangesAreSignedAndStayUnsaved) {
    const std::string id = open(text_pdf({"One", "Two"}));
    program.json("delete_pages", {{"documentId", id}, {"indices", {0}}});
    sign(request(id, load("Ana.p12")));
    EXPECT_EQ(pages_of(signed_path), "Two|");
    EXPECT_EQ(program.text("is_document_dirty", {{"documentId", id}}), "true");
}

TEST_F(Signing, ASaveNeverReplacesTheSignedFileUnasked) {
    const std::string id = open(text_pdf({"One", "Two"}));
    json request = this->request(id, load("Ana.p12"));
    const std::string own = request["outputPath"] = folder / "a.pdf";
    ASSERT_EQ(sign(request).find("error"), std::string::npos);
    program.json("delete_pages", {{"documentId", id}, {"indices", {0}}});
    EXPECT_EQ(program.text("save_document",
                           {{"documentId", id}, {"outputPath", own}, {"onlyIfUnchanged", true}}),
              "error: The file has changed on disk since it was opened.");
    EXPECT_NE(verdict(own).find("Signature is Valid."), std::string::npos);
}

TEST_F(Signing, WhatIsSavedWhileSigningStays) {
    auto card = std::make_unique<test::TestCard>(
        morvel::load_pkcs12_signer(read_file(*keys / "Ana.p12"), morvel::SecretText("secret")));
    card->while_signing = [&] { write_file(folder / "a.pdf", as_bytes("saved meanwhile")); };
    json request =
        this->request(open(text_pdf({"One"})), program.state().certs.add(std::move(card)));
    request["outputPath"] = folder / "a.pdf";
    request["pin"] = "1234";
    EXPECT_TRUE(sign(request).starts_with("error: The file was written anew")) << sign(request);
    EXPECT_EQ(as_text(read_file(folder / "a.pdf")), "saved meanwhile");
}

TEST_F(Signing, WhatCannotBeSignedIsRefusedAndNothingIsWritten) {
    const std::string page = "<</Type/Page/Parent 2 0 R/MediaBox[0 0 200 100]>>";
    const std::string tree = "<</Type/Pages/Kids[3 0 R]/Count 1>>";
    const auto with_signature = [&](const std::string& entries) {
        return build_pdf({"<</Type/Catalog/Pages 2 0 R/AcroForm<</Fields[4 0 R]>>>>", tree, page,
                          "<</FT/Sig/T(Old)/V 5 0 R>>", "<</Type/Sig" + entries + ">>"});
    };
    const std::string value = "/SubFilter/ETSI.CAdES.detached/Contents<3000>/ByteRange[0 10 20 30]";
    const auto protection = pdfobj::Protection::create("", "owner", {});
    const Bytes plain = text_pdf({"Contract"});
    struct Case {
        Bytes file;
        json change;
        std::string text;
    };
    const std::string certificate = load("Ana.p12");
    write_file(signed_path, as_bytes("older file"));
    for (const Case& wrong : {
             Case{pdfobj::write_document(pdfobj::Document::open(share(plain)),
                                         {.protection = &protection}),
                  {},
                  "A protected document cannot be signed. Save a copy without a password first."},
             Case{with_signature(value + "/Reference[<</TransformMethod/DocMDP/TransformParams"
                                         "<</P 1/V/1.2>>>>]"),
                  {},
                  "This document is certified against all changes, so it takes no further "
                  "signature."},
             Case{with_signature(value),
                  {},
                  "The historical signature failed cryptographic or revision validation."},
             Case{plain,
                  {{"certificateId", "none"}},
                  "No certificate is loaded. Load a PKCS#12 (.p12/.pfx) certificate first."},
             Case{plain,
                  {{"profile", "ceop"}, {"aprLock", "final"}},
                  "The selected signing profile and APR lock mode are incompatible."},
             Case{plain,
                  {{"profile", "ceop"}},
                  "[preflight-recheck] Run the selected portal preflight again before signing."},
             Case{plain,
                  {{"appearance", "visible"}, {"rect", {1, 0, 0, 1, 1}}},
                  "The signature page is out of range."},
             Case{plain,
                  {{"appearance", "visible"}, {"rect", {0, 0.5, 0, 1, 1}}},
                  "Invalid signature placement: The normalized signature rectangle is invalid."},
             Case{plain,
                  {{"appearance", "visible"},
                   {"rect", {0, 0, 0, 1, 1}},
                   {"reason", "\U0010F123"}},  // a letter of nobody's
                  "No font on this computer has all letters of "},
             Case{plain,
                  {{"timestamp", true}, {"tsaUrl", "http://127.0.0.1:1/"}},
                  "Signing failed: "},
             Case{plain, {{"outputPath", folder / "none/a.pdf"}}, "File error: "},
         }) {
        json request = this->request(open(wrong.file), certificate);
        request.update(wrong.change.is_null() ? json::object() : wrong.change);
        EXPECT_TRUE(sign(request).starts_with("error: " + wrong.text)) << sign(request);
        EXPECT_EQ(as_text(read_file(signed_path)), "older file");
    }
    EXPECT_EQ(sign(request(open(plain), certificate)).find("error"), std::string::npos);
}

TEST_F(Signing, RequestsAreRecordsOrLists) {
    json request = this->request("none", "none");
    const std::string gone = "error: That document is no longer open. Please open the PDF again.";
    const std::string wrong = "error: invalid args `request` for command `sign_pdf`: ";
    request["padesLevel"] = "B-LTA";  // unknown members do not matter
    request["profile"] = {{"apr", nullptr}};
    EXPECT_EQ(sign(request), gone);
    request["profile"] = "APR";
    EXPECT_EQ(sign(request), wrong +
                                 "unknown variant `APR`, expected one of `standard`, `ceop`, "
                                 "`apr`, `euprava`");
    request["profile"] = "standard";
    request.erase("outputPath");
    EXPECT_EQ(sign(request), wrong + "missing field `outputPath`");

    json list = {"none",  "none",  "ceop",  "final", nullptr,     "visible", nullptr,
                 nullptr, nullptr, nullptr, nullptr, signed_path, "en"};
    EXPECT_EQ(sign(list),
              wrong + "invalid length 13, expected struct SignRequest with 17 elements");
    list.push_back("1234");
    EXPECT_EQ(sign(list), gone);
}

TEST_F(Signing, ACardsPinLivesForOneSigning) {
    auto card = std::make_unique<test::TestCard>(
        morvel::load_pkcs12_signer(read_file(*keys / "Ana.p12"), morvel::SecretText("secret")));
    const std::string certificate = program.state().certs.add(std::move(card));
    json request = this->request(open(text_pdf({"Contract"})), certificate);
    const std::string missing = "error: A PIN is required to sign with this smart card.";
    EXPECT_EQ(sign(request), missing);
    request["pin"] = "1111";
    const auto refusal = std::get<Rejection>(program.call("sign_pdf", {{"request", request}}));
    EXPECT_NE(refusal.text.find("[pin-incorrect] PIN login failed"), std::string::npos);
    EXPECT_EQ(refusal.code, "WrongPin");
    request["pin"] = "1234";
    EXPECT_EQ(sign(request).find("error"), std::string::npos);
    const std::string left = program.state().certs.read(certificate, [](const auto& signer) {
        return std::string(dynamic_cast<const test::TestCard&>(signer).pin());
    });
    EXPECT_EQ(left, "");
    request.erase("pin");
    EXPECT_EQ(sign(request), missing);
}

TEST_F(Signing, APreflightHoldsForExactlyWhatWasChecked) {
    const std::string certificate = load("Ana.p12");
    const std::string id = open(text_pdf({"One", "Two"}));
    const json question = {{"documentId", id},
                           {"certificateId", certificate},
                           {"profile", "standard"},
                           {"aprLock", "notApplicable"}};
    const auto prepare = [&] {
        const json answer = program.json("preflight_certificate_signing", {{"request", question}});
        EXPECT_EQ(answer["report"]["aggregateStatus"], "ready") << answer;
        return answer["preflightId"];
    };
    json request = this->request(id, certificate);
    request["preflightId"] = prepare();
    const std::string invalid =
        "error: [preflight-recheck] The signing preflight is no longer valid: ";

    request["timestamp"] = true;
    EXPECT_EQ(sign(request), invalid + "the signing intent changed after preflight. Run it again.");
    request["timestamp"] = false;
    EXPECT_EQ(sign(request).find("error"), std::string::npos);
    EXPECT_EQ(sign(request), invalid + "prepared signing operation was not found. Run it again.");

    request["preflightId"] = prepare();
    program.json("delete_pages", {{"documentId", id}, {"indices", {0}}});
    EXPECT_EQ(sign(request), invalid + "the document changed after preflight. Run it again.");
}

}  // namespace
}  // namespace orvan::commands
