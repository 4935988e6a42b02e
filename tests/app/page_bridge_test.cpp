#include "app/page_bridge.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <fstream>
#include <future>

#include "app/invoke_key.h"
#include "app/launch.h"
#include "base/app_error.h"
#include "base/file.h"
#include "build_paths.h"
#include "support/pdf_builder.h"
#include "support/temp_folder.h"

namespace orvan::app {
namespace {

using desktop::PageRequest;
using desktop::PageResponse;

class PageBridgeTest : public testing::Test {
  protected:
    // Turns the answer by callback into a return value. It blocks until respond is called, which
    // also keeps the captured promise alive long enough; a request that is never answered would
    // hang the test.
    PageResponse ask(PageRequest request) {
        std::promise<PageResponse> response;
        request.respond = [&](PageResponse answer) { response.set_value(std::move(answer)); };
        bridge.answer(std::move(request));
        return response.get_future().get();
    }
    PageResponse post(const std::string& path, std::string_view body) {
        return ask({.path = path, .key = key(), .body = to_bytes(body)});
    }
    // Cuts the key out of the script that the page gets: 7 is the length of "key = '" and 20 that
    // of a key.
    std::string key() const {
        const std::string script = bridge.page_script();
        return script.substr(script.find("key = '") + 7, 20);
    }

    // The order matters: each member is built from earlier ones, and the bridge, being last, is
    // destroyed first, while what it uses still exists.
    platform::MemoryPlatform platform;
    commands::AppState state{platform};
    commands::Dispatcher dispatcher{state};
    std::vector<std::string> scripts;
    PageBridge bridge{
        dispatcher,
        [](const std::string& service, const nlohmann::json& argument, const SendReply& reply) {
            reply(JsonText{"\"" + service + "\"", {}});
            EXPECT_EQ(argument, "x");
        },
        [this](const std::string& script) { scripts.push_back(script); }};
};

std::string text(const PageResponse& response) {
    return std::string(as_text(*response.body));
}

TEST_F(PageBridgeTest, CallsNeedTheKeyAndFilesDoNot) {
    for (const char* path :
         {"/command/take_launch_files", "/shell/exit", "/release", "/session/former", "/picture",
          "/command/page_places", "/kept/read", "/command/copy_with_drawings"}) {
        // The answer must be 403 before the body or the path's own rules matter.
        EXPECT_EQ(ask({.path = path, .key = "guess", .body = to_bytes("{}")}).status, 403);
    }
    EXPECT_EQ(post("/command/take_launch_files", "{}").status, 200);
    const PageResponse page = ask({.path = "/index.html"});
    EXPECT_EQ(page.content_type, "text/html");
    EXPECT_TRUE(text(page).starts_with("<!doctype html>"));
    // A path that climbs out of the page's files is simply not found.
    EXPECT_EQ(ask({.path = "/../secret"}).status, 404);
}

TEST_F(PageBridgeTest, FailuresAreTextsForTheUser) {
    EXPECT_EQ(text(post("/command/no_such", "{}")), "There is no command no_such.");
    EXPECT_EQ(text(post("/command/close_pdf", "{}")),
              "invalid args `documentId` for command `close_pdf`: command close_pdf missing "
              "required key documentId");
    // A body that is not JSON gives 400, unlike a command that was understood and failed, which
    // gives 422 in the tests below.
    EXPECT_EQ(post("/command/close_pdf", "{").status, 400);
    EXPECT_EQ(text(post("/shell/ask", "\"x\"")), "\"ask\"");
}

// The page holds a number in place of the document's bytes and hands that back.
TEST_F(PageBridgeTest, SnapshotsStayInTheProgram) {
    const std::string sample = ORVAN_FIXTURES "/sample.pdf";
    const auto opened = nlohmann::json::parse(
        text(post("/command/open_pdf", R"({"opId":"1","path":")" + sample + "\"}")));
    const std::string id = opened.at("id");

    const std::string snapshot =
        text(post("/command/snapshot_document", R"({"documentId":")" + id + "\"}"));
    // The first number names the bytes, the second is their count. To hand them back, the page
    // sends the first alone.
    EXPECT_EQ(snapshot, R"({"$bytes":[1,)" + std::to_string(read_file(sample).size()) + "]}");

    const std::string restore = R"({"documentId":")" + id + R"(","bytes":{"$bytes":1}})";
    EXPECT_EQ(post("/command/restore_document_from_bytes", restore).status, 200);
    post("/release", "1");
    // Releasing the number has dropped the snapshot, so the same call that worked before now
    // fails.
    EXPECT_EQ(post("/command/restore_document_from_bytes", restore).status, 422);

    // Here the key stands in the query, not in the request's key field.
    const PageResponse picture = ask({.path = "/picture",
                                      .query = {{"key", key()},
                                                {"document", id},
                                                {"index", "0"},
                                                {"scale", "0.5"},
                                                {"version", "1"}}});
    EXPECT_EQ(picture.content_type, "image/png");
    EXPECT_TRUE(text(picture).starts_with("\x89PNG"));
}

TEST_F(PageBridgeTest, KeepsBytesForThePage) {
    // The page sends base64, which decodes to the five bytes of "hello", and gets number 1 with
    // the length 5.
    EXPECT_EQ(text(post("/kept/keep", R"({"$bytes":"aGVsbG8="})")), R"({"$bytes":[1,5]})");
    EXPECT_EQ(text(post("/kept/read", R"({"$bytes":1})")), "hello");
    EXPECT_EQ(post("/kept/read", R"({"$bytes":2})").status, 400);
}

// Boxes and rotation may stand in the page tree, where PDFium's own functions overlook them.
TEST_F(PageBridgeTest, TellsWherePagesLieOnTheirSheets) {
    const TempFolder folder;
    const std::string file = folder / "sheets.pdf";
    // The first page inherits everything. Its crop box reaches to 700 and is cut to the sheet's
    // 600, and -90 degrees becomes 270. The second has its own crop box with the corners swapped,
    // which are put in order, and its own rotation of 0 outweighs the inherited one.
    write_file(file, build_pdf({"<</Type/Catalog/Pages 2 0 R>>",
                                "<</Type/Pages/Kids[3 0 R 4 0 R]/Count 2/MediaBox[0 0 600 800]"
                                "/CropBox[100 100 700 500]/Rotate -90>>",
                                "<</Type/Page/Parent 2 0 R>>",
                                "<</Type/Page/Parent 2 0 R/CropBox[600 800 0 0]/Rotate 0>>"}));
    const std::string id = nlohmann::json::parse(
        text(post("/command/open_pdf", R"({"opId":"1","path":")" + file + "\"}")))["id"];
    const auto places_of = [&](const std::string& document) {
        return post("/command/page_places", R"({"documentId":")" + document + "\"}");
    };
    EXPECT_EQ(nlohmann::json::parse(text(places_of(id))),
              nlohmann::json::parse(
                  R"([{"media":[0,0,600,800],"visible":[100,100,600,500],"rotation":270},)"
                  R"({"media":[0,0,600,800],"visible":[0,0,600,800],"rotation":0}])"));
    EXPECT_EQ(places_of("no such").status, 422);
}

TEST_F(PageBridgeTest, TheNextPageGetsTheSessionAndItsSnapshots) {
    EXPECT_EQ(text(post("/session/former", "{}")), "null");
    const std::string sample = ORVAN_FIXTURES "/sample.pdf";
    const std::string id = nlohmann::json::parse(
        text(post("/command/open_pdf", R"({"opId":"1","path":")" + sample + "\"}")))["id"];
    const std::string document = R"({"documentId":")" + id + "\"";
    // The two snapshots get the numbers 1 and 2. The session below names only 2 as still needed.
    post("/command/snapshot_document", document + "}");
    post("/command/snapshot_document", document + "}");
    const std::string session = R"({"past":{"$bytes":[2,9]}})";
    post("/session/keep",
         nlohmann::json{{"text", session}, {"keptBytes", {2}}, {"documents", {id}}}.dump());

    // The restart reports the session's documents and lets go of snapshots that it does not name:
    // 1 is gone afterwards, 2 can still be restored.
    EXPECT_EQ(bridge.page_restarts().documents, std::vector{id});
    EXPECT_EQ(text(post("/session/former", "{}")), session);
    const auto restore = [&](const std::string& number) {
        return post("/command/restore_document_from_bytes",
                    document + R"(,"bytes":{"$bytes":)" + number + "}}");
    };
    EXPECT_EQ(restore("1").status, 422);
    EXPECT_EQ(restore("2").status, 200);
}

TEST_F(PageBridgeTest, AFileWhoseNameIsNotTextFindsItsWayBack) {
    const TempFolder folder;
    // The last letter is what stands for a byte that is not text.
    const std::string path = folder / "ugovor \xE8\x8A.pdf \U0010FE8A.pdf";
    std::filesystem::copy_file(ORVAN_FIXTURES "/sample.pdf", path);
    const nlohmann::json told = nlohmann::json::parse(path_list({path}))[0];
    const nlohmann::json open_call{{"opId", "1"}, {"path", told}};
    bridge.open_early(path);
    const auto opened = nlohmann::json::parse(text(post("/command/open_pdf", open_call.dump())));
    EXPECT_EQ(opened.at("path"), told);

    // The page builds the new name from the told one, and the file must appear under the original
    // bytes with the ending added.
    const nlohmann::json save_call{{"documentId", opened.at("id")},
                                   {"outputPath", told.get<std::string>() + " copy.pdf"}};
    EXPECT_EQ(text(post("/command/save_document", save_call.dump())), "null");
    EXPECT_TRUE(std::filesystem::exists(path + " copy.pdf"));
}

// The page finds the file that the program was started with open already, once.
TEST_F(PageBridgeTest, TheLaunchFileIsOpenedEarly) {
    const std::string ask_to_open =
        R"({"opId":"1","password":null,"path":")" ORVAN_FIXTURES R"(/sample.pdf"})";
    bridge.open_early(ORVAN_FIXTURES "/sample.pdf");
    const auto first = nlohmann::json::parse(text(post("/command/open_pdf", ask_to_open)));
    // Still one document: the call took over the early opening and did not open the file again.
    EXPECT_EQ(state.docs.with([](const auto& docs) { return docs.size(); }), 1U);
    const auto second = nlohmann::json::parse(text(post("/command/open_pdf", ask_to_open)));
    // The early opening is used up, so the same request now opens the file anew under another id.
    EXPECT_NE(first.at("id"), second.at("id"));

    // An early failure is not lost: the page gets it as the answer when it asks for that file.
    bridge.open_early("/missing.pdf");
    const PageResponse failure = post("/command/open_pdf", R"({"opId":"2","path":"/missing.pdf"})");
    EXPECT_EQ(failure.status, 422);
    EXPECT_EQ(failure.reason, "FileProblem");
    EXPECT_EQ(text(failure), "File error: No such file or directory");
}

TEST_F(PageBridgeTest, TheEarlyOpeningCanBeCancelled) {
    const TempFolder folder;
    const std::string slow_file = folder / "slow.pdf";
    std::ofstream(slow_file) << "%PDF";
    // 1,073,741,824 bytes, to keep the opening busy until the cancellation arrives.
    std::filesystem::resize_file(slow_file, 1 << 30);  // takes no room on the disk
    bridge.open_early(slow_file);

    std::promise<PageResponse> opened;
    // Not through post, which would wait for the answer before the cancellation could be sent.
    bridge.answer({.path = "/command/open_pdf",
                   .key = key(),
                   .body = to_bytes(R"({"opId":"7","path":")" + slow_file + "\"}"),
                   .respond = [&](PageResponse answer) { opened.set_value(std::move(answer)); }});
    // The early opening began without an opId. The call above ties it to "7", so this has to reach
    // work that was already under way.
    post("/command/cancel_open", R"({"opId":"7"})");
    EXPECT_EQ(text(opened.get_future().get()), AppError(AppError::Cancelled).what());
}

TEST_F(PageBridgeTest, EventsWaitForThePage) {
    bridge.emit("open-file", R"(["a.pdf"])");
    EXPECT_TRUE(scripts.empty());
    // Asking for the launch files shows that the page is listening. The held event goes out then,
    // and later ones go out at once, in order.
    post("/command/take_launch_files", "{}");
    bridge.emit("close-requested", "null");
    EXPECT_EQ(scripts,
              (std::vector<std::string>{R"(orvanReceive("event","open-file",["a.pdf"]))",
                                        R"(orvanReceive("event","close-requested",null))"}));
}

TEST(InvokeKey, IsNewEveryTime) {
    EXPECT_EQ(make_invoke_key().size(), 20u);
    EXPECT_NE(make_invoke_key(), make_invoke_key());
}

}  // namespace
}  // namespace orvan::app
