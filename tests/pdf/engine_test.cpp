#include "pdf/engine.h"

#include <gtest/gtest.h>

#include <thread>

#include "pdf/handlers/opening.h"
#include "samples.h"

namespace orvan::pdf {
namespace {

class EngineTest : public testing::Test {
  protected:
    void open(const SharedBytes& file) { engine_load_document(engine, "a", file, std::nullopt); }

    // The first page's rotation in quarter turns.
    int rotation() {
        return engine.request(RequestKind::RenderPage, "a", [](EngineDocument& document) {
            return FPDFPage_GetRotation(document.pdfium().load_page(0).get());
        });
    }
    static void rotate(EngineDocument& document) {
        FPDFPage_SetRotation(document.pdfium().load_page(0).get(), 1);
    }

    Engine engine;
};

AppError::Kind kind_of_failure(const std::function<void()>& work) {
    try {
        work();
    } catch (const AppError& error) {
        return error.kind();
    }
    return AppError::Msg;
}

TEST_F(EngineTest, AFailedChangeIsTakenBack) {
    open(share(text_pdf({"one", "two"})));
    const auto fail_halfway = [&] {
        engine.request(RequestKind::RotatePages, "a", [](EngineDocument& document) {
            document.snapshot();
            rotate(document);
            throw std::runtime_error("halfway");
        });
    };
    EXPECT_THROW(fail_halfway(), std::runtime_error);
    EXPECT_EQ(rotation(), 0);

    // Also when earlier changes are nowhere but in PDFium.
    engine.request(RequestKind::RotatePages, "a", rotate);
    EXPECT_THROW(engine.request(RequestKind::DeletePages, "a",
                                [](EngineDocument& document) {
                                    document.snapshot();
                                    FPDFPage_Delete(document.pdfium().get(), 0);
                                    throw AppError("halfway");
                                }),
                 AppError);
    EXPECT_EQ(rotation(), 1);
}

TEST_F(EngineTest, AChangeThatCameAfterSavingIsStillUnsaved) {
    open(share(text_pdf({"one"})));
    const auto unsaved = [&] {
        return engine.request(RequestKind::IsDocumentDirty, "a",
                              [](EngineDocument& document) { return document.has_unsaved_work(); });
    };
    EXPECT_FALSE(unsaved());
    engine.request(RequestKind::RotatePages, "a", rotate);
    const std::uint64_t written =
        engine.request(RequestKind::SaveDocument, "a",
                       [](EngineDocument& document) { return document.version(); });
    engine.request(RequestKind::RotatePages, "a", rotate);
    const auto set_written = [&](std::uint64_t version) {
        engine.request(RequestKind::SaveDocument, "a",
                       [&](EngineDocument& document) { document.set_written(version); });
    };
    set_written(written);
    EXPECT_TRUE(unsaved());
    set_written(written + 1);
    EXPECT_FALSE(unsaved());
}

TEST_F(EngineTest, SignedDocumentsAreReadAndRestoredButNotEdited) {
    open(signed_pdf());
    const auto touch = [&](RequestKind kind) {
        return [this, kind] { engine.request(kind, "a", [](EngineDocument&) {}); };
    };
    EXPECT_EQ(kind_of_failure(touch(RequestKind::RotatePages)), AppError::SignedDocumentReadOnly);
    EXPECT_EQ(kind_of_failure(touch(RequestKind::AddRedactMark)), AppError::SignedDocumentReadOnly);
    EXPECT_NO_THROW(touch(RequestKind::ListComments)());
    EXPECT_NO_THROW(touch(RequestKind::RestoreDocumentFromBytes)());
}

TEST_F(EngineTest, ClosedDocumentsAreNotFound) {
    open(share(text_pdf({"one"})));
    engine.close_document("a");
    engine.close_document("never opened");
    EXPECT_EQ(kind_of_failure([&] { rotation(); }), AppError::DocumentNotFound);
}

TEST_F(EngineTest, ServesManyThreadsAtOnce) {
    open(share(text_pdf({"one"})));
    std::atomic<int> answers = 0;
    {
        std::vector<std::jthread> threads;
        for (int i = 0; i < 50; ++i)
            threads.emplace_back([&] { answers += 1 + rotation(); });
    }
    EXPECT_EQ(answers, 50);
}

}  // namespace
}  // namespace orvan::pdf
