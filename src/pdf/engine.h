#pragma once

#include <chrono>
#include <condition_variable>
#include <deque>
#include <functional>
#include <future>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <type_traits>
#include <unordered_map>

#include "base/app_error.h"
#include "engine_document.h"
#include "request_kind.h"

namespace orvan::pdf {

// The engine's side of all open documents, by document id. Engine thread only.
using DocumentTable = std::unordered_map<std::string, std::unique_ptr<EngineDocument>>;

// Throws where the document is signed, or its owner has forbidden it, and such a request would be
// refused: for work that takes long before it gets there.
void require_possible(RequestKind kind, const EngineDocument& document);

// What follows from a change.
struct DocumentChange {
    std::vector<PageSize> pages;
    SharedBytes snapshot;  // the document as it was before
    PdfInfoUpdate info{};  // that was to go into its file then
};

// What is done with a whole file, and not with an open document (see Engine::work_apart).
struct FileWork {
    const char* failure;   // what people read when there is no end to it
    std::size_t size = 0;  // of the file
    std::size_t page_count = 0;
    std::function<void(ByteView news)> on_news{};  // see ForkedServer::tell()
};

// The one thread that may call PDFium. Any other thread sends it requests and waits for the
// answer; it serves one after the other in order of arrival. Only PDFium's work belongs here:
// reading files, encoding pictures and writing answers happen on the asking thread.
class Engine {
  public:
    // Starts the thread. Without a loadable PDFium every request fails with PdfiumUnavailable.
    // `page_limit` is how much processor time copies have for a page; large files give them more.
    // Pages that people read take up to 8 seconds.
    explicit Engine(std::chrono::seconds page_limit = std::chrono::seconds(15));
    ~Engine();  // serves what is queued, closes all documents, joins the thread
    Engine(const Engine&) = delete;
    Engine& operator=(const Engine&) = delete;

    // Runs `work(EngineDocument&)` on the engine thread and hands back its result or throws its
    // exception; DocumentNotFound when the id is not open. Not for the contents of pages, which can
    // be made to keep it for ever: see change_apart() and request_apart().
    //
    // What is not possible (see above) is refused before the work starts. Around a changing kind
    // stands a frame: redaction marks that are only in memory are written into the document first;
    // work that returns counts as a change; work that throws must leave nothing behind. For that,
    //  - check everything first: what throws before the document is touched costs nothing;
    //  - touch it with edit_objects() and document.replace() only, in whatever order and number:
    //    the frame puts back what they did.
    template <typename Work>
    auto request(RequestKind kind, const std::string& document_id, Work work)
        -> std::invoke_result_t<Work, EngineDocument&> {
        using Result = std::invoke_result_t<Work, EngineDocument&>;
        return run<Result>(document_id, [&, this]() -> Result {
            if constexpr (std::is_void_v<Result>) {
                run_framed(kind, document_id, work);
            } else {
                // The frame calls back exactly once, or throws.
                std::optional<Result> result;
                run_framed(kind, document_id,
                           [&](EngineDocument& document) { result.emplace(work(document)); });
                return std::move(*result);
            }
        });
    }

    // For changes that read the contents of pages through the object model only, and mostly few of
    // them: made at once when that soon comes to an end, otherwise like those below.
    template <typename Work, typename... Outputs>
    DocumentChange change_soon(RequestKind kind, const std::string& document_id, const Work& work,
                               Outputs&... outputs) {
        DocumentChange change;
        const auto make = [&](EngineDocument& document) {
            change.snapshot = document.snapshot();
            change.info = document.pending_info();
            work(document);
            change.pages = document.page_sizes();
        };
        if (has_soon_done(kind, document_id, make)) return change;
        return change_apart(kind, document_id, work, outputs...);
    }

    // For changes that read or draw the contents of pages: a copy of this process makes them, and
    // the engine takes over what became of the document. `work(EngineDocument&)` sees everything as
    // it is now, but hands back `outputs` only, which pack() must be able to pack:
    //     std::size_t count = 0;
    //     engine.change_apart(kind, id, [&](auto& document) { count = replace(document); }, count);
    // Others are served meanwhile, and requests for this document wait. Throws AppError with the
    // document as it was, also when there is no end to the work.
    template <typename Work, typename... Outputs>
    DocumentChange change_apart(RequestKind kind, const std::string& document_id, const Work& work,
                                Outputs&... outputs) {
        Bytes answer;
        DocumentChange change = change_by_copy(
            kind, document_id,
            [&](EngineDocument& document) {
                work(document);
                return packed(outputs...);
            },
            answer);
        [[maybe_unused]] Unpacker values(answer);
        ((outputs = values.take<Outputs>()), ...);
        return change;
    }

    // For what reads the contents of pages: done by a copy of this process, it holds up nobody (see
    // DocumentCopies). `work` is a function or lambda without captures; what it answers, and what
    // it takes by value after the document, is whatever pack() can pack:
    //     [](EngineDocument& document, std::size_t page, std::string word) { ... }, page, word
    // Throws AppError; with `failure` when there is no end to the work or it crashes.
    template <typename Work, typename... Arguments>
    auto request_apart(RequestKind kind, const std::string& document_id, const char* failure,
                       Work work, const Arguments&... arguments) {
        return request_apart_within(std::chrono::seconds::max(), kind, document_id, failure, work,
                                    arguments...);
    }

    // The same for what nobody waits for any longer than `longest`.
    template <typename Work, typename... Arguments>
    auto request_apart_within(std::chrono::seconds longest, RequestKind kind,
                              const std::string& document_id, const char* failure, Work work,
                              const Arguments&... arguments) {
        using Result = std::invoke_result_t<Work, EngineDocument&, Arguments...>;
        static_assert(
            requires { +work; }, "a copy cannot see what a lambda captures");
        return unpacked_answer<Result>(
            ask_copy(kind, document_id, failure, page_request(+work, arguments...), longest));
    }

    // The same for what reads them like change_soon().
    template <typename Work>
    Bytes request_soon(RequestKind kind, const std::string& document_id, const char* failure,
                       Work work) {
        Bytes answer;
        const auto read = [&](EngineDocument& document) { answer = work(document); };
        if (has_soon_done(kind, document_id, read)) return answer;
        return request_apart(kind, document_id, failure, work);
    }

    // For work on whole files that reads what their pages draw, like taking pages out of them: a
    // copy of this process does it. `work()` sees everything as it is now, but hands back `outputs`
    // only, which pack() must be able to pack. Throws AppError.
    template <typename Work, typename... Outputs>
    void work_apart(const FileWork& file, const Work& work, Outputs&... outputs) {
        const Bytes answer = work_by_copy(file, [&] {
            work();
            return packed(outputs...);
        });
        [[maybe_unused]] Unpacker values(answer);
        ((outputs = values.take<Outputs>()), ...);
    }

    // For requests that are about no single open document (loading, combining, new documents):
    // `work(DocumentTable&)`.
    template <typename Work>
    auto request_table(Work work) -> std::invoke_result_t<Work, DocumentTable&> {
        using Result = std::invoke_result_t<Work, DocumentTable&>;
        return run<Result>("", [this, &work] { return work(documents_); });
    }

    // Never waits and never fails; an id that is not open is ignored.
    void close_document(const std::string& document_id);

  private:
    // What has been asked of the engine, maybe about one document.
    struct Task {
        std::string document_id;
        std::function<void()> run;
    };

    // What `task` refers to has to stay until the answer is there.
    template <typename Result>
    std::future<Result> begin(const std::string& document_id, std::function<Result()> task) {
        // Shared, since the engine thread lets go of it only after the answer has arrived.
        const auto job = std::make_shared<std::packaged_task<Result()>>(task);
        std::future<Result> answer = job->get_future();
        post({document_id, [job] { (*job)(); }});
        return answer;
    }

    template <typename Result>
    Result run(const std::string& document_id, const std::function<Result()>& task) {
        const std::function<Result()> with_pdfium = [&] {
            require_pdfium();
            return task();
        };
        return begin(document_id, with_pdfium).get();
    }

    Bytes ask_copy(RequestKind kind, const std::string& document_id, const char* failure,
                   const Bytes& page_request, std::chrono::seconds longest);
    Bytes work_by_copy(const FileWork& file, const std::function<Bytes()>& work);

    void limit_idle_copies(const DocumentCopies& needed);

    // False when it takes too long for the engine thread: then nothing has happened.
    bool has_soon_done(RequestKind kind, const std::string& document_id,
                       const std::function<void(EngineDocument&)>& work);
    DocumentChange change_by_copy(RequestKind kind, const std::string& document_id,
                                  const std::function<Bytes(EngineDocument&)>& work, Bytes& answer);
    class ChangeUnderWay;
    class Rest;
    EngineDocument& open_document(const std::string& document_id);

    void post(Task task);
    void serve();  // the thread's body
    void require_pdfium() const;

    // What copies would have to do for themselves. It takes its time, so it is done in pauses, bit
    // by bit. False when there is nothing left.
    bool prepare_copies();

    // Also before the first copy.
    void learn_fonts();

    void run_framed(RequestKind kind, const std::string& document_id,
                    const std::function<void(EngineDocument&)>& work);

    const std::chrono::seconds page_limit_;

    std::mutex mutex_;
    std::condition_variable wake_;
    std::deque<Task> queue_;
    bool stopping_ = false;

    bool available_ = false;  // engine thread only, like the documents
    bool knows_fonts_ = false;
    bool are_copies_prepared_ = false;
    DocumentTable documents_;
    // What is asked about documents while copies change them, by document id.
    std::unordered_map<std::string, std::vector<Task>> waiting_;

    std::thread thread_;
};

}  // namespace orvan::pdf
