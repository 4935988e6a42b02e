/*
 * Checks the engine that keeps documents open under ids and runs work on them. Tests hand it a
 * function with a request kind, which also decides whether a signature or the owner's restrictions
 * forbid it. The work runs in the engine with request, in a copy of it with request_apart and
 * change_apart, and in either with change_soon. Whichever way is taken, a change that fails must
 * leave the document as it was, and one that succeeds must show in the next request.
 */
#include "pdf/engine.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <atomic>
#include <future>
#include <thread>

#include "base/forked_server.h"
#include "pdf/handlers/opening.h"
#include "pdf/object_edit.h"
#include "pdfobj/content_stream.h"
#include "pdfobj/page_tree.h"
#include "samples.h"
#include "support/pdf_reading.h"

namespace orvan::pdf {
namespace {

class EngineTest : public testing::Test {
  protected:
    // Opening a file again under the same id puts it in the place of the one before, which the
    // tests with loops rely on.
    void open(const SharedBytes& file) { engine_load_document(engine, "a", file, std::nullopt); }

    // The first page's rotation in quarter turns.
    int rotation() {
        // Just the number leaves the work; the page of PDFium is used within it.
        return engine.request(RequestKind::RenderPage, "a", [](EngineDocument& document) {
            return FPDFPage_GetRotation(document.pdfium().load_page(0).get());
        });
    }
    // Sets the rotation and does not add to it. A second call therefore gives the same page but
    // still counts as a change, as the test on saving needs.
    static void rotate(EngineDocument& document) {
        amend_objects(document, "failed", [](const pdfobj::Document& objects) {
            pdfobj::page_at(objects, 0).replaceKey("/Rotate", QPDFObjectHandle::newInteger(90));
        });
    }

    Engine engine;
};

// Returns Msg if nothing was thrown, so a test must not expect that kind: it would pass without a
// failure. Exceptions of other types go through.
AppError::Kind kind_of_failure(const std::function<void()>& work) {
    try {
        work();
    } catch (const AppError& error) {
        return error.kind();
    }
    return AppError::Msg;
}

// A change that writes the document anew, one of few objects, and another document in its place.
using Step = void (*)(EngineDocument&);

void delete_first_page(EngineDocument& document) {
    edit_objects(document, "failed", [](const pdfobj::Document& objects) {
        QPDFObjectHandle pages = objects.catalog().getKey("/Pages");
        // This takes the page tree to be flat, with the pages themselves in /Kids. The count has
        // to follow the list, whose new length it is.
        pages.getKey("/Kids").eraseItem(0);
        pages.replaceKey("/Count",
                         QPDFObjectHandle::newInteger(pages.getKey("/Kids").getArrayNItems()));
    });
}

void mark_catalog(EngineDocument& document) {
    amend_objects(document, "failed", [](const pdfobj::Document& objects) {
        // A second step finds the first one's mark and writes 2. A mark of 1 after two steps would
        // mean that the second had worked on old objects.
        const int marks = objects.catalog().hasKey("/Mark") ? 2 : 1;
        objects.catalog().replaceKey("/Mark", QPDFObjectHandle::newInteger(marks));
    });
}

// Brings four pages where the test's own file has three, so that the replacement shows in the page
// count.
void replace_all(EngineDocument& document) {
    document.replace(share(text_pdf({"x", "y", "z", "u"})));
}

std::string state_of(EngineDocument& document) {
    // The mark comes from the present bytes, opened afresh, and the page count from PDFium, so a
    // step that reached just one of the two shows up. A missing key reads as null.
    const auto objects = pdfobj::Document::open(document.present_bytes());
    QPDFObjectHandle mark = objects.catalog().getKey("/Mark");
    return std::to_string(document.pdfium().page_count()) + " pages, mark " + mark.unparse();
}

TEST_F(EngineTest, StepsOfOneChangeBuildOnEachOtherAndAreTakenBackTogether) {
    struct Case {
        std::vector<Step> steps;
        std::string state;
    };
    // In the fourth case the mark becomes 1, one of three pages goes, and the mark becomes 2. In
    // the last, the replacement drops the mark and brings four pages, of which three are left.
    const Case cases[] = {
        {{delete_first_page}, "2 pages, mark null"},
        {{mark_catalog}, "3 pages, mark 1"},
        {{delete_first_page, mark_catalog}, "2 pages, mark 1"},
        {{mark_catalog, delete_first_page, mark_catalog}, "2 pages, mark 2"},
        {{delete_first_page, mark_catalog, delete_first_page}, "1 pages, mark 1"},
        {{mark_catalog, replace_all, delete_first_page}, "3 pages, mark null"},
    };
    const std::string before = "3 pages, mark null";
    const auto state = [&] { return engine.request(RequestKind::ReadDocument, "a", state_of); };
    for (const auto& [steps, after] : cases) {
        open(share(text_pdf({"one", "two", "three"})));
        // Runs all steps within one request and then the given end, which settles whether they are
        // kept.
        const auto change = [&, &steps = steps](const std::function<void(EngineDocument&)>& end) {
            engine.request(RequestKind::ArrangePages, "a", [&](EngineDocument& document) {
                for (const Step step : steps)
                    step(document);
                end(document);
            });
        };
        // This end and the next must both undo every step. The same document is used again
        // afterwards, so a mark left behind would show up as one too many in the state after the
        // third run.
        EXPECT_THROW(change([](auto&) { throw std::runtime_error("at the end"); }),
                     std::runtime_error);
        EXPECT_EQ(state(), before);
        change([](EngineDocument& document) { document.leave_unchanged(); });
        EXPECT_EQ(state(), before);
        SharedBytes snapshot;
        // The snapshot is asked for after the steps but holds the document from before them, and
        // restoring it therefore undoes a change that was kept.
        change([&](EngineDocument& document) { snapshot = document.snapshot(); });
        EXPECT_EQ(state(), after);
        engine.request(RequestKind::RestoreDocumentFromBytes, "a",
                       [&](EngineDocument& document) { document.replace(snapshot); });
        EXPECT_EQ(state(), before);
    }
}

TEST_F(EngineTest, CopiesWorkWithTheValuesThatTheyAreGiven) {
    open(share(text_pdf({"one", "two"})));
    const auto ask = [&](const std::string& word, std::size_t page) {
        // The work captures nothing: its text and number are passed behind it, and the answer
        // comes back as bytes.
        return std::string(as_text(engine.request_apart(
            RequestKind::ReadDocument, "a", "failed",
            [](EngineDocument& document, std::string text, std::size_t times) {
                std::string answer = std::to_string(document.pdfium().page_count());
                for (; times > 0; --times)
                    answer += text;
                return to_bytes(answer);
            },
            word, page)));
    };
    // The page count is followed by the text as often as the number says: once here, and twice for
    // the hundred letters below, which makes 200.
    EXPECT_EQ(ask(" pages", 1), "2 pages");
    // The copy is older than this word.
    EXPECT_EQ(ask(std::string(100, 'x'), 2), "2" + std::string(200, 'x'));
}

// Others are served meanwhile; who asks for this document waits for the change.
TEST_F(EngineTest, CopiesMakeChangesThatTheEngineTakesOver) {
    open(share(text_pdf({"one", "two"})));
    engine_load_document(engine, "b", share(text_pdf({"other"})), std::nullopt);
    struct Signs {
        // The copy sets the first sign and waits for the second. Ordinary variables would not do,
        // as each process has its own.
        std::atomic<bool> has_begun, was_looked_at;
    };
    // Shared memory lets both processes see each other's writes, and it starts as zeros, so both
    // signs begin as false.
    auto* signs = static_cast<Signs*>(
        ::mmap(nullptr, sizeof(Signs), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    const auto count_pages = [&](const char* id) {
        return engine.request(RequestKind::ReadDocument, id, [](EngineDocument& document) {
            return document.pdfium().page_count();
        });
    };
    std::string told;
    std::future<DocumentChange> change = std::async([&] {
        const auto work = [&](EngineDocument& document) {
            signs->has_begun = true;
            // Holds the change open until the test has asked for the other document, so that the
            // order does not hang on timing.
            while (!signs->was_looked_at)
                std::this_thread::yield();
            delete_first_page(document);
            // Threads of a copy get the stacks of those that it lacks.
            told = std::async([] { return std::string("done"); }).get();
        };
        // The variable is written in the copy and named here so that its value is brought back to
        // this process.
        return engine.change_apart(RequestKind::ArrangePages, "a", work, told);
    });
    while (!signs->has_begun)
        std::this_thread::yield();
    // Answered while the change to the first document is still held. If the engine were blocked by
    // it, the test would get no further, as the sign that ends the wait is set below.
    EXPECT_EQ(count_pages("b"), 1);
    EXPECT_EQ(change.wait_for(std::chrono::seconds(0)), std::future_status::timeout);
    signs->was_looked_at = true;
    // The change may still be running now, but the answer must be 1, the count after it, and not
    // 2.
    EXPECT_EQ(count_pages("a"), 1);
    const DocumentChange done = change.get();
    EXPECT_EQ(told, "done");
    EXPECT_EQ(done.pages.size(), 1U);
    // The snapshot has both pages, as it is the document from before the change.
    EXPECT_EQ(pages_of(*done.snapshot), "one|two|");

    // Fails after its deletion. Had the engine taken that over, the count would drop from 1 to 0.
    const auto fail = [](EngineDocument& document) {
        delete_first_page(document);
        throw AppError("no");
    };
    EXPECT_THROW(engine.change_apart(RequestKind::ArrangePages, "a", fail), AppError);
    EXPECT_EQ(count_pages("a"), 1);
    ::munmap(signs, sizeof(Signs));
}

// Where these are long, others are served meanwhile.
TEST_F(EngineTest, TheEngineReadsShortContentsItself) {
    // Makes a change that reads the contents of two pages, the second as long as asked, and
    // returns whether a copy made it.
    const auto is_made_by_copy = [&](std::size_t size) {
        open(share(text_pdf({"one", std::string(size, ' ')})));
        bool is_copy = false;
        const auto work = [&](EngineDocument& document) {
            const pdfobj::Document objects = read_objects(document, "");
            for (const QPDFObjectHandle& page : pdfobj::read_pages(objects))
                pdfobj::page_content(page);
            delete_first_page(document);
            // Asked inside the work, since the answer depends on the process that runs it.
            is_copy = ForkedServer::is_here();
        };
        const DocumentChange change =
            engine.change_soon(RequestKind::ArrangePages, "a", work, is_copy);
        EXPECT_EQ(change.pages.size(), 1U);
        return is_copy;
    };
    EXPECT_FALSE(is_made_by_copy(1));
    // That is 104857600 blanks, against a single one above.
    EXPECT_TRUE(is_made_by_copy(100 << 20));
}

TEST_F(EngineTest, AChangeThatCameAfterSavingIsStillUnsaved) {
    open(share(text_pdf({"one"})));
    const auto unsaved = [&] {
        return engine.request(RequestKind::ReadDocument, "a",
                              [](EngineDocument& document) { return document.has_unsaved_work(); });
    };
    EXPECT_FALSE(unsaved());
    engine.request(RequestKind::ArrangePages, "a", rotate);
    // Stands for the version that a save has written to disk while another change comes in before
    // the save is reported.
    const std::uint64_t written =
        engine.request(RequestKind::ReadDocument, "a",
                       [](EngineDocument& document) { return document.version(); });
    engine.request(RequestKind::ArrangePages, "a", rotate);
    const auto set_written = [&](std::uint64_t version) {
        engine.request(RequestKind::ReadDocument, "a",
                       [&](EngineDocument& document) { document.set_written(version); });
    };
    // The version reported is one behind the present one, so the second rotation still counts as
    // unsaved. That change raised the version by one, which makes the next number the present
    // version.
    set_written(written);
    EXPECT_TRUE(unsaved());
    set_written(written + 1);
    EXPECT_FALSE(unsaved());
}

TEST_F(EngineTest, SignedDocumentsAreReadAndRestoredButNotEdited) {
    open(signed_pdf());
    const auto touch = [&](RequestKind kind) {
        // The kind is captured by value because the returned function is called after this one has
        // ended. The work is empty, so a refusal can come from the kind alone.
        return [this, kind] { engine.request(kind, "a", [](EngineDocument&) {}); };
    };
    EXPECT_EQ(kind_of_failure(touch(RequestKind::ArrangePages)), AppError::SignedDocumentReadOnly);
    EXPECT_EQ(kind_of_failure(touch(RequestKind::MarkForRedaction)),
              AppError::SignedDocumentReadOnly);
    EXPECT_NO_THROW(touch(RequestKind::ReadDocument)());
    EXPECT_NO_THROW(touch(RequestKind::RestoreDocumentFromBytes)());
}

TEST_F(EngineTest, TheOwnerOfADocumentDecidesWhatMayBeChanged) {
    const TempFolder folder;
    const std::string plain = folder / "a.pdf";
    // Written anew by qpdf for each case, from the same plain file.
    const std::string restricted = folder / "b.pdf";
    write_file(plain, text_pdf({"one"}));
    // Holds the key length and one or two restrictions for qpdf, then the kinds of request that
    // remain open to the user.
    const struct {
        std::vector<std::string> restrictions;
        std::string allowed;
    } cases[] = {
        {{"40", "--modify=n"}, "copy comment fill "},
        {{"40", "--annotate=n"}, "copy modify assemble "},
        {{"40", "--extract=n"}, "modify assemble comment fill author "},
        {{"128", "--modify=none"}, "copy "},
        {{"128", "--modify=assembly"}, "copy assemble "},
        {{"128", "--modify=form"}, "copy assemble fill "},
        {{"256", "--modify-other=n", "--form=n"}, "copy assemble comment fill "},
        {{"256", "--assemble=n", "--annotate=n"}, "copy modify assemble fill "},
    };
    // The names are joined in this order, so the texts in the cases have to keep it too.
    const std::pair<RequestKind, std::string> kinds[] = {
        {RequestKind::ExportDocument, "copy "},   {RequestKind::ChangePages, "modify "},
        {RequestKind::ArrangePages, "assemble "}, {RequestKind::ChangeComments, "comment "},
        {RequestKind::FillForm, "fill "},         {RequestKind::MakeForm, "author "},
    };
    // Opens the restricted file and tries an empty request of each kind. A refusal must give the
    // owner's restriction as its reason, and the names of the others are returned.
    const auto allowed = [&](const char* password) {
        engine_load_document(engine, "a", share(read_file(restricted)), password);
        std::string names;
        for (const auto& [kind, name] : kinds) {
            try {
                engine.request(kind, "a", [](EngineDocument&) {});
                names += name;
            } catch (const AppError& error) {
                EXPECT_EQ(error.kind(), AppError::ForbiddenByOwner);
            }
        }
        return names;
    };
    for (const auto& [restrictions, rights] : cases) {
        // After --encrypt come the user's password and the owner's, then the key length and its
        // options up to the closing --. qpdf writes the weaker kinds of encryption only with
        // --allow-weak-crypto.
        std::vector<std::string> arguments{plain,       restricted, "--allow-weak-crypto",
                                           "--encrypt", "user",     "owner"};
        arguments.insert(arguments.end(), restrictions.begin(), restrictions.end());
        arguments.push_back("--");
        output_of("qpdf", arguments);
        // With 40 bits and --modify=n, for example, copying, commenting and filling remain, while
        // modifying, assembling and making forms are refused.
        EXPECT_EQ(allowed("user"), rights) << restrictions[0] << restrictions[1];
        // The owner's password lifts the restrictions, so all six kinds pass.
        EXPECT_EQ(allowed("owner"), "copy modify assemble comment fill author ");
    }
}

TEST_F(EngineTest, ClosedDocumentsAreNotFound) {
    open(share(text_pdf({"one"})));
    engine.close_document("a");
    // Closing an id that is not open must pass without an exception.
    engine.close_document("never opened");
    EXPECT_EQ(kind_of_failure([&] { rotation(); }), AppError::DocumentNotFound);
}

TEST_F(EngineTest, ServesManyThreadsAtOnce) {
    open(share(text_pdf({"one"})));
    std::atomic<int> answers = 0;
    {
        // The threads are joined when this block ends, so all answers are in before the sum is
        // checked.
        std::vector<std::jthread> threads;
        // The page is not turned, so each thread adds 1 + 0, and a wrong rotation would show in
        // the sum.
        for (int i = 0; i < 50; ++i)
            threads.emplace_back([&] { answers += 1 + rotation(); });
    }
    EXPECT_EQ(answers, 50);
}

}  // namespace
}  // namespace orvan::pdf
